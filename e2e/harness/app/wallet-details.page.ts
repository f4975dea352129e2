/*
 * Shows the name and balance of the wallet whose tabs it lies in. It takes the id from the
 * surrounding WalletTabsPage, so it can be created only inside one, and Close dismisses the whole
 * modal with all its tabs.
 */
import { Component, inject } from '@angular/core';
import { IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';
import { Overlay } from 'src/providers/overlay/overlay';
import type { WalletDetails } from '../door';
import { WALLETS } from './wallets';
import { WalletTabsPage } from './wallet-tabs.page';

@Component({
  selector: 'page-wallet-details',
  imports: [IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-title>{{ wallet.name }}</ion-title>
        <ion-buttons slot="end">
          <ion-button (click)="walletModal.dismiss()">Close</ion-button>
        </ion-buttons>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <h1>{{ wallet.balanceHidden ? 'Hidden' : wallet.cachedStatus?.totalBalanceStr }}</h1>
    </ion-content>
  `,
})
export class WalletDetailsPage implements WalletDetails {
  /**
   * Read once, at creation, so the tabs page must have its walletId by then, and a later change is
   * not followed. The id must belong to an entry of WALLETS, such as 'savings'.
   */
  private readonly walletId = inject(WalletTabsPage).walletId();
  readonly wallet = WALLETS.find(({ credentials }) => credentials.walletId === this.walletId)!;
  protected readonly walletModal = inject(Overlay);
}
