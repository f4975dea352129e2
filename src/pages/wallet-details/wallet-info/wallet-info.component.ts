import { Component, input } from '@angular/core';
import { IonSpinner } from '@ionic/angular';
import type { Wallet } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';

/** What sort of wallet it is, in a line of icons, and whether it is being refreshed. */
@Component({
  selector: 'wallet-info',
  imports: [IonSpinner, TranslatePipe],
  templateUrl: './wallet-info.component.html',
})
export class WalletInfoComponent {
  readonly wallet = input.required<Wallet>();
  readonly busy = input(false);
}
