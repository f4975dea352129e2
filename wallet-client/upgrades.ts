import { HDKey } from '@scure/bip32';
import { mnemonicToSeedSync } from '@scure/bip39';
import {
  type Credentials,
  newCredentials,
  pickCredentials,
  pickFields,
  walletKeys,
} from './credentials';
import { Key, keyIdOf, type KeyRecord, newKey, readPrivateKey } from './key';
import { accountPath, derivationStrategyOf } from './paths';
import { velkerIdOf } from './velkers';

type OldSecrets = Pick<
  KeyRecord,
  'mnemonic' | 'mnemonicEncrypted' | 'xPrivKey' | 'xPrivKeyEncrypted'
>;

/** Credentials of before there were keys: they hold the secrets of their wallet's key themselves. */
export type OldCredentials = Partial<Credentials> &
  OldSecrets & { mnemonicHasPassphrase?: boolean };

/** Parts old credentials into today's and a key. A wallet that only watches has none. */
export function upgradeCredentialsV1(old: OldCredentials): { credentials: Credentials; key?: Key } {
  const { coin = 'btc', network = 'livenet', account = 0, n = 1 } = old;
  const rootPath = old.rootPath ?? rootPathOf(old);
  const addressType = n > 1 || rootPath === "m/45'" ? 'P2SH' : 'P2PKH';
  const wallet = { coin, network, account, n, rootPath, addressType } as const;

  const key = keyOf({ ...old, ...wallet });
  const fresh =
    key && !key.isPrivKeyEncrypted() ? newCredentials(key.accountKey(rootPath), wallet) : undefined;
  const merged = {
    ...wallet,
    derivationStrategy: derivationStrategyOf(rootPath),
    ...fresh,
    ...pickFields(old),
    keyId: key?.id,
    // The one that the recovery phrase will give again.
    requestPrivKey: fresh?.requestPrivKey ?? old.requestPrivKey,
  };
  const walletPrivKey = old.walletPrivKey ?? fresh?.walletPrivKey;
  const credentials = pickCredentials({
    ...merged,
    n: old.n,
    velkerId: merged.xPubKey && velkerIdOf(coin, network, merged.xPubKey),
    publicKeyRing: merged.publicKeyRing?.map((entry) => {
      const own = fresh?.publicKeyRing.find(({ xPubKey }) => xPubKey === entry.xPubKey);
      return own ? { ...entry, requestPubKey: own.requestPubKey } : entry;
    }),
    ...(walletPrivKey && walletKeys(walletPrivKey)),
  });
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

function isOld(entry: OldCredentials): boolean {
  const { mnemonic, mnemonicEncrypted, xPrivKey, xPrivKeyEncrypted, rootPath } = entry;
  return !!(mnemonic || mnemonicEncrypted || xPrivKey || xPrivKeyEncrypted) || !rootPath;
}

function rootPathOf({ derivationStrategy, ...old }: OldCredentials): string {
  const { coin = 'btc', network = 'livenet', account, n } = old;
  return accountPath(
    { coin, network, account, n },
    { BIP45: derivationStrategy === 'BIP45', use44forMultisig: derivationStrategy === 'BIP44' },
  );
}

function keyOf(old: OldCredentials & { rootPath: string; n: number }): Key | undefined {
  const { mnemonic, mnemonicEncrypted, xPrivKeyEncrypted, rootPath, coin, network, n } = old;
  const xPrivKey = old.xPrivKey ?? (mnemonic && privateKeyOfPhrase(mnemonic));
  const record = {
    ...(xPrivKey ? { mnemonic, xPrivKey } : { mnemonicEncrypted, xPrivKeyEncrypted }),
    mnemonicHasPassphrase: !!old.mnemonicHasPassphrase,
    use44forMultisig: n > 1 && rootPath.startsWith("m/44'"),
    use0forBCH: coin === 'bch' && network === 'livenet' && rootPath.includes("'/0'/"),
    BIP45: rootPath === "m/45'",
    compliantDerivation: old.compliantDerivation,
  };
  if (xPrivKey) return newKey(readPrivateKey(xPrivKey), record);
  if (!xPrivKeyEncrypted || !old.xPubKey) return undefined;
  // A locked key doesn't show its own public key, but that of the wallet's account is as unique.
  return Key.fromObj({ ...record, id: keyIdOf(old.xPubKey, record) });
}

function privateKeyOfPhrase(mnemonic: string): string {
  return HDKey.fromMasterSeed(mnemonicToSeedSync(mnemonic)).privateExtendedKey;
}
