/*
 * Shows a short tour of slides that the user can swipe or step through with one button. The scroll
 * position is the source of truth: both ways of moving cause scroll events, from which follow
 * works out the active slide for the dots and the label of the button. On the last slide the
 * button closes the overlay instead of moving on.
 */
import { Component, ElementRef, computed, inject, signal, viewChild } from '@angular/core';
import { IonButton, IonContent, IonFooter } from '@ionic/angular';
import { translatable } from '../../../../models/translatable';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { Logger } from '../../../../providers/logger/logger';
import { Overlay } from '../../../../providers/overlay/overlay';

/**
 * Shown in this order. The template tracks slides by image, so each needs a different one. The
 * texts are only marked for translation here; the pipe in the template translates them.
 */
const SLIDES = [
  {
    image: 'assets/img/wallet-group-tour1.svg',
    title: translatable('Your funds, on your device'),
    text: translatable(
      'A wallet is like a vault stored on your device containing your crypto funds. Much like a vault, your wallet will only be accesible with the master key.',
    ),
  },
  {
    image: 'assets/img/wallet-group-tour2.svg',
    title: translatable('The "Key" to your funds'),
    text: translatable(
      'Your wallet master key is a phrase composed of 12 randomly selected words. If you were to ever lose or damage your device, you can restore access to your wallet as long as you have your 12 word master key.',
    ),
  },
  {
    image: 'assets/img/wallet-group-tour3.svg',
    title: translatable("Don't loose your key!"),
    text: translatable(
      'In order to protect your funds from being accessible to hackers and theives, the Master Key to your wallet must be kept somewhere safe and remain a secret.',
    ),
  },
];

/** Explains what a key is. */
@Component({
  selector: 'page-wallet-group-onboarding',
  imports: [IonButton, IonContent, IonFooter, TranslatePipe],
  template: `
    <ion-content [scrollY]="false">
      <div #slides class="slides" tabindex="0" (scroll)="follow()">
        @for (slide of all; track slide.image) {
          <section class="state">
            <img [src]="slide.image" alt="" />
            <h2>{{ slide.title | translate }}</h2>
            <p>{{ slide.text | translate }}</p>
          </section>
        }
      </div>
    </ion-content>
    <ion-footer>
      <div class="dots" aria-hidden="true">
        @for (slide of all; track slide.image) {
          <span [class.active]="$index === active()"></span>
        }
      </div>
      <div class="actions">
        <!-- One button, which keeps the focus. -->
        <ion-button (click)="isLast() ? close() : nextSlide()">
          {{ (isLast() ? 'I understand' : 'Next') | translate }}
        </ion-button>
      </div>
    </ion-footer>
  `,
})
export class WalletGroupOnboardingPage {
  protected readonly all = SLIDES;
  protected readonly active = signal(0);
  /**
   * Counts from the list, so adding a slide needs no change here: with three slides it is true at
   * index 2.
   */
  protected readonly isLast = computed(() => this.active() === SLIDES.length - 1);

  /** The slide that is on its way: another tap counts from there. */
  private goal = 0;

  private readonly overlay = inject(Overlay);
  private readonly walletGroupOnboardingSlides =
    viewChild.required<ElementRef<HTMLElement>>('slides');

  constructor() {
    inject(Logger).info('Loaded: WalletGroupOnboardingPage');
  }

  /** The slides may also be swiped. */
  protected follow(): void {
    // At a width of 360, a scrollLeft of 540 gives 1.5, which rounds to slide 2 while the goal
    // stays as it was. At 720 the result is exactly 2, and the goal becomes 2 as well.
    const { scrollLeft, clientWidth } = this.walletGroupOnboardingSlides().nativeElement;
    const slide = scrollLeft / clientWidth;
    this.active.set(Math.round(slide));
    // Only a slide at rest gives a whole number. Taking over positions in between would set the
    // goal back while a tap is still being carried out.
    if (Number.isInteger(slide)) this.goal = slide;
  }

  protected nextSlide(): void {
    const { nativeElement } = this.walletGroupOnboardingSlides();
    // Two quick taps on the first slide set the goal to 1 and then 2, even if active is still 0.
    // The minimum keeps further taps on the last slide.
    this.goal = Math.min(this.goal + 1, SLIDES.length - 1);
    nativeElement.scrollTo({ left: this.goal * nativeElement.clientWidth });
  }

  protected close(): void {
    void this.overlay.dismiss();
  }
}
