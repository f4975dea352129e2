import { Component, input } from '@angular/core';
import { IonButton, IonCard } from '@ionic/angular';
import { QrCodeComponent } from '../../../components/qr-code/qr-code.component';
import { CopyToClipboard } from '../../../directives/copy-to-clipboard/copy-to-clipboard';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import type { ReceiveAddress } from '../receive-address';

/** A receive address as a QR code, which copies its text when tapped. What it holds stands above. */
@Component({
  selector: 'address-qr',
  imports: [CopyToClipboard, IonButton, IonCard, QrCodeComponent, TranslatePipe],
  template: `
    @if (text(); as text) {
      <ion-card class="address-code" [class.changing]="receive().playAnimation()">
        <ng-content />
        <button
          type="button"
          hide-toast="true"
          [copy-to-clipboard]="text"
          [attr.aria-label]="'Copy to clipboard' | translate"
          (copied)="receive().showFullAddr(text)"
        >
          <qr-code [value]="text" />
        </button>
      </ion-card>
    } @else if (receive().newAddressError()) {
      <div class="state">
        <img src="assets/img/ghost-straight-face.svg" width="200" height="160" alt="" />
        <h2>{{ 'Something goes wrong...' | translate }}</h2>
        <ion-button [disabled]="receive().loading()" (click)="receive().setAddress(true)">
          {{ 'Generate New Address' | translate }}
        </ion-button>
      </div>
    } @else {
      <ion-card class="address-code waiting">...</ion-card>
    }
  `,
})
export class AddressQrComponent {
  readonly receive = input.required<ReceiveAddress>();
  /** The address, or what else the code tells the payer. Empty until there is one. */
  readonly text = input.required<string>();
}
