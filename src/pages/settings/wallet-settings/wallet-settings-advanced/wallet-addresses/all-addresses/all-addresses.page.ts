/*
 * Shows the addresses that its opener passes in, a part at a time, and can send them by mail from
 * a phone. One counter, `shown`, limits both lists together, and the infinite scroll raises it
 * until everything is drawn. The mail doesn't depend on that counter: it takes the complete lists,
 * even if only the first part was scrolled into view.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonFooter,
  IonHeader,
  IonInfiniteScroll,
  IonInfiniteScrollContent,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import type { CoinCode } from 'wallet-client';
import { BarCloseButton } from '../../../../../../components/bar-close-button/bar-close-button.component';
import { wait } from '../../../../../../models/wait';
import { TranslatePipe } from '../../../../../../pipes/translate.pipe';
import { AppProvider } from '../../../../../../providers/app/app.provider';
import { OnGoingProcessProvider } from '../../../../../../providers/on-going-process/on-going-process.provider';
import { Overlay } from '../../../../../../providers/overlay/overlay';
import { PlatformProvider } from '../../../../../../providers/platform/platform.provider';
import { ShareByEmailProvider } from '../../../../../../providers/share-by-email/share-by-email.provider';
import { AddressListComponent, FundedAddress, UnusedAddress } from '../address-list.component';

/** Lines that are added whenever the end comes near. */
const PART = 100;

/** All main addresses of a wallet, which phones can mail. */
@Component({
  selector: 'page-all-addresses',
  imports: [
    AddressListComponent,
    BarCloseButton,
    IonButton,
    IonButtons,
    IonContent,
    IonFooter,
    IonHeader,
    IonInfiniteScroll,
    IonInfiniteScrollContent,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start">
          <bar-close-button (click)="dismiss()" />
        </ion-buttons>
        <ion-title>{{ 'All addresses' | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <address-list [coin]="coin()" [withBalance]="shownFunded()" [noBalance]="shownUnused()" />
      @if (shown() < allAddresses().length) {
        <ion-infinite-scroll (ionInfinite)="showMore($event.target)">
          <ion-infinite-scroll-content />
        </ion-infinite-scroll>
      }
    </ion-content>
    @if (isPhoneShell && allAddresses().length) {
      <ion-footer>
        <div class="actions">
          <ion-button (click)="sendByEmail()">
            {{ 'Send addresses by email' | translate }}
          </ion-button>
        </div>
      </ion-footer>
    }
  `,
})
export class AllAddressesPage {
  readonly noBalance = input.required<readonly UnusedAddress[]>();
  readonly withBalance = input.required<readonly FundedAddress[]>();
  readonly coin = input.required<CoinCode>();
  readonly walletName = input.required<string>();

  private readonly app = inject(AppProvider);
  private readonly email = inject(ShareByEmailProvider);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly overlay = inject<Overlay<void>>(Overlay);

  protected readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  /**
   * Unused addresses come first here, while the page draws the funded ones first. The order
   * matters only for the mail; the template needs just the length.
   */
  protected readonly allAddresses = computed(() => [...this.noBalance(), ...this.withBalance()]);
  protected readonly shown = signal(PART);
  /**
   * Funded addresses use up the count first, and the unused ones get what is left. With 130 funded
   * and 250 unused, a count of 100 shows 100 and 0, 200 shows 130 and 70, and 400 shows all 380.
   */
  protected readonly shownFunded = computed(() => this.withBalance().slice(0, this.shown()));
  /**
   * The lower bound of 0 is needed because `slice` counts a negative end from the back: with 100
   * shown and 130 funded, an end of -30 would give all unused addresses but the last 30 instead of
   * none.
   */
  protected readonly shownUnused = computed(() =>
    this.noBalance().slice(0, Math.max(0, this.shown() - this.withBalance().length)),
  );

  protected dismiss(): void {
    void this.overlay.dismiss();
  }

  /**
   * `complete` ends the loading state of the scroll element, which otherwise wouldn't ask for the
   * next part. Once the count reaches the total, the template removes that element.
   */
  protected async showMore(loading: { complete(): Promise<void> }): Promise<void> {
    this.shown.update((count) => count + PART);
    await loading.complete();
  }

  protected async sendByEmail(): Promise<void> {
    this.onGoingProcess.set('sendingByEmail');
    // Lets the busy indicator appear.
    await wait(0);
    // Cleared before sharing, so the indicator neither covers what the share opens nor stays
    // behind if it fails.
    this.onGoingProcess.clear();
    const { nameCase } = this.app.info;
    // A missing path becomes an empty text instead of the word null. `createdOn` exists only on
    // unused addresses, so `in` tells the two kinds apart, and a funded address ends without a
    // time.
    const lines = this.allAddresses().map(
      (entry) =>
        `* ${entry.address} ${entry.path ?? ''} ${formatDate('createdOn' in entry ? entry.createdOn : undefined)}`,
    );
    const body = [
      `${nameCase} Wallet "${this.walletName()}" Addresses`,
      '  Only Main Addresses are  shown.',
      '',
      '',
      ...lines,
    ].join('\n');
    await this.email.share({ subject: `${nameCase} Addresses`, body });
  }
}

/** Empty for an address with funds, as the service doesn't tell when that was made. */
function formatDate(seconds?: number): string {
  // An undefined time becomes NaN and so an invalid date, for which `toJSON` gives null where
  // `toISOString` would throw. A time of 0 is valid and gives the start of 1970, as `??` doesn't
  // replace it.
  return new Date((seconds ?? NaN) * 1000).toJSON() ?? '';
}
