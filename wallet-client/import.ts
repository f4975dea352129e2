import { bytesToHex, randomBytes } from '@noble/hashes/utils.js';
import type { HDKey } from '@scure/bip32';
import { coinCodes, networkNames } from './coins';
import type { Connection } from './connection';
import type { Credentials } from './credentials';
import { errors } from './errors';
import { Key, type LegacyOptions } from './key';
import { accountPath } from './paths';
import { signText } from './signing';
import { loadWordLists } from './wordlists';

/** Holds `words`, the recovery phrase, or `xPrivKey`, an extended private key. */
export interface ImportOptions extends LegacyOptions {
  words?: string;
  xPrivKey?: string;
  passphrase?: string | null;
}

export interface FoundWallets {
  key: Key;
  /** To be opened yet. */
  credentials: Credentials[];
}

/** The app makes no more wallets of one coin and network. */
const ACCOUNTS = 20;

/** Asks the service which wallets a key has. Those of earlier versions stand at other paths. */
export async function findWallets(
  connection: Connection,
  options: ImportOptions,
): Promise<FoundWallets> {
  const { useLegacyCoinType, useLegacyPurpose } = options;
  if (options.words) await loadWordLists();
  const key = readKey(options, { useLegacyCoinType, useLegacyPurpose });
  const searched = new Set<string>();
  const credentials = await search(connection, key, searched);
  if (credentials.length > 0 || useLegacyCoinType || useLegacyPurpose) return { key, credentials };

  for (const legacy of [
    { useLegacyCoinType: true },
    { useLegacyPurpose: true },
    { useLegacyCoinType: true, useLegacyPurpose: true },
  ]) {
    const legacyKey = readKey(options, legacy);
    const found = await search(connection, legacyKey, searched);
    if (found.length > 0) return { key: legacyKey, credentials: found };
  }
  return { key, credentials };
}

function readKey({ words, xPrivKey, passphrase }: ImportOptions, legacy: LegacyOptions): Key {
  if (words) return Key.fromMnemonic(words, { passphrase, ...legacy });
  if (xPrivKey) return Key.fromExtendedPrivateKey(xPrivKey, legacy);
  throw new errors.INVALID_BACKUP();
}

/** Leaves out what `searched` holds, and adds to it. */
async function search(
  connection: Connection,
  key: Key,
  searched: Set<string>,
): Promise<Credentials[]> {
  const text = 'find ' + bytesToHex(randomBytes(16));
  const accountKeys = new Map<string, HDKey>();
  const candidates: { credentials: Credentials; signature: string }[] = [];
  for (const options of everyWallet()) {
    const rootPath = accountPath(options, key);
    const place = [options.coin, options.network, options.n, rootPath].join(' ');
    if (searched.has(place)) continue;
    searched.add(place);

    // All of it takes a phone seconds, and the screen must go on in between.
    if (options.account === 0) await new Promise((resolve) => setTimeout(resolve));
    const accountKey = accountKeys.get(rootPath) ?? key.accountKey(rootPath);
    accountKeys.set(rootPath, accountKey);
    const credentials = key.credentialsOf(accountKey, options);
    candidates.push({ credentials, signature: signText(credentials.requestPrivKey!, text) });
  }
  const found = await connection.ask('findVelkers', {
    text,
    velkers: candidates.map(({ credentials, signature }) => ({
      id: credentials.velkerId,
      signature,
    })),
  });
  const sizes = new Map(found.map(({ id, n }) => [id, n]));
  return candidates
    .map(({ credentials }) => credentials)
    .filter(({ velkerId, n }) => sizes.has(velkerId) && sizes.get(velkerId)! > 1 === n > 1);
}

/** In the order in which the wallets are shown. */
function everyWallet() {
  return networkNames.flatMap((network) =>
    coinCodes.flatMap((coin) =>
      (coin === 'eth' ? [1] : [1, 2]).flatMap((n) =>
        Array.from({ length: ACCOUNTS }, (_, account) => ({ coin, network, account, n })),
      ),
    ),
  );
}
