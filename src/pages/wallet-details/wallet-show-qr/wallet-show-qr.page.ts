/*
 * Hands the wallet to a `ReceiveAddress`, which looks after the address, and starts it when the
 * page is about to be shown.
 */
import { Component, inject, input } from '@angular/core';
import { IonButtons, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';
import { BarCloseButton } from '../../../components/bar-close-button/bar-close-button.component';
import type { Wallet } from '../../../models/wallet';
import { Overlay } from '../../../providers/overlay/overlay';
import { AddressQrComponent } from '../../receive/address-qr/address-qr.component';
import { ReceiveAddress } from '../../receive/receive-address';

/** The address of a wallet as a QR code, in a popover with the class `qrPop`. */
@Component({
  selector: 'page-wallet-show-qr',
  imports: [AddressQrComponent, BarCloseButton, IonButtons, IonHeader, IonTitle, IonToolbar],
  templateUrl: './wallet-show-qr.page.html',
})
export class WalletShowQrPage {
  readonly wallet = input.required<Wallet>();

  protected readonly overlay = inject(Overlay);
  /**
   * Given the signal and not its value: a required input can't be read yet while the fields are
   * being set up.
   */
  protected readonly receive = new ReceiveAddress(this.wallet);

  ionViewWillEnter(): void {
    // Not done in the constructor, where the wallet is still missing.
    this.receive.enter();
  }
}
