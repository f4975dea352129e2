import { Injectable, inject } from '@angular/core';
import { bytesToHex, randomBytes } from '@noble/hashes/utils.js';
import type { NetworkName } from 'wallet-client';
import { env } from '../../environments/environment';
import { toNumber } from '../../models/decimals';
import { throttle } from '../../models/throttle';
import { Turns } from '../../models/turns';
import { HttpError } from '../../platform/http/http';
import { type Check, isNumber, isRecordOf, isText, maybe } from '../../platform/http/valid-records';
import { AppProvider } from '../app/app.provider';
import { ConfigProvider } from '../config/config.provider';
import { HomeIntegrationsProvider } from '../home-integrations/home-integrations.provider';
import { HttpRequestsProvider } from '../http-requests/http-requests.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';

/** Milliseconds in which the link to the account is tested once at most, whoever asks. */
const INIT_WINDOW = 10_000;
const DETAILS_PATH = '/oauth/token/details';

const DISABLED = 'ShapeShift is Disabled. Missing credentials.';
const JSON_HEADERS = { 'Content-Type': 'application/json', Accept: 'application/json' };

interface TokenDetails {
  user?: { verificationStatus?: string };
}

/** How far a deposit got, as the service tells it. */
export interface ShiftStatus {
  status: string;
  /** The payout. */
  transaction: string | null;
  incomingCoin: number | null;
  incomingType: string | null;
  outgoingCoin: number | null;
  outgoingType: string | null;
}

const isAmount: Check = (value) => isText(value) || isNumber(value);
const isStatus = isRecordOf<ShiftStatus>({
  status: isText,
  transaction: maybe(isText),
  incomingCoin: maybe(isAmount),
  incomingType: maybe(isText),
  outgoingCoin: maybe(isAmount),
  outgoingType: maybe(isText),
});

/** One swap, as the app keeps it. */
export interface ShiftRecord extends ShiftStatus {
  /** Of the deposit, as the service wrote it. */
  address: string;
  /** Where the service pays out. */
  withdrawal: string;
  /** In ms. */
  date: number;
  /** "0.015 BTC" */
  amount: string;
  /** "41.2 BCH per BTC" */
  rate: string;
  /** "BTC to BCH" */
  title: string;
  error?: string;
}

/** By deposit address. */
export type ShiftMap = Record<string, ShiftRecord>;

/** In coins: the rate and the fee count the one that is received, the limits the one that is paid. */
export interface MarketInfo {
  rate: number | string;
  minimum: number | string;
  limit: number | string;
  maxLimit: number | string;
  minerFee: number | string;
}

export interface ShiftRequest {
  /** Addresses of bch are in the form of Bitcoin. */
  withdrawal: string;
  returnAddress: string;
  /** "btc_bch" or "bch_btc" */
  pair: string;
  token: string;
}

/** Where to pay, and until when. */
export interface ShiftOffer {
  deposit: string;
  withdrawal: string;
  withdrawalAmount: number | string;
  expiration: number | string;
  /** What was asked for, if the service repeats it. */
  pair?: string;
  depositAmount?: number | string;
}

export interface ShapeshiftUser {
  id: string;
  username?: string;
  email: string;
}

/** Gives the error first: nothing if all went well. */
type Done<T = void> = (error?: unknown, result?: T) => void;

/** The account and the service that swap bitcoin and bitcoin cash. Keeps the swaps of the user. */
@Injectable({ providedIn: 'root' })
export class ShapeshiftProvider {
  private readonly app = inject(AppProvider);
  private readonly config = inject(ConfigProvider);
  private readonly homeIntegrations = inject(HomeIntegrationsProvider);
  private readonly http = inject(HttpRequestsProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly twcError = inject(TwcErrorProvider);

  /** Empty in a build without an account at the service. */
  credentials: {
    NETWORK?: NetworkName;
    API_URL?: string;
    HOST?: string;
    REDIRECT_URI?: string;
    CLIENT_ID?: string;
    CLIENT_SECRET?: string;
    API_KEY?: string | null;
  } = {};

  private readonly saves = new Turns();
  /** Swaps that were removed. Their status may still arrive, which must not bring them back. */
  private readonly removed = new WeakSet<ShiftRecord>();
  private waitingForInit: Done<{ accessToken: string }>[] = [];
  private readonly testLink = throttle(() => {
    const callers = this.waitingForInit;
    this.waitingForInit = [];
    this.runInit((...answer) => callers.forEach((answerTo) => answerTo(...answer)));
  }, INIT_WINDOW);
  /** Comes back with the code of a login that was begun here. */
  private loginState?: string;

  constructor() {
    this.logger.debug('ShapeshiftProvider Provider initialized');
  }

  setCredentials(): void {
    const { production, api_key: apiKey } = this.app.servicesInfo?.shapeshift ?? {};
    if (!production) return;
    this.credentials = {
      NETWORK: 'livenet',
      API_URL: env.swaps.api,
      HOST: production.host,
      REDIRECT_URI: production.redirect_uri,
      CLIENT_ID: production.client_id,
      CLIENT_SECRET: production.client_secret,
      API_KEY: apiKey ?? null,
    };
  }

  getNetwork(): NetworkName | undefined {
    return this.credentials.NETWORK;
  }

  register(): void {
    this.isActive((linked) =>
      this.homeIntegrations.register({
        name: 'shapeshift',
        title: 'ShapeShift',
        icon: 'assets/img/shapeshift/icon-shapeshift.svg',
        logo: 'assets/img/shapeshift/logo-white-shapeshift.svg',
        background: 'linear-gradient(to bottom,rgba(13,23,44,1) 0,rgba(16,29,58,1) 100%)',
        page: 'ShapeshiftPage',
        show: !!this.config.get().showIntegration.shapeshift,
        linked,
      }),
    );
  }

  /** Whether an account is linked. */
  isActive(cb: (active: boolean) => void): void {
    this.getStoredToken((token) => cb(!!this.credentials.CLIENT_ID && !!token));
  }

  // The account

  /** Where the user logs in. What comes back from there holds a code. */
  getOauthCodeUrl(): string {
    const { HOST, NETWORK, CLIENT_ID, REDIRECT_URI } = this.credentials;
    // The state stays the same until it has served: the page may be open twice.
    this.loginState ??= bytesToHex(randomBytes(20));
    // Kept beyond this run: a phone may end the app while the browser is in front.
    this.persistence
      .setShapeshiftState(NETWORK!, this.loginState)
      .catch((error) => this.logger.error('Could not keep the state of the login:', error));
    return `${HOST}/oauth/authorize?response_type=code&scope=users:read&client_id=${CLIENT_ID}&redirect_uri=${REDIRECT_URI}&state=${this.loginState}`;
  }

  /** False for a link that someone else made: it would connect the app to their account. */
  async isOwnLogin(state: string | null | undefined): Promise<boolean> {
    const { NETWORK } = this.credentials;
    if (!state || !NETWORK) return false;
    return state === (this.loginState ?? (await this.persistence.getShapeshiftState(NETWORK)));
  }

  getSignupUrl(): string {
    return `${this.credentials.HOST}/signup`;
  }

  getStoredToken(cb: (token?: string) => void): void {
    const { NETWORK } = this.credentials;
    if (!NETWORK) {
      cb();
      return;
    }
    void this.persistence.getShapeshiftToken(NETWORK).then(cb, (error: unknown) => {
      this.logger.error('Could not read the token of ShapeShift:', error);
      cb();
    });
  }

  /** Links the account of the user who got the code. */
  getToken(code: string, cb: Done<string>): void {
    const { HOST, NETWORK, CLIENT_ID, CLIENT_SECRET, REDIRECT_URI } = this.credentials;
    const data = {
      grant_type: 'authorization_code',
      code,
      client_id: CLIENT_ID,
      client_secret: CLIENT_SECRET,
      redirect_uri: REDIRECT_URI,
    };
    this.askAccount<{ access_token?: string }>(
      'ShapeShift: GET Access Token:',
      this.http.post(`${HOST}/oauth/token`, data, JSON_HEADERS),
    ).then(
      ({ access_token: token }) => {
        if (!token) {
          cb('Could not get the access token');
          return;
        }
        this.loginState = undefined;
        Promise.all([
          this.persistence.removeShapeshiftState(NETWORK!),
          this.persistence.setShapeshiftToken(NETWORK!, token),
        ]).then(
          () => {
            this.homeIntegrations.updateLink('shapeshift', token);
            cb(null, token);
          },
          (error: Error) => {
            this.logger.error('Could not keep the token of ShapeShift:', error);
            cb(this.twcError.msg(error));
          },
        );
      },
      (failure) => cb(this.parseError(failure)),
    );
  }

  /**
   * Tests the link to the account, before it is used. Gives neither error nor data if there is none.
   * Within 10 seconds it is tested once: who asks meanwhile waits for their end.
   */
  init(cb: Done<{ accessToken: string }>): void {
    if (!this.credentials.CLIENT_ID) {
      cb(DISABLED);
      return;
    }
    this.waitingForInit.push(cb);
    this.testLink();
  }

  getAccessTokenDetails(token: string, cb: Done<TokenDetails>): void {
    this.askAsUser('Access Token Details', DETAILS_PATH, token, cb);
  }

  getAccount(token: string, cb: Done<{ data?: ShapeshiftUser }>): void {
    this.askAsUser('Account', '/api/v1/users/me', token, cb);
  }

  /** Ends the link, whether or not the service hears of it. It stands until the token is gone. */
  logout(token?: string, cb?: Done): void {
    const { NETWORK } = this.credentials;
    if (token) this.revokeAccessToken(token);
    const removal = NETWORK ? this.persistence.removeShapeshiftToken(NETWORK) : Promise.resolve();
    removal.then(
      () => {
        this.homeIntegrations.updateLink('shapeshift', undefined);
        cb?.();
      },
      (error) => {
        this.logger.error('Could not remove the token of ShapeShift:', error);
        cb?.(error);
      },
    );
  }

  revokeAccessToken(token: string): void {
    const { HOST, CLIENT_ID, CLIENT_SECRET } = this.credentials;
    const name = 'ShapeShift: Revoke Access Token';
    const headers = {
      'Content-Type': 'application/x-www-form-urlencoded',
      Authorization: `Basic ${btoa(`${CLIENT_ID}:${CLIENT_SECRET}`)}`,
    };
    this.http.post(`${HOST}/oauth/token/revoke`, new URLSearchParams({ token }), headers).then(
      () => this.logger.info(`${name} SUCCESS`),
      (failure) => this.logger.warn(`${name} ERROR ${this.describe(failure)}`),
    );
  }

  // Swaps at the service

  getMarketInfo(pair: string, cb: Done<MarketInfo>): void {
    this.ask<MarketInfo & { error?: unknown }>('MARKET INFO', `/marketinfo/${pair}`).then(
      (info) => {
        const { rate, minimum, maxLimit, minerFee, error } = info;
        // Without one of these figures, any amount would pass.
        const isWhole = [rate, minimum, maxLimit, minerFee].every((value) => toNumber(value) >= 0);
        if (isWhole) cb(null, info);
        else cb(error || 'The market information is incomplete');
      },
      cb,
    );
  }

  /** Asks for an address that takes a deposit of this amount, in coins. */
  sendamount(data: ShiftRequest & { depositAmount: number }, cb: Done<ShiftOffer>): void {
    this.askForAddress<{ error?: unknown; success?: ShiftOffer }>(
      'SENDAMOUNT',
      '/sendamount',
      data,
    ).then(
      ({ error, success }) => {
        // An offer without its amount is none: the user could not agree to it.
        const isWhole = !!success?.deposit && toNumber(success.withdrawalAmount) > 0;
        cb(error, isWhole ? success : undefined);
      },
      (failure) => cb(this.parseError(failure)),
    );
  }

  /** Asks for an address that takes any amount. */
  shift(data: ShiftRequest, cb: Done<unknown>): void {
    this.askForAddress('SHIFT', '/shift', data).then(
      (reply) => cb(null, reply),
      (failure) => cb(this.parseError(failure)),
    );
  }

  getStatus(address: string, token: string, cb: Done<ShiftStatus & { address: string }>): void {
    const path = `/txStat/${encodeURIComponent(address)}`;
    this.ask<ShiftStatus & { address: string }>('STATUS', path, asUser(token)).then(
      // In place of the service, the login page of a network may answer.
      (answer) =>
        answer.status && isStatus(answer) ? cb(null, answer) : cb('The answer holds no status'),
      (failure) => cb(this.bodyOf(failure)),
    );
  }

  getRate(pair: string, cb: Done<unknown>): void {
    this.ask('PAIR', `/rate/${pair}`).then((rate) => cb(null, rate), cb);
  }

  getLimit(pair: string, cb: Done<unknown>): void {
    this.ask('LIMIT', `/limit/${pair}`).then((limit) => cb(null, limit), cb);
  }

  // Swaps of the user

  getShapeshift(cb: Done<ShiftMap>): void {
    this.readShifts().then((shifts) => cb(null, shifts), cb);
  }

  /** Stores a swap, or removes it. One after the other, as all lie under one key. */
  saveShapeshift(
    data: ShiftRecord | string,
    opts: { status?: string; error?: string; remove?: boolean } | null | undefined,
    cb: Done,
  ): void {
    this.saves
      .take(async () => {
        const shift = (typeof data === 'string' ? JSON.parse(data) : data) as ShiftRecord;
        if (this.removed.has(shift)) return;
        const changes = opts?.status || opts?.error ? opts : undefined;
        const shifts = { ...(await this.readShifts()), [shift.address]: { ...shift, ...changes } };
        if (opts?.remove) delete shifts[shift.address];
        await this.persistence.setShapeshift(this.requireNetwork(), shifts);
        if (opts?.remove) this.removed.add(shift);
      })
      .then(() => cb(), cb);
  }

  // Failures

  /** What users are told of a failed request. */
  parseError(failure: unknown): string {
    if (typeof failure === 'string' && failure) return failure;
    const { error: body, message } = Object(failure) as { error?: unknown; message?: string };
    if (!body) return message ? this.twcError.msg(failure) : 'Unknow Error';
    const { error_description: description, error } = Object(body) as Record<string, unknown>;
    const text = description || (Object(error) as Error).message || body;
    return typeof text === 'string' ? text : JSON.stringify(text);
  }

  /** What the service has said of it. */
  private bodyOf(failure: unknown): unknown {
    return (failure as HttpError).error || this.parseError(failure);
  }

  private describe(failure: unknown): string {
    return `${(failure as HttpError).status}. ${this.parseError(failure)}`;
  }

  // Requests

  private runInit(cb: Done<{ accessToken: string }>): void {
    this.logger.debug('Trying to initialize ShapeShift...');
    this.getStoredToken((accessToken) => {
      if (!accessToken) {
        this.logger.debug('ShapeShift not linked');
        cb();
        return;
      }
      this.logger.debug('ShapeShift already has Token.');
      this.fetchAsUser<TokenDetails>('Access Token Details', DETAILS_PATH, accessToken).then(
        ({ user }) => {
          if (user?.verificationStatus === 'NONE') cb('unverified_account');
          else cb(null, { accessToken });
        },
        (failure: HttpError) => {
          // Who has no network, or meets a broken service, stays logged in.
          if (isRefusal(failure)) this.logout(accessToken);
          cb(this.bodyOf(failure));
        },
      );
    });
  }

  private askAsUser<T>(name: string, path: string, token: string, cb: Done<T>): void {
    if (!token) {
      cb('Invalid Token');
      return;
    }
    this.fetchAsUser<T>(name, path, token).then(
      (answer) => cb(null, answer),
      (failure) => cb(this.bodyOf(failure)),
    );
  }

  private fetchAsUser<T>(name: string, path: string, token: string): Promise<T> {
    const request = this.http.get(this.credentials.HOST + path, {}, asUser(token));
    return this.askAccount<T>(`ShapeShift: Get ${name}`, request);
  }

  private askAccount<T>(name: string, request: Promise<unknown>): Promise<T> {
    return this.follow<T>(request, `${name} SUCCESS`, (failure) =>
      this.logger.error(`${name} ERROR ${this.describe(failure)}`),
    );
  }

  private ask<T>(name: string, path: string, headers?: Record<string, string>): Promise<T> {
    return this.askMarket<T>(name, this.http.get(this.credentials.API_URL + path, {}, headers));
  }

  private askForAddress<T>(name: string, path: string, request: ShiftRequest): Promise<T> {
    const { token, ...data } = request;
    const { API_URL, API_KEY } = this.credentials;
    const body = { ...data, apiKey: API_KEY };
    return this.askMarket<T>(name, this.http.post(API_URL + path, body, asUser(token)));
  }

  private askMarket<T>(name: string, request: Promise<unknown>): Promise<T> {
    return this.follow<T>(request, `Shapeshift ${name}: SUCCESS`, (failure) =>
      this.logger.error(`Shapeshift ${name} ERROR: ${this.describe(failure)}`),
    );
  }

  private async follow<T>(
    request: Promise<unknown>,
    success: string,
    logFailure: (failure: unknown) => void,
  ): Promise<T> {
    try {
      const answer = await request;
      this.logger.info(success);
      // A service may answer nothing at all.
      return Object(answer) as T;
    } catch (cause) {
      const failure = toFailure(cause);
      logFailure(failure);
      throw failure;
    }
  }

  // What is stored

  private async readShifts(): Promise<ShiftMap | undefined> {
    return this.persistence.getShapeshift(this.requireNetwork());
  }

  private requireNetwork(): NetworkName {
    const { NETWORK } = this.credentials;
    if (!NETWORK) throw new Error(DISABLED);
    return NETWORK;
  }
}

/** Whether the service has answered that it takes the token no more. */
function isRefusal({ status, error }: HttpError): boolean {
  if (status) return status >= 400 && status < 500;
  // On iOS the status is unknown. Only the service itself names an error.
  return !!(Object(error) as { error?: string }).error;
}

function toFailure(cause: unknown): HttpError {
  // On iOS, only what the service has said comes here.
  const { status, error } = cause instanceof HttpError ? cause : { status: 0, error: cause };
  // What a browser says of a lost connection, and a gateway by a page, tells users nothing.
  const isLost = cause instanceof HttpError && !status;
  const isPage = typeof error === 'string' && error.trimStart().startsWith('<');
  return new HttpError(status, isLost || isPage ? undefined : error);
}

function asUser(token: string) {
  return { ...JSON_HEADERS, Authorization: `Bearer ${token}` };
}
