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

export function createAddress(service: Service, { id, wallet }: Member): WireAddress {
  requireComplete(wallet);
  return service.db.write(() => {
    const { next, lastUsed } = branchState(service, wallet, RECEIVE);
    if (wallet.singleAddress && next > 0) return receiveAddresses(service, wallet, false, 1)[0];
    if (next - 1 - lastUsed >= GAP_LIMIT) throw new errors.MAIN_ADDRESS_GAP_REACHED();
    let position = next;
    // A restored wallet that wasn't scanned yet has received at its first addresses before.
    while (!wallet.singleAddress && isPaid(service, wallet, addressAt(wallet, RECEIVE, position))) {
      addAddress(service, wallet, RECEIVE, position++);
    }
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
       WHERE walletId = ? AND branch = ${RECEIVE}
       ORDER BY position ${reverse ? 'DESC' : 'ASC'} LIMIT ?`,
    )
    .all(wallet.id, limit)
    .map((row) => toAddress(row as unknown as AddressRow));
}

function toAddress({ branch, position, address, createdOn }: AddressRow): WireAddress {
  return { address, path: addressPath(position, branch === CHANGE), createdOn };
}

/** Position of the next address to add, and of the last used one, -1 for none. */
function branchState(
  service: Service,
  wallet: Wallet,
  branch: Branch,
): { next: number; lastUsed: number } {
  return service.db
    .sql(
      `SELECT coalesce(max(position), -1) + 1 AS next,
         coalesce(max(iif(used, position, -1)), -1) AS lastUsed
       FROM addresses WHERE walletId = ? AND branch = ?`,
    )
    .get(wallet.id, branch) as { next: number; lastUsed: number };
}

/** Has no effect on an address that the wallet has already. */
export function addAddress(
  service: Service,
  wallet: Wallet,
  branch: Branch,
  position: number,
): WireAddress {
  const address = addressAt(wallet, branch, position);
  const createdOn = secondsNow(service);
  service.db
    .sql('INSERT OR IGNORE INTO addresses VALUES (?, ?, ?, ?, ?, ?)')
    .run(wallet.id, branch, position, address, createdOn, Number(isPaid(service, wallet, address)));
  return toAddress({ branch, position, address, createdOn });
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
       WHERE walletId = ? AND branch = ${CHANGE} AND NOT used ORDER BY position`,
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
    .all(wallet.id) as unknown as AddressRow[];
  return new Map(
    rows.map(({ branch, position, address }) => [
      address,
      addressPath(position, branch === CHANGE),
    ]),
  );
}
