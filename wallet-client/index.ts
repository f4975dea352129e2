/** What the library hands out. Everything else is its own affair. */
import { formatAmount } from './amounts';
import { decrypt, encrypt, sha256 } from './crypto-helper';

export { Core } from './addresses/core';
export { type AddressRecord, Tavrin, TavrinCash, TavrinNorvane } from './addresses/tavrin';
export type { Callback } from './callbacks';
export { Client, type ClientOptions, type PaperTx } from './client';
export type { Credentials, RingEntry } from './credentials';
export { type ErrorCode, errors, type TwcError } from './errors';
export { parseSecret } from './invitation';
export { Key, type KeyRecord, type KeySecrets } from './key';
export { type PayProDetails, PayProV2 } from './payment-protocol';
export type { Txp, TxpAction, TxpRequest } from './proposals';
export type {
  Balance,
  FeeLevel,
  HistoryEntry,
  Notification,
  SendMaxInfo,
  Status,
  TxNote,
  Utxo,
} from './records';
export {
  completeUpgrade,
  type OldCredentials,
  upgradeCredentialsV1,
  upgradeMultipleCredentialsV1,
} from './upgrades';
export type { CoinCode, NetworkName } from './wire';
export { languageOfPhrase, loadWordLists } from './wordlists';

/**
 * Only what stands in this object is reachable through it, so callers depend on the property name
 * `formatAmount` as well as on the function behind it.
 */
export const Utils = { formatAmount };
/**
 * `decrypt` takes the password first and the sealed text second, and throws when they don't fit.
 * `Key.checkPassword` turns that throw into `false`, so outside callers have to catch it in the
 * same way.
 */
export const CryptoHelper = { encrypt, decrypt, sha256 };
