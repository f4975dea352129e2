import type { Connection } from './connection';
import { type Credentials, type RingEntry, walletKeys } from './credentials';
import { errors } from './errors';
import { newWalletId, readInvitation } from './invitation';
import { completeCredentials, copiedVelker, ownVelker, termsOf, walletKeyOf } from './members';
import { sealText, sharedKeyOf } from './sealing';
import { newPrivateKey, publicKeyOf } from './signing';
import { areTermsSigned, areTermsSound, signTerms } from './velkers';
import type { OpenOperations, WireVelker, WireWallet } from './wire';

/** Each of these gives the credentials of the wallet as it then stands at the service. */

export interface NewWallet {
  name: string;
  velkerName: string;
  m: number;
  n: number;
  singleAddress?: boolean;
  /** Of the wallet that this one duplicates, so that memos can be copied. */
  walletPrivKey?: string;
}

export async function createWallet(
  connection: Connection,
  credentials: Credentials,
  { name, velkerName, m, n, singleAddress = false, walletPrivKey }: NewWallet,
): Promise<Credentials> {
  const key = walletPrivKey ?? credentials.walletPrivKey ?? newPrivateKey();
  const planned = {
    ...credentials,
    ...walletKeys(key),
    walletId: newWalletId(),
    walletName: name,
    velkerName,
    m,
    n,
    singleAddress,
  };
  const created = await register(connection, planned).catch(async (error: unknown) => {
    if (error instanceof errors.VELKER_REGISTERED) throw error;
    // Maybe only the answer got lost. Another try would make a second wallet beside this one.
    const known = await connection.askAs(planned, 'getWallet', {}).catch(() => undefined);
    if (known?.id !== planned.walletId) throw error;
    return known;
  });
  return completeCredentials(planned, created);
}

function register(
  connection: Connection,
  credentials: Credentials,
  others?: WireVelker[],
): Promise<WireWallet> {
  const { coin, walletName = '', singleAddress = false } = credentials;
  const walletPrivKey = walletKeyOf(credentials);
  const terms = termsOf(credentials);
  return connection.ask('createWallet', {
    ...terms,
    name: sealText(sharedKeyOf(walletPrivKey), walletName),
    // Old credentials of eth don't tell.
    singleAddress: coin === 'eth' || singleAddress,
    pubKey: publicKeyOf(walletPrivKey),
    termsSignature: signTerms(walletPrivKey, terms),
    velker: ownVelker(credentials),
    others,
  });
}

/** @param keep comes before the request after which this member may have a seat, answer or not. */
export async function joinWallet(
  connection: Connection,
  credentials: Credentials,
  secret: string,
  velkerName: string,
  keep?: (planned: Credentials) => Promise<void>,
): Promise<Credentials> {
  const { walletId, coin, network, walletPrivKey } = readInvitation(secret);
  if (coin !== credentials.coin || network !== credentials.network) {
    throw new errors.ERROR('The invitation is for another coin or network');
  }
  const terms = await fetchTerms(connection, walletId, walletPrivKey);
  const { m, n, addressType, singleAddress } = terms;
  const planned = {
    ...credentials,
    ...walletKeys(walletPrivKey),
    walletId,
    velkerName,
    m,
    n,
    addressType,
    singleAddress,
  };
  await keep?.(planned);
  return completeCredentials(planned, await takeSeat(connection, planned));
}

/**
 * Takes this member's seat. One that joined before, and lost the answer or the device's data, is
 * simply back.
 */
async function takeSeat(connection: Connection, planned: Credentials): Promise<WireWallet> {
  const { id: walletId } = termsOf(planned);
  const joining = connection.ask('joinWallet', { walletId, velker: ownVelker(planned) });
  return (
    (await unless(errors.VELKER_IN_WALLET, joining)) ??
    (await connection.askAs(planned, 'getWallet', {}))
  );
}

/** Joins another member, whose public keys are known from another wallet. */
export async function joinVelker(
  connection: Connection,
  credentials: Credentials,
  walletId: string,
  walletPrivKey: string,
  member: RingEntry,
): Promise<WireWallet> {
  const terms = await fetchTerms(connection, walletId, walletPrivKey);
  const velker = copiedVelker(credentials, walletPrivKey, terms, member);
  return connection.ask('joinWallet', { walletId, velker });
}

/**
 * Fetches the terms that the creator of a wallet has set, not those that the service would like to
 * have signed.
 */
async function fetchTerms(
  connection: Connection,
  walletId: string,
  walletPrivKey: string,
): Promise<OpenOperations['getInvitation']['answer']> {
  const wallet = await connection.ask('getInvitation', { walletId });
  const isGenuine = wallet.id === walletId && areTermsSigned(publicKeyOf(walletPrivKey), wallet);
  // The creator may be in league with the service, which would refuse such terms.
  if (!isGenuine || !areTermsSound(wallet)) throw new errors.SERVER_COMPROMISED();
  return wallet;
}

/** Registers a wallet that the service has lost, under its old id and with all known members. */
export async function recreateWallet(
  connection: Connection,
  credentials: Credentials,
): Promise<Credentials> {
  const { xPubKey, publicKeyRing } = credentials;
  const others = publicKeyRing
    .filter((member) => member.xPubKey !== xPubKey)
    .map((member) =>
      copiedVelker(credentials, walletKeyOf(credentials), termsOf(credentials), member),
    );
  // All at once: from a wallet that seems to be incomplete, someone could leave for good.
  const recreation = register(connection, credentials, others);
  const recreated =
    (await unless(errors.WALLET_ALREADY_EXISTS, recreation)) ??
    // Another member was faster, and may have known an earlier request key of this one.
    (await takeSeat(connection, credentials));
  // Says the same as `register` does before another member has recreated the wallet.
  if (recreated.id !== credentials.walletId) throw new errors.VELKER_REGISTERED();
  return completeCredentials(credentials, recreated);
}

async function unless<Result>(
  expected: (typeof errors)[keyof typeof errors],
  work: Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await work;
  } catch (error) {
    if (error instanceof expected) return undefined;
    throw error;
  }
}
