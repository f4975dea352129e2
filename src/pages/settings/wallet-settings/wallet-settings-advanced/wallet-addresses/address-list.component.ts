/*
 * Draws up to two lists of addresses, first those with funds and then the unused ones, and copies
 * an address when its line is tapped. It holds no state: the parent passes lists that are already
 * formatted and cut to length, and a list without entries loses its heading as well.
 */
import { Component, inject, input } from '@angular/core';
import { IonItem, IonLabel, IonList, IonListHeader } from '@ionic/angular';
import type { CoinCode } from 'wallet-client';
import { CopyToClipboard } from '../../../../../directives/copy-to-clipboard/copy-to-clipboard';
import { SatToUnitPipe } from '../../../../../pipes/satToUnit.pipe';
import { TranslatePipe } from '../../../../../pipes/translate.pipe';
import { DateFormat } from '../../../../../platform/date-format/date-format';

/** An address of a wallet as people see and copy it. */
export interface ShownAddress {
  /**
   * Both the text that is copied and the key by which the loops track their lines, so it must be
   * unique within a list.
   */
  address: string;
  /** From the extended public key on, such as xpub/0/5. */
  path: string | null;
}

/**
 * Shown with its amount, which the template converts to the unit of `coin`. Its path isn't drawn
 * here, but is kept for other users of the type.
 */
export interface FundedAddress extends ShownAddress {
  /** Base units. */
  amount: number;
}

/**
 * Shown with its path and the time it was made. A path of null is drawn as nothing.
 */
export interface UnusedAddress extends ShownAddress {
  /** Seconds. */
  createdOn: number;
}

/** Addresses of a wallet, which are copied when tapped. */
@Component({
  selector: 'address-list',
  imports: [
    CopyToClipboard,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    SatToUnitPipe,
    TranslatePipe,
  ],
  template: `
    @if (withBalance().length) {
      <ion-list-header role="heading" aria-level="2">
        {{ 'Addresses with balance' | translate }}
      </ion-list-header>
      <ion-list>
        @for (entry of withBalance(); track entry.address) {
          <ion-item button detail="false" [copy-to-clipboard]="entry.address">
            <ion-label>
              <div class="code">{{ entry.address }}</div>
              <p>{{ entry.amount | satToUnit: coin() }}</p>
            </ion-label>
          </ion-item>
        }
      </ion-list>
    }
    @if (noBalance().length) {
      <ion-list-header role="heading" aria-level="2">
        {{ 'Unused addresses' | translate }}
      </ion-list-header>
      <ion-list>
        @for (entry of noBalance(); track entry.address) {
          <ion-item button detail="false" [copy-to-clipboard]="entry.address">
            <ion-label>
              <div class="code">{{ entry.address }}</div>
              <p>{{ entry.path }} {{ dates.longDateTime(entry.createdOn * 1000) }}</p>
            </ion-label>
          </ion-item>
        }
      </ion-list>
    }
  `,
})
export class AddressListComponent {
  /**
   * One coin for both lists, so addresses of different coins can't be mixed in them.
   */
  readonly coin = input.required<CoinCode>();
  readonly withBalance = input.required<readonly FundedAddress[]>();
  readonly noBalance = input.required<readonly UnusedAddress[]>();

  /**
   * The template multiplies `createdOn` by 1000 before the call, as it counts seconds: 1700
   * becomes 1700000 milliseconds.
   */
  protected readonly dates = inject(DateFormat);
}
