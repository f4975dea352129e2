/*
 * Finds the wallets that belong to a recovery phrase or an extended private key. `findWallets`
 * reads the key, then runs `searchWith` once for each way of deriving: today's paths, earlier
 * paths, and both again with early derivation. Each round lists the possible places, signs a text
 * as each account and asks the service about them in one request. The rounds share a `Search`, so
 * no place is asked for twice and no account derived twice.
 */
import { bytesToHex, randomBytes } from '@noble/hashes/utils.js';
import type { HDKey } from '@scure/bip32';
import { publicTextOf } from './addresses/public-keys';
import { nextTurn } from './callbacks';
import { coinCodes, networkNames } from './coins';
import type { Connection } from './connection';
import { type Credentials, requestKeyOf } from './credentials';
import { isEarlyApart } from './derivation';
import { errors } from './errors';
import { Key, type KeyRecord, type LegacyOptions, newKey, readPrivateKey } from './key';
import { type AccountOptions, accountPath, EARLIER_PATHS } from './paths';
import { signText } from './signing';
import { velkerIdOf } from './velkers';
import type { NetworkName } from './wire';
import { loadWordLists } from './wordlists';

/** Holds `words`, the recovery phrase, or `xPrivKey`, an extended private key. */
export interface ImportOptions extends LegacyOptions {
  /**
   * Wins over `xPrivKey` when both are given. The passphrase counts only together with it.
   */
  words?: string;
  xPrivKey?: string;
  passphrase?: string | null;
}

export interface FoundWallets {
  key: Key;
  /** Credentials of the wallets, which are yet to be opened. */
  credentials: Credentials[];
}

/** The app makes no more wallets of one coin and network. */
const ACCOUNTS = 20;

/** Asks the service which wallets a key has, also at the paths of earlier versions. */
export async function findWallets(
  connection: Connection,
  options: ImportOptions,
): Promise<FoundWallets> {
  if (options.words) await loadWordLists();
  const key = readKey(options);
  const master = readPrivateKey(key.get().xPrivKey);
  // Random for each search but the same in all its rounds, as the signatures kept in `accounts`
  // are used again.
  const text = 'find ' + bytesToHex(randomBytes(16));
  const search: Search = { text, searched: new Set(), accounts: new Map() };
  const found: FoundWallets[] = [];
  const look = async (way: Partial<KeyRecord>) => {
    // The same master key under another derivation: `way` overrides just the fields it names.
    const candidate = newKey(master, { ...key.toObj(), ...way });
    const credentials = await searchWith(candidate, connection, search);
    if (credentials.length > 0) found.push({ key: candidate, credentials });
  };
  // Whoever asks for a legacy path has named the place, so the earlier paths are left out.
  const isLegacy = options.useLegacyCoinType || options.useLegacyPurpose;
  const paths = isLegacy ? [{}] : [{}, ...EARLIER_PATHS];
  for (const path of paths) await look(path);
  for (const path of paths) await look({ ...path, compliantDerivation: false });

  // A single hit returns the candidate key that led to it. Several hits come from different
  // candidates, so the key as first read is returned and all credentials are given its id.
  if (found.length < 2) return found[0] ?? { key, credentials: [] };
  const credentials = found.flatMap((each) => each.credentials);
  return { key, credentials: credentials.map((wallet) => ({ ...wallet, keyId: key.id })) };
}

function readKey(options: ImportOptions): Key {
  const { words, xPrivKey, passphrase, useLegacyCoinType, useLegacyPurpose } = options;
  const legacy = { useLegacyCoinType, useLegacyPurpose };
  if (words) return Key.fromMnemonic(words, { passphrase, ...legacy });
  if (xPrivKey) return Key.fromExtendedPrivateKey(xPrivKey, legacy);
  throw new errors.INVALID_BACKUP();
}

interface Search {
  /** What each account signs. */
  text: string;
  /** Places that the service was asked for. */
  searched: Set<string>;
  /**
   * The accounts that were derived: coins and earlier versions share them, and deriving one takes
   * long.
   */
  accounts: Map<string, Account>;
}

/** Finds the wallets of a key at the places that were not searched yet. */
async function searchWith(
  key: Key,
  connection: Connection,
  { text, searched, accounts }: Search,
): Promise<Credentials[]> {
  const master = readPrivateKey(key.get().xPrivKey);
  const apart = new Map<string, boolean>();
  const candidates: (WalletPlace & Account & { id: string })[] = [];
  for (const place of everyPlace()) {
    const { coin, network, n } = place;
    const rootPath = accountPath(place, key);
    // Holds all that tells one request from another. Without the derivation flag, the early rounds
    // would be skipped as already searched.
    const name = [coin, network, n, rootPath, key.compliantDerivation].join(' ');
    if (searched.has(name)) continue;
    searched.add(name);
    if (key.compliantDerivation === false) {
      // The answer depends only on the keys above the account, so one check serves all accounts
      // beside each other: m/44'/0'/0' to m/44'/0'/19' share m/44'/0'.
      const parentPath = rootPath.slice(0, rootPath.lastIndexOf('/'));
      if (!apart.has(parentPath)) apart.set(parentPath, isEarlyApart(master, rootPath));
      if (!apart.get(parentPath)) continue;
    }

    // Leaves out the coin and `n`, which change neither key nor signature. The network stays, as
    // the text of the public key depends on it.
    const accountName = [network, rootPath, key.compliantDerivation].join(' ');
    if (!accounts.has(accountName)) {
      accounts.set(accountName, signAsAccount(key.accountKey(rootPath), network, text));
      if (accounts.size % 10 === 0) await nextTurn();
    }
    const account = accounts.get(accountName)!;
    // Computed for each place even when the account is shared, because the id depends on the coin
    // too.
    candidates.push({ ...place, ...account, id: velkerIdOf(coin, network, account.xPubKey) });
  }

  if (candidates.length === 0) return [];
  const velkers = candidates.map(({ id, signature }) => ({ id, signature }));
  const found = await connection.ask('findVelkers', { text, velkers });
  const sizes = new Map(found.map(({ id, n }) => [id, n]));
  // Where a path serves both sizes, both candidates have one id, and the service's `n` decides.
  // For a wallet of 3, the place with `n` 2 stays and the one with 1 goes, as only "more than one"
  // is compared.
  return candidates
    .filter(({ id, n }) => sizes.has(id) && sizes.get(id)! > 1 === n > 1)
    .map(({ accountKey, ...place }) => key.credentialsOf(accountKey, place));
}

interface Account {
  accountKey: HDKey;
  xPubKey: string;
  signature: string;
}

function signAsAccount(accountKey: HDKey, network: NetworkName, text: string): Account {
  const xPubKey = publicTextOf(accountKey, network);
  // Signed with the request key, not with the account's own private key.
  return { accountKey, xPubKey, signature: signText(requestKeyOf(accountKey), text) };
}

type WalletPlace = Required<AccountOptions>;

/** In the order in which the wallets are shown. */
function everyPlace(): WalletPlace[] {
  // Here 2 stands for any shared wallet. That makes 40 places for a coin on one network, and 20
  // for eth, which is searched for single wallets only.
  return networkNames.flatMap((network) =>
    coinCodes.flatMap((coin) =>
      (coin === 'eth' ? [1] : [1, 2]).flatMap((n) =>
        Array.from({ length: ACCOUNTS }, (_, account) => ({ coin, network, account, n })),
      ),
    ),
  );
}
