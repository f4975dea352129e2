/*
 * Shows a payment as a line of a list, with its merchant or a title on one side and its amount and
 * age on the other. The title and the date are computed from the inputs, so they follow a changed
 * transaction or address book. A tap hands the whole transaction to the details modal, unless the
 * list has turned that off.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonIcon, IonItem, IonLabel } from '@ionic/angular';
import { lockClosedOutline, lockOpenOutline } from 'ionicons/icons';
import type { PendingTxp } from '../../../models/wallet';
import { SatToUnitPipe } from '../../../pipes/satToUnit.pipe';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { DateFormat } from '../../../platform/date-format/date-format';
import { type AddressBook, findContactName } from '../../../providers/address-book/contacts';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { TimeProvider } from '../../../providers/time/time.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';

/** A payment that is not sent yet, as a line of a list. */
@Component({
  selector: 'page-txp',
  imports: [IonIcon, IonItem, IonLabel, SatToUnitPipe, TranslatePipe],
  template: `
    @let txp = tx();
    <ion-item [button]="!noOpenModal()" detail="false" (click)="openTxpModal(txp)">
      <ion-label>
        @if (txp.merchant; as merchant) {
          <p class="ellipsis">
            <ion-icon
              [icon]="merchant.pr?.ca ? icons.lockClosedOutline : icons.lockOpenOutline"
              aria-hidden="true"
            />
            {{ merchant.domain }}
          </p>
        } @else {
          <h3 class="ellipsis">{{ title() }}</h3>
        }
        @if (txp.creatorName) {
          <p class="ellipsis">{{ 'Created by' | translate }} {{ txp.creatorName }}</p>
        }
      </ion-label>
      <ion-label slot="end">
        @if (txp.action === 'invalid') {
          <p>{{ '(possible double spend)' | translate }}</p>
        } @else {
          @let amount = txp.amount | satToUnit: txp.coin;
          <div class="amount" [style.--length]="amount.length + 1">
            {{ txp.action === 'sent' ? '–' : '' }}{{ amount }}
          </div>
        }
        @if (txp.createdOn) {
          <p>{{ date() }}</p>
        }
      </ion-label>
    </ion-item>
  `,
})
export class TxpPage {
  readonly tx = input.required<PendingTxp>();
  readonly addressbook = input<AddressBook>();
  /** While lines are being selected, a tap opens nothing. */
  readonly noOpenModal = input(false);

  private readonly dates = inject(DateFormat);
  private readonly overlays = inject(OverlayProvider);
  private readonly time = inject(TimeProvider);
  private readonly translate = inject(TranslateProvider);
  protected readonly icons = { lockClosedOutline, lockOpenOutline };

  /**
   * The first that applies wins: the message, the number of recipients, the name of the contact,
   * then "Sending". With neither a message nor an address the heading stays empty. It is not shown
   * at all for a payment with a merchant, whose domain takes its place.
   */
  protected readonly title = computed(() => {
    const { coin, message, recipientCount, toAddress } = this.tx();
    if (message || !toAddress) return message;
    // The first of them may get next to nothing.
    if (recipientCount) {
      return `${this.translate.instant('Multiple recipients:')} ${recipientCount}`;
    }
    // The address book is optional. An empty one finds no contact, which leads to the plain
    // "Sending".
    const contact = findContactName(this.addressbook() ?? {}, coin, toAddress);
    return contact ?? this.translate.instant('Sending');
  });

  /**
   * Evaluated only when the template reads it, which happens only if `createdOn` is set, so a
   * missing time never gets as far as the formatting.
   */
  protected readonly date = computed(() => {
    // `createdOn` is in seconds, while the formatters are given milliseconds: 1,700,000,000
    // becomes 1,700,000,000,000.
    const time = this.tx().createdOn * 1000;
    return this.createdWithinPastDay(time)
      ? this.dates.timeAgo(time, 'en')
      : this.dates.date(time, 'en');
  });

  /**
   * Picks between an age such as "23 hours ago" and a date such as "Jun 6, 2024". It takes
   * milliseconds.
   */
  createdWithinPastDay(time: number): boolean {
    return this.time.withinPastDay(time);
  }

  openTxpModal(txp: PendingTxp): void {
    // Needed besides the `button` binding of the template: the click handler stays bound even when
    // the item is no button.
    if (this.noOpenModal()) return;
    // The back button closes it, but no tap beside it.
    const canDismiss = (_data?: unknown, role?: string) => Promise.resolve(role !== 'backdrop');
    // Only the role `backdrop` is refused. A dismissal with another role, or with none, goes
    // through.
    const options = { showBackdrop: false, canDismiss };
    this.overlays.openModal('TxpDetailsPage', { tx: txp }, options);
  }
}
