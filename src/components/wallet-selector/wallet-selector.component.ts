/*
 * Groups the wallets it is given by coin and lists each group under a heading in an action sheet.
 * The groups are made once, at initialisation, from the params of the sheet's parent class. A tap
 * on a wallet dismisses the sheet with that wallet as the answer, and the back button dismisses it
 * without one. If no group is left, the template shows its message for an empty list instead.
 */
import { Component, OnInit } from '@angular/core';
import { IonButton, IonIcon, IonItem, IonItemDivider } from '@ionic/angular';
import type { CoinCode } from 'wallet-client';
import { translatable } from '../../models/translatable';
import type { Wallet } from '../../models/wallet';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { ActionSheetParent } from '../action-sheet/action-sheet-parent';
import { ActionSheetComponent } from '../action-sheet/action-sheet.component';
import { WalletItemContent } from '../wallet-item-content/wallet-item-content';

export interface WalletSelectorParams {
  wallets: Wallet[];
  /** The wallet in use. It looks like every other. */
  selectedWalletId?: string | null;
  /** Shown as it is. */
  title: string;
}

/** In the order in which they are shown. */
const TITLES: Record<CoinCode, string> = translatable({
  btc: 'Bitcoin Wallets',
  nvx: 'Norvane Wallets',
  bch: 'Bitcoin Cash Wallets',
  eth: 'Ethereum Wallets',
});

/** Asks for one of some wallets. */
@Component({
  selector: 'wallet-selector',
  imports: [
    ActionSheetComponent,
    IonButton,
    IonIcon,
    IonItem,
    IonItemDivider,
    TranslatePipe,
    WalletItemContent,
  ],
  template: `
    <action-sheet [label]="params.title">
      <header>
        <ion-button
          fill="clear"
          color="medium"
          [attr.aria-label]="'Back' | translate"
          (click)="dismiss()"
        >
          <ion-icon slot="icon-only" name="tab-button-back" />
        </ion-button>
        <h2>{{ params.title }}</h2>
      </header>
      @for (section of sections; track section.coin) {
        <ion-item-divider role="heading" aria-level="2">{{
          section.title | translate
        }}</ion-item-divider>
        @for (wallet of section.wallets; track wallet) {
          <ion-item button detail="false" (click)="dismiss(wallet)">
            <wallet-item-content [wallet]="wallet" />
          </ion-item>
        }
      } @empty {
        <p class="bad">{{ 'No wallets available' | translate }}</p>
      }
    </action-sheet>
  `,
})
export class WalletSelectorComponent
  extends ActionSheetParent<Wallet, WalletSelectorParams>
  implements OnInit
{
  /**
   * A snapshot of the params: a wallet added to their list later doesn't appear in an open sheet.
   */
  protected sections: { coin: string; title: string; wallets: Wallet[] }[] = [];

  /**
   * Walks the coins rather than the wallets, so the order of TITLES decides the order of the
   * groups, while a group keeps the order of the list. Given Rent (eth), Zoo (nvx) and Ants (nvx),
   * the result is nvx with Zoo and Ants, then eth with Rent; btc and bch have a length of 0 and
   * drop out, so no heading stands without a wallet.
   */
  ngOnInit(): void {
    this.sections = Object.entries(TITLES)
      .map(([coin, title]) => ({
        coin,
        title,
        wallets: this.params.wallets.filter((wallet) => wallet.coin === coin),
      }))
      .filter(({ wallets }) => wallets.length);
  }
}
