import { setImmediate as nextTurn } from 'node:timers/promises';
import { readExtendedKey } from '../../wallet-client/addresses/public-keys';
import { errors } from '../../wallet-client/errors';
import { isSignedBy } from '../../wallet-client/signing';
import {
  areTermsSound,
  isRequestKeyProven,
  isVelkerSigned,
  velkerIdOf,
} from '../../wallet-client/velkers';
import type {
  MemberOperations,
  OpenOperations,
  WirePreferences,
  WireStatus,
  WireVelker,
  WireWallet,
} from '../../wallet-client/wire';
import { notify } from './notifications';
import { type Member, type Service, secondsNow } from './service';

/**
 * The length of a velker's id. More stands behind it in a wallet where nobody can act as the
 * velker.
 */
const ID_LENGTH = 64;

export interface Velker extends WireVelker {
  preferences: WirePreferences;
}

export interface Wallet extends Omit<WireWallet, 'velkers'> {
  velkers: Velker[];
  scanStatus: WireStatus['wallet']['scanStatus'];
}

export function findWallet(service: Service, id: string): Wallet | undefined {
  const row = service.db.sql('SELECT * FROM wallets WHERE id = ?').get(id);
  if (!row) return undefined;
  const velkers = service.db
    .sql('SELECT * FROM velkers WHERE walletId = ? ORDER BY position')
    .all(id)
    .map(toVelker);
  // A full disk may have kept its end from being stored.
  const hasScanFailed = row['scanStatus'] === 'running' && !service.scanning.has(id);
  return {
    ...(row as unknown as Omit<Wallet, 'velkers' | 'status' | 'singleAddress'>),
    ...(hasScanFailed && { scanStatus: 'error' as const }),
    singleAddress: row['singleAddress'] === 1,
    status: row['ended'] ? 'ended' : velkers.length === row['n'] ? 'complete' : 'pending',
    velkers,
  };
}

/** A wallet that can still be joined, or could. */
function findInvitingWallet(service: Service, id: string): Wallet {
  const wallet = findWallet(service, id);
  if (!wallet || wallet.status === 'ended') throw new errors.WALLET_NOT_FOUND();
  return wallet;
}

function toVelker(row: Record<string, unknown>): Velker {
  const { id, name, xPubKey, requestPubKey, signature, proof, personal, handedKey, preferences } =
    row as Record<string, string>;
  return {
    id: id.slice(0, ID_LENGTH),
    name,
    xPubKey,
    requestPubKey,
    signature,
    ...(proof === null ? {} : { proof }),
    ...(personal === null ? {} : { personal }),
    ...(handedKey === null ? {} : { handedKey }),
    preferences: JSON.parse(preferences) as WirePreferences,
  };
}

export function findMember(service: Service, velkerId: string): Member | undefined {
  const row = service.db.sql('SELECT walletId FROM velkers WHERE id = ?').get(velkerId);
  const wallet = row && findWallet(service, row['walletId'] as string);
  return wallet && { id: velkerId, wallet };
}

/** The wallet as the member may see it: what was left for another one is none of its business. */
function walletFor({ id: memberId, wallet }: Member): WireWallet {
  const velkers = wallet.velkers.map(
    ({ id, name, xPubKey, requestPubKey, signature, proof, personal, handedKey }) => ({
      id,
      name,
      xPubKey,
      requestPubKey,
      signature,
      ...(proof !== undefined && { proof }),
      ...(id === memberId && personal !== undefined && { personal }),
      ...(id === memberId && handedKey !== undefined && { handedKey }),
    }),
  );
  return { ...invitationTo(wallet), velkers };
}

function invitationTo(wallet: Wallet): OpenOperations['getInvitation']['answer'] {
  const { id, name, coin, network, m, n, addressType, singleAddress } = wallet;
  const { pubKey, termsSignature, createdOn, status } = wallet;
  return {
    id,
    name,
    coin,
    network,
    m,
    n,
    addressType,
    singleAddress,
    pubKey,
    termsSignature,
    createdOn,
    status,
  };
}

export function requireComplete(wallet: Wallet): void {
  if (wallet.status !== 'complete') throw new errors.WALLET_NOT_COMPLETE();
}

export function createWallet(
  service: Service,
  { velker, others = [], ...wallet }: OpenOperations['createWallet']['request'],
): WireWallet {
  const { id, coin, addressType, m, n } = wallet;
  if (!areTermsSound(wallet)) {
    throw new errors.BAD_RESPONSE_CODE('expected m up to n, and P2SH where n is above 1');
  }
  if (coin === 'eth' && (addressType !== 'P2PKH' || !wallet.singleAddress)) {
    throw new errors.BAD_RESPONSE_CODE('addressType: an eth wallet has a single address');
  }
  const velkers = [velker, ...others];
  return service.db.write(() => {
    const known = findWallet(service, id);
    if (known) return completeWallet(service, known, velkers);
    service.db
      .sql(
        `INSERT INTO wallets
           (id, name, coin, network, m, n, addressType, singleAddress, pubKey, termsSignature,
            createdOn)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(
        id,
        wallet.name,
        coin,
        wallet.network,
        m,
        n,
        addressType,
        Number(wallet.singleAddress),
        wallet.pubKey,
        wallet.termsSignature,
        secondsNow(service),
      );
    for (const each of velkers) addVelker(service, id, each, each !== velker);
    return walletFor({ id: velker.id, wallet: findWallet(service, id)! });
  });
}

/**
 * Who brings all members has seen the wallet complete, and people may have paid to it. So they win over
 * what is left of it here, which someone may have taken for incomplete and left.
 */
function completeWallet(service: Service, known: Wallet, velkers: WireVelker[]): WireWallet {
  const { id, n, status } = known;
  const ids = new Set(velkers.map((velker) => velker.id));
  if (status === 'complete' || ids.size < n) throw new errors.WALLET_ALREADY_EXISTS();
  service.db.sql('UPDATE wallets SET ended = 0 WHERE id = ?').run(id);
  service.db.sql('DELETE FROM departures WHERE walletId = ?').run(id);
  for (const velker of velkers) {
    checkVelker(known, velker);
    const present = known.velkers.find(({ id }) => id === velker.id);
    // A false request key gives way to the proven one.
    const isForged = velker.proof && present?.requestPubKey !== velker.requestPubKey;
    if (!present || isForged) addVelker(service, id, velker, velker !== velkers[0]);
  }
  return walletFor({ id: velkers[0].id, wallet: findWallet(service, id)! });
}

/** Only here the others are told: those of a wallet that is recreated know each other. */
export function joinWallet(
  service: Service,
  { walletId, velker }: OpenOperations['joinWallet']['request'],
): WireWallet {
  return service.db.write(() => {
    const seats = findInvitingWallet(service, walletId).velkers.length;
    addVelker(service, walletId, velker);
    const wallet = findWallet(service, walletId)!;
    // Who takes its own seat back isn't new.
    if (wallet.velkers.length > seats) {
      notify(service, wallet, 'NewVelker', { creatorId: velker.id });
      if (wallet.status === 'complete') notify(service, wallet, 'WalletComplete');
    }
    return walletFor({ id: velker.id, wallet });
  });
}

function checkVelker(wallet: Wallet, velker: WireVelker): void {
  const { coin, network, pubKey } = wallet;
  if (
    !isPublicKey(velker.xPubKey) ||
    velker.id !== velkerIdOf(coin, network, velker.xPubKey) ||
    !isVelkerSigned(pubKey, wallet, velker)
  ) {
    throw new errors.VELKER_DATA_MISMATCH();
  }
}

/**
 * @param isBrought by another member, who recreates the wallet. If its account is in another one by now, it
 * gets its seat all the same, as the others could not spend without it, but nobody can act as it.
 */
function addVelker(
  service: Service,
  walletId: string,
  velker: WireVelker,
  isBrought = false,
): void {
  const wallet = findInvitingWallet(service, walletId);
  checkVelker(wallet, velker);
  // A wallet that has ended keeps nobody from another one.
  service.db
    .sql('DELETE FROM velkers WHERE id = ? AND walletId IN (SELECT id FROM wallets WHERE ended)')
    .run(velker.id);
  const isMember = wallet.velkers.some(({ id }) => id === velker.id);
  const known = service.db.sql('SELECT requestPubKey FROM velkers WHERE id = ?').get(velker.id);
  const hasLeft = service.db
    .sql('SELECT 1 FROM departures WHERE walletId = ? AND velkerId = ?')
    .get(walletId, velker.id);
  // A seat that nobody could act for goes to its owner as well, once the account is free.
  const isClaimed =
    (known ? known['requestPubKey'] !== velker.requestPubKey : isMember) &&
    isRequestKeyProven(velker);
  if (isMember && !isClaimed) throw new errors.VELKER_IN_WALLET();
  if (!isMember && wallet.status === 'complete') throw new errors.WALLET_FULL();
  // The keys of a velker that has left may be gone. Who comes back takes another account, or is
  // brought by the others.
  const isLate = hasLeft && !velker.handedKey;
  const isElsewhere = known && !isClaimed;
  if (isLate || (isElsewhere && !isBrought)) throw new errors.VELKER_REGISTERED();
  if (isClaimed) releaseAccount(service, velker.id, walletId);
  service.db
    .sql(
      `INSERT INTO velkers
         (id, walletId, name, xPubKey, requestPubKey, signature, proof, personal, handedKey)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      isElsewhere ? silentId(velker.id, walletId) : velker.id,
      walletId,
      velker.name,
      velker.xPubKey,
      velker.requestPubKey,
      velker.signature,
      velker.proof ?? null,
      velker.personal ?? null,
      velker.handedKey ?? null,
    );
}

/**
 * Gives an account back to its owner, whom someone had registered with a false key for requests. In
 * another wallet the member stays, as the others could not spend without it, but nobody can act as it.
 */
function releaseAccount(service: Service, id: string, walletId: string): void {
  service.db
    .sql('DELETE FROM velkers WHERE id IN (?, ?) AND walletId = ?')
    .run(id, silentId(id, walletId), walletId);
  service.db.sql(`UPDATE velkers SET id = id || ' ' || walletId WHERE id = ?`).run(id);
  // The earlier key has signed them. Nobody could check that any more, and clients refuse such a wallet.
  service.db
    .sql(`DELETE FROM proposals WHERE creatorId = ? AND walletId = ? AND status <> 'broadcasted'`)
    .run(id, walletId);
  forgetSubscriptions(service, id);
}

/** The id of a velker in a wallet where nobody can act as it. */
function silentId(id: string, walletId: string): string {
  return `${id} ${walletId}`;
}

function forgetSubscriptions(service: Service, id: string): void {
  for (const table of ['pushTokens', 'awaitedConfirmations']) {
    service.db.sql(`DELETE FROM ${table} WHERE velkerId = ?`).run(id);
  }
}

/** One step with joining: either the seat is free for others, or the wallet is complete and needs all. */
export function leaveWallet(
  service: Service,
  { id, wallet: { id: ownWalletId } }: Member,
  { walletId }: MemberOperations['leaveWallet']['request'],
): WireWallet | null {
  if (walletId !== ownWalletId) return null;
  return service.db.write(() => {
    const wallet = findWallet(service, walletId)!;
    if (wallet.status === 'complete') return walletFor({ id, wallet });
    service.db.sql('INSERT OR IGNORE INTO departures VALUES (?, ?)').run(walletId, id);
    service.db.sql('DELETE FROM velkers WHERE id = ?').run(id);
    forgetSubscriptions(service, id);

    const isCreator = wallet.status === 'pending' && wallet.velkers[0].id === id;
    if (isCreator) service.db.sql('UPDATE wallets SET ended = 1 WHERE id = ?').run(walletId);
    const remaining = findWallet(service, walletId)!;
    notify(service, remaining, isCreator ? 'WalletEnded' : 'VelkerLeft', { creatorId: id });
    return null;
  });
}

/** An extended private key would read as well, and must never be kept. */
function isPublicKey(text: string): boolean {
  try {
    return readExtendedKey(text).privateKey === null;
  } catch {
    return false;
  }
}

export function getInvitation(
  service: Service,
  { walletId }: OpenOperations['getInvitation']['request'],
): OpenOperations['getInvitation']['answer'] {
  return invitationTo(findInvitingWallet(service, walletId));
}

/** Signatures take long to check, and others wait meanwhile. */
const CHECKED_AT_ONCE = 20;

export async function findVelkers(
  service: Service,
  { text, velkers }: OpenOperations['findVelkers']['request'],
): Promise<OpenOperations['findVelkers']['answer']> {
  const found: OpenOperations['findVelkers']['answer'] = [];
  let checked = 0;
  for (const [id, signature] of new Map(velkers.map(({ id, signature }) => [id, signature]))) {
    const row = service.db
      .sql(
        `SELECT requestPubKey, n FROM velkers JOIN wallets ON wallets.id = walletId
         WHERE velkers.id = ? AND NOT ended`,
      )
      .get(id);
    if (!row) continue;
    if (isSignedBy(row['requestPubKey'] as string, text, signature)) {
      found.push({ id, n: row['n'] as number });
    }
    if (++checked % CHECKED_AT_ONCE === 0) await nextTurn();
  }
  return found;
}

export function getWallet(_service: Service, member: Member): WireWallet {
  return walletFor(member);
}

export function savePersonal(
  service: Service,
  { id }: Member,
  { personal }: MemberOperations['savePersonal']['request'],
): Record<string, never> {
  service.db.sql('UPDATE velkers SET personal = ? WHERE id = ?').run(personal, id);
  return {};
}

export function savePreferences(
  service: Service,
  member: Member,
  changes: MemberOperations['savePreferences']['request'],
): WirePreferences {
  return service.db.write(() => {
    const preferences = { ...preferencesOf(member), ...changes };
    service.db
      .sql('UPDATE velkers SET preferences = ? WHERE id = ?')
      .run(JSON.stringify(preferences), member.id);
    return preferences;
  });
}

export function preferencesOf({ id, wallet }: Member): WirePreferences {
  return wallet.velkers.find((velker) => velker.id === id)!.preferences;
}
