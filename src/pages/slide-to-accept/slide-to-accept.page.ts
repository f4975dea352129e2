import { Component, ElementRef, effect, input, output, signal, viewChild } from '@angular/core';
import { IonSpinner } from '@ionic/angular';

/** As long as `knock` in the style sheet. */
const BOUNCE_MS = 300;

/** A knob that one drags across the foot of the page to approve a payment or a signature. */
@Component({
  selector: 'page-slide-to-accept',
  imports: [IonSpinner],
  templateUrl: './slide-to-accept.page.html',
})
export class SlideToAcceptPage {
  readonly buttonText = input<string>();
  readonly isDisabled = input(false, { alias: 'disabled', transform: Boolean });
  readonly slideButtonDone = input(false, { transform: Boolean });
  /** Tells of each approval. The control then waits, until `isConfirmed(false)`. */
  readonly slideDone = output<boolean>();

  protected readonly isConfirm = signal(false);
  protected readonly animation = signal(false);
  protected readonly isPressed = signal(false);

  private readonly buttonElement = viewChild<ElementRef<HTMLElement>>('slideButton');
  private readonly containerElement =
    viewChild.required<ElementRef<HTMLElement>>('slideButtonContainer');

  /** How far the finger moves before the knob does, in pixels. */
  private readonly delta = 8;
  /** Whether a release approves: the last move ended at the far end. */
  private done = false;
  private clickPosition = 0;
  private origin?: DOMRect;
  /** 0 until it is measured. */
  private containerWidth = 0;
  private xMax = 0;

  constructor() {
    effect(() => {
      this.done = this.slideButtonDone();
    });
    effect(() => {
      const knob = this.buttonElement()?.nativeElement;
      if (!knob) return;
      this.measureSoon();
      // Not by the template, which would draw the control anew at each move.
      knob.addEventListener('touchmove', (event) => this.dragButton(event), { passive: true });
    });
  }

  /** With false, the user can slide again. */
  isConfirmed(confirmed: boolean): void {
    if (!confirmed) this.reset();
  }

  protected activateButton(event: TouchEvent): void {
    // The control may have been made on a page that was hidden.
    if (!this.containerWidth) this.measure();
    this.isPressed.set(true);
    this.clickPosition = event.touches[0].pageX;
  }

  protected dragButton(event: TouchEvent): void {
    if (!this.containerWidth) return;
    const moved = this.isPressed() ? event.touches[0].pageX - this.clickPosition : 0;
    const distance = moved - this.delta;
    const limit = this.containerWidth - this.origin!.width * 0.15 + 30;
    if (this.isPressed() && distance >= 0 && distance < limit) this.moveKnob(distance);
    this.done = distance >= this.xMax - this.delta / 2;
  }

  protected resetButton(): void {
    if (this.done && !this.isDisabled()) this.accept();
    else this.reset();
  }

  protected accept(): void {
    this.done = false;
    this.isConfirm.set(true);
    this.slideDone.emit(true);
  }

  protected reset(): void {
    this.isConfirm.set(false);
    this.done = false;
    this.isPressed.set(false);
    this.moveKnob(0);
    this.measureSoon();
  }

  /** Shows what to drag. */
  protected toggleAnimation(): void {
    if (this.isDisabled() || this.animation()) return;
    this.animation.set(true);
    setTimeout(() => this.animation.set(false), BOUNCE_MS);
  }

  private moveKnob(distance: number): void {
    const knob = this.buttonElement()?.nativeElement;
    if (knob) knob.style.transform = `translateX(${distance}px)`;
  }

  /** Once the control is laid out. */
  private measureSoon(): void {
    setTimeout(() => this.measure());
  }

  private measure(): void {
    const knob = this.buttonElement()?.nativeElement;
    const width = this.containerElement().nativeElement.clientWidth;
    if (!knob || !width) return;
    this.origin = knob.getBoundingClientRect();
    this.containerWidth = width;
    this.xMax = width - (width < 800 ? 75 : 200);
  }
}
