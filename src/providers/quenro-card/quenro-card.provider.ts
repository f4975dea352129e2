/*
 * Keeps the payment cards of joined accounts in storage and calls the payment service on their
 * behalf. sync writes the list of one account; the other methods find a card there by its id and
 * use its token as the end of the endpoint. Balances take a detour: updateHistory stores what the
 * service reports, and get fills its cards from storage, so a refresh shows up at the next get.
 * Results go to callbacks with the error first, and some answers bring both an error and data.
 */
import { Injectable, inject } from '@angular/core';
import { withSignalFields } from '../../models/signal-fields';
import { isText, validRecords } from '../../platform/http/valid-records';
import { AppIdentityProvider } from '../app-identity/app-identity.provider';
import { ConfigProvider } from '../config/config.provider';
import { HomeIntegrationsProvider } from '../home-integrations/home-integrations.provider';
import type { Invoice } from '../invoice/invoice.provider';
import { Logger } from '../logger/logger';
import { OnGoingProcessProvider } from '../on-going-process/on-going-process.provider';
import { PersistenceProvider, type QuenroCard } from '../persistence/persistence.provider';
import { type MethodRequest, QuenroProvider, type ServiceAnswer } from '../quenro/quenro.provider';
import type { ApiContext } from '../quenro-account/quenro-account.provider';
import {
  type ActivityEntry,
  type CardHistory,
  type TopUpInvoice,
  _processTransactions,
} from './activity';

/**
 * Storage keeps cards by account, so the email tells which account a card came from once the lists
 * are joined.
 */
export interface StoredCard extends QuenroCard {
  /** Of the account that holds it. */
  email: string;
}

/** A payment card as screens show it. */
export interface PaymentCard extends StoredCard {
  /** "$", or the code of the currency with a blank. */
  currencySymbol: string;
  /** Filled in once it has been read. Null if it was never known. */
  balance: number | null | undefined;
  /** When that was, in seconds. */
  updatedOn: number | undefined;
}

/** Dates and times. Without them, the service chooses. */
export interface HistoryPeriod {
  startDate?: string | null;
  endDate?: string | null;
}

export interface TopUpOptions {
  amount: number | string;
  /** A coin, or money of a state. */
  currency: string;
  /** In capitals. */
  buyerSelectedTransactionCurrency: string;
}

/**
 * Both may be absent, as when get finds no cards, and both may be present, as when a history comes
 * with an error. Callers must not take an error to mean that there is no result.
 */
type Done<T> = (error?: unknown, result?: T) => void;

const currencySymbols = new Map([
  ['EUR', '€'],
  ['GBP', '£'],
  ['USD', '$'],
]);

/** The payment cards of the user, as the accounts hold them that the app has joined. */
@Injectable({ providedIn: 'root' })
export class QuenroCardProvider {
  private readonly appIdentity = inject(AppIdentityProvider);
  private readonly config = inject(ConfigProvider);
  private readonly homeIntegrations = inject(HomeIntegrationsProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly persistence = inject(PersistenceProvider);
  private readonly quenro = inject(QuenroProvider);

  constructor() {
    this.logger.debug('QuenroCardProvider initialized');
  }

  // The cards

  /** Stores the cards that the account has now. */
  sync({ token, pairData }: ApiContext, cb: Done<QuenroCard[]>): void {
    this.onGoingProcess.set('fetchingQuenroCards');
    // Each way out of sync has to pass through here, or the progress display set above would stay
    // on. It is cleared before the callback, which may start a process of its own.
    const done: Done<QuenroCard[]> = (error, cards) => {
      this.onGoingProcess.clear();
      cb(error, cards);
    };
    const fallback = 'Quenro Card Error: Get Debit Cards';
    this.quenro.post<Partial<QuenroCard>[]>(
      `/api/v2/${token}`,
      { method: 'getDebitCards' },
      ({ error, data }) => {
        // Without a list, the account keeps the cards that it had.
        if (error || !data) {
          // An error text in the answer is passed on as it stands. Without one, _setError finds no
          // HttpError in the data, so it logs the fallback and returns it.
          done(error || this.quenro._setError(data, fallback));
          return;
        }
        this.logger.info('Quenro Get Debit Cards: SUCCESS');
        // A faulty card is left out without failing the rest. If none is left, the empty list is
        // stored all the same and replaces the earlier cards of this account.
        const cards = validRecords<Partial<QuenroCard>>(data, {})
          .filter((card) => this.isWhole(card))
          .map(toStored);
        // The callback waits for the write, so a caller can list the cards at once. done is the
        // second argument of then, not a catch, so a throw in the callback doesn't call it again.
        void this.persistence
          .setQuenroDebitCards(this.network, pairData.email, cards)
          .then(() => done(null, cards), done);
      },
      (failure) => done(this.quenro._setError(failure, fallback)),
    );
  }

  /** Of all accounts. */
  getCards(cb: (cards: StoredCard[]) => void): void {
    // A failed read looks like an empty list to callers: get gives nothing, isActive gives false
    // and withCard reports that the card was not found.
    void this.persistence.getQuenroDebitCards(this.network).then(cb, (error: unknown) => {
      this.logger.error('Could not read the Quenro cards:', error);
      cb([]);
    });
  }

  isActive(cb: (hasCards: boolean) => void): void {
    this.getCards((cards) => cb(cards.length > 0));
  }

  /**
   * The cards for a screen, with the balance that was known last. Gives none if there are none.
   * @param opts.noRefresh asks the service for no newer balance, which the next call would give.
   */
  get(opts: { cardId?: string; noRefresh?: boolean }, cb: Done<PaymentCard[]>): void {
    this.getCards((stored) => {
      // Counts the cards before the filter by id, so asking for one card doesn't change whether
      // the home screen sees cards as linked.
      this.homeIntegrations.updateLink('debitcard', stored.length > 0);
      if (!stored.length) {
        cb();
        return;
      }
      // An id that matches none of the stored cards gives an empty list, unlike the callback
      // without arguments above, which means that nothing is stored.
      const cards = stored
        .filter(({ id }) => !opts.cardId || id === opts.cardId)
        .map((card) => this.toShown(card));
      // The callback below doesn't wait for these. It gets cards with an undefined balance, and
      // readBalance fills the same objects in later.
      for (const card of cards) {
        void this.readBalance(card);
        // The history itself is dropped; what counts is that updateHistory stores the new balance.
        // A failure is logged there and leaves the last balance standing.
        if (!opts.noRefresh) this.updateHistory(card.id, {}, () => undefined);
      }
      cb(null, cards);
    });
  }

  /** Forgets a card. Its account stays. */
  remove(cardId: string, cb: Done<void>): void {
    this.getCards((cards) => {
      const card = cards.find(({ id }) => id === cardId);
      // Storage removes cards by eid, while the balance is kept by id. For an unknown id, removal
      // is undefined, which resolves at once, so removing a card twice is no error.
      const removal = card && this.persistence.removeQuenroDebitCard(this.network, card.eid);
      void Promise.resolve(removal).then(
        () => {
          // Runs once the card is gone and isn't waited for. A balance left behind brings no card
          // back, so a failure is just logged.
          this.persistence
            .removeLastKnownBalance(cardId)
            .catch((error) => this.logger.warn('Could not remove the balance of a card:', error));
          cb();
        },
        (error: unknown) => {
          this.logger.error('Error removing Quenro debit card:', error);
          cb(error);
        },
      );
    });
  }

  /** Offers the cards on the home screen and in the settings. */
  register(): void {
    // Whether cards are linked must be read from storage first, so the entry appears some time
    // after register has returned.
    this.isActive((linked) =>
      this.homeIntegrations.register({
        name: 'debitcard',
        title: 'Quenro Visa® Card',
        icon: 'assets/img/quenro-card/icon-quenro.svg',
        page: 'QuenroCardIntroPage',
        show: !!this.config.get().showIntegration.debitcard,
        linked,
      }),
    );
  }

  // What happens to them

  /** Asks for the activity of a card, and keeps its balance. An error may come with a history. */
  updateHistory(
    cardId: string,
    opts: HistoryPeriod,
    cb: Done<CardHistory & { txs: ActivityEntry[] }>,
  ): void {
    // Makes the failure handler for one of the two requests. The callback gets the text of the
    // service or the fallback, never the raw failure.
    const fail = (what: string, fallback: string) => (failure: unknown) => {
      const reason = this.quenro._setError(failure, fallback);
      const text = `Error loading Quenro Card ${what} history for `;
      this.logger.info(text, 'card id: ', cardId, 'Message: ', reason);
      cb(reason);
    };
    // The requests run one after the other, since the entries are worked out from invoices and
    // transactions together. If the invoices can't be fetched, the transactions are not asked for
    // and the callback gets the error alone.
    this.withCard(cardId, cb, (call) => {
      call<TopUpInvoice[]>(
        { method: 'getInvoiceHistory' },
        ({ data }) => {
          // An answer without data counts as no invoices, and the transactions are still asked
          // for.
          const invoices = data ?? [];
          this.logger.info('Quenro Get Invoices: SUCCESS');
          if (!invoices.length) this.logger.info('No invoices');
          call<CardHistory>(
            { method: 'getTransactionHistory', params: JSON.stringify(opts) },
            ({ error, data }) => {
              const history = data ?? {};
              // If this throws over an answer it can't read, the promise chain in QuenroProvider
              // catches it and the failure handler below runs. The balance is stored after it, so
              // such an answer doesn't reach storage.
              const txs = _processTransactions(invoices, history);
              this.logger.info('Quenro Get History: SUCCESS');
              // Not waited for: the callback may run before the balance is written, and a failed
              // write costs no more than a warning.
              this.persistence
                .setLastKnownBalance(cardId, history.currentCardBalance)
                .catch((error) => this.logger.warn('Could not store the balance:', error));
              cb(error, { ...history, txs });
            },
            fail('transaction', 'Quenro Card Error: Get History'),
          );
        },
        fail('invoice', 'Quenro Card Error: Get Invoices'),
      );
    });
  }

  /** Those that the card holds back, those on their way to it, or all others. */
  filterTransactions(
    type: 'preAuth' | 'confirming' | 'completed',
    txs: readonly ActivityEntry[],
  ): ActivityEntry[] {
    // Looks for "93" anywhere in the type. An entry that is pending and has it appears under both
    // 'preAuth' and 'confirming', but never under 'completed'.
    const isHeldBack = (tx: ActivityEntry) => tx.type.includes('93');
    if (type === 'preAuth') return txs.filter(isHeldBack);
    if (type === 'confirming') return txs.filter(({ pending }) => pending);
    return txs.filter((tx) => !tx.pending && !isHeldBack(tx));
  }

  /** Gives the id of the invoice that has to be paid. */
  topUp(cardId: string, opts: TopUpOptions, cb: Done<string>): void {
    this.withCard(cardId, cb, (call) => {
      call<{ invoice: string }>(
        { method: 'generateTopUpInvoice', params: JSON.stringify(opts) },
        ({ error, data }) => {
          // Here an error counts as failure even if data came along, unlike in updateHistory,
          // since the result is an invoice to be paid.
          if (error || !data) {
            this.logger.error('Quenro TopUp: With Errors');
            cb(error || 'Quenro Card Error: TopUp');
            return;
          }
          this.logger.info('Quenro TopUp: SUCCESS');
          // Just the id; getInvoice gives the details needed for paying.
          cb(null, data.invoice);
        },
        (failure) => cb(this.quenro._setError(failure, 'Quenro Card Error: TopUp')),
      );
    });
  }

  getInvoice(id: string, cb: Done<Invoice>): void {
    this.read(`/invoices/${id}`, 'Quenro Get Invoice', 'Quenro Card Error: Get Invoice', cb);
  }

  /** Both in capitals. */
  getRatesFromCoin(coin: string, currency: string, cb: Done<{ rate: number }>): void {
    this.read(`/rates/${coin}/${currency}`, 'Quenro Get Rates', 'Quenro Error: Get Rates', cb);
  }

  /** Of all coins. */
  getRates(currency: string, cb: Done<{ code: string; rate: number }[]>): void {
    this.read(`/rates/${currency}`, 'Quenro Get Rates', 'Quenro Error: Get Rates', cb);
  }

  /**
   * Cards are stored by network, so reading, writing and removing must all use this one, as does
   * the identity.
   */
  private get network() {
    return this.quenro.getEnvironment().network;
  }

  /**
   * The four fields must be text and not empty, since later calls need them: the token for
   * requests, eid and id for lookups. Currency and country may be missing; toShown falls back to
   * USD.
   */
  private isWhole(card: Partial<QuenroCard>): card is QuenroCard {
    const { eid, id, lastFourDigits, token } = card;
    if ([eid, id, lastFourDigits, token].every((text) => text && isText(text))) return true;
    // JSON.stringify leaves out fields that are undefined, so the token stays out of the log.
    this.logger.warn('BAD data from Quenro card', JSON.stringify({ ...card, token: undefined }));
    return false;
  }

  /**
   * "EUR" gives "€". A code without an entry, such as "CHF", gives "CHF " with a blank, so an
   * amount can follow directly. The two later fields are kept apart because readBalance sets them
   * after the card has been handed out.
   */
  private toShown(card: StoredCard): PaymentCard {
    const currency = card.currency || 'USD';
    const currencySymbol = currencySymbols.get(currency) ?? `${currency} `;
    const later = { balance: undefined, updatedOn: undefined };
    return withSignalFields({ ...card, currency, currencySymbol }, later);
  }

  private async readBalance(card: PaymentCard): Promise<void> {
    const known = await this.persistence.getLastKnownBalance(card.id).catch(() => undefined);
    // The text "220.55" becomes the number 220.55. No stored balance and a failed read both give
    // null, which tells a screen that the reading is over, while undefined means that it is still
    // to come.
    card.balance = known?.balance ? Number(known.balance) : null;
    card.updatedOn = known?.updatedOn;
  }

  /** Calls the methods of a card. */
  private withCard(
    cardId: string,
    fail: (error: unknown) => void,
    use: (
      call: <T>(
        request: MethodRequest,
        onSuccess: (answer: ServiceAnswer<T>) => void,
        onError: (failure: unknown) => void,
      ) => void,
    ) => void,
  ): void {
    // The identity isn't used here, as post fetches it for signing. Asking first ends the call
    // with the identity's error before storage is read.
    this.appIdentity.getIdentity(this.network, (error) => {
      if (error) {
        fail(error);
        return;
      }
      this.getCards((cards) => {
        const card = cards.find(({ id }) => id === cardId);
        if (card) {
          // Ties each call to the token of this card, so the callers above name just the method
          // and its handlers. The card is read once, and requests made one after the other go to
          // the same token.
          use((...call) => this.quenro.post(`/api/v2/${card.token}`, ...call));
          return;
        }
        this.logger.error('Card not found');
        fail('Card not found');
      });
    });
  }

  /**
   * Shared by the requests that need no card and no signature. An error inside an answer is passed
   * on together with its data; a failed request gives text alone.
   */
  private read<T>(endpoint: string, what: string, fallback: string, cb: Done<T>): void {
    this.quenro.get<T>(
      endpoint,
      ({ error, data }) => {
        this.logger.info(`${what}: SUCCESS`);
        cb(error, data);
      },
      (failure) => cb(this.quenro._setError(failure, fallback)),
    );
  }
}

/**
 * Names the fields one by one so that nothing else the service sends ends up in storage.
 */
function toStored({ eid, id, lastFourDigits, token, currency, country }: QuenroCard): QuenroCard {
  return { eid, id, lastFourDigits, token, currency, country };
}
