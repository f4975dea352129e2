/*
 * Draws a card for what the clipboard holds, from inputs its parent passes in; it fetches nothing
 * itself. The type of the parsed data picks one of two layouts: a payment with its preview, the
 * time left and a call to pay, or a single line of text. The preview comes in separately, so
 * skeleton lines hold its place until it does. Its error is compared with undefined, so even an
 * empty error text counts as a failure and hides host and amount.
 */
import { Component, computed, input } from '@angular/core';
import { IonIcon, IonSkeletonText } from '@ionic/angular';
import { lockClosed, lockOpen, walletOutline } from 'ionicons/icons';
import type { CoinCode } from 'wallet-client';
import { FormatCurrencyPipe } from '../../pipes/format-currency.pipe';
import { SatToUnitPipe } from '../../pipes/satToUnit.pipe';
import { TranslatePipe } from '../../pipes/translate.pipe';
import type {
  IncomingDataType,
  ParsedData,
} from '../../providers/incoming-data/incoming-data.provider';
import { ShortAddress } from '../short-address/short-address.component';

/** What a payment request or an invoice asks for, or why that isn't known. */
export type PaymentPreview =
  | { error: string }
  | ({ error?: undefined; host: string; verified: boolean } & (
      | { isFiat?: false; coin: CoinCode; amount: number }
      | { isFiat: true; coin: string; amount: number }
    ));

/**
 * Goes by the type alone. A BitcoinUri, for instance, is no payment here even if it names an
 * amount, and is shown as a line of text.
 */
export function isPayment({ type }: ParsedData): boolean {
  return type === 'PayPro' || type === 'InvoiceUri';
}

const COIN_ICONS: Partial<Record<IncomingDataType, string>> = {
  BitcoinUri: 'btc',
  BitcoinCashUri: 'btc',
  EthereumUri: 'eth',
};
/** Secrets, which the card doesn't show: others may look at the phone. */
const SECRETS: readonly IncomingDataType[] = ['PrivateKey', 'ImportPrivateKey'];

/** What the clipboard holds: a payment with its amount, or a line of text. */
@Component({
  selector: 'clipboard-card',
  imports: [
    FormatCurrencyPipe,
    IonIcon,
    IonSkeletonText,
    SatToUnitPipe,
    ShortAddress,
    TranslatePipe,
  ],
  template: `
    @if (isPayment()) {
      @if (payProDetailsData(); as details) {
        @if (details.error !== undefined) {
          <strong>{{ details.error }}</strong>
        } @else {
          <span class="request">
            <span class="from">
              <strong>{{ 'Payment request' | translate }}</strong>
              @if (details.host) {
                <span class="soft ellipsis">
                  {{ 'From' | translate }}:
                  <ion-icon
                    [class]="details.verified ? 'good' : 'bad'"
                    [icon]="details.verified ? icons.lockClosed : icons.lockOpen"
                    aria-hidden="true"
                  />
                  {{ details.host }}
                </span>
              }
            </span>
            <span class="sum">
              <span class="amount">
                @if (details.isFiat) {
                  {{ details.amount | formatCurrency: details.coin }}
                } @else {
                  {{ details.amount | satToUnit: details.coin }}
                }
              </span>
              @let time = remainingTimeStr();
              <span [class]="time === 'Expired' ? 'bad' : 'soft'">{{ time | translate }}</span>
            </span>
          </span>
        }
      } @else {
        <ion-skeleton-text animated />
        <ion-skeleton-text animated />
      }
      <span class="pay">
        <ion-icon [icon]="icons.walletOutline" aria-hidden="true" />
        Pay Now
      </span>
    } @else {
      <span class="line">
        @if (coin(); as coin) {
          <img class="coin" src="assets/img/currencies/{{ coin }}.svg" alt="" />
        }
        @if (isAddress()) {
          <short-address [address]="text()" />
        } @else {
          <span class="ellipsis">{{ text() }}</span>
        }
      </span>
    }
  `,
})
export class ClipboardCardPage {
  readonly validDataFromClipboard = input.required<ParsedData>();
  /** Absent while it is fetched. */
  readonly payProDetailsData = input<PaymentPreview>();
  /**
   * Must arrive untranslated: the template compares it with the English 'Expired' to colour it,
   * and translates it only for display.
   */
  readonly remainingTimeStr = input('');

  protected readonly icons = { lockClosed, lockOpen, walletOutline };
  /**
   * The call inside reaches the function of the module, not this field, which would need "this".
   */
  protected readonly isPayment = computed(() => isPayment(this.validDataFromClipboard()));
  /**
   * The capital matters: a type ending in 'Address' is drawn by the short-address element, while
   * one ending in 'Uri' stays plain text.
   */
  protected readonly isAddress = computed(() =>
    this.validDataFromClipboard().type.endsWith('Address'),
  );
  /**
   * Becomes part of a file name: EthereumUri gives 'eth' and so eth.svg. A type without an entry
   * gives undefined, and the template leaves the picture out.
   */
  protected readonly coin = computed(() => COIN_ICONS[this.validDataFromClipboard().type]);
  /**
   * A secret becomes sixteen dots whatever its length, so neither the key nor its size reaches the
   * page.
   */
  protected readonly text = computed(() => {
    const { data, type } = this.validDataFromClipboard();
    return SECRETS.includes(type) ? '•'.repeat(16) : data;
  });
}
