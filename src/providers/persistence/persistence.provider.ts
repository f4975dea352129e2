/*
 * Stores and reads the app's records through one storage backend, with a typed method for each
 * operation on a record and an entry of Keys that says where it lies. load picks the backend and
 * has to run first, since the other operations go straight to it. Writes and removals pass to the
 * backend as they are, while reads go through one private method that also reports damaged records
 * to the user. Values come back parsed from text, which is why some types differ between writing
 * and reading. The Quenro accounts share a single record, so changes to them wait in a queue, and
 * each reads, changes and writes it back before the next begins.
 */
import { Injectable, inject } from '@angular/core';
import { Turns } from '../../models/turns';
import { PhoneKeyVault } from '../../platform/key-vault/phone-key-vault';
import { DamageProvider } from '../damage/damage.provider';
import { Logger } from '../logger/logger';
import { PlatformProvider } from '../platform/platform.provider';
import { Keys, Network, type StorageKey } from './keys';
import { FileStorage } from './storage/file-storage';
import { LocalStorage } from './storage/local-storage';
import type { StorageBackend } from './storage/storage-backend';
import { SucceedingStorage } from './storage/succeeding-storage';

/** A stored false reads back as its text, which counts as true: compare with true. */
export type StoredFlag = true | 'false';

/** A stored 0 reads back as its text. */
export type StoredNumber = number | '0';

/** A text of digits reads back as the number. */
export type StoredText = string | number;

/** With the path that leads the keys of its wallet to it. */
export interface StoredAddress {
  address: string;
  path: string;
}

/**
 * A balance together with the time at which setLastKnownBalance stored it, so that a reader can
 * tell how old it is.
 */
export interface KnownBalance {
  /** Seconds since 1970. */
  updatedOn: number;
  /**
   * Handed back as it was read, without a check of its form.
   */
  balance: unknown;
}

export interface FeedbackInfo {
  /** Seconds since 1970. */
  time: number;
  version: string;
  sent: boolean;
}

export interface Currency {
  isoCode: string;
  name: string;
}

export interface QuenroCard {
  /**
   * Removal goes by this field, not by id.
   */
  eid: string;
  id: string;
  lastFourDigits: string;
  token: string;
  currency: string;
  country: string;
}

/**
 * The e-mail address is not part of the record, but the name under which QuenroAccounts holds it.
 */
export interface QuenroAccount {
  token: string;
  familyName: string;
  givenName: string;
  /**
   * Absent until cards are first set or a card is removed; readers take that as an empty list.
   */
  cards?: QuenroCard[];
}

/** By e-mail address, in the order in which the accounts were paired. */
export type QuenroAccounts = Record<string, QuenroAccount>;

/** Keeps all that outlives a run. Every read gives a fresh copy. */
@Injectable({ providedIn: 'root' })
export class PersistenceProvider {
  private readonly damage = inject(DamageProvider);
  private readonly logger = inject(Logger);
  private readonly platform = inject(PlatformProvider);
  /**
   * One queue for all networks, so a change on one also waits for those under way on another.
   */
  private readonly quenroTurns = new Turns();
  /**
   * Unset until load has run; the exclamation mark only keeps the type checker quiet. Being
   * protected, it can also be filled by a subclass with a store of its own.
   */
  protected storage!: StorageBackend;

  constructor() {
    this.logger.debug('PersistenceProvider initialized');
  }

  /** Comes before all other operations. */
  load(): void {
    // The phone shell gets files and a vault for keys, everything else the local storage. Calling
    // this again would replace the backend with a new one.
    this.storage = this.platform.isPhoneShell
      ? new FileStorage(this.logger, new PhoneKeyVault())
      : new LocalStorage(this.logger);
  }

  storeConfig(config: unknown): Promise<void> {
    return this.storage.set(Keys.CONFIG, config);
  }

  /**
   * T is the caller's claim about the record; nothing checks it against what was read. The same
   * goes for the other getters with a type parameter.
   */
  getConfig<T>(): Promise<T | undefined> {
    return this.read<T>(Keys.CONFIG);
  }

  clearConfig(): Promise<void> {
    return this.storage.remove(Keys.CONFIG);
  }

  /**
   * Each network has an identity of its own, so setting or removing one leaves the other networks
   * alone.
   */
  setAppIdentity(network: Network, identity: unknown): Promise<void> {
    return this.storage.set(Keys.APP_IDENTITY(network), identity);
  }

  getAppIdentity<T>(network: Network): Promise<T | undefined> {
    return this.read<T>(Keys.APP_IDENTITY(network));
  }

  removeAppIdentity(network: Network): Promise<void> {
    return this.storage.remove(Keys.APP_IDENTITY(network));
  }

  setGAClientId(clientId: string): Promise<void> {
    return this.storage.set(Keys.GA_CLIENT_ID, clientId);
  }

  getGAClientId(): Promise<string | undefined> {
    return this.read(Keys.GA_CLIENT_ID);
  }

  /** Finds out whether the store has room for 50 MB. */
  checkQuota(): void {
    // 50 characters, repeated 1,048,576 times below, make a text of 52,428,800 characters.
    const block = '12345678901234567890123456789012345678901234567890';
    // Nobody waits for this write: the method returns at once, and a failure shows up in the log
    // only.
    this.storage
      .set(Keys.QUOTA_TEST, block.repeat(1024 * 1024))
      .catch((error) => this.logger.error('CheckQuota Return:', error));
  }

  /** Fails with `KeyAlreadyExistsError` if there is a profile. */
  storeNewProfile(profile: unknown): Promise<void> {
    // Uses create instead of set, so an existing profile can't be overwritten by a new one.
    return this.storage.create(Keys.PROFILE, profile);
  }

  /**
   * Replaces the profile whether or not there is one, unlike storeNewProfile.
   */
  storeProfile(profile: unknown): Promise<void> {
    return this.storage.set(Keys.PROFILE, profile);
  }

  getProfile<T>(): Promise<T | undefined> {
    return this.read<T>(Keys.PROFILE);
  }

  /**
   * Lies under a key of its own, so neither writing nor removing it touches the record of
   * storeProfile.
   */
  storeProfileLegacy(profile: unknown): Promise<void> {
    return this.storage.set(Keys.PROFILE_OLD, profile);
  }

  getProfileLegacy<T>(): Promise<T | undefined> {
    return this.read<T>(Keys.PROFILE_OLD);
  }

  removeProfileLegacy(): Promise<void> {
    return this.storage.remove(Keys.PROFILE_OLD);
  }

  setKeys(keys: unknown): Promise<void> {
    return this.storage.set(Keys.KEYS, keys);
  }

  getKeys<T>(): Promise<T | undefined> {
    return this.read<T>(Keys.KEYS);
  }

  /** What an earlier version, to which someone went back, has stored beside the profile and the keys. */
  async getEarlierWallets(): Promise<{ profile?: unknown; keys?: unknown } | undefined> {
    const { storage } = this;
    // Only this kind of storage can have earlier records beside the current ones; with any other
    // there is nothing to look for.
    if (!(storage instanceof SucceedingStorage)) return undefined;
    const [profile, keys] = await Promise.all([
      storage.getEarlier(Keys.PROFILE),
      storage.getEarlier(Keys.KEYS),
    ]);
    // One of the two is enough for a result. The caller must therefore be ready for a profile
    // without keys, and for keys without a profile.
    return profile || keys ? { profile, keys } : undefined;
  }

  /** @param areKeysSound whether all keys could be read. If not, a copy stays. */
  async forgetEarlierWallets(areKeysSound: boolean): Promise<void> {
    const { storage } = this;
    if (!(storage instanceof SucceedingStorage)) return;
    // The copy has to be made before the next step, which drops the record it is taken from. If
    // copying fails, the error ends the method here and both earlier records stay.
    if (!areKeysSound) await storage.copyEarlier(Keys.KEYS);
    // The keys go first: left without their profile, they would all be kept.
    await storage.forgetEarlier(Keys.KEYS);
    await storage.forgetEarlier(Keys.PROFILE);
  }

  /** False if it could not be stored, which only the log tells: the history can be fetched again. */
  async setTxHistory(walletId: string, history: string, part = 0): Promise<boolean> {
    try {
      // The await is needed inside the try: a promise returned bare would reject past the catch,
      // and the caller would get the error instead of false.
      await this.storage.set(Keys.TX_HISTORY(walletId, part), history);
      return true;
    } catch (error) {
      // Logs the length only, in characters, and not the history itself.
      this.logger.error(`Error saving tx History. Size:${history.length}`);
      this.logger.error(error);
      return false;
    }
  }

  /**
   * Part 0 lies under the bare key of the wallet, such as txsHistory-w, and later parts under keys
   * with their number added. The text given to setTxHistory comes back parsed, so a text of a JSON
   * list is read as an array.
   */
  getTxHistory<T>(walletId: string, part = 0): Promise<T | undefined> {
    return this.read<T>(Keys.TX_HISTORY(walletId, part));
  }

  async removeTxHistory(walletId: string): Promise<void> {
    // The other parts count for nothing without the first one.
    await this.storage.remove(Keys.TX_HISTORY(walletId));
    // Parts are numbered without gaps, so the first one that reads as nothing ends the loop. With
    // parts 0 to 2 stored, it removes 1 and 2 and stops when 3 is not found. A gap would leave all
    // parts behind it in the store.
    for (let part = 1; await this.getTxHistory(walletId, part); part++) {
      await this.storage.remove(Keys.TX_HISTORY(walletId, part));
    }
  }

  storeLastAddress(walletId: string, address: StoredAddress): Promise<void> {
    return this.storage.set(Keys.LAST_ADDRESS(walletId), address);
  }

  /** Earlier versions stored the bare address. */
  getLastAddress(walletId: string): Promise<StoredAddress | string | undefined> {
    // The caller has to tell the two forms apart, for instance by typeof, before it uses the path.
    return this.read(Keys.LAST_ADDRESS(walletId));
  }

  clearLastAddress(walletId: string): Promise<void> {
    return this.storage.remove(Keys.LAST_ADDRESS(walletId));
  }

  /** Names the key with which an earlier version asked to join a shared wallet. */
  getJoiningKey(walletId: string): Promise<string | undefined> {
    return this.read(Keys.JOINING_KEY(walletId));
  }

  removeJoiningKey(walletId: string): Promise<void> {
    return this.storage.remove(Keys.JOINING_KEY(walletId));
  }

  /** The payments of which this device doesn't know yet how they ended. */
  setOpenPayments(payments: unknown): Promise<void> {
    return this.storage.set(Keys.OPEN_PAYMENTS, payments);
  }

  getOpenPayments<T>(): Promise<T | undefined> {
    return this.read<T>(Keys.OPEN_PAYMENTS);
  }

  /**
   * The flag is the time of the call in milliseconds since 1970, and undefined means that no
   * backup was noted.
   */
  setBackupFlag(walletId: string): Promise<void> {
    return this.storage.set(Keys.BACKUP(walletId), Date.now());
  }

  getBackupFlag(walletId: string): Promise<number | undefined> {
    return this.read(Keys.BACKUP(walletId));
  }

  clearBackupFlag(walletId: string): Promise<void> {
    return this.storage.remove(Keys.BACKUP(walletId));
  }

  setBackupGroupFlag(keyId: string, timestamp?: number): Promise<void> {
    // Takes the current time for 0 as well as for a missing timestamp, so the stored flag doesn't
    // read as unset.
    return this.storage.set(Keys.BACKUP_WALLET_GROUP(keyId), timestamp || Date.now());
  }

  getBackupGroupFlag(keyId: string): Promise<number | undefined> {
    return this.read(Keys.BACKUP_WALLET_GROUP(keyId));
  }

  clearBackupGroupFlag(keyId: string): Promise<void> {
    return this.storage.remove(Keys.BACKUP_WALLET_GROUP(keyId));
  }

  /**
   * Showing the balance again stores false and doesn't remove the record. The getter then gives
   * the text 'false', which a bare if would take for hidden.
   */
  setHideBalanceFlag(walletId: string, hidden: boolean): Promise<void> {
    return this.storage.set(Keys.HIDE_BALANCE(walletId), hidden);
  }

  getHideBalanceFlag(walletId: string): Promise<StoredFlag | undefined> {
    return this.read(Keys.HIDE_BALANCE(walletId));
  }

  setHideWalletFlag(walletId: string, hidden: boolean): Promise<void> {
    return this.storage.set(Keys.HIDE_WALLET(walletId), hidden);
  }

  getHideWalletFlag(walletId: string): Promise<StoredFlag | undefined> {
    return this.read(Keys.HIDE_WALLET(walletId));
  }

  /**
   * The first place, 0, reads back as the text '0'. Turn the result into a number before sorting
   * or adding, and keep it apart from undefined, which means no order was stored.
   */
  setWalletOrder(walletId: string, order: number): Promise<void> {
    return this.storage.set(Keys.ORDER_WALLET(walletId), order);
  }

  getWalletOrder(walletId: string): Promise<StoredNumber | undefined> {
    return this.read(Keys.ORDER_WALLET(walletId));
  }

  removeWalletOrder(walletId: string): Promise<void> {
    return this.storage.remove(Keys.ORDER_WALLET(walletId));
  }

  setWalletGroupName(keyId: string, name: string): Promise<void> {
    return this.storage.set(
      Keys.WALLET_GROUP_NAME(keyId),
      isJson(name) ? JSON.stringify(name) : name,
    );
  }

  /**
   * A record that holds bare digits, without the quotes that the setter adds, reads back as a
   * number; hence the wider type.
   */
  getWalletGroupName(keyId: string): Promise<StoredText | undefined> {
    return this.read(Keys.WALLET_GROUP_NAME(keyId));
  }

  removeWalletGroupName(keyId: string): Promise<void> {
    return this.storage.remove(Keys.WALLET_GROUP_NAME(keyId));
  }

  setLastKnownBalance(id: string, balance: unknown): Promise<void> {
    // Cuts milliseconds down to whole seconds: 1,600,000,000,999 becomes 1,600,000,000. Multiply
    // by 1000 before comparing it with Date.now() or with the backup flags.
    const updatedOn = Math.floor(Date.now() / 1000);
    return this.storage.set(Keys.BALANCE_CACHE(id), { updatedOn, balance });
  }

  getLastKnownBalance(id: string): Promise<KnownBalance | undefined> {
    return this.read(Keys.BALANCE_CACHE(id));
  }

  removeLastKnownBalance(id: string): Promise<void> {
    return this.storage.remove(Keys.BALANCE_CACHE(id));
  }

  /** What the wallet service has heard, by matter. */
  setHeard(heard: Record<string, string>): Promise<void> {
    // Replaces the whole record. To change one matter, a caller has to pass the others along with
    // it.
    return this.storage.set(Keys.HEARD, heard);
  }

  getHeard(): Promise<Record<string, string> | undefined> {
    return this.read(Keys.HEARD);
  }

  /** Orders with which the wallet service goes on until it is told to stop, by matter. */
  setStandingOrders(orders: unknown): Promise<void> {
    return this.storage.set(Keys.STANDING_ORDERS, orders);
  }

  getStandingOrders<T>(): Promise<T | undefined> {
    return this.read<T>(Keys.STANDING_ORDERS);
  }

  /**
   * Kept by transaction and not by wallet. The key names no wallet, so only a wallet's history can
   * lead to the notifications that belong to it.
   */
  setTxConfirmNotification(txid: string, value: boolean): Promise<void> {
    return this.storage.set(Keys.TX_CONFIRM_NOTIF(txid), value);
  }

  getTxConfirmNotification(txid: string): Promise<StoredFlag | undefined> {
    return this.read(Keys.TX_CONFIRM_NOTIF(txid));
  }

  removeTxConfirmNotification(txid: string): Promise<void> {
    return this.storage.remove(Keys.TX_CONFIRM_NOTIF(txid));
  }

  /**
   * Walks through the stored history of the wallet, part by part, and removes the notification of
   * each transaction it finds. It has to run before removeTxHistory, which takes away the list it
   * reads.
   */
  private async removeTxConfirmNotifications(walletId: string): Promise<void> {
    for (let part = 0; ; part++) {
      const entries = await this.getTxHistory<({ txid: string } | null)[]>(walletId, part);
      // The first missing part is the only regular way out of the loop, as the parts are numbered
      // without gaps.
      if (!entries) return;
      // A part that is there but holds no list, such as one cut off in the middle, is passed over,
      // and the parts after it still count.
      if (!Array.isArray(entries)) continue;
      // The list may hold null entries, which have no txid to go by.
      for (const entry of entries) if (entry) await this.removeTxConfirmNotification(entry.txid);
    }
  }

  storeFocusedWalletId(walletId = ''): Promise<void> {
    return this.storage.set(Keys.FOCUSED_WALLET_ID, walletId);
  }

  getFocusedWalletId(): Promise<string | undefined> {
    return this.read(Keys.FOCUSED_WALLET_ID);
  }

  /**
   * Only true is ever written here, so the getter gives true or undefined and has no text 'false'
   * to watch for. The other setters without a parameter for the value that store true work the
   * same way.
   */
  setRemotePrefsStoredFlag(): Promise<void> {
    return this.storage.set(Keys.REMOTE_PREF_STORED, true);
  }

  getRemotePrefsStoredFlag(): Promise<true | undefined> {
    return this.read(Keys.REMOTE_PREF_STORED);
  }

  setDisclaimerAccepted(): Promise<void> {
    return this.storage.set(Keys.AGREE_DISCLAIMER, true);
  }

  /**
   * Reads the flag that setDisclaimerAccepted writes, despite the different name.
   */
  getVelkDisclaimerFlag(): Promise<true | undefined> {
    return this.read(Keys.AGREE_DISCLAIMER);
  }

  /** How many PINs were typed in vain, or that no more may be typed for now. */
  setLockStatus(status: number | 'locked'): Promise<void> {
    return this.storage.set(Keys.LOCK_STATUS, status);
  }

  getLockStatus(): Promise<number | 'locked' | undefined> {
    return this.read(Keys.LOCK_STATUS);
  }

  removeLockStatus(): Promise<void> {
    return this.storage.remove(Keys.LOCK_STATUS);
  }

  setFeedbackInfo(info: FeedbackInfo): Promise<void> {
    return this.storage.set(Keys.FEEDBACK, info);
  }

  getFeedbackInfo(): Promise<FeedbackInfo | undefined> {
    return this.read(Keys.FEEDBACK);
  }

  setSurveyFlag(): Promise<void> {
    return this.storage.set(Keys.SURVEY, true);
  }

  getSurveyFlag(): Promise<true | undefined> {
    return this.read(Keys.SURVEY);
  }

  setEthLiveCardFlag(): Promise<void> {
    return this.storage.set(Keys.ETH_LIVE_CARD, true);
  }

  getEthLiveCardFlag(): Promise<true | undefined> {
    return this.read(Keys.ETH_LIVE_CARD);
  }

  /**
   * Both answers are texts and count as true, so compare with the one that is meant. Undefined
   * means that there is no stored answer.
   */
  setEmailLawCompliance(answer: 'accepted' | 'rejected'): Promise<void> {
    return this.storage.set(Keys.EMAIL_LAW_COMPLIANCE, answer);
  }

  getEmailLawCompliance(): Promise<'accepted' | 'rejected' | undefined> {
    return this.read(Keys.EMAIL_LAW_COMPLIANCE);
  }

  removeEmailLawCompliance(): Promise<void> {
    return this.storage.remove(Keys.EMAIL_LAW_COMPLIANCE);
  }

  /**
   * Each message has a record of its own, so dismissing one doesn't touch the others.
   */
  setServerMessageDismissed(messageId: string): Promise<void> {
    return this.storage.set(Keys.SERVER_MESSAGE_DISMISSED(messageId), 'dismissed');
  }

  getServerMessageDismissed(messageId: string): Promise<'dismissed' | undefined> {
    return this.read(Keys.SERVER_MESSAGE_DISMISSED(messageId));
  }

  removeServerMessageDismissed(messageId: string): Promise<void> {
    return this.storage.remove(Keys.SERVER_MESSAGE_DISMISSED(messageId));
  }

  setHiddenFeaturesFlag(value: string): Promise<void> {
    this.logger.debug('Hidden features:', value);
    return this.storage.set(Keys.HIDDEN_FEATURES, value);
  }

  getHiddenFeaturesFlag(): Promise<string | undefined> {
    return this.read(Keys.HIDDEN_FEATURES);
  }

  removeHiddenFeaturesFlag(): Promise<void> {
    return this.storage.remove(Keys.HIDDEN_FEATURES);
  }

  /**
   * False is a stored value of its own here and reads back as the text 'false'; undefined means
   * that nothing was stored for this wallet.
   */
  setInitialTxCacheCleared(walletId: string, value: boolean): Promise<void> {
    return this.storage.set(Keys.INITIAL_TX_CACHE_CLEARED(walletId), value);
  }

  getInitialTxCacheCleared(walletId: string): Promise<StoredFlag | undefined> {
    return this.read(Keys.INITIAL_TX_CACHE_CLEARED(walletId));
  }

  setKeyOnboardingFlag(): Promise<void> {
    return this.storage.set(Keys.KEY_ONBOARDING, true);
  }

  getKeyOnboardingFlag(): Promise<true | undefined> {
    return this.read(Keys.KEY_ONBOARDING);
  }

  setGiftCardUserInfo(info: unknown): Promise<void> {
    return this.storage.set(Keys.GIFT_CARD_USER_INFO, info);
  }

  getGiftCardUserInfo<T>(): Promise<T | undefined> {
    return this.read<T>(Keys.GIFT_CARD_USER_INFO);
  }

  removeGiftCardUserInfo(): Promise<void> {
    return this.storage.remove(Keys.GIFT_CARD_USER_INFO);
  }

  /**
   * Stores the book of one network as a whole; a caller who adds an entry must pass the existing
   * ones too.
   */
  setAddressBook(network: Network, book: unknown): Promise<void> {
    return this.storage.set(Keys.ADDRESS_BOOK(network), book);
  }

  getAddressBook<T>(network: Network): Promise<T | undefined> {
    return this.read<T>(Keys.ADDRESS_BOOK(network));
  }

  removeAddressbook(network: Network): Promise<void> {
    return this.storage.remove(Keys.ADDRESS_BOOK(network));
  }

  setLastTopCoinsCurrencyUsed(currency: Currency): Promise<void> {
    return this.storage.set(Keys.TOP_COINS_CURRENCY, currency);
  }

  getLastTopCoinsCurrencyUsed(): Promise<Currency | undefined> {
    return this.read(Keys.TOP_COINS_CURRENCY);
  }

  setLastTopCoinsCurrencyList(currencies: Currency[]): Promise<void> {
    return this.storage.set(Keys.TOP_COINS_CURRENCY_LIST, currencies);
  }

  getLastTopCoinsCurrencyList(): Promise<Currency[] | undefined> {
    return this.read(Keys.TOP_COINS_CURRENCY_LIST);
  }

  /**
   * A Date is stored as its ISO text and comes back as a string, not as a Date. Midnight UTC on 1
   * January 2020 reads as 2020-01-01T00:00:00.000Z.
   */
  setNewsLastDate(date: Date | string): Promise<void> {
    return this.storage.set(Keys.NEWS_LAST_DATE, date);
  }

  getNewsLastDate(): Promise<string | undefined> {
    return this.read(Keys.NEWS_LAST_DATE);
  }

  /**
   * There is room for one wallet only: a second call replaces the id that the first one stored.
   */
  setCleanAndScanAddresses(walletId: string): Promise<void> {
    return this.storage.set(Keys.CLEAN_AND_SCAN_ADDRESSES, walletId);
  }

  getCleanAndScanAddresses(): Promise<string | undefined> {
    return this.read(Keys.CLEAN_AND_SCAN_ADDRESSES);
  }

  removeCleanAndScanAddresses(): Promise<void> {
    return this.storage.remove(Keys.CLEAN_AND_SCAN_ADDRESSES);
  }

  setLastCurrencyUsed(currencies: unknown): Promise<void> {
    return this.storage.set(Keys.LAST_CURRENCY_USED, currencies);
  }

  getLastCurrencyUsed(): Promise<Currency[] | undefined> {
    return this.read(Keys.LAST_CURRENCY_USED);
  }

  getQuenroAccounts(network: Network): Promise<QuenroAccounts | undefined> {
    return this.read(Keys.QUENRO_ACCOUNTS_V2(network));
  }

  /** Keeps the cards of an account that is stored already. */
  setQuenroAccount(
    network: Network,
    { email, token, familyName, givenName }: QuenroAccount & { email: string },
  ): Promise<void> {
    return this.changeQuenroAccounts(network, (accounts) => {
      // The stored account is spread first, so the new token and names win while its cards stay.
      // For an unknown address the spread adds nothing, and the account starts without cards.
      accounts.set(email, { ...accounts.get(email), token, familyName, givenName });
      this.logger.info(`Storing Quenro accounts with new account:${email}`);
    });
  }

  /**
   * An address that isn't there is no error: the accounts are then written back unchanged.
   */
  removeQuenroAccount(network: Network, email: string): Promise<void> {
    return this.changeQuenroAccounts(network, (accounts) => accounts.delete(email));
  }

  setQuenroDebitCards(network: Network, email: string, cards: QuenroCard[]): Promise<void> {
    return this.changeQuenroAccounts(network, (accounts) => {
      const account = accounts.get(email);
      // Thrown before anything is written, so the stored accounts stay as they are and the
      // returned promise rejects.
      if (!account) throw new Error(`Cannot set cards for unknown account ${email}`);
      accounts.set(email, { ...account, cards });
    });
  }

  /** The cards of all accounts, each with the e-mail address of its own. */
  async getQuenroDebitCards(network: Network): Promise<(QuenroCard & { email: string })[]> {
    const accounts = Object.entries((await this.getQuenroAccounts(network)) ?? {});
    // An account without cards adds nothing to the list. Two accounts with two cards and one card
    // give three entries, in the order of the accounts.
    return accounts.flatMap(([email, { cards = [] }]) => cards.map((card) => ({ ...card, email })));
  }

  /**
   * Needs no address: it looks through all accounts of the network and drops each card with this
   * eid. An eid that no card has changes no card and raises no error.
   */
  removeQuenroDebitCard(network: Network, eid: string): Promise<void> {
    return this.changeQuenroAccounts(network, (accounts) => {
      if (!accounts.size) throw new TypeError('There are no accounts');
      // Setting a key that the map already has keeps its place and adds no entry, so the loop
      // visits each account once and the order stays.
      for (const [email, account] of accounts)
        accounts.set(email, {
          ...account,
          cards: (account.cards ?? []).filter((card) => card.eid !== eid),
        });
    });
  }

  /**
   * Each pair of brand and network has its own record. The brand goes into the key letter by
   * letter, so a different spelling or case leads to another record.
   */
  setGiftCards(brand: string, network: Network, cards: unknown): Promise<void> {
    return this.storage.set(Keys.GIFT_CARDS(brand, network), cards);
  }

  getGiftCards<T>(brand: string, network: Network): Promise<T | undefined> {
    return this.read<T>(Keys.GIFT_CARDS(brand, network));
  }

  setActiveGiftCards(network: Network, cards: unknown): Promise<void> {
    return this.storage.set(Keys.ACTIVE_GIFT_CARDS(network), cards);
  }

  getActiveGiftCards<T>(network: Network): Promise<T | undefined> {
    return this.read<T>(Keys.ACTIVE_GIFT_CARDS(network));
  }

  setGiftCardAccessKey(invoiceId: string, accessKey: string): Promise<void> {
    // In a record, as a text of digits would read back as a number.
    return this.storage.set(Keys.GIFT_CARD_ACCESS_KEY(invoiceId), { accessKey });
  }

  async getGiftCardAccessKey(invoiceId: string): Promise<string | undefined> {
    const key = Keys.GIFT_CARD_ACCESS_KEY(invoiceId);
    // Unwraps the record that the setter made; without a record the result is undefined.
    return (await this.read<{ accessKey: string }>(key))?.accessKey;
  }

  removeGiftCardAccessKey(invoiceId: string): Promise<void> {
    return this.storage.remove(Keys.GIFT_CARD_ACCESS_KEY(invoiceId));
  }

  setGiftCardConfigCache(network: Network, configs: unknown): Promise<void> {
    return this.storage.set(Keys.GIFT_CARD_CONFIG_CACHE(network), configs);
  }

  getGiftCardConfigCache<T>(network: Network): Promise<T | undefined> {
    return this.read<T>(Keys.GIFT_CARD_CONFIG_CACHE(network));
  }

  removeGiftCardConfigCache(network: Network): Promise<void> {
    return this.storage.remove(Keys.GIFT_CARD_CONFIG_CACHE(network));
  }

  /**
   * False is stored, not removed, and reads back as the text 'false'. Use
   * removeHideGiftCardDiscountItem to get back to undefined.
   */
  setHideGiftCardDiscountItem(hidden: boolean): Promise<void> {
    return this.storage.set(Keys.HIDE_GIFT_CARD_DISCOUNT_ITEM, hidden);
  }

  getHideGiftCardDiscountItem(): Promise<StoredFlag | undefined> {
    return this.read(Keys.HIDE_GIFT_CARD_DISCOUNT_ITEM);
  }

  removeHideGiftCardDiscountItem(): Promise<void> {
    return this.storage.remove(Keys.HIDE_GIFT_CARD_DISCOUNT_ITEM);
  }

  setCoinbaseToken(network: Network, token: string): Promise<void> {
    return this.storage.set(Keys.COINBASE_TOKEN(network), token);
  }

  getCoinbaseToken(network: Network): Promise<string | undefined> {
    return this.read(Keys.COINBASE_TOKEN(network));
  }

  /**
   * Removes this token alone. The refresh token, the account, the login state and the trades have
   * records of their own and must be removed one by one.
   */
  removeCoinbaseToken(network: Network): Promise<void> {
    return this.storage.remove(Keys.COINBASE_TOKEN(network));
  }

  setCoinbaseRefreshToken(network: Network, token: string): Promise<void> {
    return this.storage.set(Keys.COINBASE_REFRESH_TOKEN(network), token);
  }

  getCoinbaseRefreshToken(network: Network): Promise<string | undefined> {
    return this.read(Keys.COINBASE_REFRESH_TOKEN(network));
  }

  removeCoinbaseRefreshToken(network: Network): Promise<void> {
    return this.storage.remove(Keys.COINBASE_REFRESH_TOKEN(network));
  }

  /** The id of the account whose trades are stored. */
  setCoinbaseAccount(network: Network, id: string): Promise<void> {
    // In a record, as a text of digits would read back as a number.
    return this.storage.set(Keys.COINBASE_ACCOUNT(network), { id });
  }

  async getCoinbaseAccount(network: Network): Promise<string | undefined> {
    // The optional chaining gives undefined when no account is stored, instead of failing on the
    // missing record.
    return (await this.read<{ id: string }>(Keys.COINBASE_ACCOUNT(network)))?.id;
  }

  removeCoinbaseAccount(network: Network): Promise<void> {
    return this.storage.remove(Keys.COINBASE_ACCOUNT(network));
  }

  /** The state of the login that is under way. */
  setCoinbaseState(network: Network, state: string): Promise<void> {
    // One state for each network: starting another login replaces the state of the one before.
    return this.storage.set(Keys.COINBASE_STATE(network), state);
  }

  getCoinbaseState(network: Network): Promise<string | undefined> {
    return this.read(Keys.COINBASE_STATE(network));
  }

  removeCoinbaseState(network: Network): Promise<void> {
    return this.storage.remove(Keys.COINBASE_STATE(network));
  }

  setCoinbaseTxs(network: Network, txs: unknown): Promise<void> {
    return this.storage.set(Keys.COINBASE_TXS(network), txs);
  }

  getCoinbaseTxs<T>(network: Network): Promise<T | undefined> {
    return this.read<T>(Keys.COINBASE_TXS(network));
  }

  removeCoinbaseTxs(network: Network): Promise<void> {
    return this.storage.remove(Keys.COINBASE_TXS(network));
  }

  setShapeshiftToken(network: Network, token: string): Promise<void> {
    return this.storage.set(Keys.SHAPESHIFT_TOKEN(network), token);
  }

  getShapeshiftToken(network: Network): Promise<string | undefined> {
    return this.read(Keys.SHAPESHIFT_TOKEN(network));
  }

  removeShapeshiftToken(network: Network): Promise<void> {
    return this.storage.remove(Keys.SHAPESHIFT_TOKEN(network));
  }

  setShapeshiftState(network: Network, state: string): Promise<void> {
    return this.storage.set(Keys.SHAPESHIFT_STATE(network), state);
  }

  getShapeshiftState(network: Network): Promise<string | undefined> {
    return this.read(Keys.SHAPESHIFT_STATE(network));
  }

  removeShapeshiftState(network: Network): Promise<void> {
    return this.storage.remove(Keys.SHAPESHIFT_STATE(network));
  }

  /**
   * The swaps lie apart from the token and the login state, so removing those leaves the swaps in
   * place.
   */
  setShapeshift(network: Network, swaps: unknown): Promise<void> {
    return this.storage.set(Keys.SHAPESHIFT(network), swaps);
  }

  getShapeshift<T>(network: Network): Promise<T | undefined> {
    return this.read<T>(Keys.SHAPESHIFT(network));
  }

  removeShapeshift(network: Network): Promise<void> {
    return this.storage.remove(Keys.SHAPESHIFT(network));
  }

  async removeAllWalletData(walletId: string): Promise<void> {
    // The removals start together and don't wait for each other, apart from the history. If one
    // fails, the returned promise rejects at once while the others still run on, so part of the
    // data may be gone by then. The flags for a hidden balance and a hidden wallet are not among
    // them and stay.
    await Promise.all([
      this.clearLastAddress(walletId),
      this.removeLastKnownBalance(walletId),
      // Only the history tells which transactions have notifications, so it goes last.
      this.removeTxConfirmNotifications(walletId).then(() => this.removeTxHistory(walletId)),
      this.removeJoiningKey(walletId),
      this.clearBackupFlag(walletId),
      this.removeWalletOrder(walletId),
    ]);
  }

  removeAllWalletGroupData(keyId: string): Promise<void> {
    // Takes away the time of the backup only. The name of the group stays until
    // removeWalletGroupName is called.
    return this.clearBackupGroupFlag(keyId);
  }

  /**
   * For a record that turns out to be damaged, in whole or in part: tells the user, and has its next
   * write keep a copy.
   */
  noteDamage(key: StorageKey): void {
    // The storage learns of every damaged record, but the user only of those with a title to show.
    this.storage.noteDamage(key);
    if (key.title) this.damage.note(key.title);
  }

  /**
   * All getters of this class come through here, so damage is reported wherever a record is read.
   */
  private async read<T>(key: StorageKey): Promise<T | undefined> {
    const value = await this.storage.get(key);
    // Asked only after the read has ended. A damaged record is still handed on with whatever value
    // the storage gave, so callers can't take a result as proof that the record is whole.
    if (key.title && this.storage.isDamaged(key)) this.damage.note(key.title);
    return value as T | undefined;
  }

  /** One change at a time: each would else write back what it read before the other's. */
  private changeQuenroAccounts(
    network: Network,
    change: (accounts: Map<string, QuenroAccount>) => void,
  ): Promise<void> {
    return this.quenroTurns.take(async () => {
      // A map, as an address from outside may bear the name of an object's inner field.
      const accounts = new Map(Object.entries((await this.getQuenroAccounts(network)) ?? {}));
      // Must do its work before it returns, as a promise from it would not be awaited. If it
      // throws, the write below is skipped.
      change(accounts);
      // Object.fromEntries makes each address a field of the object itself, even __proto__, where
      // a plain assignment would set the prototype and lose the account. The map's order carries
      // over to the record.
      await this.storage.set(Keys.QUENRO_ACCOUNTS_V2(network), Object.fromEntries(accounts));
    });
  }
}

/** Such a text would not read back as it was. */
function isJson(text: string): boolean {
  try {
    // Only whether the text parses matters, and the value is dropped. It succeeds for 2020, null
    // and "Mum", and throws for GROUP 1.
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}
