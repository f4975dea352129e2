import { Component, ElementRef, effect, input, viewChild } from '@angular/core';
import { code128 } from './code128';

const BAR_WIDTH = 1.8;
const HEIGHT = 70;
/** The gap that scanners want on both sides, in bars. */
const MARGIN = 10;
/** Makes the bars whole pixels, and sharp on every screen. */
const SCALE = 5;

/** Draws a text as bars. What no bar code can hold stays out of sight. */
@Component({ selector: 'bar-code', template: `<canvas #canvas aria-hidden="true"></canvas>` })
export class BarCodeComponent {
  readonly value = input.required<string>();

  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');

  constructor() {
    effect(() => draw(this.canvas().nativeElement, code128(this.value())));
  }
}

function draw(canvas: HTMLCanvasElement, widths: number[] | undefined): void {
  canvas.hidden = !widths;
  if (!widths) return;
  const length = widths.reduce((sum, width) => sum + width) + 2 * MARGIN;
  canvas.width = length * BAR_WIDTH * SCALE;
  canvas.height = HEIGHT * SCALE;
  const context = canvas.getContext('2d')!;
  context.scale(BAR_WIDTH * SCALE, SCALE);
  context.fillStyle = '#f7f7f7';
  context.fillRect(0, 0, length, HEIGHT);
  context.fillStyle = '#000000';
  let x = MARGIN;
  widths.forEach((width, index) => {
    if (index % 2 === 0) context.fillRect(x, 0, width, HEIGHT);
    x += width;
  });
}
