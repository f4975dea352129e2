/*
 * Frames the list of wallets and contacts with a title, a close button and a search field. What is
 * typed goes into one signal and from there, without delay, into the list as its filter. Since
 * `useAsModal` is set, the list itself opens the amount page, publishes the result and dismisses
 * the overlay. What is left to this class is the search text and closing without a choice.
 */
import { Component, inject, input, signal } from '@angular/core';
import {
  IonButtons,
  IonContent,
  IonHeader,
  IonSearchbar,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { BarCloseButton } from '../../../components/bar-close-button/bar-close-button.component';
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
    BarCloseButton,
    IonButtons,
    IonContent,
    IonHeader,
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
          <bar-close-button (click)="close()" />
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

  protected readonly search = signal('');
  /**
   * Required here, though optional in the embedded list, which can also stand in an ordinary page.
   */
  private readonly overlay = inject(Overlay);

  /**
   * Nothing is published on this way out, so the recipients collected so far stay as they are.
   */
  protected close(): void {
    void this.overlay.dismiss();
  }
}
