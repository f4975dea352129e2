/*
 * Sends the requests of the exchange's web interface and reports each result to a callback, error
 * first. Reads of an account pass a check for an empty token, then all requests meet in `settle`,
 * which tells readable answers from failures. Failures go through `explain`, which logs them,
 * turns unreadable ones into a text, and remembers those that are refusals of the request itself.
 * Callers can later ask `isRefusal` about the same error object. `credentials` must be filled
 * before the first request, as the address and the version header are taken from it each time.
 */
import { inject } from '@angular/core';
import { isRecord } from '../../models/merge';
import { HttpError } from '../../platform/http/http';
import { isText, validRecords } from '../../platform/http/valid-records';
import { HttpRequestsProvider } from '../http-requests/http-requests.provider';
import { Logger } from '../logger/logger';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';
import {
  type Answer,
  type Callback,
  type CoinbaseTx,
  type ExchangeAccount,
  type ExchangeUser,
  type Money,
  type PaymentMethod,
  type SendRequest,
  type Trade,
  type TradeRequest,
  isMoney,
} from './records';

export interface Credentials {
  NETWORK: 'livenet';
  SCOPE: string;
  REDIRECT_URI: string;
  /**
   * Serves the login page and the requests for tokens, while `API` serves the paths under `/v2`.
   */
  HOST: string;
  API: string;
  /** Empty: the build has no access to the exchange. */
  CLIENT_ID: string;
  /** Goes nowhere but into requests for tokens. */
  CLIENT_SECRET: string;
  API_VERSION: string;
}

/**
 * Shared with the requests for tokens, which go out before there is a token to authorize them.
 */
export const JSON_HEADERS = { 'Content-Type': 'application/json', Accept: 'application/json' };

/**
 * What a payment method must have as text to be handed on. Entries without one of these are left
 * out of the list.
 */
const METHOD = { id: isText, name: isText, type: isText, currency: isText };

/** Errors of the token, and of the exchange as a whole. */
const GENERAL_ERRORS = [
  'expired_token',
  'invalid_token',
  'revoked_token',
  'rate_limit_exceeded',
  'internal_server_error',
];

/** The requests of the exchange's interface, and how its errors read. */
export class CoinbaseApi {
  /** Empty until the build's settings are taken over. */
  credentials: Partial<Credentials> = {};

  private readonly http = inject(HttpRequestsProvider);
  private readonly logger = inject(Logger);
  private readonly twcError = inject(TwcErrorProvider);
  /**
   * Holds the error bodies themselves, not copies of them. An entry goes when nobody else keeps
   * its body, so nothing has to be cleaned up.
   */
  private readonly refusals = new WeakSet<object>();

  getAccounts(token: string, cb: Callback<Answer<ExchangeAccount[]>>): void {
    this.read('Get Accounts', token, '/v2/accounts', cb);
  }

  /** Gives the whole list, whatever the id. */
  getAccount(token: string, _id: string, cb: Callback<Answer<ExchangeAccount[]>>): void {
    this.read('Get Account', token, '/v2/accounts/', cb);
  }

  getAuthorizationInformation(token: string, cb: Callback<Answer<unknown>>): void {
    this.read('Authorization Information', token, '/v2/user/auth', cb);
  }

  getCurrentUser(token: string, cb: Callback<Answer<ExchangeUser>>): void {
    this.read('Get Current User', token, '/v2/user', cb);
  }

  getBuyOrder(token: string, account: string, buy: string, cb: Callback<Answer<Trade>>): void {
    this.read('Buy Info', token, `/v2/accounts/${account}/buys/${buy}`, cb);
  }

  getTransaction(
    token: string,
    account: string,
    id: string,
    cb: Callback<Answer<CoinbaseTx>>,
  ): void {
    this.read('Transaction', token, `/v2/accounts/${account}/transactions/${id}`, cb);
  }

  getAddressTransactions(
    token: string,
    account: string,
    address: string,
    cb: Callback<Answer<CoinbaseTx[]>>,
  ): void {
    const path = `/v2/accounts/${account}/addresses/${address}/transactions`;
    this.read('Address Transactions', token, path, cb);
  }

  /** The newest ones. */
  getTransactions(token: string, account: string, cb: Callback<Answer<CoinbaseTx[]>>): void {
    this.read('Transactions', token, `/v2/accounts/${account}/transactions`, cb);
  }

  /** @param path as an earlier answer named it. */
  paginationTransactions(token: string, path: string, cb: Callback<Answer<CoinbaseTx[]>>): void {
    // Anything else could lead the token to another host.
    if (/^\/(?!\/)/.test(path)) this.read('Pagination Transactions', token, path, cb);
    else cb('Invalid path');
  }

  sellPrice(token: string, currency: string, cb: Callback<Answer<Money>>): void {
    // The wrapper turns an answer without a usable price into an error, so the caller never has to
    // check the amount.
    this.get('Sell Price', token, `/v2/prices/sell?currency=${currency}`, priceFor(cb));
  }

  buyPrice(token: string, currency: string, cb: Callback<Answer<Money>>): void {
    const path = `/v2/prices/buy?currency=${currency}`;
    // The last argument changes only the line logged on success.
    this.get('Buy Price', token, path, priceFor(cb), 'Buy Price:');
  }

  getPaymentMethods(token: string, cb: Callback<Answer<PaymentMethod[]>>): void {
    // An answer without a list counts as an empty one. On failure `answer` is missing, and the
    // error is handed on alone.
    this.get<Answer<unknown>>(
      'Get Payment Methods',
      token,
      '/v2/payment-methods',
      (error, answer) =>
        cb(error, answer && { data: validRecords<PaymentMethod>(answer.data ?? [], METHOD) }),
    );
  }

  getPaymentMethod(token: string, id: string, cb: Callback<Answer<PaymentMethod>>): void {
    this.get('Get Payment Method', token, `/v2/payment-methods/${id}`, cb);
  }

  /**
   * Opens an order. Unless the request sets `commit`, it goes out as false, and `sellCommit` then
   * has to be called with the id of the order. Purchases work the same way.
   */
  sellRequest(
    token: string,
    account: string,
    request: TradeRequest,
    cb: Callback<Answer<Trade>>,
  ): void {
    this.post('Sell Request', token, `/v2/accounts/${account}/sells`, tradeBody(request), cb);
  }

  /**
   * The order is named by the path alone, so the body stays empty.
   */
  sellCommit(token: string, account: string, sell: string, cb: Callback<Answer<Trade>>): void {
    this.post('Sell Commit', token, `/v2/accounts/${account}/sells/${sell}/commit`, {}, cb);
  }

  buyRequest(
    token: string,
    account: string,
    request: TradeRequest,
    cb: Callback<Answer<Trade>>,
  ): void {
    this.post('Buy Request', token, `/v2/accounts/${account}/buys`, tradeBody(request), cb);
  }

  buyCommit(token: string, account: string, buy: string, cb: Callback<Answer<Trade>>): void {
    this.post('Buy Commit', token, `/v2/accounts/${account}/buys/${buy}/commit`, {}, cb);
  }

  /** A new one, at which the account receives coins. */
  createAddress(
    token: string,
    account: string,
    { name }: { name: string },
    cb: Callback<Answer<{ address: string }>>,
  ): void {
    this.post('Create Address', token, `/v2/accounts/${account}/addresses`, { name }, cb);
  }

  sendTo(
    token: string,
    account: string,
    { to, amount, currency, description }: SendRequest,
    cb: Callback<Answer<CoinbaseTx>>,
  ): void {
    // `type` makes this entry of the account a payment out of it. The same path is read by
    // `getTransactions`.
    const body = { type: 'send', to, amount, currency, description };
    this.post('Send Bitcoin', token, `/v2/accounts/${account}/transactions`, body, cb);
  }

  /** For people. Takes whatever the exchange or this client calls back with. */
  getErrorsAsString(error: unknown): string {
    // The shape of an error comes from outside. A list with `null` in it, for example, makes the
    // destructuring below throw, and this method must still give a text, as `explain` needs one
    // for the log.
    try {
      // `Object` makes an empty object of `undefined` and `null`, and wraps a text, so that
      // reading the fields can't throw.
      const { errors, error: refusal, error_description: text } = Object(error) as ErrorBody;
      // Two errors with the messages "One" and "Two" become "One. Two. ", with a space at the end.
      if (Array.isArray(errors)) return errors.map(({ message }) => `${message}. `).join('');
      if (errors) return (errors as { message?: string }).message ?? JSON.stringify(errors);
      // For a refused token the description is what people can read. Other values are shown as
      // JSON, so a plain text appears in quotes. `JSON.stringify(undefined)` gives no text at all,
      // hence the fallback.
      return refusal ? String(text) : (JSON.stringify(error) ?? '');
    } catch (failure) {
      this.logger.error('Could not read the error of the exchange:', failure);
      return String(failure);
    }
  }

  /**
   * Whether the exchange has refused the very thing that it was asked for. After any other error the
   * same request may succeed later.
   */
  isRefusal(error: unknown): boolean {
    // Works by identity: the caller must pass on the very object that the callback received. Texts
    // and `undefined` give false.
    return this.refusals.has(error as object);
  }

  /** Logs a failed request, and gives the body of its answer. */
  explain(label: string, failure: unknown): unknown {
    // Anything but an `HttpError` had no status, so 0 stands in its place and the failure itself
    // is taken as the body.
    const { status, error } =
      failure instanceof HttpError ? failure : { status: 0, error: failure };
    // Without answer, or with a page that a server on the way has made.
    const isUnexplained = failure instanceof Error && !isRecord(error);
    const body = isUnexplained ? this.twcError.msg(failure) : error;
    // Only objects can enter a `WeakSet`; adding a text would throw.
    if (isRecord(body) && refuses(status, body)) this.refusals.add(body);
    this.logger.error(`Coinbase: ${label} ERROR ${status}. ${this.getErrorsAsString(body)}`);
    return body;
  }

  /**
   * Stops a request without token before it is sent. The callback then runs at once, before this
   * method returns.
   */
  private read<T>(label: string, token: string, path: string, cb: Callback<T>): void {
    if (token) this.get(label, token, path, cb);
    else cb('Invalid Token');
  }

  private get<T>(label: string, token: string, path: string, cb: Callback<T>, done = label): void {
    const { API = '' } = this.credentials;
    this.settle(label, this.http.get(API + path, undefined, this.headers(token)), cb, done);
  }

  private post<T>(label: string, token: string, path: string, body: object, cb: Callback<T>): void {
    const { API = '' } = this.credentials;
    this.settle(label, this.http.post(API + path, body, this.headers(token)), cb);
  }

  /**
   * Both handlers belong to the same `then`. If the callback throws on success, the second handler
   * doesn't run, so nobody is called twice.
   */
  private settle<T>(label: string, answer: Promise<unknown>, cb: Callback<T>, done = label): void {
    void answer.then(
      (body) => {
        // A successful status is not enough: a network's login page also arrives with one, but as
        // text and not as a record.
        if (!isRecord(body)) {
          cb(this.explain(label, 'The service gave no readable answer'));
          return;
        }
        this.logger.info(`Coinbase: ${done} SUCCESS`);
        // The type is only asserted here. Callers that depend on certain fields have to check
        // them, as `priceFor` and `getPaymentMethods` do.
        cb(null, body as T);
      },
      (failure: unknown) => cb(this.explain(label, failure)),
    );
  }

  /**
   * Built anew for each request, because the token changes with every refresh.
   */
  private headers(token: string): Record<string, string> {
    const { API_VERSION = '' } = this.credentials;
    return { ...JSON_HEADERS, 'CB-VERSION': API_VERSION, Authorization: `Bearer ${token}` };
  }
}

/**
 * Two shapes in one: `errors`, as a list or a single object, comes from the interface, and `error`
 * with its description from requests for tokens.
 */
interface ErrorBody {
  errors?: { message: string }[] | object;
  error?: string;
  error_description?: string;
}

/** Lets no other answer pass, by which a sale would be given up. */
function priceFor(cb: Callback<Answer<Money>>): Callback<Answer<Money>> {
  return (error, answer) => {
    // An error passes unchanged, so that `isRefusal` still recognizes it.
    if (error || isMoney(answer?.data)) cb(error, answer);
    else cb('The exchange gave no price');
  };
}

function refuses(status: number, { errors }: ErrorBody): boolean {
  // Excludes errors of the token, of too many requests and of the server, all of which may pass.
  // An unknown status of 0 gets through, and the ids below decide.
  if (!errors || status === 401 || status === 429 || status >= 500) return false;
  // On iOS the status is unknown.
  const ids = [errors].flat().map((error) => (Object(error) as { id?: string }).id ?? '');
  // One general id among several is enough to make it no refusal. An error without id counts as ''
  // and so as a refusal: status 400 with `[{ message: 'No' }]` gives true, status 0 with the id
  // `expired_token` gives false.
  return !ids.some((id) => GENERAL_ERRORS.includes(id));
}

/**
 * Picks the fields one by one, so nothing else that a caller's object carries is sent.
 */
function tradeBody({ amount, currency, payment_method, commit, quote }: TradeRequest): object {
  return {
    amount,
    currency,
    payment_method: payment_method ?? null,
    commit: commit ?? false,
    quote: quote ?? false,
  };
}
