import { type AddressSource, deriveAddress } from '../../wallet-client/addresses/derive';
import { errors } from '../../wallet-client/errors';
import { addressPath } from '../../wallet-client/paths';
import type { MemberOperations, WireAddress } from '../../wallet-client/wire';
import { notify } from './notifications';
import type { Proposal } from './proposal-store';
import { type Member, type Service, secondsNow } from './service';
import { requireComplete, type Wallet } from './wallets';

/** Unused addresses in a row after which a wallet gets no new one, and a scan stops looking. */
export const GAP_LIMIT = 20;

export const RECEIVE = 0;
export const CHANGE = 1;
export type Branch = typeof RECEIVE | typeof CHANGE;

interface AddressRow {
  branch: Branch;
  position: number;
  address: string;
  createdOn: number;
}

export function createAddress(
  service: Service,
  { id, wallet }: Member,
  { after }: MemberOperations['createAddress']['request'],
): WireAddress {
  requireComplete(wallet);
  const shown = after === undefined ? -1 : Number(after.split('/').at(-1));
  return service.db.write(() => {
    const { next, lastUsed } = branchState(service, wallet, RECEIVE);
    if (wallet.singleAddress && next > 0) return receiveAddresses(service, wallet, false, 1)[0];
    const last = Math.max(next - 1, shown);
    if (last - lastUsed >= GAP_LIMIT) throw new errors.MAIN_ADDRESS_GAP_REACHED();
    let position = next;
    // A restored wallet that wasn't scanned yet has received at its first addresses before.
    const isTaken = () =>
      position <= last || isPaid(service, wallet, addressAt(wallet, RECEIVE, position));
    while (!wallet.singleAddress && isTaken()) addAddress(service, wallet, RECEIVE, position++);
    const address = addAddress(service, wallet, RECEIVE, position);
    notify(service, wallet, 'NewAddress', { creatorId: id });
    return address;
  });
}

export function getMainAddresses(
  service: Service,
  { wallet }: Member,
  { reverse = false, limit }: MemberOperations['getMainAddresses']['request'],
): WireAddress[] {
  return receiveAddresses(service, wallet, reverse, limit);
}

function receiveAddresses(
  service: Service,
  wallet: Wallet,
  reverse: boolean,
  limit = -1,
): WireAddress[] {
  return service.db
    .sql(
      `SELECT branch, position, address, createdOn FROM addresses
       WHERE walletId = ? AND branch = ${RECEIVE} AND given
       ORDER BY position ${reverse ? 'DESC' : 'ASC'} LIMIT ?`,
    )
    .all(wallet.id, limit)
    .map((row) => toAddress(row as unknown as AddressRow));
}

function toAddress({ branch, position, address, createdOn }: AddressRow): WireAddress {
  return { address, path: addressPath(position, branch === CHANGE), createdOn };
}

/** Position of the next address to give, and of the last used one, -1 for none. */
function branchState(
  service: Service,
  wallet: Wallet,
  branch: Branch,
): { next: number; lastUsed: number } {
  return service.db
    .sql(
      `SELECT coalesce(max(iif(given, position, -1)), -1) + 1 AS next,
         coalesce(max(iif(used, position, -1)), -1) AS lastUsed
       FROM addresses WHERE walletId = ? AND branch = ?`,
    )
    .get(wallet.id, branch) as { next: number; lastUsed: number };
}

/**
 * Has no effect on an address that the wallet has already.
 * @param given is false for one that is only watched: people may have got it before.
 */
export function addAddress(
  service: Service,
  wallet: Wallet,
  branch: Branch,
  position: number,
  given = true,
): WireAddress {
  const address = addressAt(wallet, branch, position);
  const createdOn = secondsNow(service);
  const used = isPaid(service, wallet, address);
  service.db
    .sql(
      `INSERT INTO addresses (walletId, branch, position, address, createdOn, used, given)
       VALUES (?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET given = 1, createdOn = excluded.createdOn
         WHERE excluded.given AND NOT given`,
    )
    .run(wallet.id, branch, position, address, createdOn, Number(used), Number(given));
  return toAddress({ branch, position, address, createdOn });
}

/** Whoever has paid it was given it, and those before it went to others. */
export function markUsed(service: Service, walletId: string, address: string): void {
  const row = service.db
    .sql(
      `UPDATE addresses SET used = 1 WHERE walletId = ? AND address = ? RETURNING branch, position`,
    )
    .get(walletId, address)!;
  service.db
    .sql('UPDATE addresses SET given = 1 WHERE walletId = ? AND branch = ? AND position <= ?')
    .run(walletId, row['branch'], row['position']);
}

export function addressAt(wallet: Wallet, branch: Branch, position: number): string {
  return deriveAddress(sourceOf(wallet), addressPath(position, branch === CHANGE)).address;
}

export function sourceOf({ coin, network, m, velkers, addressType }: Wallet): AddressSource {
  return { coin, network, m, addressType, publicKeyRing: velkers };
}

/**
 * The address that takes the next change, given the open proposals. It is stored when the proposal
 * is published, so that payments which never come about leave no gaps.
 */
export function nextChangeAddress(
  service: Service,
  wallet: Wallet,
  open: readonly Proposal[],
): { address: string; path: string } {
  if (wallet.singleAddress) {
    return { address: addressAt(wallet, RECEIVE, 0), path: addressPath(0) };
  }
  const taken = new Set(open.map(({ payment }) => payment.change?.path));
  const { next, lastUsed } = branchState(service, wallet, CHANGE);
  const unused = service.db
    .sql(
      `SELECT position FROM addresses
       WHERE walletId = ? AND branch = ${CHANGE} AND given AND NOT used ORDER BY position`,
    )
    .all(wallet.id)
    .map((row) => row['position'] as number);
  const free = unused.find((position) => !taken.has(addressPath(position, true)));
  // Better the address of another open proposal than one that no scan would find.
  const position = free ?? (next - lastUsed > GAP_LIMIT ? unused[0] : next);
  return { address: addressAt(wallet, CHANGE, position), path: addressPath(position, true) };
}

/** Whether a transaction has paid the address. A restored wallet's were paid before they came here. */
export function isPaid(service: Service, { coin, network }: Wallet, address: string): boolean {
  return service.chains.of(coin, network).history([address], { skip: 0, limit: 1 }).length > 0;
}

/** Every address of the wallet with its path, those that receive first. */
export function pathsByAddress(service: Service, wallet: Wallet): Map<string, string> {
  const rows = service.db
    .sql(
      `SELECT branch, position, address FROM addresses
       WHERE walletId = ? ORDER BY branch, position`,
    )
    .all(wallet.id);
  return toPaths(rows);
}

/** The same for those of the given addresses that are the wallet's: it may have thousands. */
export function pathsAmong(
  service: Service,
  wallet: Wallet,
  addresses: readonly (string | undefined)[],
): Map<string, string> {
  const rows = service.db
    .sql(
      `SELECT branch, position, address FROM addresses
       WHERE walletId = ? AND address IN (SELECT value FROM json_each(?))`,
    )
    .all(wallet.id, JSON.stringify(addresses));
  return toPaths(rows);
}

function toPaths(rows: Record<string, unknown>[]): Map<string, string> {
  return new Map(
    (rows as unknown as AddressRow[]).map(({ branch, position, address }) => [
      address,
      addressPath(position, branch === CHANGE),
    ]),
  );
}
