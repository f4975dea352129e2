/*
 * Lists the wallets and opens one kind of layer per button: modal, sheet, popover, busy notice,
 * dialog or lock. A tap on a wallet only publishes OpenWallet, and the navigation is left to
 * whoever listens. Two layers give something back: the search modal's result goes to the output
 * element, and the sheet's answer sets balanceHidden on the shared WALLETS, which the wallet
 * details show too.
 */
import { Component, inject, signal } from '@angular/core';
import {
  IonButton,
  IonContent,
  IonHeader,
  IonItem,
  IonList,
  IonNote,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { ActionSheetProvider } from 'src/providers/action-sheet/action-sheet.provider';
import { EventsProvider } from 'src/providers/events/events.provider';
import { LockProvider } from 'src/providers/lock/lock.provider';
import { OnGoingProcessProvider } from 'src/providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from 'src/providers/overlay/overlay.provider';
import { PopupProvider } from 'src/providers/popup/popup.provider';
import { WALLETS } from './wallets';

/** The wallets, and a button for each layer that can lie over them. */
@Component({
  selector: 'page-home',
  imports: [IonButton, IonContent, IonHeader, IonItem, IonList, IonNote, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar><ion-title>Wallets</ion-title></ion-toolbar>
    </ion-header>
    <ion-content>
      <ion-list>
        @for (wallet of wallets; track wallet) {
          <ion-item button (click)="events.publish('OpenWallet', wallet)">
            {{ wallet.name }}
            <ion-note slot="end">
              {{ wallet.balanceHidden ? 'Hidden' : wallet.cachedStatus?.totalBalanceStr }}
            </ion-note>
          </ion-item>
        }
      </ion-list>
      <ion-button (click)="openSearch()">Search</ion-button>
      <ion-button (click)="openFinish()">Finish</ion-button>
      <ion-button (click)="openSheet()">Sheet</ion-button>
      <ion-button (click)="openList()">List</ion-button>
      <ion-button (click)="openBusy()">Busy</ion-button>
      <ion-button (click)="openDialog()">Dialog</ion-button>
      <ion-button (click)="lock.lock('PinModalPage', { action: 'checkPin' })">Lock</ion-button>
      <output>{{ found() }}</output>
    </ion-content>
  `,
})
export class HomePage {
  protected readonly events = inject(EventsProvider);
  protected readonly lock = inject(LockProvider);
  protected readonly wallets = WALLETS;
  protected readonly found = signal<string | undefined>(undefined);
  private readonly busy = inject(OnGoingProcessProvider);
  private readonly popup = inject(PopupProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly sheets = inject(ActionSheetProvider);

  protected async openSearch(): Promise<void> {
    // Waits until the modal is gone. First result in SearchTxModalPage dismisses with 'txid', so
    // found becomes 'txid'; closing without data clears an earlier result.
    const { data } = await this.overlays.openModal('SearchTxModalPage').closed;
    this.found.set(data);
  }

  protected openFinish(): void {
    // With backdropDismiss off, a tap beside the modal does not close it, which leaves the OK
    // button of FinishModalPage.
    const options = { cssClass: 'finish-modal', backdropDismiss: false };
    this.overlays.openModal('FinishModalPage', { finishText: 'Payment Sent' }, options);
  }

  protected openSheet(): void {
    const sheet = this.sheets.createInfoSheet('sensitive-info');
    void sheet.present();
    // present is not awaited, so this handler is in place before the sheet can be dismissed.
    sheet.onDidDismiss((hidden) => {
      // Yes in InfoSheetComponent gives true and hides every balance. A sheet closed without an
      // answer gives undefined, which !! turns into false, so the balances show again.
      for (const wallet of this.wallets) wallet.balanceHidden = !!hidden;
    });
  }

  protected openList(): void {
    // The same page as in openSearch, but in a popover and with its result ignored.
    this.overlays.openPopover('SearchTxModalPage');
  }

  protected openBusy(): void {
    // No code on this page ends the busy state; tests reach the same provider as providers.busy.
    this.busy.set('signingTx');
  }

  protected openDialog(): void {
    void this.popup.showAlert('Delete wallet?');
  }
}
