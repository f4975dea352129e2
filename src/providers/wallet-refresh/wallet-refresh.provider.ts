import { Injectable, computed, inject, signal } from '@angular/core';
import { Platform } from '@ionic/angular';
import type { Notification, Status } from 'wallet-client';
import { debounce } from '../../models/debounce';
import { wait } from '../../models/wait';
import { READ_ONLY, type TxHistoryItem, type Wallet } from '../../models/wallet';
import { AppProvider } from '../app/app.provider';
import { EventsProvider } from '../events/events.provider';
import type { Topics } from '../events/topics';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';
import { WalletProvider } from '../wallet/wallet.provider';
import type { StatusOptions } from '../wallet/wallet-status';

export type ServerMessage = Status['serverMessages'][number];

interface RefreshOptions extends StatusOptions {
  walletId?: string;
  alsoUpdateHistory?: boolean;
}

/** What is still to be asked about a wallet that could not be asked about at once. */
interface Due {
  alsoHistory: boolean;
  /** Behind other wallets with news. If it isn't, it waits for the end of a fetch or of the pause. */
  isInLine: boolean;
}

const NOTIFICATION_PERIOD = 3000;
const REFRESH_PERIOD = 5000;

const CHANGES_HISTORY = [
  'NewIncomingTx',
  'NewOutgoingTx',
  'UpdateTx',
  'TxConfirmation',
  'NewBlock',
  'ScanFinished',
];

/**
 * Keeps the wallets fresh for all screens. These never ask the wallet service themselves: they publish
 * `Local/WalletFocus` and hear of the answer by `Local/WalletUpdate` and `Local/WalletHistoryUpdate`.
 */
@Injectable({ providedIn: 'root' })
export class WalletRefresh {
  private readonly app = inject(AppProvider);
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly platform = inject(Platform);
  private readonly profile = inject(ProfileProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly walletProvider = inject(WalletProvider);

  private readonly visible = signal<readonly Wallet[]>([]);
  private readonly messages = signal<readonly ServerMessage[]>([]);
  private readonly refused = signal(false);

  /** All but the hidden ones, key by key. */
  readonly wallets = this.visible.asReadonly();
  /** Those with a key, in a list for each. */
  readonly walletsGroups = computed(() => {
    const keyIds = new Set(this.wallets().map(({ keyId }) => keyId));
    keyIds.delete(READ_ONLY);
    return [...keyIds].map((keyId) => this.walletsOf(keyId));
  });
  readonly readOnlyWalletsGroup = computed(() => this.walletsOf(READ_ONLY));
  /** As the last full refresh brought them, the most urgent first. */
  readonly serverMessages = this.messages.asReadonly();
  /** The service refuses this country. */
  readonly accessDenied = this.refused.asReadonly();

  /** At most one refresh of all wallets in a while, however often screens ask for it. */
  readonly debounceSetWallets = debounce(() => this.setWallets(true), REFRESH_PERIOD, {
    leading: true,
  });

  private readonly debounceFetchWalletStatus = debounce(
    (walletId: string, alsoUpdateHistory: boolean) => this.fetchNews(walletId, alsoUpdateHistory),
    NOTIFICATION_PERIOD,
  );
  /** By wallet id. */
  private readonly due = new Map<string, Due>();
  private isPaused = false;

  constructor() {
    const { events, platform } = this;
    events.subscribe('Home/reloadStatus', () => this.setWallets(true));
    events.subscribe('Local/WalletListChange', () => {
      if (!this.isHeldBack()) this.setWallets(true);
    });
    events.subscribe('Local/WalletFocus', (focus) => this.answer('Local/WalletFocus', focus));
    events.subscribe('Local/TxAction', (action) => this.answer('Local/TxAction', action));
    events.subscribe('twsEvent', (...news) => this.twsEventHandler(...news));
    platform.pause.subscribe(() => (this.isPaused = true));
    platform.resume.subscribe(() => this.resume());
  }

  /** Called by each new tab bar. */
  start(): void {
    this.refused.set(false);
    this.setWallets(true);
  }

  /** Lists the wallets anew, as they may have come, gone or been hidden. */
  setWallets(shouldUpdate = false): void {
    this.visible.set(this.profile.getWallets());
    this.profile.setLastKnownBalance();
    // A refresh would slow the unlocking down. After that, the app asks for it.
    if (shouldUpdate && !this.app.isLockModalOpen) void this.fetchAllWalletsStatus();
  }

  private walletsOf(keyId: string): Wallet[] {
    return this.wallets().filter((wallet) => wallet.keyId === keyId);
  }

  // What the app and the wallet service tell

  private answer(topic: keyof Topics, request: RefreshOptions = {}): void {
    this.logger.debug(`RECV ${topic} @home`, request);
    const { walletId, alsoUpdateHistory = true } = request;
    if (this.isHeldBack(walletId, alsoUpdateHistory)) return;
    void this.fetchWalletStatus({ ...request, alsoUpdateHistory });
  }

  private twsEventHandler(walletId: string, type: string, notification: Notification): void {
    const wallet = this.profile.getWallet(walletId);
    if (!wallet) return;
    this.logger.info(`TWS Event: ${type}:`, notification);
    // News of other kinds count also if this very velker has caused them: another device may have
    // the same phrase.
    if (type === 'NewAddress') {
      const isOwn = wallet.velkerId === notification.creatorId;
      if (!isOwn) this.inBackground(this.walletProvider.expireAddress(walletId));
      return;
    }
    // Until the search has ended, the service may have taken change for a payment to others.
    if (type === 'ScanFinished') this.inBackground(this.walletProvider.renewTxHistory(wallet));
    // Several news may come together: the last one must not hide a payment.
    const alsoUpdateHistory = CHANGES_HISTORY.includes(type) || this.isHistoryDue(walletId);
    // Blocks are frequent, and most of them change nothing.
    const isNews = type !== 'NewBlock' || awaitsBlock(wallet);
    if (this.isHeldBack(walletId, alsoUpdateHistory && isNews)) return;
    this.walletProvider.invalidateCache(wallet);
    if (isNews) this.due.set(walletId, { alsoHistory: alsoUpdateHistory, isInLine: true });
    this.debounceFetchWalletStatus(walletId, alsoUpdateHistory);
  }

  private fetchNews(walletId: string, alsoUpdateHistory: boolean): void {
    // Someone may have asked for the history since these news came.
    const isHistoryDue = alsoUpdateHistory || this.isHistoryDue(walletId);
    this.due.delete(walletId);
    void this.fetchWalletStatus({ walletId, alsoUpdateHistory: isHistoryDue });
    const next = [...this.due].find(([, { isInLine }]) => isInLine);
    if (next) this.debounceFetchWalletStatus(next[0], next[1].alsoHistory);
  }

  private isHistoryDue(walletId: string): boolean {
    return !!this.due.get(walletId)?.alsoHistory;
  }

  private setHistoryDue(walletId: string): void {
    this.due.set(walletId, { isInLine: false, ...this.due.get(walletId), alsoHistory: true });
  }

  /** In the background nothing is fetched, but what is known of the wallet counts as stale. */
  private isHeldBack(walletId = '', alsoHistory = false): boolean {
    if (!this.isPaused) return false;
    const wallet = this.profile.getWallet(walletId);
    if (wallet) this.walletProvider.invalidateCache(wallet);
    if (wallet && alsoHistory) this.setHistoryDue(walletId);
    return true;
  }

  private resume(): void {
    this.isPaused = false;
    // The service is asked only about wallets of which something is stale.
    this.setWallets(true);
  }

  // Statuses

  async fetchWalletStatus(opts: RefreshOptions): Promise<void> {
    const { walletId, alsoUpdateHistory, force } = opts;
    if (!walletId) {
      this.logger.error('Error no walletId in update Wallet');
      return;
    }
    this.events.publish('Local/WalletUpdate', { walletId, finished: false });
    this.logger.debug(`fetching status for: ${walletId} alsohistory:${alsoUpdateHistory}`);
    const wallet = this.profile.getWallet(walletId);
    if (!wallet) return;
    try {
      await this.fetchStatus(wallet, opts);
      this.events.publish('Local/WalletUpdate', { walletId, finished: true });
    } catch (error) {
      if (isCode(error, 'INPROGRESS')) {
        if (alsoUpdateHistory) this.setHistoryDue(walletId);
        return;
      }
      this.logger.warn('Update error:', error);
      this.processWalletError(wallet, error);
      this.events.publish('Local/WalletUpdate', { walletId, finished: true, error: wallet.error });
    }
    if (alsoUpdateHistory) await this.fetchTxHistory({ walletId, force });
    else await this.fetchDue(walletId);
  }

  /** Fetches again what was asked for during a fetch, unless that one has brought it. */
  private async fetchDue(walletId: string): Promise<void> {
    // A status alone was brought by that fetch: it looks for changes until it has them.
    if (!this.isHistoryDue(walletId)) return;
    this.due.delete(walletId);
    await this.fetchWalletStatus({ walletId, alsoUpdateHistory: true });
  }

  async fetchAllWalletsStatus(): Promise<void> {
    this.logger.debug('fetchAllWalletsStatus');
    let hasMessages = false;
    const refresh = async (wallet: Wallet) => {
      try {
        const { serverMessages } = await this.fetchStatus(wallet);
        if (serverMessages.length && !hasMessages) {
          hasMessages = true;
          this.messages.set(serverMessages.toSorted((a, b) => a.priority - b.priority));
        }
        this.events.publish('Local/WalletUpdate', { walletId: wallet.id, finished: true });
      } catch (error) {
        this.processWalletError(wallet, error);
        if (isCode(error, 'INPROGRESS')) return;
      }
      await this.fetchDue(wallet.id);
    };

    for (const wallet of this.wallets()) {
      void refresh(wallet);
      // All run side by side, but signing many requests at once would hold up the screen.
      await wait(0);
    }
  }

  private async fetchStatus(wallet: Wallet, opts: StatusOptions = {}): Promise<Status> {
    const status = await this.walletProvider.fetchStatus(wallet, opts);
    wallet.notAuthorized = false;
    wallet.error = undefined;
    wallet.errorObj = undefined;
    // There is none while the service looks for funds.
    const { totalBalanceStr } = status;
    // Nothing of a deleted wallet is to stay on the device.
    if (totalBalanceStr && wallet.started !== false) {
      this.inBackground(this.persistence.setLastKnownBalance(wallet.id, totalBalanceStr));
    }
    return status;
  }

  private processWalletError(wallet: Wallet, error: unknown): void {
    wallet.error = undefined;
    wallet.errorObj = undefined;
    if (!error || isCode(error, 'INPROGRESS')) return;
    wallet.errorObj = error;
    if (isCode(error, '403')) {
      this.refused.set(true);
      wallet.error = this.translate.instant('Access denied');
    } else if (isCode(error, 'WALLET_NOT_REGISTERED')) {
      wallet.notAuthorized = true;
      wallet.error = this.translate.instant('Wallet not registered');
    } else {
      wallet.error = this.twcError.msg(error);
    }
    this.logger.warn(this.twcError.msg(wallet.error, `Error updating status for ${wallet.id}`));
  }

  // Histories

  async fetchTxHistory({ walletId, force }: RefreshOptions): Promise<void> {
    if (!walletId) {
      this.logger.error('Error no walletId in update History');
      return;
    }
    // It may have been deleted while its status was fetched.
    const wallet = this.profile.getWallet(walletId);
    if (!wallet) return;
    const tell = (update: Omit<Topics['Local/WalletHistoryUpdate'][0], 'walletId'>) =>
      this.events.publish('Local/WalletHistoryUpdate', { walletId, ...update });
    tell({ finished: false });
    try {
      await this.walletProvider.fetchTxHistory(
        wallet,
        (_history, progress) => tell({ finished: false, progress }),
        { force },
      );
      tell({ finished: true });
    } catch (error) {
      if (isCode(error, 'HISTORY_IN_PROGRESS')) {
        // The fetch under way may have begun before the latest payment.
        this.setHistoryDue(walletId);
        return;
      }
      this.logger.warn('WalletHistoryUpdate ERROR', error);
      tell({ finished: false, error });
    }
    await this.fetchDue(walletId);
  }

  /**
   * For a screen that needs all entries at once. It is refused with `HISTORY_IN_PROGRESS` while they
   * are fetched, and what others ask for meanwhile comes after it.
   */
  async getTxHistory(wallet: Wallet): Promise<TxHistoryItem[] | undefined> {
    try {
      const history = await this.walletProvider.fetchTxHistory(wallet);
      void this.fetchDue(wallet.id);
      return history;
    } catch (error) {
      if (!isCode(error, 'HISTORY_IN_PROGRESS')) void this.fetchDue(wallet.id);
      throw error;
    }
  }

  private inBackground(work: Promise<unknown>): void {
    work.catch((error) => this.logger.error(error));
  }
}

/** Whether it holds or has sent something that is not confirmed. */
function awaitsBlock({ cachedStatus, completeHistory = [] }: Wallet): boolean {
  const { totalAmount, totalConfirmedAmount } = cachedStatus?.balance ?? {};
  return (
    totalAmount !== totalConfirmedAmount ||
    completeHistory.some(({ action, confirmations }) => confirmations === 0 && action !== 'invalid')
  );
}

/** Codes come as texts and as errors. */
function isCode(error: unknown, code: string): boolean {
  return (error instanceof Error ? error.message : error) === code;
}
