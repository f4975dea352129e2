import { readExtendedKey } from '../../wallet-client/addresses/public-keys';
import { errors } from '../../wallet-client/errors';
import { isSignedBy } from '../../wallet-client/signing';
import { areTermsSound, isVelkerSigned, velkerIdOf } from '../../wallet-client/velkers';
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
  return {
    ...(row as unknown as Omit<Wallet, 'velkers' | 'status' | 'singleAddress'>),
    singleAddress: row['singleAddress'] === 1,
    status: velkers.length === row['n'] ? 'complete' : 'pending',
    velkers,
  };
}

function toVelker(row: Record<string, unknown>): Velker {
  const { id, name, xPubKey, requestPubKey, signature, personal, preferences } = row as Record<
    string,
    string
  >;
  return {
    id,
    name,
    xPubKey,
    requestPubKey,
    signature,
    ...(personal === null ? {} : { personal }),
    preferences: JSON.parse(preferences) as WirePreferences,
  };
}

export function findMember(service: Service, velkerId: string): Member | undefined {
  const row = service.db.sql('SELECT walletId FROM velkers WHERE id = ?').get(velkerId);
  const wallet = row && findWallet(service, row['walletId'] as string);
  return wallet && { id: velkerId, wallet };
}

/** The wallet as the member may see it: what another one left for itself is none of its business. */
function walletFor({ id: memberId, wallet }: Member): WireWallet {
  const velkers = wallet.velkers.map(
    ({ id, name, xPubKey, requestPubKey, signature, personal }) => ({
      id,
      name,
      xPubKey,
      requestPubKey,
      signature,
      ...(id === memberId && personal !== undefined && { personal }),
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
  { velker, ...wallet }: OpenOperations['createWallet']['request'],
): WireWallet {
  const { id, coin, addressType, m, n } = wallet;
  if (!areTermsSound(wallet)) {
    throw new errors.BAD_RESPONSE_CODE('expected m up to n, and P2SH where n is above 1');
  }
  if (coin === 'eth' && (addressType !== 'P2PKH' || !wallet.singleAddress)) {
    throw new errors.BAD_RESPONSE_CODE('addressType: an eth wallet has a single address');
  }
  return service.db.write(() => {
    if (findWallet(service, id)) throw new errors.WALLET_ALREADY_EXISTS();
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
    return addVelker(service, id, velker);
  });
}

export function joinWallet(
  service: Service,
  { walletId, velker }: OpenOperations['joinWallet']['request'],
): WireWallet {
  return service.db.write(() => addVelker(service, walletId, velker));
}

function addVelker(service: Service, walletId: string, velker: WireVelker): WireWallet {
  const wallet = findWallet(service, walletId);
  if (!wallet) throw new errors.WALLET_NOT_FOUND();
  const { coin, network, pubKey } = wallet;
  if (
    !isPublicKey(velker.xPubKey) ||
    velker.id !== velkerIdOf(coin, network, velker.xPubKey) ||
    !isVelkerSigned(pubKey, wallet, velker)
  ) {
    throw new errors.VELKER_DATA_MISMATCH();
  }
  if (wallet.velkers.some(({ id }) => id === velker.id)) throw new errors.VELKER_IN_WALLET();
  if (wallet.status === 'complete') throw new errors.WALLET_FULL();
  if (service.db.sql('SELECT 1 FROM velkers WHERE id = ?').get(velker.id)) {
    throw new errors.VELKER_REGISTERED();
  }
  service.db
    .sql(
      `INSERT INTO velkers (id, walletId, name, xPubKey, requestPubKey, signature, personal)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      velker.id,
      walletId,
      velker.name,
      velker.xPubKey,
      velker.requestPubKey,
      velker.signature,
      velker.personal ?? null,
    );
  const joined = findWallet(service, walletId)!;
  if (joined.n > 1) {
    notify(service, joined, 'NewVelker', { creatorId: velker.id });
    if (joined.status === 'complete') notify(service, joined, 'WalletComplete');
  }
  return walletFor({ id: velker.id, wallet: joined });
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
  const wallet = findWallet(service, walletId);
  if (!wallet) throw new errors.WALLET_NOT_FOUND();
  return invitationTo(wallet);
}

export function findVelkers(
  service: Service,
  { text, velkers }: OpenOperations['findVelkers']['request'],
): OpenOperations['findVelkers']['answer'] {
  return velkers.flatMap(({ id, signature }) => {
    const row = service.db
      .sql(
        `SELECT requestPubKey, n FROM velkers JOIN wallets ON wallets.id = walletId
         WHERE velkers.id = ?`,
      )
      .get(id);
    const isKnown = row && isSignedBy(row['requestPubKey'] as string, text, signature);
    return isKnown ? [{ id, n: row['n'] as number }] : [];
  });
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
