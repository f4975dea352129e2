import { createHash } from 'node:crypto';

const GROUND = '#14245e';
const COLORS = ['#22378c', '#4a66d8', '#c9d2f5'];
const LAMP = '#fac239';
/** Quarter circles around each corner of a cell, and a whole cell. */
const SHAPES = [
  'M0 0h1a1 1 0 0 1-1 1Z',
  'M1 0v1a1 1 0 0 1-1-1Z',
  'M1 1h-1a1 1 0 0 1 1-1Z',
  'M0 1v-1a1 1 0 0 1 1 1Z',
  'M0 0h1v1h-1Z',
];

/** An SVG of squares and quarter circles, always the same one for a name. Holds 31 cells at most. */
export function drawPattern(name: string, columns: number, rows: number): string {
  const [lamp, ...numbers] = createHash('sha256').update(name).digest();
  const cells = Array.from({ length: columns * rows }, (_, index) => {
    const number = numbers[index];
    const color = index === lamp % (columns * rows) ? LAMP : COLORS[number % COLORS.length];
    const [x, y] = [index % columns, Math.floor(index / columns)];
    return `<path transform="translate(${x} ${y})" fill="${color}" stroke="${color}" d="${SHAPES[(number >> 3) % SHAPES.length]}"/>`;
  });
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${columns * 200}" height="${rows * 200}" viewBox="0 0 ${columns} ${rows}" stroke-width=".01"><path fill="${GROUND}" d="M0 0h${columns}v${rows}H0Z"/>${cells.join('')}</svg>`;
}
