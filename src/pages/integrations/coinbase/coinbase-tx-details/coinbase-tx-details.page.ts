/*
 * Shows one buy or sale from the exchange and lets the user take it off the stored list. The
 * opener passes the operation as `tx` and its own list as `list`; the marker, headline and error
 * texts are computed from the entry found there. Removal asks for confirmation, saves, and then
 * closes with a flag that tells the opener whether to read the list again.
 */
import { Component, DestroyRef, computed, inject, input } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonItem,
  IonLabel,
  IonList,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { DateFormat } from '../../../../platform/date-format/date-format';
import { isText, validRecords } from '../../../../platform/http/valid-records';
import { CoinbaseProvider } from '../../../../providers/coinbase/coinbase.provider';
import type { OperationHolder } from '../../../../providers/coinbase/pending-operations';
import type { CoinbaseTx } from '../../../../providers/coinbase/records';
import { Overlay } from '../../../../providers/overlay/overlay';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { SaveFailureProvider } from '../../../../providers/save-failure/save-failure.provider';
import { isPurchase, isSale, signedAmount } from '../operation-texts';

/** A stored buy or sale at the exchange. One that failed can be removed. */
@Component({
  selector: 'page-coinbase-tx-details',
  imports: [
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonItem,
    IonLabel,
    IonList,
    IonTitle,
    IonToolbar,
  ],
  templateUrl: './coinbase-tx-details.page.html',
})
export class CoinbaseTxDetailsPage {
  readonly tx = input.required<CoinbaseTx>();
  /** Where the operation stands as it goes on. */
  readonly list = input<OperationHolder>({});
  /** True once the operation was removed. */
  updateRequired?: boolean;

  readonly overlay = inject<Overlay<{ updateRequired?: boolean }>>(Overlay);
  protected readonly dates = inject(DateFormat);
  private readonly coinbase = inject(CoinbaseProvider);
  private readonly page = inject(DestroyRef);
  private readonly popup = inject(PopupProvider);
  private readonly saveFailure = inject(SaveFailureProvider);

  protected readonly signedAmount = signedAmount;
  /**
   * Prefers the entry that the list holds under the same id, since `tx` is the operation as it was
   * handed over. Without such an entry, as with the default empty list, `tx` itself is shown.
   */
  protected readonly operation = computed(() => {
    const tx = this.tx();
    return this.list().data?.[tx.id] ?? tx;
  });

  /**
   * A send counts by its direction: a pending one with `to` gives 'bought-pending', a pending one
   * with `from` gives 'sold-pending'.
   */
  protected readonly marker = computed(() => {
    const tx = this.operation();
    const isCompleted = tx.status === 'completed';
    if (isPurchase(tx)) return isCompleted ? 'bought' : 'bought-pending';
    if (isCompleted) return tx.type === 'sell' ? 'sold' : undefined;
    return isSale(tx) ? 'sold-pending' : undefined;
  });

  protected readonly headline = computed(() => {
    const { type, status, to, from } = this.operation();
    if (status === 'completed') return type === 'sell' ? 'Sold' : 'Bought';
    if (type === 'buy') return 'Buying bitcoin';
    if (type === 'sell') return 'Selling bitcoin';
    if (to) return 'Receiving purchased bitcoin';
    return from ? 'Sending bitcoin to sell' : '';
  });

  /**
   * `Object()` turns an absent error into an empty object, so the destructuring works without one.
   * Anything but an array of errors gives an empty list.
   */
  protected readonly errors = computed(() => {
    const { errors } = Object(this.operation().error) as { errors?: unknown };
    if (!Array.isArray(errors)) return [];
    return validRecords<{ message: string }>(errors, { message: isText }).map((e) => e.message);
  });

  async remove(): Promise<void> {
    this.coinbase.setCredentials();
    this.updateRequired = false;
    const question = 'Are you sure you want to remove this transaction?';
    // Declining leaves the page open with the flag at false, so a later `close` doesn't make the
    // opener read its list again.
    if (!(await this.popup.showConfirm(null, question, null, null, this.page))) return;
    this.coinbase.savePendingTransaction(this.tx(), { remove: true }, (error) => {
      // After a failed save the page stays open and the flag stays false. After a good one the
      // flag has to be set before `close`, which hands it to the opener.
      if (error) {
        this.saveFailure.tell(error);
        return;
      }
      this.updateRequired = true;
      this.close();
    });
  }

  close(): void {
    void this.overlay.dismiss({ updateRequired: this.updateRequired });
  }

  protected toDate(time: string): Date {
    return new Date(time);
  }
}
