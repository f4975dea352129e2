import { Injectable, inject } from '@angular/core';
import { bytesToHex, randomBytes } from '@noble/hashes/utils.js';
import { env } from '../../environments/environment';
import { plainCoins, toUnits } from '../../models/amounts';
import { throttle } from '../../models/throttle';
import { Turns } from '../../models/turns';
import { isRecordOf, isText, validRecords } from '../../platform/http/valid-records';
import { AppProvider } from '../app/app.provider';
import { ConfigProvider } from '../config/config.provider';
import { EventsProvider } from '../events/events.provider';
import { FeeProvider } from '../fee/fee.provider';
import { HomeIntegrationsProvider } from '../home-integrations/home-integrations.provider';
import { HttpRequestsProvider } from '../http-requests/http-requests.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { PlatformProvider } from '../platform/platform.provider';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';
import { CoinbaseApi, JSON_HEADERS } from './coinbase-api';
import { type OperationHolder, PendingOperations, type SaveOptions } from './pending-operations';
import {
  type Answer,
  type Callback,
  type CoinbaseTx,
  type ExchangeAccount,
  type PriceSensitivity,
  ask,
} from './records';

/** Opens the linked account. */
export interface CoinbaseLink {
  accessToken: string;
  accountId: string;
}

const NETWORK = 'livenet';
const SCOPE = [
  'wallet:accounts:read',
  'wallet:addresses:read',
  'wallet:addresses:create',
  'wallet:user:read',
  'wallet:user:email',
  'wallet:buys:read',
  'wallet:buys:create',
  'wallet:sells:read',
  'wallet:sells:create',
  'wallet:transactions:read',
  'wallet:transactions:send',
  'wallet:transactions:send:bypass-2fa',
  'wallet:payment-methods:read',
].join(',');

/** Milliseconds from one look at the account to the next. */
const INIT_PAUSE = 10_000;
/** Milliseconds from one pass over the stored operations to the next. */
const PASS_PAUSE = 20_000;
/** Bytes of the transaction by which the exchange pays bought coins out. */
const PAYOUT_SIZE = 450;

/** The user's account at the exchange, which trades bitcoin for dollars. */
@Injectable({ providedIn: 'root' })
export class CoinbaseProvider {
  readonly api = new CoinbaseApi();
  readonly priceSensitivity: readonly PriceSensitivity[] = [0.5, 1, 2, 5, 10].map((value) => ({
    value,
    name: `${value}%`,
  }));
  readonly selectedPriceSensitivity = this.priceSensitivity[1];

  private readonly app = inject(AppProvider);
  private readonly config = inject(ConfigProvider);
  private readonly fees = inject(FeeProvider);
  private readonly http = inject(HttpRequestsProvider);
  private readonly integrations = inject(HomeIntegrationsProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly platform = inject(PlatformProvider);
  private readonly twcError = inject(TwcErrorProvider);

  private readonly linkTurns = new Turns();
  private readonly waiting: Callback<CoinbaseLink>[] = [];
  /** Counts the times that the user has logged out: what was under way must leave nothing behind. */
  logouts = 0;
  /** Stores new tokens, if that has failed: the exchange takes the earlier ones no more. */
  private storeTokens?: () => Promise<string>;

  private readonly operations = new PendingOperations(
    this,
    this.persistence,
    this.logger,
    () => `${this.app.info.nameCase} Wallet`,
  );

  constructor() {
    this.logger.debug('Coinbase initialized');
    inject(EventsProvider).subscribe('twsEvent', (_walletId, type, { data }) => {
      if (type !== 'NewBlock' || (data as { network?: string }).network !== NETWORK) return;
      this.isActive((active) => active && this.updatePendingTransactions());
    });
  }

  setCredentials(): void {
    const settings = this.app.servicesInfo?.coinbase;
    if (!settings) return;
    const { host, api, client_id, client_secret } = settings.production;
    const { mobile, desktop } = settings.redirect_uri;
    this.api.credentials = {
      NETWORK,
      SCOPE,
      REDIRECT_URI: this.platform.isPhoneShell ? mobile : desktop,
      HOST: host,
      API: api,
      CLIENT_ID: client_id,
      CLIENT_SECRET: client_secret,
      API_VERSION: '2017-10-31',
    };
  }

  /** Adds the entry on the home screen and in the settings. */
  register(): void {
    this.isActive((linked) =>
      this.integrations.register({
        name: 'coinbase',
        title: 'Coinbase',
        icon: 'assets/img/coinbase/coinbase-icon.png',
        logo: 'assets/img/coinbase/coinbase-logo-white.svg',
        background: '#0667d0',
        location: '33 Countries',
        page: 'CoinbasePage',
        show: !!this.config.get().showIntegration.coinbase,
        linked,
      }),
    );
  }

  /** Whether an account is linked, and the build can use it. */
  isActive(cb: (active: boolean) => void): void {
    if (this.api.credentials.CLIENT_ID) this.getStoredToken((token) => cb(!!token));
    else cb(false);
  }

  getStoredToken(cb: (token?: string) => void): void {
    void this.persistence.getCoinbaseToken(NETWORK).then(cb, (error: unknown) => {
      this.logger.error('Could not read the token of the exchange:', error);
      cb();
    });
  }

  getNetwork(): typeof NETWORK {
    return NETWORK;
  }

  getAvailableCurrency(): string {
    return 'USD';
  }

  getSignupUrl(): string {
    return `${this.api.credentials.HOST}/signup`;
  }

  getSupportUrl(): string {
    return env.exchangeSupport;
  }

  /** Forgets the account with all its operations. It counts as linked until nothing of it is left. */
  logout(cb?: Callback): void {
    this.logouts++;
    this.storeTokens = undefined;
    Promise.all([
      this.persistence.removeCoinbaseToken(NETWORK),
      this.persistence.removeCoinbaseRefreshToken(NETWORK),
      this.persistence.removeCoinbaseAccount(NETWORK),
      this.persistence.removeCoinbaseTxs(NETWORK),
    ]).then(
      () => {
        this.integrations.updateLink('coinbase', null);
        cb?.();
      },
      (error) => {
        this.logger.error('Could not forget the exchange account:', error);
        cb?.(error);
      },
    );
  }

  // Linking

  /** Where the user lets the app in. Only the code that the latest address leads to is taken. */
  getOauthCodeUrl(): string {
    const { HOST, CLIENT_ID, REDIRECT_URI } = this.api.credentials;
    const state = bytesToHex(randomBytes(20));
    // Kept beyond this run: a phone may end the app while the browser is in front.
    this.persistence
      .setCoinbaseState(NETWORK, state)
      .catch((error) => this.logger.error('Could not keep the state of the login:', error));
    return [
      `${HOST}/oauth/authorize?response_type=code`,
      `client_id=${CLIENT_ID}`,
      `redirect_uri=${REDIRECT_URI}`,
      `state=${state}`,
      `scope=${SCOPE}`,
      'meta[send_limit_amount]=1000',
      'meta[send_limit_currency]=USD',
      'meta[send_limit_period]=day',
    ].join('&');
  }

  /** Whether the latest login that was started here brings back this state. */
  async isLoginPending(state: string | null | undefined): Promise<boolean> {
    const pending = await this.persistence.getCoinbaseState(NETWORK);
    return !!pending && state === pending;
  }

  /** @param state as it came back with the code. Without it, anybody's link could bring a code. */
  getToken(code: string, state: string | null | undefined, cb: Callback<string>): void {
    this.settle(
      this.linkTurns.take(() => this.exchangeCode(code, state)),
      cb,
    );
  }

  /**
   * Every page comes here before it asks the exchange. Gives nothing if no account is linked. All who
   * ask within ten seconds share one answer.
   */
  init(cb: Callback<CoinbaseLink>): void {
    this.waiting.push(cb);
    this.answerWaiting();
  }

  private readonly answerWaiting = throttle(() => {
    const callers = this.waiting.splice(0);
    // One after the other, as a refresh token serves once.
    const link = this.linkTurns.take(() => this.checkLink());
    for (const cb of callers) this.settle(link, cb);
  }, INIT_PAUSE);

  /** Failures of the app itself are handed on as texts, those of the exchange as they came. */
  private settle<T>(result: Promise<T | undefined>, cb: Callback<T>): void {
    void result.then(
      (value) => cb(null, value),
      (error: unknown) => cb(error instanceof Error ? this.twcError.msg(error) : error),
    );
  }

  private async exchangeCode(code: string, state: string | null | undefined): Promise<string> {
    const isPending = await this.isLoginPending(state);
    await this.persistence.removeCoinbaseState(NETWORK);
    if (!isPending) {
      throw new Error('This login was not started here. Please connect your account again.');
    }
    return this.requestTokens('GET Access Token:', { grant_type: 'authorization_code', code });
  }

  private _refreshToken(refresh_token?: string): Promise<string> {
    return this.requestTokens('Refresh Access Token', {
      grant_type: 'refresh_token',
      refresh_token,
    });
  }

  private async requestTokens(label: string, grant: object): Promise<string> {
    let { logouts } = this;
    const { HOST, CLIENT_ID, CLIENT_SECRET, REDIRECT_URI } = this.api.credentials;
    const access = {
      client_id: CLIENT_ID,
      client_secret: CLIENT_SECRET,
      redirect_uri: REDIRECT_URI,
    };
    let tokens: Tokens;
    try {
      const body = { ...grant, ...access };
      tokens = (await this.http.post(`${HOST}/oauth/token`, body, JSON_HEADERS)) as Tokens;
    } catch (failure) {
      throw this.api.explain(label, failure);
    }
    this.logger.info(`Coinbase: ${label} SUCCESS`);
    if ('code' in grant && (await this.leaveOtherAccount(Object(tokens) as Tokens))) logouts++;
    return this._afterTokenReceived(tokens, logouts);
  }

  /**
   * Logs out of the earlier account if this login is to another one: nothing that began there may go on
   * here. Fails if trades would come to nothing by that.
   */
  private async leaveOtherAccount({ access_token }: Tokens): Promise<boolean> {
    const known = await this.persistence.getCoinbaseAccount(NETWORK);
    if (!known || !access_token) return false;
    if ((await this._getMainAccountId(access_token, false)) === known) return false;
    if (await this.hasUnfinishedTrades()) {
      throw new Error(
        'Purchases or sales are still pending in another Coinbase account. Connect that one, or log out of it first.',
      );
    }
    await ask((cb) => this.logout(cb));
    return true;
  }

  /** @param logouts when the tokens were asked for. Those of an account that was let go are dropped. */
  private async _afterTokenReceived(tokens: Tokens, logouts: number): Promise<string> {
    const { access_token, refresh_token } = Object(tokens) as Tokens;
    const requireLogin = () => {
      if (logouts !== this.logouts) throw new Error('Could not get the access token');
    };
    requireLogin();
    if (!access_token || !refresh_token) throw new Error('Could not get the access token');
    this.storeTokens = () => this._afterTokenReceived(tokens, logouts);
    // First, as it can replace the other one if the app ends in between.
    await this.persistence.setCoinbaseRefreshToken(NETWORK, refresh_token);
    requireLogin();
    await this.persistence.setCoinbaseToken(NETWORK, access_token);
    requireLogin();
    this.storeTokens = undefined;
    this.integrations.updateLink('coinbase', access_token);
    return access_token;
  }

  private async checkLink(): Promise<CoinbaseLink | undefined> {
    if (!this.api.credentials.CLIENT_ID) {
      throw new Error('Coinbase is Disabled. Missing credentials.');
    }
    this.logger.debug('Trying to initialize Coinbase...');
    await this.storeTokens?.();
    const accessToken = await this.persistence.getCoinbaseToken(NETWORK);
    if (!accessToken) {
      this.logger.debug('Coinbase not linked');
      return undefined;
    }
    this.logger.debug('Coinbase already has Token.');
    try {
      return await this.open(accessToken);
    } catch (error) {
      if (!isExpired(error)) throw error;
    }
    this.logger.debug('Token Expired. Refresh and get new Token.');
    const old = await this.persistence.getCoinbaseRefreshToken(NETWORK);
    return this.open(await this._refreshToken(old));
  }

  private async open(accessToken: string): Promise<CoinbaseLink> {
    const { logouts } = this;
    const accountId = await this._getMainAccountId(accessToken);
    const known = await this.persistence.getCoinbaseAccount(NETWORK);
    if (known !== accountId && logouts === this.logouts) {
      await this.persistence
        .setCoinbaseAccount(NETWORK, accountId)
        .catch((error) => this.logger.error('Could not note the exchange account:', error));
    }
    return { accessToken, accountId };
  }

  private async _getMainAccountId(token: string, isLinked = true): Promise<string> {
    const { data } = await ask<Answer<ExchangeAccount[]>>((cb) => this.api.getAccounts(token, cb));
    const accounts = validRecords<ExchangeAccount>(data, {
      id: isText,
      currency: isRecordOf({ code: isText }),
    });
    const main = accounts.find(
      ({ primary, type, currency }) => primary && type === 'wallet' && currency.code === 'BTC',
    );
    if (main) return main.id;
    // Only an account that surely isn't the right one is let go.
    if (accounts.length < data.length) throw new Error('The exchange gave no readable answer');
    if (isLinked) this.logout();
    throw new Error(
      'Your primary account should be a BTC WALLET. Set your wallet account as primary and try again',
    );
  }

  // Operations that take their time

  /** Stores an operation, or removes it. What isn't stored never goes on. */
  savePendingTransaction(
    tx: CoinbaseTx | string,
    options: SaveOptions | undefined,
    cb: Callback,
  ): void {
    const record = typeof tx === 'string' ? (JSON.parse(tx) as CoinbaseTx) : tx;
    void this.operations.save(record, options).then(
      () => cb(),
      (error) => {
        this.logger.error('Could not store an operation of the exchange:', error);
        cb(error);
      },
    );
  }

  /** Shows the stored operations, and goes on with them. */
  getPendingTransactions(holder: OperationHolder): void {
    void this.operations.process(holder);
  }

  /** Looks for the coins of a sale, and gives true once the exchange shows them. */
  async hasCoinsOf(order: CoinbaseTx): Promise<boolean> {
    const holder: OperationHolder = {};
    await this.operations.process(holder);
    return !!holder.data && !holder.data[order.id];
  }

  /** Whether a purchase or a sale comes to nothing without the app. */
  hasUnfinishedTrades(): Promise<boolean> {
    return this.operations.areUnfinished();
  }

  /** As blocks come. One block is told of once for each wallet. */
  readonly updatePendingTransactions = throttle(() => {
    this.logger.debug('Updating coinbase pending transactions...');
    this.getPendingTransactions({});
  }, PASS_PAUSE);

  // The fee of the way to a wallet

  /** @param amount in BTC. Fails if it is less than the fee. */
  checkEnoughFundsForFee(amount: string | number, cb: Callback): void {
    this._getNetAmount(amount, (error, net) =>
      cb(error ?? (Number(net) < 0 ? 'Not enough funds for fee' : null)),
    );
  }

  /** What is left of an amount in BTC, and the fee. */
  _getNetAmount(
    amount: string | number,
    cb: (error?: unknown, net?: string, fee?: string) => void,
  ): void {
    void this.fees.getFeeRate('btc', NETWORK, 'normal').then(
      (rate) => {
        if (!rate) {
          cb('Could not get fee rate');
          return;
        }
        const fee = Math.round((rate * PAYOUT_SIZE) / 1000);
        cb(null, plainCoins(Number(toUnits(amount, 'btc')) - fee, 'btc'), plainCoins(fee, 'btc'));
      },
      (error: unknown) => {
        this.logger.error('Could not get the fee of a payout:', error);
        cb('Could not get fee rate');
      },
    );
  }
}

interface Tokens {
  access_token?: string;
  refresh_token?: string;
}

/** One that was replaced is invalid. The app may have ended before it stored the newer one. */
function isExpired(error: unknown): boolean {
  const { errors } = Object(error) as { errors?: unknown };
  const isOld = ({ id }: { id: string }) => ['expired_token', 'invalid_token'].includes(id);
  return Array.isArray(errors) && errors.some(isOld);
}
