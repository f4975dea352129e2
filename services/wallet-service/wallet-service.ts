/*
 * Opens the database, builds the one state object that the wallet code shares, follows the events
 * of each chain and then resumes scans. The object handed back is that same state with routes and
 * a stop added, not a copy, so the stopped flag set at the end is seen by whoever holds the
 * service.
 */
import type { FastifyInstance } from 'fastify';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { coinCodes, networkNames } from '../../wallet-client/coins';
import type { Chains } from '../chains/chains';
import { Database } from '../database';
import type { Faults } from '../faults';
import { followChain } from './chain-events';
import { Kept } from './kept';
import { RequestGate } from './request-signatures';
import { addWalletRoutes } from './routes';
import { resumeScans } from './scans';
import type { Service } from './service';
import { TABLES } from './tables';

export interface WalletService extends Service {
  /** Answers clients on another port. All ports are one service. */
  addRoutes(app: FastifyInstance): void;
  stop(): void;
}

/** Starts the wallet service and takes up what was left undone. Without folder it lives in memory. */
export function openWalletService(options: {
  folder?: string;
  chains: Chains;
  faults?: Faults;
  /** Milliseconds since 1970. */
  now?: () => number;
}): WalletService {
  const { folder, chains, faults, now = Date.now } = options;
  if (folder) mkdirSync(folder, { recursive: true });
  const db = new Database(folder ? join(folder, 'wallets.sqlite') : ':memory:', TABLES, faults);
  const service: Service = {
    db,
    chains,
    now,
    stopped: false,
    sending: new Map(),
    heldSince: new Map(),
    scanning: new Set(),
    // Some 30 MB each.
    histories: new Kept(1_000_000),
    balances: new Kept(100_000),
  };
  const gate = new RequestGate(service);
  // One chain for each pair of coin and network: three coins on two networks would give six.
  const all = coinCodes.flatMap((coin) => networkNames.map((network) => chains.of(coin, network)));
  const unfollow = all.map((chain) => chain.onEvents(() => followChain(service, chain)));
  resumeScans(service);
  return Object.assign(service, {
    addRoutes: (app: FastifyInstance) => addWalletRoutes(app, service, gate),
    stop() {
      // Listeners end before the database closes, since an event after that would have followChain
      // work with a closed one.
      for (const end of unfollow) end();
      service.stopped = true;
      db.close();
    },
  });
}
