import { Component, inject } from '@angular/core';
import { IonButton, IonContent } from '@ionic/angular';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { Overlay } from '../../providers/overlay/overlay';
import { TouchIdProvider } from '../../providers/touchid/touchid.provider';

/** The lock screen that opens by the finger or the face that the phone knows. */
@Component({
  selector: 'page-fingerprint',
  imports: [IonButton, IonContent, TranslatePipe],
  template: `
    <ion-content>
      <div class="column">
        <div class="logo"><img src="assets/img/app/fernwick-logo.svg" alt="Fernwick" /></div>
        <h2>{{ 'Unlock App' | translate }}</h2>
        <ion-button (click)="checkFingerprint()">{{ 'Scan again' | translate }}</ion-button>
      </div>
    </ion-content>
  `,
  host: { class: 'ion-page picture-page' },
})
export class FingerprintModalPage {
  private readonly overlay = inject(Overlay);
  private readonly touchId = inject(TouchIdProvider);

  constructor() {
    void this.checkFingerprint();
  }

  async checkFingerprint(): Promise<void> {
    try {
      await this.touchId.check();
    } catch {
      // Not recognised, or cancelled: the phone has said so, and the app stays locked.
      return;
    }
    await this.overlay.dismiss();
  }
}
