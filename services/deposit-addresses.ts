import { HDKey } from '@scure/bip32';
import { randomBytes } from 'node:crypto';
import { deriveAddress } from '../wallet-client/addresses/derive';
import type { CoinCode, NetworkName } from '../wallet-client/wire';
import type { Database } from './database';

/** Holds the seed of the keys to all that was paid. */
export const SEED_TABLE = 'CREATE TABLE seeds (seed BLOB NOT NULL) STRICT;';

/** Where a service is paid: each customer has an address of their own, known by its number. */
export class DepositAddresses {
  private readonly xPubKey: string;

  constructor(db: Database) {
    this.xPubKey = HDKey.fromMasterSeed(db.write(() => openSeed(db))).publicExtendedKey;
  }

  at(number: number | bigint, coin: CoinCode, network: NetworkName): string {
    const publicKeyRing = [{ xPubKey: this.xPubKey }];
    return deriveAddress({ coin, network, m: 1, publicKeyRing }, `m/0/${number}`).address;
  }
}

function openSeed(db: Database): Uint8Array {
  const row = db.sql('SELECT seed FROM seeds').get();
  if (row) return row['seed'] as Uint8Array;
  const seed = randomBytes(32);
  db.sql('INSERT INTO seeds (seed) VALUES (?)').run(seed);
  return seed;
}
