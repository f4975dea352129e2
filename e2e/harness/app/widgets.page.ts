/*
 * Puts the shared components and directives on one page, and writes what they report into an
 * output element. The search bar, the visibility and long press directives and the slider all call
 * log, so a test can read the order of events as text. The search bar and scrolled-into-view share
 * the page's ion-content as their scroll area. The wallets are made for this page alone, so
 * changing them leaves WALLETS as it is.
 */
import { Component, signal } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonFooter,
  IonHeader,
  IonItem,
  IonList,
  IonToolbar,
} from '@ionic/angular';
import { ActionCardComponent } from 'src/components/action-card/action-card.component';
import { BackButtonComponent } from 'src/components/back-button/back-button.component';
import { GravatarPage } from 'src/components/gravatar/gravatar';
import { LabelTip } from 'src/components/label-tip/label-tip.component';
import { SearchBarComponent } from 'src/components/search-bar/search-bar.component';
import { WalletItemContent } from 'src/components/wallet-item-content/wallet-item-content';
import { CopyToClipboard } from 'src/directives/copy-to-clipboard/copy-to-clipboard';
import { LongPress } from 'src/directives/long-press/long-press';
import { NoLowFee } from 'src/directives/no-low-fee/no-low-fee';
import { ScrolledIntoView } from 'src/directives/scrolled-into-view/scrolled-into-view';
import { SlideToAcceptPage } from 'src/pages/slide-to-accept/slide-to-accept.page';
import type { Widgets } from '../door';
import { createWallet } from './wallets';

/**
 * Shared by two wallets below. Rent spreads it into a copy with '1.50 ETH' and no
 * totalBalanceAlternative, while alternativeIsoCode stays 'USD'; the long-named wallet uses the
 * object itself.
 */
const STATUS = {
  totalBalanceStr: '4,417.23456 NVX',
  availableBalanceSat: 44172345600,
  totalBalanceAlternative: '1,027.16',
  alternativeIsoCode: 'USD',
};

/** Shared components and directives at work. */
@Component({
  selector: 'page-widgets',
  imports: [
    ActionCardComponent,
    BackButtonComponent,
    CopyToClipboard,
    GravatarPage,
    IonButton,
    IonButtons,
    IonContent,
    IonFooter,
    IonHeader,
    IonItem,
    IonList,
    IonToolbar,
    LabelTip,
    LongPress,
    NoLowFee,
    ScrolledIntoView,
    SearchBarComponent,
    SlideToAcceptPage,
    WalletItemContent,
  ],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <search-bar
          placeholder="Search Gift Cards"
          [scrollArea]="content"
          (search)="log('search ' + valueOf($event))"
        />
      </ion-toolbar>
    </ion-header>
    <ion-content #content>
      <ion-list>
        @for (wallet of wallets; track wallet) {
          <ion-item button detail="false"><wallet-item-content [wallet]="wallet" /></ion-item>
        }
      </ion-list>
      <label-tip type="info">
        <span label-tip-title>What is a derivation path?</span>
        <p label-tip-body>
          It tells where a wallet's keys begin. Leave it as it is if you are not sure.
          <a class="label-tip-link" href="#">Learn more</a>
        </p>
      </label-tip>
      <label-tip type="warn">
        <span label-tip-title>Needs Backup</span>
        <p label-tip-body>Without the recovery phrase, this money is lost with the phone.</p>
      </label-tip>
      <label-tip type="danger" class="no-arrowhead" header="no-header">
        <p label-tip-body>Nobody can restore a deleted wallet.</p>
      </label-tip>
      <action-card>
        <div action-card-title>Create a wallet</div>
        <div action-card-body>Keep your own keys, alone or together with others.</div>
        <div action-card-button>Get started</div>
      </action-card>
      <div
        class="block"
        scrolled-into-view
        [scrollArea]="content"
        (viewEnter)="log('seen')"
        (longPress)="log('long press')"
      >
        <gravatar email="ann@example.com" name="Ann" [height]="35" [width]="35" />
      </div>
      <div class="actions">
        <ion-button copy-to-clipboard="bc1qxy2kgdygjrsqtzq2n0yrf2493p83kkfjhx0wlh">Copy</ion-button>
        <ion-button no-low-fee>Top up</ion-button>
      </div>
      <output>{{ entries().join() }}</output>
    </ion-content>
    <ion-footer>
      <page-slide-to-accept
        buttonText="Slide to send"
        [disabled]="disabled()"
        (slideDone)="log('sent')"
      />
    </ion-footer>
  `,
})
export class WidgetsPage implements Widgets {
  /**
   * Public and writable, as the Widgets interface promises: a test sets it to switch the slider
   * off or on.
   */
  readonly disabled = signal(false);
  /**
   * Joined by commas in the template: 'seen' and then 'sent' read 'seen,sent'.
   */
  protected readonly entries = signal<string[]>([]);
  /**
   * Each wallet brings out another case of wallet-item-content: a long name, a last known balance
   * without a status, a status without an alternative amount, and a hidden balance on testnet.
   */
  readonly wallets = [
    createWallet('Savings of the whole family for the house by the lake', {
      credentials: { walletId: 'shared', m: 2, n: 3 },
      // Incomplete and yet with a cachedStatus, so the item has to deal with both at once.
      isComplete: () => false,
      cachedStatus: STATUS,
    }),
    createWallet('Everyday', { coin: 'btc', lastKnownBalance: '0.00 BTC' }),
    createWallet('Rent', {
      coin: 'eth',
      credentials: { walletId: 'rent', m: 1, n: 2 },
      cachedStatus: { ...STATUS, totalBalanceStr: '1.50 ETH', totalBalanceAlternative: undefined },
    }),
    createWallet('Trials', { coin: 'bch', network: 'testnet', balanceHidden: true }),
  ];

  protected log(entry: string): void {
    // Makes a new array, because a signal compares by identity: pushing into the old one and
    // returning it would not update the output.
    this.entries.update((entries) => [...entries, entry]);
  }

  /**
   * Templates can't cast, so the narrowing of the event's target happens here. The target must
   * have a value, as the search bar's event does: with 'abc' in it, the log gets 'search abc'.
   */
  protected valueOf({ target }: Event): string {
    return (target as HTMLInputElement).value;
  }
}
