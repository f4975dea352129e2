import { Component, inject, input, signal } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonSearchbar,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { close } from 'ionicons/icons';
import { SearchName } from '../../../directives/search-name/search-name';
import type { Wallet } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { Overlay } from '../../../providers/overlay/overlay';
import { TransferToPage } from '../transfer-to/transfer-to.page';

/**
 * Adds one of the user's wallets or contacts to those who are paid at once. Publishes `addRecipient`
 * when the amount is known too, and closes.
 */
@Component({
  selector: 'page-transfer-to-modal',
  imports: [
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonSearchbar,
    IonTitle,
    IonToolbar,
    SearchName,
    TransferToPage,
    TranslatePipe,
  ],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start">
          <ion-button [attr.aria-label]="'Close' | translate" (click)="close()">
            <ion-icon slot="icon-only" [icon]="closeIcon" aria-hidden="true" />
          </ion-button>
        </ion-buttons>
        <ion-title>{{ 'Transfer to' | translate }}</ion-title>
      </ion-toolbar>
      <ion-toolbar>
        <ion-searchbar
          [placeholder]="'Search Wallets or Contacts' | translate"
          [debounce]="0"
          (ionInput)="search.set($event.detail.value ?? '')"
        />
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <page-transfer-to
        [wallet]="wallet()"
        [searchInput]="search()"
        [useAsModal]="true"
        [showB]="false"
      />
    </ion-content>
  `,
})
export class TransferToModalPage {
  /** The one that pays. */
  readonly wallet = input.required<Wallet>();

  protected readonly closeIcon = close;
  protected readonly search = signal('');
  private readonly overlay = inject(Overlay);

  protected close(): void {
    void this.overlay.dismiss();
  }
}
