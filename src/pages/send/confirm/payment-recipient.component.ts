import { Component, input, model } from '@angular/core';
import { IonIcon, IonItem, IonLabel } from '@ionic/angular';
import { chevronDown, chevronUp, lockClosed, lockOpen } from 'ionicons/icons';
import { GravatarPage } from '../../../components/gravatar/gravatar';
import { ShortAddress } from '../../../components/short-address/short-address.component';
import { CopyToClipboard } from '../../../directives/copy-to-clipboard/copy-to-clipboard';
import { LongPress } from '../../../directives/long-press/long-press';
import { WalletCoin } from '../../../directives/wallet-coin/wallet-coin';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import type { PaymentRecord } from './payment-record';

/** The lines that say whom a payment goes to. */
@Component({
  selector: 'payment-recipient',
  imports: [
    CopyToClipboard,
    GravatarPage,
    IonIcon,
    IonItem,
    IonLabel,
    LongPress,
    ShortAddress,
    TranslatePipe,
    WalletCoin,
  ],
  templateUrl: './payment-recipient.component.html',
})
export class PaymentRecipient {
  readonly tx = input.required<PaymentRecord>();
  /** Of the user's own wallet that is paid. */
  readonly balance = input<string>();
  /** A contact is shown by the address, not by the name. */
  readonly showAddress = model.required<boolean>();
  /** Lists the recipients, if there are several. */
  readonly showMultiplesOutputs = model.required<boolean>();

  protected readonly icons = { chevronDown, chevronUp, lockClosed, lockOpen };

  protected toggleAddress(): void {
    this.showAddress.update((shown) => !shown);
  }

  protected toggleOutputs(): void {
    this.showMultiplesOutputs.update((shown) => !shown);
  }
}
