import { bytesToHex } from '@noble/hashes/utils.js';
import { HDKey } from '@scure/bip32';
import { mnemonicToSeedSync } from '@scure/bip39';
import { publicTextOf, readExtendedKey } from './addresses/public-keys';
import {
  type Credentials,
  newCredentials,
  pickCredentials,
  pickFields,
  walletKeys,
} from './credentials';
import { deriveAccounts, firstHardened } from './derivation';
import { Key, type KeyRecord, readPrivateKey } from './key';
import { accountPath, derivationStrategyOf, EARLIER_PATHS } from './paths';
import { publicKeyOf } from './signing';
import { proveRequestKey, velkerIdOf } from './velkers';

type OldSecrets = Pick<
  KeyRecord,
  'mnemonic' | 'mnemonicEncrypted' | 'xPrivKey' | 'xPrivKeyEncrypted'
>;

/** Credentials of before there were keys: they hold the secrets of their wallet's key themselves. */
export type OldCredentials = Partial<Credentials> &
  OldSecrets & { mnemonicHasPassphrase?: boolean };

/** An old wallet, which has a place. Its path may be missing. */
type OldWallet = OldCredentials & Pick<Credentials, 'coin' | 'network' | 'account' | 'n'>;

/** Parts old credentials into today's and a key. A wallet that only watches has none. */
export function upgradeCredentialsV1(old: OldCredentials): { credentials: Credentials; key?: Key } {
  const { coin = 'btc', network = 'livenet', account = accountOf(old), n = 1 } = old;
  const wallet = { ...old, coin, network, account, n };
  const xPrivKey = old.xPrivKey ?? (old.mnemonic && privateKeyOfPhrase(old.mnemonic));
  const found = xPrivKey ? findAccount(wallet, xPrivKey) : undefined;
  const rootPath = found?.rootPath ?? pathsOf(wallet)[0];

  const key = keyOf({ ...wallet, xPrivKey, rootPath });
  const { xPubKey, walletPrivKey } = wallet;
  const known: Partial<Credentials> & OldWallet = {
    addressType: n > 1 || rootPath === "m/45'" ? 'P2SH' : 'P2PKH',
    ...pickFields(old),
    ...{ coin, network, account, n },
    ...(walletPrivKey && walletKeys(walletPrivKey)),
    rootPath,
    derivationStrategy: derivationStrategyOf(rootPath),
    keyId: key?.id,
    velkerId: xPubKey && velkerIdOf(coin, network, xPubKey),
  };
  const credentials = pickCredentials({ ...(found ? complete(known, found) : known), n: old.n });
  return key ? { credentials, key } : { credentials };
}

/**
 * The same for the wallets of a profile. Both lists are empty when none is old; otherwise
 * `credentials` has all of them, those of today as they were.
 */
export function upgradeMultipleCredentialsV1(list: OldCredentials[]): {
  keys: Key[];
  credentials: (Credentials | OldCredentials)[];
} {
  if (!list.some(isOld)) return { keys: [], credentials: [] };
  const keys = new Map<string, Key>();
  const credentials = list.map((entry) => {
    if (!isOld(entry)) return entry;
    const upgraded = upgradeCredentialsV1(entry);
    if (upgraded.key) keys.set(upgraded.key.id, upgraded.key);
    return upgraded.credentials;
  });
  return { keys: [...keys.values()], credentials };
}

/**
 * Adds what a key could not tell of its wallet while it was locked: where that stands, and how the
 * service knows it. Gives nothing when there is no such thing, or when the wallet is none of the key.
 */
export function completeUpgrade(
  credentials: Credentials,
  key: Key,
  password?: string,
): Credentials | undefined {
  // Wallets that an earlier version has completed lack the way of deriving.
  if (credentials.proof && credentials.compliantDerivation !== undefined) return undefined;
  const found = findAccount(credentials, key.get(password).xPrivKey);
  return found && pickCredentials(complete(credentials, found));
}

function isOld(entry: OldCredentials): boolean {
  const { mnemonic, mnemonicEncrypted, xPrivKey, xPrivKeyEncrypted, rootPath } = entry;
  return !!(mnemonic || mnemonicEncrypted || xPrivKey || xPrivKeyEncrypted) || !rootPath;
}

interface FoundAccount {
  rootPath: string;
  accountKey: HDKey;
  /** False for one that early versions derived otherwise than today. */
  compliantDerivation: boolean;
}

/** The account whose public key is that of the wallet. */
function findAccount(wallet: OldWallet, xPrivKey: string): FoundAccount | undefined {
  const master = readPrivateKey(xPrivKey);
  for (const rootPath of pathsOf(wallet)) {
    for (const [place, accountKey] of deriveAccounts(master, rootPath).entries()) {
      const xPubKey = publicTextOf(accountKey, wallet.network);
      if (xPubKey === (wallet.xPubKey ?? xPubKey)) {
        return { rootPath, accountKey, compliantDerivation: place === 0 };
      }
    }
  }
  return undefined;
}

/**
 * The paths at which an old wallet may stand, the likeliest first. Its public key tells how deep.
 */
function pathsOf({ derivationStrategy, rootPath, xPubKey, ...place }: OldWallet): string[] {
  const named = {
    BIP45: derivationStrategy === 'BIP45',
    use44forMultisig: derivationStrategy === 'BIP44',
  };
  const paths = [named, {}, ...EARLIER_PATHS].map((legacy) => accountPath(place, legacy));
  if (rootPath) paths.unshift(rootPath);
  const { depth } = positionOf(xPubKey);
  const fitting = paths.filter((path) => path.split('/').length - 1 === depth);
  return [...new Set([...fitting, ...paths])];
}

/** The account's number. Old records need not name it, but their public key does. */
function accountOf({ xPubKey }: OldCredentials): number {
  const { depth, index = 0 } = positionOf(xPubKey);
  return depth === 3 && index >= firstHardened ? index - firstHardened : 0;
}

/**
 * Where a public key stands. Nothing for a damaged key, which says nothing against the secrets of
 * its wallet.
 */
function positionOf(xPubKey = ''): { depth?: number; index?: number } {
  try {
    return readExtendedKey(xPubKey);
  } catch {
    return {};
  }
}

/** Adds what old credentials lack. What is stored stays: the service knows the wallet by it. */
function complete(
  wallet: Partial<Credentials> & OldWallet,
  { rootPath, accountKey, compliantDerivation }: FoundAccount,
): Partial<Credentials> {
  const { coin, network, account, n } = wallet;
  const fresh = newCredentials(accountKey, { coin, network, account, n, rootPath });
  const requestPrivKey = wallet.requestPrivKey ?? fresh.requestPrivKey!;
  const requestPubKey = publicKeyOf(requestPrivKey);
  const { publicKeyRing = fresh.publicKeyRing, xPubKey = fresh.xPubKey } = wallet;
  const walletPrivKey = wallet.walletPrivKey ?? fresh.walletPrivKey;
  return {
    ...fresh,
    ...pickFields(wallet),
    ...(walletPrivKey && walletKeys(walletPrivKey)),
    rootPath,
    derivationStrategy: derivationStrategyOf(rootPath),
    // A duplicate of the wallet gets the same keys by it.
    compliantDerivation,
    requestPrivKey,
    proof: proveRequestKey(bytesToHex(accountKey.privateKey!), requestPubKey),
    publicKeyRing: publicKeyRing.map((entry) =>
      entry.xPubKey === xPubKey ? { ...entry, requestPubKey } : entry,
    ),
  };
}

function keyOf(old: OldWallet & { rootPath: string }): Key | undefined {
  const { mnemonic, mnemonicEncrypted, xPrivKey, xPrivKeyEncrypted } = old;
  const { rootPath, coin, network, n, xPubKey } = old;
  if (!xPrivKey && !(xPrivKeyEncrypted && xPubKey)) return undefined;
  const record = {
    mnemonic,
    mnemonicEncrypted,
    xPrivKey,
    xPrivKeyEncrypted,
    mnemonicHasPassphrase: !!old.mnemonicHasPassphrase,
    use44forMultisig: n > 1 && rootPath.startsWith("m/44'"),
    use0forBCH: coin === 'bch' && network === 'livenet' && rootPath.includes("'/0'/"),
    BIP45: rootPath === "m/45'",
    compliantDerivation: old.compliantDerivation,
  };
  // Coins share public keys, but each wallet may be locked by another password.
  return Key.fromBackup(record, `${xPubKey} ${coin}`);
}

function privateKeyOfPhrase(mnemonic: string): string {
  return HDKey.fromMasterSeed(mnemonicToSeedSync(mnemonic)).privateExtendedKey;
}
