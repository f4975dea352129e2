/*
 * Searches a wallet's payment history while the user types, and shows what is found ten rows at a
 * time. The typed text goes through a throttle into `filter`; the whole result stays in one
 * signal, and a growing slice of it is shown from another. `moreSearchResults` lengthens that
 * slice, also on its own through `fillScreen` as long as something remains. The id of the chosen
 * payment leaves through the overlay.
 */
import { Component, computed, inject, input, signal, viewChild } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonInfiniteScroll,
  IonInfiniteScrollContent,
  IonItem,
  IonList,
  IonSearchbar,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { arrowDown } from 'ionicons/icons';
import { HistoryRowComponent } from '../../../components/history-row/history-row.component';
import { fillScreen } from '../../../directives/scroll-area/scroll-area';
import { SearchName } from '../../../directives/search-name/search-name';
import { throttle } from '../../../models/throttle';
import { wait } from '../../../models/wait';
import type { TxHistoryItem, Wallet } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { type AddressBook, findContactName } from '../../../providers/address-book/contacts';
import type { CardConfig } from '../../../providers/gift-card/gift-card';
import { GiftCardProvider } from '../../../providers/gift-card/gift-card.provider';
import { Overlay } from '../../../providers/overlay/overlay';

const HISTORY_SHOW_LIMIT = 10;

/** Finds payments of a wallet by amount, text, recipient, date or id. Answers the chosen one. */
@Component({
  selector: 'page-search-tx-modal',
  imports: [
    HistoryRowComponent,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonInfiniteScroll,
    IonInfiniteScrollContent,
    IonItem,
    IonList,
    IonSearchbar,
    IonTitle,
    IonToolbar,
    SearchName,
    TranslatePipe,
  ],
  templateUrl: './search-tx-modal.page.html',
})
export class SearchTxModalPage {
  readonly addressbook = input<AddressBook>({});
  readonly completeHistory = input<TxHistoryItem[]>([]);
  readonly wallet = input.required<Wallet>();

  readonly overlay = inject<Overlay<{ txid?: string }>>(Overlay);
  protected readonly arrowDown = arrowDown;
  private readonly content = viewChild.required(IonContent);

  /**
   * Counts from 0, where the first ten rows are shown.
   */
  private currentTxHistoryPage = 0;
  private readonly filteredTxHistory = signal<TxHistoryItem[]>([]);
  protected readonly txHistorySearchResults = signal<TxHistoryItem[]>([]);
  /** How many are found, but not shown yet. */
  protected readonly remaining = computed(
    () => this.filteredTxHistory().length - this.txHistorySearchResults().length,
  );
  /**
   * Undefined until the cards have arrived.
   */
  protected readonly supportedCards = signal<Record<string, CardConfig> | undefined>(undefined);

  protected readonly search = signal('');
  /**
   * `search` is set together with the results, so the two belong to each other whenever the
   * template reads them. Of 23 found, 10 are shown and 13 remain.
   */
  private readonly throttleSearch = throttle((search: string) => {
    this.search.set(search);
    const found = this.filter(search);
    this.filteredTxHistory.set(found);
    this.txHistorySearchResults.set(found.slice(0, HISTORY_SHOW_LIMIT));
  }, 1000);

  constructor() {
    void inject(GiftCardProvider)
      .getSupportedCardMap()
      .then((cards) => this.supportedCards.set(cards));
    // The callback does nothing once all are shown, which ends the filling.
    fillScreen(this.content, this.txHistorySearchResults, () => {
      if (this.remaining()) void this.moreSearchResults();
    });
  }

  protected updateSearchInput(search: string): void {
    // Back to the start, or the next load would jump to the limit that the previous search had
    // reached.
    this.currentTxHistoryPage = 0;
    this.throttleSearch(search);
  }

  protected async moreSearchResults(loading?: { complete(): unknown }): Promise<void> {
    await wait(100);
    this.currentTxHistoryPage++;
    // The first call makes the page 1 and the limit (1 + 1) * 10 = 20. The slice is cut from the
    // start each time and not appended, so no row can appear twice, and a limit beyond the end
    // gives just what there is.
    const limit = (this.currentTxHistoryPage + 1) * HISTORY_SHOW_LIMIT;
    this.txHistorySearchResults.set(this.filteredTxHistory().slice(0, limit));
    await loading?.complete();
  }

  protected close(txid?: string): void {
    // Closed without a choice, the answer still is an object, with `txid` undefined.
    void this.overlay.dismiss({ txid });
  }

  private filter(search: string): TxHistoryItem[] {
    const text = search.toLowerCase();
    // Every string includes the empty one, so without this an empty field would list the whole
    // history.
    if (!text) return [];
    const { coin } = this.wallet();
    // Narrowed down once per search, so each payment is looked up among the matching contacts
    // only. It happens anew each time because names may change, while the text kept on an entry
    // does not.
    const contacts = findContacts(this.addressbook(), text);
    return this.completeHistory().filter((tx) => {
      // Kept on the entry, and stored with it: the next search through a long history is quick.
      tx.searcheableString ??= computeSearchableString(tx);
      return (
        tx.searcheableString.includes(text) ||
        findContactName(contacts, coin, tx.addressTo) !== undefined
      );
    });
  }
}

/** Those whose names hold a text in lower case. */
function findContacts(addressBook: AddressBook, text: string): AddressBook {
  const found = Object.entries(addressBook).filter(([, contact]) => {
    // A contact is either an object with a name or the bare name.
    const name = typeof contact === 'object' ? contact.name : contact;
    return name.toLowerCase().includes(text);
  });
  return Object.fromEntries(found);
}

/** Without the contact: people come into the address book, and change their names, after a payment. */
function computeSearchableString(tx: TxHistoryItem): string {
  // `time` is in seconds, while `Date` takes milliseconds. An entry without a time gets no date,
  // instead of one in 1970.
  const { amountStr, message, addressTo, time, note, txid } = tx;
  return [
    amountStr,
    message,
    addressTo,
    time && computeSearchableDate(new Date(time * 1000)),
    note?.body,
    txid,
  ]
    .filter(Boolean)
    .join('')
    .toLowerCase();
}

/** "03/07/2019", whatever the language. */
function computeSearchableDate(date: Date): string {
  // `Date` counts months from 0: March is 2, plus 1 is 3, padded to "03". Day and month are those
  // of the device's time zone.
  const [month, day] = [date.getMonth() + 1, date.getDate()].map((part) =>
    `${part}`.padStart(2, '0'),
  );
  return `${month}/${day}/${date.getFullYear()}`;
}
