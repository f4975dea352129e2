/*
 * Shows an action sheet for one text from outside, with a heading and rows that depend on the
 * text's type. `ngOnInit` takes the request out of `params` and fills the fields that the template
 * reads. A tapped action goes through `choose()`, which picks the value to hand on, to `close()`,
 * which reports it together with the coin. The copy row stays off that path, as its directive
 * copies `text` by itself. For a private key the privacy screen is covered on opening, and
 * uncovered on destruction with the same component as its token.
 */
import { Component, OnDestroy, OnInit, inject } from '@angular/core';
import { IonButton, IonIcon, IonItem, IonItemDivider, IonLabel, IonList } from '@ionic/angular';
import type { CoinCode } from 'wallet-client';
import { coins } from 'wallet-client/coins';
import { CopyToClipboard } from '../../directives/copy-to-clipboard/copy-to-clipboard';
import { translatable } from '../../models/translatable';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { PrivacyScreen } from '../../platform/privacy-screen/privacy-screen';
import type { MenuResult } from '../../providers/action-sheet/action-sheet.provider';
import { AddressProvider } from '../../providers/address/address.provider';
import { Logger } from '../../providers/logger/logger';
import { PlatformProvider } from '../../providers/platform/platform.provider';
import { ActionSheetParent } from '../action-sheet/action-sheet-parent';
import { ActionSheetComponent } from '../action-sheet/action-sheet.component';

/** A text from outside that has more than one use. */
export interface MenuRequest {
  /**
   * Kept whole beside the shortened `text`, because the payment page gets it unshortened.
   */
  data: string;
  /**
   * Each type needs an entry in `KINDS`, or the `Record` there doesn't compile.
   */
  type: 'url' | 'bitcoinAddress' | 'ethereumAddress' | 'text' | 'privateKey';
  /** The coin of an address. */
  coin?: CoinCode;
  /** The text comes from the clipboard: a private key needn't be copied there. */
  fromHomeCard?: boolean;
}

/**
 * `redirTo` also tracks the rows in the template's loop, so it has to be unique within a list.
 * Null is left out of it, as that is what the Close button reports.
 */
interface Action {
  redirTo: NonNullable<MenuResult['redirTo']>;
  text: string;
  /**
   * The middle of a file name: 'send-alt' loads assets/img/icon-send-alt.svg.
   */
  icon: string;
}

const WEBSITE: Action[] = [
  { redirTo: 'OpenExternalLink', text: translatable('Open website'), icon: 'link-external' },
];
/**
 * The two rows hand on different values: the contact gets the bare address, the payment the whole
 * `data`.
 */
const ADDRESS: Action[] = [
  { redirTo: 'AddressBookPage', text: translatable('Add as a contact'), icon: 'contacts' },
  { redirTo: 'AmountPage', text: translatable('Send payment to this address'), icon: 'send-alt' },
];
const PRIVATE_KEY: Action[] = [
  { redirTo: 'PaperWalletPage', text: translatable('Sweep paper wallet'), icon: 'import' },
];

/**
 * `{coinName}` is filled in by the template. The empty list of `text` leaves just the copy row and
 * Close, or Close alone if the request is `fromHomeCard`.
 */
const KINDS: Record<MenuRequest['type'], { heading: string; actions: Action[] }> = {
  url: { heading: translatable('Website'), actions: WEBSITE },
  bitcoinAddress: { heading: translatable('{coinName} Address'), actions: ADDRESS },
  ethereumAddress: { heading: translatable('{coinName} Address'), actions: ADDRESS },
  text: { heading: translatable('Text'), actions: [] },
  privateKey: { heading: translatable('Private Key'), actions: PRIVATE_KEY },
};

/** Asks what to do with a text from outside. */
@Component({
  selector: 'incoming-data-menu',
  imports: [
    ActionSheetComponent,
    CopyToClipboard,
    IonButton,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  template: `
    @let heading = kind.heading | translate: { coinName };
    <action-sheet [label]="heading">
      <ion-item-divider role="heading" aria-level="2">{{ heading }}</ion-item-divider>
      <ion-list>
        <ion-item>
          @if (coin) {
            <img
              slot="start"
              class="coin"
              src="assets/img/icon-{{ coin }}-small.svg"
              [alt]="'Coin' | translate"
            />
          } @else if (type === 'url') {
            <ion-icon
              slot="start"
              src="assets/img/icon-lock-{{ https ? 'green' : 'x' }}.svg"
              aria-hidden="true"
            />
          }
          <ion-label class="code">{{ text }}</ion-label>
        </ion-item>
        @for (action of kind.actions; track action.redirTo) {
          <ion-item button detail="false" (click)="choose(action)">
            <ion-icon slot="start" src="assets/img/icon-{{ action.icon }}.svg" aria-hidden="true" />
            <ion-label>{{ action.text | translate }}</ion-label>
          </ion-item>
        }
        @if (!fromHomeCard) {
          <ion-item button detail="false" [copy-to-clipboard]="text">
            <ion-icon slot="start" src="assets/img/icon-paperclip.svg" aria-hidden="true" />
            <ion-label>{{ 'Copy to clipboard' | translate }}</ion-label>
          </ion-item>
        }
      </ion-list>
      <ion-button expand="block" fill="clear" color="danger" (click)="close(null, null)">
        {{ 'Close' | translate }}
      </ion-button>
    </action-sheet>
  `,
})
export class IncomingDataMenuComponent
  extends ActionSheetParent<MenuResult, { data: MenuRequest }>
  implements OnInit, OnDestroy
{
  protected kind!: (typeof KINDS)[MenuRequest['type']];
  protected data = '';
  /** As people see and copy it: an address without what a payment to it has to heed. */
  protected text = '';
  protected type!: MenuRequest['type'];
  protected coin?: CoinCode;
  protected coinName?: string;
  protected fromHomeCard?: boolean;
  /**
   * Picks the lock beside a website: green if true, the x icon for a plain http address.
   */
  protected https = false;

  private readonly addresses = inject(AddressProvider);
  private readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  private readonly logger = inject(Logger);
  private readonly privacyScreen = inject(PrivacyScreen);

  ngOnInit(): void {
    const { data, type, coin, fromHomeCard } = this.params.data;
    // Copies by name, unchecked by the compiler: a field renamed here alone would keep its initial
    // value. Absent optional values become undefined.
    Object.assign(this, { data, type, coin, fromHomeCard });
    // The coin decides, not the type: without a coin, `text` and `data` are the same string.
    this.text = coin ? this.addresses.extractAddress(data) : data;
    this.kind = KINDS[type];
    // The guard leaves the name undefined without a coin, where reading `.name` would throw.
    this.coinName = coin && coins[coin].name;
    this.https = type === 'url' && data.startsWith('https://');
    // Not awaited, so the menu opens even if covering fails; the failure is just logged.
    if (type === 'privateKey') this.privacyScreen.cover(this).catch(this.warn);
  }

  ngOnDestroy(): void {
    this.privacyScreen.uncover(this).catch(this.warn);
  }

  /**
   * An arrow function keeps `this` when it is passed bare to `catch`.
   */
  private readonly warn = (error: unknown): void =>
    this.logger.warn('Could not change the privacy screen:', error);

  protected choose({ redirTo }: Action): void {
    // The payment page needs what came along with the address, such as an amount; other targets
    // get what the user sees.
    this.close(redirTo, redirTo === 'AmountPage' ? this.data : this.text);
  }

  /** A website opens beside the menu, which stays; on a phone it opens in place of the app. */
  protected close(redirTo: MenuResult['redirTo'], value: string | null): void {
    const menuResult = { redirTo, value, coin: this.coin };
    if (redirTo !== 'OpenExternalLink') {
      void this.dismiss(menuResult);
      return;
    }
    // Dismissed without a result, since the next line hands the result over; passing it here too
    // would report the choice by two ways.
    if (this.isPhoneShell) void this.dismiss();
    this.dismissFunction?.(menuResult);
  }
}
