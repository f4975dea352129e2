import { Injectable, inject } from '@angular/core';
import type { Balance, CoinCode, Status, Txp } from 'wallet-client';
import { withSignalFields } from '../../models/signal-fields';
import { wait } from '../../models/wait';
import type { CachedStatus, PendingTxp, Wallet } from '../../models/wallet';
import { ConfigProvider } from '../config/config.provider';
import { FilterProvider } from '../filter/filter.provider';
import { Logger } from '../logger/logger';
import { ServiceNotifications } from '../profile/service-notifications.provider';
import { RateProvider } from '../rate/rate.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';
import { TxFormatProvider } from '../tx-format/tx-format.provider';
import { watchForChanges } from './caches';
import { ReceiveAddresses } from './receive-addresses';
import { RemotePreferences } from './remote-preferences';

/** Amounts that a balance is expected to show, by their names. */
export type ExpectedBalance = Partial<Omit<Balance, 'byAddress' | 'utxoCount'>>;

export interface StatusOptions {
  /** Asks the service, whatever is known. */
  force?: boolean;
  /** Asks the service again until its balance shows one of these amounts. */
  until?: ExpectedBalance;
}

/** While the service looks for funds, only what it says itself is there. */
export type FetchedStatus = Pick<CachedStatus, keyof Status> & Partial<CachedStatus>;

const WALLET_STATUS_MAX_TRIES = 5;
const WALLET_STATUS_DELAY_BETWEEN_TRIES = 1600;

/** Balances and pending payments of the wallets. */
@Injectable({ providedIn: 'root' })
export class WalletStatus {
  private readonly addresses = inject(ReceiveAddresses);
  private readonly config = inject(ConfigProvider);
  private readonly filter = inject(FilterProvider);
  private readonly logger = inject(Logger);
  private readonly notifications = inject(ServiceNotifications);
  private readonly preferences = inject(RemotePreferences);
  private readonly rates = inject(RateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly txFormat = inject(TxFormatProvider);

  private readonly statusUpdateOnProgress = new Set<string>();

  async fetchStatus(wallet: Wallet, opts: StatusOptions = {}): Promise<FetchedStatus> {
    const { until } = opts;
    const cached = wallet.cachedStatus;
    if (until && isFilled(cached) && this.hasMeet(wallet, until, cached.balance)) {
      this.logger.debug('Status change already meet:', wallet.name);
      return cached;
    }
    // An expected balance is waited for in any case.
    if (!until && this.statusUpdateOnProgress.has(wallet.id)) {
      this.logger.info('!! Status update already on progress for:', wallet.name);
      throw new Error('INPROGRESS');
    }
    this.statusUpdateOnProgress.add(wallet.id);
    try {
      return await this.fetch(wallet, opts);
    } catch (error) {
      // Another fetch may have brought a newer one meanwhile.
      if (wallet.cachedStatus !== cached) return wallet.cachedStatus as FetchedStatus;
      // What was known stays, but the service is asked again.
      if (cached) cached.isValid = false;
      throw error;
    } finally {
      this.statusUpdateOnProgress.delete(wallet.id);
    }
  }

  getBalance(wallet: Wallet): Promise<Balance> {
    return answerOf((done) => wallet.getBalance({}, done));
  }

  /** Has the service look for addresses and funds that it doesn't know. */
  async startScan(wallet: Wallet): Promise<void> {
    this.logger.info('Scanning wallet', wallet.id);
    if (!wallet.isComplete()) throw new Error(`Wallet incomplete: ${wallet.name}`);
    wallet.scanning = true;
    try {
      await answerOf((done) => wallet.startScan({ includeVelkerBranches: true }, done));
    } catch (error) {
      wallet.scanning = false;
      throw error;
    }
    if (!wallet.hidden) return;
    // A status from before the search may have come meanwhile.
    wallet.scanning = true;
    void this.notifications.askForNews(wallet);
  }

  private async fetch(wallet: Wallet, { force, until }: StatusOptions): Promise<FetchedStatus> {
    const cached = wallet.cachedStatus;
    if (isFilled(cached) && cached.isValid && !force && !until) {
      this.logger.debug('Status cache hit for', wallet.id);
      this.renewUsedAddress(wallet, cached);
      return this.cacheStatus(wallet, cached, true);
    }
    for (let tries = 0; ; tries++) {
      const hasChanged = watchForChanges(wallet);
      const status = await this.ask(wallet);
      const isCurrent = !hasChanged();
      // Someone who sees the balance of before a payment may pay again.
      const isExpected = until ? this.hasMeet(wallet, until, status.balance) : isCurrent;
      if (isExpected || tries === WALLET_STATUS_MAX_TRIES) {
        return this.accept(wallet, status, isCurrent);
      }
      this.logger.debug(`Retrying update... ${wallet.id} Try:${tries} until:`, until);
      await wait(WALLET_STATUS_DELAY_BETWEEN_TRIES * tries);
    }
  }

  private accept(wallet: Wallet, status: Status, isValid: boolean): FetchedStatus {
    this.preferences.compare(wallet, status.preferences);
    const wasScanning = wallet.scanning;
    wallet.scanning = status.wallet.scanStatus === 'running';
    // Nobody asks for news of it but to hear when the search has ended.
    const goesOn = wasScanning && wallet.scanning;
    if (wallet.hidden && !goesOn) void this.notifications.askForNews(wallet);
    if (!wallet.scanning) return this.cacheStatus(wallet, status, isValid);
    const raw = Object.assign(status, { pendingTxps: this.processPendingTxps(wallet, status) });
    // Funds are half counted, so an earlier status stays.
    if (!isFilled(wallet.cachedStatus)) wallet.cachedStatus = raw;
    return raw;
  }

  private async ask(wallet: Wallet): Promise<Status> {
    try {
      return await answerOf<Status>((done) => wallet.getStatus({}, done));
    } catch (error) {
      const isUnknown = error instanceof this.twc.getErrors().NOT_AUTHORIZED;
      throw isUnknown ? new Error('WALLET_NOT_REGISTERED', { cause: error }) : error;
    }
  }

  private hasMeet({ coin }: Wallet, until: ExpectedBalance, balance: Balance): boolean {
    return Object.entries(until).some(([name, expected]) => {
      const found = balance[name as keyof ExpectedBalance];
      if (isReached(coin, found, expected)) return true;
      this.logger.debug(`Status condition not meet: ${name} is ${found} not ${expected}`);
      return false;
    });
  }

  /**
   * Writes the texts of a status. Repeated for one that is cached, as the settings may have
   * changed.
   */
  private cacheStatus(
    wallet: Wallet,
    status: Status | CachedStatus,
    isValid: boolean,
  ): CachedStatus {
    const fields = {
      isValid,
      pendingTxps: this.processPendingTxps(wallet, status),
      ...this.balanceFields(wallet, status.balance),
    };
    const cached: CachedStatus =
      'isValid' in status
        ? Object.assign(status, fields)
        : this.withFiat(
            wallet.coin,
            withSignalFields(status as Omit<Status, 'pendingTxps'>, fields),
          );
    wallet.cachedStatus = cached;
    this.rates.renewRates();
    this.rates
      .whenRatesAvailable(wallet.coin)
      .catch((error) => this.logger.warn('Could not get rates:', error));
    return cached;
  }

  private balanceFields({ coin }: Wallet, balance: Balance) {
    const { settings, ...wallet } = this.config.get().wallet;
    // The network lets nobody spend unconfirmed ether.
    const spendUnconfirmed = wallet.spendUnconfirmed && coin !== 'eth';
    const { totalAmount, totalConfirmedAmount, lockedAmount } = balance;
    const locked = spendUnconfirmed ? lockedAmount : balance.lockedConfirmedAmount;
    const available = spendUnconfirmed ? balance.availableAmount : balance.availableConfirmedAmount;
    const pending = spendUnconfirmed ? 0 : totalAmount - totalConfirmedAmount;
    const usable = spendUnconfirmed ? totalAmount : totalConfirmedAmount;
    // A velker who spends unconfirmed funds may have locked more than is confirmed.
    const spendable = Math.max(0, usable - lockedAmount);
    const textOf = (amount: number) => this.txFormat.formatAmountStr(coin, amount)!;
    return {
      balanceByAddress: balance.byAddress,
      totalBalanceSat: totalAmount,
      lockedBalanceSat: locked,
      availableBalanceSat: available,
      pendingAmount: pending,
      spendableAmount: spendable,
      totalBalanceStr: textOf(totalAmount),
      lockedBalanceStr: textOf(locked),
      availableBalanceStr: textOf(available),
      spendableBalanceStr: textOf(spendable),
      pendingBalanceStr: textOf(pending),
      alternativeIsoCode: settings.alternativeIsoCode,
    };
  }

  /** Follows the rates. Nothing has a value as long as the coin has no rate in the currency. */
  private withFiat<S extends ReturnType<WalletStatus['balanceFields']>>(coin: CoinCode, status: S) {
    const textOf = (amount: number) => {
      const value = this.rates.toFiat(amount, status.alternativeIsoCode, coin) ?? NaN;
      return Number.isNaN(value) ? undefined : String(this.filter.formatFiatAmount(value));
    };
    return withSignalFields(status, {
      get totalBalanceAlternative() {
        return textOf(status.totalBalanceSat);
      },
      get lockedBalanceAlternative() {
        return textOf(status.lockedBalanceSat);
      },
      get availableBalanceAlternative() {
        return textOf(status.availableBalanceSat);
      },
      get spendableBalanceAlternative() {
        return textOf(status.spendableAmount);
      },
      get pendingBalanceAlternative() {
        return textOf(status.pendingAmount);
      },
    });
  }

  private processPendingTxps(wallet: Wallet, status: Status | CachedStatus): PendingTxp[] {
    const now = Math.floor(Date.now() / 1000);
    // New records each time, so that screens draw them anew.
    const txps = status.pendingTxps.map((txp) => this.toPendingTxp(wallet, { ...txp }, now));
    wallet.pendingTxps = txps;
    return txps;
  }

  private toPendingTxp(wallet: Wallet, txp: Txp, now: number): PendingTxp {
    const vote = txp.actions.find(({ velkerId }) => velkerId === wallet.velkerId);
    return Object.assign(this.txFormat.processTx(wallet.coin, txp), {
      createdOn: Math.min(txp.createdOn, now),
      wallet,
      statusForUs: vote ? VOTES[vote.type] : 'pending',
      ...(!vote && txp.status === 'pending' && { pendingForUs: true }),
      ...(!txp.deleteLockTime && { canBeRemoved: true }),
    }) as PendingTxp;
  }

  private renewUsedAddress(wallet: Wallet, status: CachedStatus): void {
    const renew = async () => {
      const used = await this.addresses.isAddressUsed(wallet, status.balanceByAddress);
      if (!used || status.wallet.singleAddress) return;
      this.logger.debug('Current Wallet address used. Creating new');
      await this.addresses.renewAddress(wallet);
    };
    renew().catch((error) => this.logger.warn('Failed to create address:', error));
  }
}

const VOTES = { accept: 'accepted', reject: 'rejected' } as const;

/** A wallet starts with an empty status, and keeps a raw one while the service looks for funds. */
function isFilled(status?: Partial<CachedStatus>): status is CachedStatus {
  return status?.totalBalanceStr !== undefined;
}

/** Amounts of eth are finer than numbers, so two ways to count one differ in the last digits. */
function isReached(coin: Wallet['coin'], found: number, expected: number): boolean {
  if (coin !== 'eth') return found === expected;
  return Math.abs(found - expected) <= 1e-12 * Math.max(expected, 1e18);
}
