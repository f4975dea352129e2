import { bytesToHex } from '@noble/hashes/utils.js';
import type { HDKey } from '@scure/bip32';
import { publicTextOf } from './addresses/public-keys';
import { coins, networkNames } from './coins';
import { errors } from './errors';
import { derivationStrategyOf } from './paths';
import { sharedKeyOf } from './sealing';
import { publicKeyOf, subkey } from './signing';
import { proveRequestKey, velkerIdOf } from './velkers';
import type { AddressType, CoinCode, NetworkName } from './wire';

/** One member of a wallet. */
export interface RingEntry {
  xPubKey: string;
  requestPubKey: string;
  velkerName: string;
  /** The member's own proof that the request key is its. Absent in old records. */
  proof?: string;
}

/**
 * What this device knows of one wallet. It reads and proposes with it, but holds no key to money: the
 * recovery phrase and the extended private key stay in the `Key`.
 */
export interface Credentials {
  /** Absent until the wallet is created, joined or opened, as `walletName` and `m` are. */
  walletId?: string;
  walletName?: string;
  coin: CoinCode;
  network: NetworkName;
  m?: number;
  n: number;
  velkerId: string;
  velkerName?: string;
  /** Absent for a wallet without key. */
  keyId?: string;
  account: number;
  rootPath: string;
  /** Absent in old records. */
  addressType?: AddressType;
  /** Absent in old records. */
  singleAddress?: boolean;
  derivationStrategy?: string;
  compliantDerivation?: boolean;
  /** The public key of this member's account, which stands at `rootPath`. */
  xPubKey: string;
  /** Proves that the request key belongs to `xPubKey`. Absent in old records. */
  proof?: string;
  /** All members, this one included. Incomplete until all have joined. */
  publicKeyRing: RingEntry[];
  /** The user has compared the members' public keys, as nothing else proved them. */
  areMembersConfirmed?: boolean;
  /** Signs members. Shared by all of them, through the invitation. */
  walletPrivKey?: string;
  /** Seals names, memos and notes. Absent where `walletPrivKey` isn't known. */
  sharedEncryptingKey?: string;
  /** Signs requests. Only an old wallet whose key was locked while it was converted has none. */
  requestPrivKey?: string;
}

/** The type of each field, in the order of the text. */
const fields: Record<keyof Credentials, 'string' | 'number' | 'boolean' | 'object'> = {
  walletId: 'string',
  walletName: 'string',
  coin: 'string',
  network: 'string',
  m: 'number',
  n: 'number',
  velkerId: 'string',
  velkerName: 'string',
  keyId: 'string',
  account: 'number',
  rootPath: 'string',
  addressType: 'string',
  singleAddress: 'boolean',
  derivationStrategy: 'string',
  compliantDerivation: 'boolean',
  xPubKey: 'string',
  proof: 'string',
  publicKeyRing: 'object',
  areMembersConfirmed: 'boolean',
  // Secrets come last and begin with the one at which logs cut a line off.
  walletPrivKey: 'string',
  sharedEncryptingKey: 'string',
  requestPrivKey: 'string',
};
const malformed = 'The credentials of the wallet are malformed';
const needed = ['account', 'rootPath', 'xPubKey'] as const;

/** Reads what `JSON.stringify` made of credentials. Fields that are none of theirs are left out. */
export function readCredentials(text: string): Credentials {
  let record: unknown;
  try {
    record = JSON.parse(text);
  } catch {
    // The parser's message quotes the text, which holds secrets.
  }
  const credentials = pickCredentials(record);
  if (!credentials.n) throw new errors.ERROR(malformed);
  return credentials;
}

/** The fields of credentials that a record has, whatever else stands in it. */
export function pickFields(record: unknown): Partial<Credentials> {
  const source = Object(record) as Record<string, unknown>;
  const picked = Object.entries(fields)
    .filter(([name, type]) => typeof source[name] === type && source[name] !== null)
    .map(([name]) => [name, source[name]]);
  return Object.fromEntries(picked) as Partial<Credentials>;
}

export function pickCredentials(record: unknown): Credentials {
  const credentials = pickFields(record) as Credentials;
  const isKnown =
    Object.hasOwn(coins, credentials.coin ?? '') && networkNames.includes(credentials.network);
  if (!isKnown || needed.some((name) => credentials[name] === undefined)) {
    throw new errors.ERROR(malformed);
  }
  const { coin, network, xPubKey } = credentials;
  credentials.velkerId ??= velkerIdOf(coin, network, xPubKey);
  credentials.publicKeyRing ??= [];
  return credentials;
}

type NewWalletOptions = Pick<
  Credentials,
  | 'coin'
  | 'network'
  | 'account'
  | 'n'
  | 'rootPath'
  | 'addressType'
  | 'compliantDerivation'
  | 'keyId'
>;

/** The credentials of a wallet that is yet to be created, joined or opened. */
export function newCredentials(accountKey: HDKey, options: NewWalletOptions): Credentials {
  const { coin, network, n, rootPath } = options;
  const xPubKey = publicTextOf(accountKey, network);
  const requestPrivKey = requestKeyOf(accountKey);
  const requestPubKey = publicKeyOf(requestPrivKey);
  return pickCredentials({
    ...options,
    velkerId: velkerIdOf(coin, network, xPubKey),
    derivationStrategy: derivationStrategyOf(rootPath),
    xPubKey,
    proof: proveRequestKey(bytesToHex(privateKeyOf(accountKey)), requestPubKey),
    publicKeyRing: [{ xPubKey, requestPubKey, velkerName: '' }],
    // With no one to share it with, the wallet's key comes from the phrase: memos survive a restore.
    ...(n === 1 ? walletKeys(subkey(privateKeyOf(accountKey), `wallet ${coin} ${network}`)) : {}),
    requestPrivKey,
  });
}

/** Whether all members have joined. From then on they stay the same. */
export function isComplete({ walletId, publicKeyRing, n }: Credentials): boolean {
  return !!walletId && publicKeyRing.length === n;
}

/**
 * Whether the members are no invention of the service. Who has the wallet's key has checked that they
 * are signed by it.
 */
export function areMembersKnown(credentials: Credentials): boolean {
  const { n, walletPrivKey, areMembersConfirmed } = credentials;
  return n === 1 || !!walletPrivKey || !!areMembersConfirmed;
}

/** The fields that follow from a wallet's private key, to spread into credentials. */
export function walletKeys(walletPrivKey: string) {
  return { walletPrivKey, sharedEncryptingKey: sharedKeyOf(walletPrivKey) };
}

/**
 * The private key that signs requests. It is the same for all coins on one account, and found again
 * with its recovery phrase.
 */
export function requestKeyOf(accountKey: HDKey): string {
  return subkey(privateKeyOf(accountKey), 'requests');
}

function privateKeyOf(accountKey: HDKey): Uint8Array {
  if (!accountKey.privateKey) throw new errors.MISSING_PRIVATE_KEY();
  return accountKey.privateKey;
}
