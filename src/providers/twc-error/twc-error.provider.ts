/*
 * Reduces whatever was thrown to a code, then looks the code up in a table of English texts and
 * has the text translated. The code comes from the HTTP status for an `HttpError`, and otherwise
 * from the name, the message or the bare value. What has no entry in the table is shown by its own
 * message or, failing that, by its code.
 */
import { Injectable, inject } from '@angular/core';
import type { ErrorCode } from 'wallet-client';
import { env } from '../../environments/environment';
import { translatable } from '../../models/translatable';
import { HttpError } from '../../platform/http/http';
import { Logger } from '../logger/logger';
import { TranslateProvider } from '../translate/translate.provider';

/** Codes of the wallet client, of the app and of the browser. */
type Code =
  Exclude<ErrorCode, 'ERROR'> | 'failed to bind wallets' | 'NO_SCREEN_LOCK' | 'QuotaExceededError';

/**
 * The `Record` type demands a text for each code, so a new code in the wallet client's `ErrorCode`
 * doesn't compile until it has one here. The English text is also the key under which catalogues
 * hold the translation: changing a word here loses its translations until the catalogues follow.
 * Placeholders such as `{statusPage}` must keep their names, as `textOf` fills them.
 */
const TEXTS: Record<Code, string> = translatable({
  UNCONFIRMED_INPUTS_NOT_ACCEPTED: 'This invoice does not accept unconfirmed inputs.',
  INVOICE_EXPIRED: 'This invoice is not longer accepting payments',
  INVALID_BACKUP: 'Wallet Recovery Phrase is invalid',
  WALLET_DOES_NOT_EXIST:
    'Wallet not registered at the wallet service. Recreate it from "Create Wallet" using "Advanced Options" to set your recovery phrase',
  MISSING_PRIVATE_KEY: 'Missing private keys to sign',
  ENCRYPTED_PRIVATE_KEY: 'Private key is encrypted, cannot sign',
  SERVER_COMPROMISED: 'Server response could not be verified',
  COULD_NOT_BUILD_TRANSACTION: 'Could not build transaction',
  INSUFFICIENT_FUNDS: 'Insufficient funds',
  MAINTENANCE_ERROR: 'Tavrin Wallet Service is under maintenance. Please check {statusPage}.',
  CONNECTION_ERROR: 'Network error',
  SERVICE_FAILED: 'The service has a problem at the moment. Please try again later.',
  NOT_FOUND: 'Wallet service not found',
  ECONNRESET_ERROR: 'Connection reset by peer',
  BAD_RESPONSE_CODE: 'The request could not be understood by the server',
  WALLET_ALREADY_EXISTS: 'Wallet already exists',
  VELKER_IN_WALLET: 'Velker already in this wallet',
  WALLET_FULL: 'Wallet is full',
  WALLET_NOT_FOUND: 'Wallet not found',
  INSUFFICIENT_FUNDS_FOR_FEE: 'Insufficient funds for fee',
  LOCKED_FUNDS: 'Funds are locked by pending spend proposals',
  VELKER_VOTED: 'Velker already voted on this spend proposal',
  NOT_AUTHORIZED: 'Not authorized',
  TX_ALREADY_BROADCASTED: 'Transaction already broadcasted',
  TX_CANNOT_CREATE: 'Locktime in effect. Please wait to create a new spend proposal',
  TX_CANNOT_REMOVE: 'Locktime in effect. Please wait to remove this spend proposal',
  TX_NOT_ACCEPTED: 'Spend proposal is not accepted',
  TX_NOT_FOUND: 'Spend proposal not found',
  TX_NOT_PENDING: 'The spend proposal is not pending',
  TX_OUTDATED: 'This payment is out of date. Please try again.',
  TX_REPLACED: 'Another payment took the place of this one. Please delete it and pay again.',
  EARLIER_TX_UNSENT:
    'An earlier payment from this wallet is signed but was not sent. Send it or delete it first.',
  FEE_RISEN: 'The miner fee has risen. Please check the payment and try again.',
  FEE_TOO_LOW: 'The miner fee is too low right now. The payment would get stuck.',
  PAYMENT_REFUSED: 'The recipient does not accept this payment.',
  UPGRADE_NEEDED: 'Please upgrade the app to perform this action',
  BAD_SIGNATURES: 'Signatures rejected by server',
  VELKER_DATA_MISMATCH: 'Velker data mismatch',
  DUST_AMOUNT: 'Amount below minimum allowed',
  INCORRECT_ADDRESS_NETWORK: 'Incorrect network address',
  VELKER_REGISTERED: 'Key already associated with an existing wallet',
  INVALID_ADDRESS: 'Invalid address',
  MAIN_ADDRESS_GAP_REACHED: 'Empty addresses limit reached. New addresses cannot be generated.',
  WALLET_LOCKED: 'Wallet is locked',
  MEMBERS_UNCONFIRMED: 'Please compare the public keys of all velkers first',
  WALLET_NOT_COMPLETE: 'Wallet is not complete',
  KEY_MISSING:
    'The key of this wallet is missing on this device. Import its recovery phrase to use the wallet again.',
  WALLET_NEEDS_BACKUP: 'Wallet needs backup',
  MISSING_PARAMETER: 'Missing parameter',
  NO_PASSWORD: 'No password',
  WRONG_PASSWORD: 'Wrong password',
  EXCEEDED_DAILY_LIMIT: 'Exceeded daily limit of $500 per user',
  'failed to bind wallets':
    'The wallets could not be stored. Make sure that this device has free space, then try again.',
  NO_SCREEN_LOCK:
    'This phone has no screen lock any more. Set one up in the settings of the phone, then scan again.',
  QuotaExceededError: 'This device has no free space left. Free some, then try again.',
});

/** Any field may be missing: what is thrown need not be an error. */
type ErrorRecord = Partial<Record<'name' | 'message' | 'error', string>>;

/** Turns whatever failed into a text for people. */
@Injectable({ providedIn: 'root' })
export class TwcErrorProvider {
  private readonly translate = inject(TranslateProvider);

  constructor() {
    inject(Logger).debug('TwcErrorProvider initialized');
  }

  /** Takes errors of the wallet client and of the app, and bare codes. */
  msg(error: unknown, prefix?: string): string {
    // Also holds for an empty text and 0. The prefix is left out here.
    if (!error) return 'Unknown error';
    const text = this.textOf(error);
    return prefix ? `${prefix}: ${text}` : text;
  }

  private textOf(error: unknown): string {
    // `Object()` lets a bare code be read like a record: a text simply has no `message` or
    // `error`.
    const { message, error: detail } = Object(error) as ErrorRecord;
    // An HTTP failure is judged by its status alone, so it has to be told apart before `codeOf`
    // looks at its name.
    const code = error instanceof HttpError ? outcomeOf(error) : codeOf(error);
    // "ERROR" is the client's general code and is kept out of `Code`, so it has no text of its
    // own. The message says more, then the detail.
    if (code === 'ERROR') return message || detail || code;
    // Own keys only, or an error with the message "toString" would find an inherited function. A
    // `TypeError` ends here and shows its message, and a finished text comes back unchanged as its
    // own code. An `Error` with an empty message has an empty code too and becomes "Error".
    if (!Object.hasOwn(TEXTS, code)) return message || code || String(error);
    const { statusPage } = env;
    return this.translate.instant(TEXTS[code as Code], { statusPage });
  }
}

/**
 * Status 0 stands for a request that got no answer and gives "CONNECTION_ERROR". Any other, be it
 * 404 or 500, gives "SERVICE_FAILED".
 */
function outcomeOf({ status }: HttpError): Code {
  return status ? 'SERVICE_FAILED' : 'CONNECTION_ERROR';
}

/** Errors of the wallet client have their code in the name, those of the app in the message. */
function codeOf(error: unknown): string {
  const { name, message } = Object(error) as ErrorRecord;
  // A bare code has no name and is its own code. A record without a name gives "[object Object]",
  // which `textOf` shows only if there is no message.
  if (!name) return String(error);
  // "twc.ErrorINSUFFICIENT_FUNDS" becomes "INSUFFICIENT_FUNDS". Names without that beginning stay
  // whole, which is how the browser's "QuotaExceededError" finds its text.
  return name === 'Error' ? (message ?? '') : name.replace(/^twc\.Error/, '');
}
