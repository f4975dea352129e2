import { Component, inject, input, output, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButton, IonFooter } from '@ionic/angular';
import { Keyboard } from '../../platform/keyboard/keyboard';
import { PlatformProvider } from '../../providers/platform/platform.provider';
import { SlideToAcceptPage } from './slide-to-accept.page';

/**
 * The foot of each page that approves a payment or a signature. On phones one slides, so that no
 * stray tap pays; elsewhere it is a button.
 */
@Component({
  selector: 'approval-footer',
  imports: [IonButton, IonFooter, SlideToAcceptPage],
  template: `
    <ion-footer [class.unready]="!buttonText()">
      @if (isPhoneShell) {
        <page-slide-to-accept
          [class.away]="hideSlideButton() || isTyping()"
          [buttonText]="buttonText()"
          [disabled]="disabled()"
          (slideDone)="approved.emit()"
        />
      } @else {
        <div class="actions">
          <ion-button [disabled]="disabled()" (click)="approved.emit()">
            {{ buttonText() }}
          </ion-button>
        </div>
      }
    </ion-footer>
  `,
})
export class ApprovalFooter {
  /**
   * Already translated: "Slide to send" on phones, "Click to send" elsewhere. Nothing shows before
   * there is one.
   */
  readonly buttonText = input<string>();
  readonly disabled = input<boolean>();
  /** Moves the sliding control out of view, as while its action runs. */
  readonly hideSlideButton = input<boolean>();
  readonly approved = output();

  protected readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  /** It would stand above the keyboard, in the way. */
  protected readonly isTyping = signal(false);
  private readonly slideButton = viewChild(SlideToAcceptPage);

  constructor() {
    const keyboard = inject(Keyboard);
    keyboard.willShow.pipe(takeUntilDestroyed()).subscribe(() => this.isTyping.set(true));
    keyboard.willHide.pipe(takeUntilDestroyed()).subscribe(() => this.isTyping.set(false));
  }

  /** With false, the user can slide again: what was approved has failed or was cancelled. */
  isConfirmed(confirmed: boolean): void {
    this.slideButton()?.isConfirmed(confirmed);
  }
}
