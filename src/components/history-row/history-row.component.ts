/*
 * Works out what a line of the transaction history shows: icons, title, remark and date.
 * Everything is computed from the inputs, so a change of the transaction, the address book or the
 * gift card brands updates the line. Whether a payment was not made is settled first, then whether
 * it is unconfirmed, and title and icons build on that. A search result goes through the same
 * steps but prefers other texts and icons.
 */
import { Component, booleanAttribute, computed, inject, input } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { env } from '../../environments/environment';
import { translatable } from '../../models/translatable';
import type { TxHistoryItem } from '../../models/wallet';
import { SatToUnitPipe } from '../../pipes/satToUnit.pipe';
import { DateFormat } from '../../platform/date-format/date-format';
import { isText } from '../../platform/http/valid-records';
import { type AddressBook, findContactName } from '../../providers/address-book/contacts';
import type { CardConfig } from '../../providers/gift-card/gift-card';
import { TimeProvider } from '../../providers/time/time.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';

interface Icon {
  src: string;
  /** The icon is that of a brand or a wallet, and doesn't show what happened. */
  isBadge?: boolean;
}

const ACTIONS = 'assets/img/tx-action';
const GIFT_CARD = 'assets/img/gift-cards/gift-cards-icon.svg';

/**
 * Actions without an entry, such as 'invalid' and 'failed', get no icon of their own.
 */
const ACTION_ICONS: Partial<Record<TxHistoryItem['action'], string>> = {
  received: `${ACTIONS}/icon-received.svg`,
  sent: `${ACTIONS}/icon-sent.svg`,
  moved: `${ACTIONS}/icon-moved.svg`,
};

const ACTION_TEXTS: Partial<Record<TxHistoryItem['action'], { done: string; pending: string }>> =
  translatable({
    received: { done: 'Received', pending: 'Receiving' },
    sent: { done: 'Sent', pending: 'Sending' },
    moved: { done: 'Moved', pending: 'Moving' },
  });

/** What payments are called that were not made. */
const UNPAID_TEXTS: Partial<Record<TxHistoryItem['action'], string>> = translatable({
  invalid: 'Not paid',
  failed: 'Failed',
});

/**
 * The keys are the service names found in a payment's custom data. The two entries below the
 * spread win over equal names from the environment. Gift cards don't end here; serviceIcon handles
 * them by brand.
 */
const SERVICE_ICONS: Record<string, string> = {
  ...env.giftCardIcons,
  shapeshift: 'assets/img/shapeshift/icon-shapeshift.svg',
  debitcard: 'assets/img/quenro-card/icon-quenro.svg',
};

/** One transaction: what it was, how much and when. Fills a line of a list. */
@Component({
  selector: 'history-row',
  imports: [SatToUnitPipe],
  templateUrl: './history-row.component.html',
})
export class HistoryRowComponent {
  readonly tx = input.required<TxHistoryItem>();
  readonly coin = input.required<CoinCode>();
  readonly addressbook = input<AddressBook>({});
  /** The brands of gift cards, once they are known. */
  readonly supportedCards = input<Record<string, CardConfig>>();
  /**
   * The search has found the transaction. It then shows its message rather than its note: that is
   * what people look for.
   */
  readonly found = input(false, { transform: booleanAttribute });

  private readonly dates = inject(DateFormat);
  private readonly time = inject(TimeProvider);
  private readonly translate = inject(TranslateProvider);

  /**
   * Undefined for other actions, so it also serves as the test for an unpaid transaction in the
   * computations below.
   */
  protected readonly unpaidText = computed(() => {
    const text = UNPAID_TEXTS[this.tx().action];
    return text && this.translate.instant(text);
  });

  /**
   * A search result counts as unconfirmed only at exactly 0, a line of the list also below it. At
   * -1 the list therefore says 'Receiving' with the confirming icon, while a search result has
   * neither title nor icon.
   */
  protected readonly isUnconfirmed = computed(() => {
    const { confirmations } = this.tx();
    if (this.unpaidText()) return false;
    return this.found() ? confirmations === 0 : confirmations <= 0;
  });

  protected readonly title = computed(() => {
    if (this.unpaidText()) return this.unpaidText();
    if (this.isUnconfirmed()) return this.unconfirmedTitle();
    // Written as a negated comparison to catch undefined as well: "undefined <= 0" is false and
    // would let such a transaction pass as confirmed.
    if (!(this.tx().confirmations > 0)) return '';
    return this.found() ? this.foundTitle() : this.confirmedTitle();
  });

  /** What the title doesn't tell of a payment that was not made, or has to wait. */
  protected readonly remark = computed(() => {
    const { action, lowFees, outputs } = this.tx();
    if (this.unpaidText()) {
      // The most telling name comes first: the contact, then the wallet, then the bare address of
      // the first output.
      return this.contact() ?? this.customData().toWalletName ?? outputs?.[0]?.address;
    }
    if (!lowFees || action === 'received') return undefined;
    return this.translate.instant('Waiting for a lower network fee');
  });

  protected readonly icons = computed((): Icon[] => {
    const { action, confirmations } = this.tx();
    if (this.isUnconfirmed()) return [{ src: `${ACTIONS}/icon-confirming.svg` }];
    if (!(confirmations > 0)) return [];

    const { service, toWalletName } = this.customData();
    const icons: Icon[] = [];
    const serviceIcon = service && this.serviceIcon(service);
    if (serviceIcon) icons.push({ src: serviceIcon, isBadge: true });
    // The brand stands alone here, without the arrow of the action. The list may be empty, as for
    // a gift card while the brands are still unknown.
    if (service && (this.found() || action === 'sent')) return icons;
    // A payment to a named wallet swaps the arrow for the wallet icon, but not in a search result,
    // which keeps 'sent'.
    if (action === 'sent' && toWalletName && !this.found()) {
      return [{ src: 'assets/img/icon-wallet-reverse.svg', isBadge: true }];
    }
    const actionIcon = ACTION_ICONS[action];
    if (actionIcon) icons.push({ src: actionIcon });
    return icons;
  });

  /** What the icon says. The title may do so too, or be a memo. */
  protected readonly actionText = computed(() => {
    const texts = ACTION_TEXTS[this.tx().action];
    if (!texts) return '';
    const text = this.translate.instant(this.isUnconfirmed() ? texts.pending : texts.done);
    // Avoids telling the same thing twice: with the title 'Ann' a sent payment yields 'Sent', with
    // the title 'Sent' it yields nothing.
    return text === this.title() ? '' : text;
  });

  protected readonly date = computed(() => {
    // The transaction's time is scaled by 1000 before the time provider gets it. A result of 0 or
    // NaN leaves the date blank.
    const time = this.time.atMostNow(this.tx().time * 1000);
    if (!time) return '';
    return this.time.withinPastDay(time) ? this.dates.timeAgo(time) : this.dates.date(time);
  });

  /**
   * Looks at the first output only, so a payment to several addresses is named after the first.
   */
  private readonly contact = computed(() =>
    findContactName(this.addressbook(), this.coin(), this.tx().outputs?.[0]?.address),
  );

  /** What the sending screens wrote onto a payment. Another velker may have put anything there. */
  private readonly customData = computed(() => {
    // Drops every field that isn't text, which is what makes the cast below hold. A dropped field
    // reads as undefined and the usual fallbacks apply; an object used as a key to the icons could
    // throw instead.
    const fields = Object.entries(this.tx().customData ?? {});
    return Object.fromEntries(fields.filter(([, value]) => isText(value))) as {
      service?: string;
      giftCardName?: string;
      toWalletName?: string;
    };
  });

  /** Shows the icon of gift cards in place of a brand's that can't be loaded. */
  protected showGiftCard({ target }: Event): void {
    const image = target as HTMLImageElement;
    // Stops a loop: if the fallback itself fails to load, setting it again would raise the same
    // error over and over. The browser reports src as a full address, hence the comparison of the
    // end only.
    if (!image.src.endsWith(GIFT_CARD)) image.src = GIFT_CARD;
  }

  private serviceIcon(service: string): string | undefined {
    if (service !== 'giftcards') return SERVICE_ICONS[service];
    const cards = this.supportedCards();
    // Gives nothing until the brands are known. After that an unknown brand, or one without an
    // icon, gets the general gift card icon.
    return cards && (cards[this.customData().giftCardName ?? '']?.icon || GIFT_CARD);
  }

  private unconfirmedTitle(): string {
    switch (this.tx().action) {
      case 'sent':
        return this.contact() ?? this.translate.instant('Sending');
      case 'moved':
        return this.contact() ?? this.translate.instant('Moving');
      case 'received':
        // Unlike the other two actions, an incoming payment doesn't name the contact.
        return this.translate.instant('Receiving');
      default:
        return '';
    }
  }

  private confirmedTitle(): string {
    const { action, note, message } = this.tx();
    // Once someone has written a note, even one that was emptied, it stands for the message.
    const text = note ? note.body : message;
    switch (action) {
      case 'received':
        // The join is empty if there is neither a note nor a contact, and only then does the plain
        // word step in.
        return join(note?.body, this.contact()) || this.translate.instant('Received');
      case 'moved':
        return text || this.translate.instant('Moved');
      case 'sent':
        // A contact follows the note only if there is no message: 'Memo Ann' without one, 'Memo'
        // with one.
        if (note?.body) return join(note.body, message ? undefined : this.contact());
        // With an emptied note the text is empty too, so the title falls through to the contact,
        // the wallet or 'Sent', and the message stays hidden.
        return text || this.sentTitle();
      default:
        return '';
    }
  }

  private sentTitle(): string {
    const { toWalletName: walletName } = this.customData();
    if (this.contact()) return this.contact()!;
    if (walletName) return this.translate.instant('Sent to {walletName}', { walletName });
    return this.translate.instant('Sent');
  }

  /**
   * Only a sent payment shows its message, and there it goes before note and contact. With the
   * message 'Rent' and the note 'Memo' the title is 'Rent' here, but 'Memo' in the list.
   */
  private foundTitle(): string {
    const { action, note, message } = this.tx();
    const texts = join(note?.body, this.contact());
    switch (action) {
      case 'received':
        return texts || this.translate.instant('Received');
      case 'moved':
        return note?.body || this.translate.instant('Moved');
      case 'sent':
        return message || texts || this.translate.instant('Sent');
      default:
        return '';
    }
  }
}

/**
 * Leaves out undefined and empty texts, so no stray spaces remain and the result is empty if
 * nothing is left.
 */
function join(...texts: (string | undefined)[]): string {
  return texts.filter(Boolean).join(' ');
}
