import { Component, ElementRef, inject, input, viewChild } from '@angular/core';
import { FormatCurrencyPipe } from '../../../../../pipes/format-currency.pipe';
import type { CardConfig, GiftCard } from '../../../../../providers/gift-card/gift-card';

/** A4, in points. */
const WIDTH = 595;
const HEIGHT = 842;
const TOP = 150;
const BARCODE_HEIGHT = 45;
const CARD_IMAGE_SCALE = 0.55;
const TERMS_WIDTH = 320;
const TERMS_LINE_HEIGHT = 11;

/** Draws a gift card on a sheet of paper, out of sight. */
@Component({
  selector: 'printable-card',
  host: { 'aria-hidden': 'true' },
  // Pictures from elsewhere that are fetched in another way would keep the sheet from being exported.
  template: `
    <canvas #canvas width="${WIDTH}" height="${HEIGHT}"></canvas>
    <img #cardImage crossorigin="anonymous" alt="" [src]="cardConfig().cardImage" />
    @if (card().barcodeImage; as image) {
      <img #barcode crossorigin="anonymous" alt="" [src]="image" />
    }
  `,
})
export class PrintableCardComponent {
  readonly cardConfig = input.required<CardConfig>();
  readonly card = input.required<GiftCard>();

  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
  private readonly cardImage = viewChild.required<ElementRef<HTMLImageElement>>('cardImage');
  private readonly barcode = viewChild<ElementRef<HTMLImageElement>>('barcode');
  private readonly formatCurrency = inject(FormatCurrencyPipe);

  /** The address of a PNG that holds it all. Pictures that could not be loaded are left out. */
  getPrintableImage(): string {
    const canvas = this.canvas().nativeElement;
    const context = canvas.getContext('2d')!;
    context.clearRect(0, 0, WIDTH, HEIGHT);
    context.textAlign = 'center';
    // The bar code is drawn first, so that a tall one covers no text.
    drawImage(context, this.barcode()?.nativeElement, 210, 1);
    drawImage(context, this.cardImage().nativeElement, 35, CARD_IMAGE_SCALE);
    this.writeText(context);
    return canvas.toDataURL('image/png');
  }

  private writeText(context: CanvasRenderingContext2D): void {
    const { amount, barcodeImage, claimCode, currency, pin } = this.card();
    const shift = barcodeImage ? 0 : -BARCODE_HEIGHT;
    const write = (text: string, y: number, size: number, color: string) => {
      context.font = `${size}px Roboto, sans-serif`;
      context.fillStyle = color;
      context.fillText(text, WIDTH / 2, TOP + y);
    };
    write(this.formatCurrency.transform(amount, currency), 0, 30, 'black');
    write('Claim Code', 200, 12, 'gray');
    write(claimCode ?? '', 278 + shift, 14, 'black');
    if (pin) {
      write('PIN', 320 + shift, 12, 'gray');
      write(pin, 348 + shift, 14, 'black');
    }
    context.font = '8px Roboto, sans-serif';
    const lines = wrapText(this.cardConfig().terms ?? '', (line) => {
      return context.measureText(line).width <= TERMS_WIDTH;
    });
    lines.forEach((line, index) =>
      write(line, 400 + shift + index * TERMS_LINE_HEIGHT, 8, '#a6a6a6'),
    );
  }
}

/** A word that doesn't fit by itself has a line of its own. */
export function wrapText(text: string, fits: (line: string) => boolean): string[] {
  const lines = [''];
  for (const [index, word] of text.split(' ').entries()) {
    const trial = `${lines.at(-1)}${word} `;
    if (index && !fits(trial)) lines.push(`${word} `);
    else lines[lines.length - 1] = trial;
  }
  return lines;
}

function drawImage(
  context: CanvasRenderingContext2D,
  image: HTMLImageElement | undefined,
  y: number,
  scale: number,
): void {
  if (!image?.naturalWidth) return;
  const width = image.naturalWidth * scale;
  context.drawImage(image, (WIDTH - width) / 2, TOP + y, width, image.naturalHeight * scale);
}
