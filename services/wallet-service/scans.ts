import { setImmediate as nextTurn } from 'node:timers/promises';
import {
  addAddress,
  addressAt,
  type Branch,
  CHANGE,
  GAP_LIMIT,
  isPaid,
  RECEIVE,
} from './addresses';
import { notify } from './notifications';
import type { Member, Service } from './service';
import { findWallet, requireComplete, type Wallet } from './wallets';

/** Answers once the scan is accepted. It runs on, and after a restart it begins anew. */
export function startScan(service: Service, { wallet }: Member): Record<string, never> {
  requireComplete(wallet);
  if (wallet.scanStatus !== 'running') {
    setStatus(service, wallet, 'running');
    void scan(service, wallet);
  }
  return {};
}

export function resumeScans(service: Service): void {
  const running = service.db.sql(`SELECT id FROM wallets WHERE scanStatus = 'running'`).all();
  for (const { id } of running) void scan(service, findWallet(service, id as string)!);
}

async function scan(service: Service, wallet: Wallet): Promise<void> {
  try {
    await scanBranch(service, wallet, RECEIVE);
    if (!wallet.singleAddress) await scanBranch(service, wallet, CHANGE);
    finish(service, wallet, 'success');
  } catch (error) {
    console.error('Address scan failed:', error);
    finish(service, wallet, 'error');
  }
}

async function scanBranch(service: Service, wallet: Wallet, branch: Branch): Promise<void> {
  let lastPaid = -1;
  const end = () => (wallet.singleAddress ? 1 : lastPaid + 1 + GAP_LIMIT);
  for (let position = 0; position < end(); position++) {
    // Deriving takes a while, and others are waiting for their answers.
    await nextTurn();
    if (service.stopped) return;
    if (!isPaid(service, wallet, addressAt(wallet, branch, position))) continue;
    // Those before it belong to the wallet too, and may still be paid.
    service.db.write(() => {
      while (lastPaid < position) addAddress(service, wallet, branch, ++lastPaid);
    });
  }
}

function finish(service: Service, wallet: Wallet, status: 'success' | 'error'): void {
  if (service.stopped) return;
  service.db.write(() => {
    setStatus(service, wallet, status);
    notify(service, wallet, 'ScanFinished');
  });
}

function setStatus(service: Service, wallet: Wallet, status: Wallet['scanStatus']): void {
  service.db.sql('UPDATE wallets SET scanStatus = ? WHERE id = ?').run(status, wallet.id);
}
