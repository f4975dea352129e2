import { setImmediate as nextTurn } from 'node:timers/promises';
import { addAddress, type Branch, CHANGE, GAP_LIMIT, isPaid, markUsed, RECEIVE } from './addresses';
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
  service.scanning.add(wallet.id);
  try {
    await scanBranch(service, wallet, RECEIVE);
    if (!wallet.singleAddress) await scanBranch(service, wallet, CHANGE);
    finish(service, wallet, 'success');
  } catch (error) {
    console.error('Address scan failed:', error);
    fail(service, wallet);
  } finally {
    service.scanning.delete(wallet.id);
  }
}

async function scanBranch(service: Service, wallet: Wallet, branch: Branch): Promise<void> {
  let lastPaid = -1;
  const end = () => (wallet.singleAddress ? 1 : lastPaid + 1 + GAP_LIMIT);
  for (let position = 0; position < end(); position++) {
    // Deriving takes a while, and others are waiting for their answers.
    await nextTurn();
    if (service.stopped) return;
    // Also the next ones are watched: people may have been given them before the wallet got lost.
    const { address } = addAddress(service, wallet, branch, position, false);
    if (!isPaid(service, wallet, address)) continue;
    markUsed(service, wallet.id, address);
    lastPaid = position;
  }
}

/** What can't be stored stays noted as running, so the scan begins anew after a restart. */
function fail(service: Service, wallet: Wallet): void {
  try {
    finish(service, wallet, 'error');
  } catch (error) {
    console.error('The end of an address scan could not be stored:', error);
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
