import { Component, OnInit } from '@angular/core';
import { IonButton, IonIcon, IonItem, IonItemDivider } from '@ionic/angular';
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

const SECTIONS: { coin: Wallet['coin']; title: string }[] = [
  { coin: 'btc', title: translatable('Bitcoin Wallets') },
  { coin: 'nvx', title: translatable('Norvane Wallets') },
  { coin: 'bch', title: translatable('Bitcoin Cash Wallets') },
  { coin: 'eth', title: translatable('Ethereum Wallets') },
];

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
  protected sections: { coin: Wallet['coin']; title: string; wallets: Wallet[] }[] = [];

  ngOnInit(): void {
    this.sections = SECTIONS.map((section) => ({
      ...section,
      wallets: this.params.wallets.filter(({ coin }) => coin === section.coin),
    })).filter(({ wallets }) => wallets.length);
  }
}
