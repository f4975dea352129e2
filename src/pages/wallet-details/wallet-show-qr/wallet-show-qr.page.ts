import { Component, inject, input } from '@angular/core';
import { IonButton, IonButtons, IonHeader, IonIcon, IonTitle, IonToolbar } from '@ionic/angular';
import { close } from 'ionicons/icons';
import type { Wallet } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { Overlay } from '../../../providers/overlay/overlay';
import { AddressQrComponent } from '../../receive/address-qr/address-qr.component';
import { ReceiveAddress } from '../../receive/receive-address';

/** The address of a wallet as a QR code, in a popover with the class `qrPop`. */
@Component({
  selector: 'page-wallet-show-qr',
  imports: [
    AddressQrComponent,
    IonButton,
    IonButtons,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './wallet-show-qr.page.html',
})
export class WalletShowQrPage {
  readonly wallet = input.required<Wallet>();

  protected readonly icons = { close };
  protected readonly overlay = inject(Overlay);
  protected readonly receive = new ReceiveAddress(this.wallet);

  ionViewWillEnter(): void {
    this.receive.enter();
  }
}
