/*
 * Renders one payment proposal as a line with its title, creator, amount and date, all derived
 * from the tx input. A tap opens TxpDetailsPage as a modal with the same payment, unless the
 * parent has switched that off.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonItem, IonLabel } from '@ionic/angular';
import type { PendingTxp } from '../../models/wallet';
import { SatToUnitPipe } from '../../pipes/satToUnit.pipe';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { DateFormat } from '../../platform/date-format/date-format';
import { type AddressBook, findContactName } from '../../providers/address-book/contacts';
import { OverlayProvider } from '../../providers/overlay/overlay.provider';
import { TimeProvider } from '../../providers/time/time.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';

/** A payment that is not sent yet, as a line of a list. */
@Component({
  selector: 'page-txp',
  imports: [IonItem, IonLabel, SatToUnitPipe, TranslatePipe],
  template: `
    <ion-item button detail="false" (click)="openTxpModal()">
      <ion-label>
        <h3 class="ellipsis">{{ title() }}</h3>
        @if (tx().creatorName; as name) {
          <p class="ellipsis">{{ 'Created by' | translate }} {{ name }}</p>
        }
      </ion-label>
      <ion-label slot="end">
        <div class="amount">{{ tx().amount | satToUnit: tx().coin }}</div>
        <p>{{ date() }}</p>
      </ion-label>
    </ion-item>
  `,
})
export class TxpPage {
  readonly tx = input.required<PendingTxp>();
  /**
   * Optional: without it no contact is found and the title falls back to a general word.
   */
  readonly addressbook = input<AddressBook>();
  /**
   * The line looks the same with this set, but a tap does nothing.
   */
  readonly noOpenModal = input(false);

  private readonly dates = inject(DateFormat);
  private readonly overlays = inject(OverlayProvider);
  private readonly time = inject(TimeProvider);
  private readonly translate = inject(TranslateProvider);

  /**
   * The proposal's own message wins, then the contact's name for the address, then 'Sending'.
   * Without an address there is nothing to look up, so the message is returned even if it is
   * empty.
   */
  protected readonly title = computed(() => {
    const { coin, message, toAddress } = this.tx();
    if (message || !toAddress) return message;
    const contact = findContactName(this.addressbook() ?? {}, coin, toAddress);
    return contact ?? this.translate.instant('Sending');
  });

  protected readonly date = computed(() => {
    // createdOn counts seconds while the date helpers take milliseconds: 600 becomes 600,000.
    const time = this.tx().createdOn * 1000;
    return this.time.withinPastDay(time)
      ? this.dates.timeAgo(time, 'en')
      : this.dates.date(time, 'en');
  });

  openTxpModal(): void {
    if (this.noOpenModal()) return;
    // A tap beside the modal does not close it; the page dismisses itself.
    const options = { showBackdrop: false, backdropDismiss: false };
    // The key has to be tx, the name of the required input of the details page.
    this.overlays.openModal('TxpDetailsPage', { tx: this.tx() }, options);
  }
}
