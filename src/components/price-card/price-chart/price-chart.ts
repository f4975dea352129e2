/*
 * Draws prices as a smooth line on a canvas of fixed size, above an area that fades out. Prices
 * become points, and the points are joined by Bézier curves whose control points come from
 * `handles`. The drawing is repeated after a render in which an input it has read changed.
 */
import { Component, ElementRef, afterRenderEffect, input, viewChild } from '@angular/core';

type Point = readonly [x: number, y: number];

const WIDTH = 716;
const HEIGHT = 275;
const PADDING = { top: 10, right: 2, bottom: 10, left: 0 };
/** How far a curve reaches towards its neighbours: 0 gives straight lines. */
const TENSION = 0.3;

/** A line through prices, with a glow beneath. The figures stand beside it. */
@Component({
  selector: 'price-chart',
  template: `<canvas #canvas width="${WIDTH}" height="${HEIGHT}" aria-hidden="true"></canvas>`,
})
export class PriceChart {
  /** Oldest first. */
  readonly rates = input.required<readonly number[]>();
  readonly color = input.required<string>();
  readonly fillColor = input.required<string>();

  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');

  constructor() {
    afterRenderEffect(() => this.drawCanvas());
  }

  private drawCanvas(): void {
    const context = this.canvas().nativeElement.getContext('2d')!;
    context.clearRect(0, 0, WIDTH, HEIGHT);
    const points = placePoints(this.rates());
    // A single point would divide 0 by 0 in `placePoints`, and without points there is nothing to
    // start from. The old picture is cleared by then.
    if (points.length < 2) return;

    const line = curveThrough(points);
    // A copy of the line, led on to the bottom corners for the fill. The line itself stays open,
    // so the stroke doesn't follow the edges.
    const area = new Path2D(line);
    area.lineTo(points.at(-1)![0], HEIGHT);
    area.lineTo(points[0][0], HEIGHT);
    const glow = context.createLinearGradient(0, 0, 0, HEIGHT);
    glow.addColorStop(0, this.fillColor());
    glow.addColorStop(0.35, 'rgba(255,255,255,0.25)');
    glow.addColorStop(1, 'rgba(255,255,255,0)');
    context.fillStyle = glow;
    context.fill(area);

    Object.assign(context, { lineWidth: 4, lineCap: 'round', lineJoin: 'round' });
    context.strokeStyle = this.color();
    context.stroke(line);
  }
}

/** Spreads the prices over the picture, from the lowest to the highest. */
function placePoints(rates: readonly number[]): Point[] {
  const lowest = Math.min(...rates);
  // Equal prices have a range of 0. Taking 1 instead avoids a division by zero and puts them all
  // at the bottom.
  const range = Math.max(...rates) - lowest || 1;
  const width = WIDTH - PADDING.left - PADDING.right;
  const height = HEIGHT - PADDING.top - PADDING.bottom;
  // A canvas counts y downwards, so the highest price gets the smallest y: 200, 220, 300 become
  // (0, 265), (357, 214), (714, 10).
  return rates.map((rate, index) => [
    PADDING.left + (width * index) / (rates.length - 1),
    PADDING.top + height * (1 - (rate - lowest) / range),
  ]);
}

function curveThrough(points: readonly Point[]): Path2D {
  const path = new Path2D();
  path.moveTo(...points[0]);
  for (let i = 1; i < points.length; i++) {
    const [leave] = handles(points, i - 1);
    const [, arrive] = handles(points, i);
    path.bezierCurveTo(...leave, ...arrive, ...points[i]);
  }
  return path;
}

/** Where the curve heads as it leaves a point, and where from as it arrives there. */
function handles(points: readonly Point[], index: number): [leave: Point, arrive: Point] {
  const [x, y] = points[index];
  const [x1, y1] = points[Math.max(index - 1, 0)];
  const [x2, y2] = points[Math.min(index + 1, points.length - 1)];
  // Parallel to the line between both neighbours, so the curve passes without a kink. At either
  // end the point is its own neighbour: with points 357 apart, dx is 107.1 within and 53.55 at the
  // ends.
  const [dx, dy] = [(TENSION * (x2 - x1)) / 2, (TENSION * (y2 - y1)) / 2];
  return [
    [x + dx, y + dy],
    [x - dx, y - dy],
  ];
}
