/*
 * Opens one simulated chain for each coin and network, each with a database of its own, and hands
 * them out by name. eth gets a chain of accounts, the other coins one of outputs. Unless blocks
 * are made by hand, each chain also gets a timer, which runs until `close`.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { coinCodes, networkNames } from '../../wallet-client/coins';
import type { CoinCode, NetworkName } from '../../wallet-client/wire';
import { Database } from '../database';
import type { Faults } from '../faults';
import { ACCOUNT_CHAIN_TABLES, AccountChain } from './account-chain';
import type { Chain } from './chain';
import { OUTPUT_CHAIN_TABLES, OutputChain } from './output-chain';

/** Seconds from one block to the next: shorter than in the world, so that people see them pass. */
const BLOCK_SECONDS: Readonly<Record<CoinCode, Record<NetworkName, number>>> = {
  btc: { livenet: 60, testnet: 30 },
  bch: { livenet: 60, testnet: 30 },
  nvx: { livenet: 30, testnet: 20 },
  eth: { livenet: 15, testnet: 15 },
};

export interface Chains {
  of(coin: CoinCode, network: NetworkName): Chain;
  ethereum(network: NetworkName): AccountChain;
  close(): void;
}

/** Opens the chains of all coins. Without folder they live in memory. */
export function openChains(
  options: {
    folder?: string;
    /** No timer makes blocks, only `mine()` does. */
    byHand?: boolean;
    faults?: Faults;
  } = {},
): Chains {
  const { folder, byHand, faults } = options;
  if (folder) mkdirSync(folder, { recursive: true });
  const chains = new Map<string, Chain>();
  // Run in order by `close`. A chain's timer comes before its database, so that no block is due on
  // a closed one.
  const stops: (() => void)[] = [];

  for (const coin of coinCodes) {
    for (const network of networkNames) {
      const file = folder ? join(folder, `${coin}-${network}.sqlite`) : ':memory:';
      // A list of steps: eth has a second one, which converts older files.
      const tables = coin === 'eth' ? ACCOUNT_CHAIN_TABLES : [OUTPUT_CHAIN_TABLES];
      const db = new Database(file, tables, faults);
      const chain =
        coin === 'eth' ? new AccountChain(network, db) : new OutputChain(coin, network, db);
      // The key is plain joining, as in `btclivenet`, and the lookups below must build it the same
      // way.
      chains.set(coin + network, chain);
      if (!byHand) stops.push(chain.mineEvery(BLOCK_SECONDS[coin][network]));
      stops.push(() => db.close());
    }
  }

  return {
    of: (coin, network) => chains.get(coin + network)!,
    // The cast holds because the loop makes an `AccountChain` for eth.
    ethereum: (network) => chains.get('eth' + network) as AccountChain,
    close: () => stops.forEach((stop) => stop()),
  };
}
