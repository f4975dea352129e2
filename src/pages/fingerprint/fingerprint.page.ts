import { Component, inject, signal } from '@angular/core';
import { IonButton, IonContent } from '@ionic/angular';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { Overlay } from '../../providers/overlay/overlay';
import { TouchIdErrors, TouchIdProvider } from '../../providers/touchid/touchid.provider';
import { TwcErrorProvider } from '../../providers/twc-error/twc-error.provider';

/** The lock screen that opens by the finger or the face that the phone knows. */
@Component({
  selector: 'page-fingerprint',
  imports: [IonButton, IonContent, TranslatePipe],
  template: `
    <ion-content>
      <div class="column">
        <div class="logo"><img src="assets/img/app/fernwick-logo.svg" alt="Fernwick" /></div>
        <h2>{{ 'Unlock App' | translate }}</h2>
        @if (advice(); as advice) {
          <p role="alert">{{ advice }}</p>
        }
        <ion-button (click)="checkFingerprint()">{{ 'Scan again' | translate }}</ion-button>
      </div>
    </ion-content>
  `,
  host: { class: 'ion-page picture-page' },
})
export class FingerprintModalPage {
  private readonly overlay = inject(Overlay);
  private readonly touchId = inject(TouchIdProvider);
  private readonly twcError = inject(TwcErrorProvider);

  /** For an owner whom no further try would let in. */
  protected readonly advice = signal('');

  constructor() {
    void this.checkFingerprint();
  }

  async checkFingerprint(): Promise<void> {
    try {
      await this.touchId.check();
    } catch (error) {
      // Otherwise not recognised, or cancelled: the phone has said so, and the app stays locked.
      const isStuck = (error as Error).message === TouchIdErrors.noScreenLock;
      this.advice.set(isStuck ? this.twcError.msg(error) : '');
      return;
    }
    await this.overlay.dismiss();
  }
}
