import { COINS, TOP20 } from './coins';

const BITCOIN =
  '<path d="M15.5 15H26a4.5 4.5 0 0 1 0 9h-6.5M26 24h1a4.5 4.5 0 0 1 0 9H15.5M19.5 15v18' +
  'M21.5 15v-4.5M26.5 15v-4.5M21.5 33v4.5M26.5 33v4.5"/>';

/** Those that people know, drawn by white lines. */
const MARKS: Readonly<Record<string, string>> = {
  BTC: `<g transform="rotate(12 24 24)">${BITCOIN}</g>`,
  BCH: `<g transform="rotate(-12 24 24)">${BITCOIN}</g>`,
  ETH: '<path d="m24 9 10 16-10 6-10-6ZM14 29.5l10 10 10-10"/>',
  NVX: '<path d="M14.5 35V17.5L31 33.5V13M25 19l6-6 6 6" stroke-linecap="round"/>',
  TOP20: '<path d="M13 33v-7M20.5 33V21M28 33v-9M35.5 33V15" stroke-linecap="round"/>',
};

/** A round picture of a coin, also for one held by an exchange, such as "BTC.B". */
export function logoOf(symbol: string): string | undefined {
  const [name] = symbol.split('.');
  const coin = [TOP20, ...COINS].find((coin) => coin.symbol === name);
  return (
    coin &&
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 48 48">
  <circle cx="24" cy="24" r="24" fill="${coin.color}"/>
  <g fill="none" stroke="#fff" stroke-width="3.6" stroke-linejoin="round">${MARKS[name] ?? quarters(coin.id)}</g>
</svg>`
  );
}

/** Four quarter circles, each turned in one of four ways. */
function quarters(id: number): string {
  return [0, 1, 2, 3]
    .map((place) => {
      const turns = Math.floor((id * 37) / 4 ** place) % 4;
      const at = `${18 + 12 * (place % 2)} ${18 + 12 * Math.floor(place / 2)}`;
      return `<path transform="translate(${at}) rotate(${90 * turns})" d="M-5-5h10a10 10 0 0 1-10 10Z" fill="#fff" stroke="none"/>`;
    })
    .join('');
}
