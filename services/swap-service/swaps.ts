/*
 * Keeps swaps in a database and takes each from offer to payout. `create` fixes the amounts and
 * gives a deposit address made from the row's number. Events of a chain then run `settle`, which
 * notes deposits to open swaps and hands them to `pay` once they are in blocks. The status moves
 * from `no_deposits` over `received` to `complete` or `failed`, and as `settle` reads only the
 * first two, a finished swap isn't paid again. Addresses are stored in the older form and
 * converted wherever a chain is involved.
 */
import { decodeAddress, encodeAddress, isAddress } from '../../wallet-client/addresses/codec';
import type { Chain } from '../chains/chain';
import type { Chains } from '../chains/chains';
import { Database } from '../database';
import { DepositAddresses, SEED_TABLE } from '../deposit-addresses';
import type { Faults } from '../faults';
import { type SwapCoin, coinsOf, marketOf } from './market';

/**
 * The address starts out empty because it is derived from the number, which exists only after the
 * insert. The columns that may be null fill up as the deposit arrives and the payout is sent.
 */
const TABLES = `
  CREATE TABLE swaps (
    -- Also that of the deposit address.
    number INTEGER PRIMARY KEY,
    -- All addresses are in the older form, in which those of bch look like those of btc.
    address TEXT NOT NULL DEFAULT '',
    coin TEXT NOT NULL,
    payout_coin TEXT NOT NULL,
    payout_address TEXT NOT NULL,
    return_address TEXT NOT NULL,
    -- Base units.
    deposit INTEGER NOT NULL,
    payout INTEGER NOT NULL,
    -- In ms.
    expiration INTEGER NOT NULL,
    status TEXT NOT NULL DEFAULT 'no_deposits',
    -- When the deposit was first seen, in ms.
    received_on INTEGER,
    received INTEGER,
    -- What was paid out or sent back.
    txid TEXT,
    sent INTEGER
  ) STRICT;
  CREATE INDEX swaps_by_address ON swaps (address);

  ${SEED_TABLE}
`;

/**
 * Base units in a coin: 1.5 coins are 150,000,000.
 */
const UNITS = 1e8;
/** How long an offer holds, in ms. */
const LIFETIME = 600_000;
/** The limits move with the prices, also while someone makes up their mind. */
const TOLERANCE = 1.01;

export interface SwapRequest {
  pair: string;
  /** Where the other coin is paid out. */
  withdrawal: string;
  /**
   * Where a deposit goes that isn't accepted, in the coin that was deposited. For bch too, this is
   * the older form.
   */
  returnAddress: string;
  /** In coins. */
  depositAmount: number;
}

/**
 * A row of the table. `read` casts to it unchecked, so columns and fields must change together.
 */
interface Swap {
  number: number;
  address: string;
  coin: SwapCoin;
  payout_coin: SwapCoin;
  payout_address: string;
  return_address: string;
  deposit: number;
  payout: number;
  expiration: number;
  status: 'no_deposits' | 'received' | 'complete' | 'failed';
  received_on: number | null;
  received: number | null;
  txid: string | null;
  sent: number | null;
}

/** Its message is for the user. */
export class SwapRefusal extends Error {
  override readonly name = 'SwapRefusal';
}

/**
 * Takes one coin and pays out the other, from the faucet of its chain. A deposit that comes too late
 * or isn't what was agreed on is sent back.
 */
export class Swaps {
  private readonly chains: Chains;
  private readonly db: Database;
  private readonly addresses: DepositAddresses;
  /**
   * What `onEvents` returned for both coins, called by `close` to end the listening.
   */
  private readonly stops: (() => void)[];

  /** Without file they live in memory. */
  constructor({ chains, file, faults }: { chains: Chains; file?: string; faults?: Faults }) {
    this.chains = chains;
    this.db = new Database(file ?? ':memory:', [TABLES], faults);
    this.addresses = new DepositAddresses(this.db);
    // Comes last, as `settle` needs the database. An event of one chain settles the swaps that
    // wait for deposits in its coin.
    this.stops = (['btc', 'bch'] as const).map((coin) =>
      this.chainOf(coin).onEvents(() => this.settle(coin)),
    );
  }

  close(): void {
    // Before the database closes, or a late event would make `settle` read from a closed one.
    for (const stop of this.stops) stop();
    this.db.close();
  }

  /** Makes an offer that holds for a while. */
  create({ pair, withdrawal, returnAddress, depositAmount }: SwapRequest): object {
    const market = marketOf(pair);
    if (!market) throw new SwapRefusal('This pair is not available');
    // Can't be undefined here, since `marketOf` gives a market only for pairs that `coinsOf`
    // knows.
    const [coin, payoutCoin] = coinsOf(pair)!;
    // With a limit of 20 coins, up to 20.2 are taken. Below, a minimum of 0.02 lets amounts from
    // about 0.0198 pass.
    if (depositAmount > market.maxLimit * TOLERANCE) {
      throw new SwapRefusal('The amount is above the limit');
    }
    if (depositAmount < market.minimum / TOLERANCE)
      throw new SwapRefusal('The amount is below the minimum');
    for (const address of [withdrawal, returnAddress]) {
      // Checked as btc whatever the pair is, because that is the form in which both are stored.
      if (!isAddress('btc', 'livenet', address)) throw new SwapRefusal('An address is wrong');
    }
    // Rounded down to whole base units: 1 bch at a rate of 0.005, less the fee of 0.00002, brings
    // 0.00498 btc, or about 498,000 units.
    const payout = Math.floor((depositAmount * market.rate - market.minerFee) * UNITS);
    const expiration = Date.now() + LIFETIME;
    // Insert and update share one write, so that an offer and its address are stored together.
    const address = this.db.write(() => {
      const { lastInsertRowid: number } = this.db
        .sql(
          `INSERT INTO swaps
           (coin, payout_coin, payout_address, return_address, deposit, payout, expiration)
           VALUES (?, ?, ?, ?, ?, ?, ?)`,
        )
        .run(
          coin,
          payoutCoin,
          withdrawal,
          returnAddress,
          Math.round(depositAmount * UNITS),
          payout,
          expiration,
        );
      const address = convert(this.addresses.at(number, coin, 'livenet'), coin, 'btc');
      this.db.sql('UPDATE swaps SET address = ? WHERE number = ?').run(address, number);
      return address;
    });
    return {
      pair,
      withdrawal,
      withdrawalAmount: (payout / UNITS).toFixed(8),
      deposit: address,
      depositAmount: depositAmount.toFixed(8),
      expiration,
      quotedRate: market.rate.toFixed(8),
      minerFee: market.minerFee.toFixed(8),
    };
  }

  /** What has become of a deposit. */
  find(address: string): object | undefined {
    const [swap] = this.read('address = ?', address);
    if (!swap) return undefined;
    const { status, coin, received, txid, sent } = swap;
    // Only a completed swap sends the other coin. A failed one returns what was deposited.
    const outgoing = status === 'complete' ? swap.payout_coin : coin;
    // Values that are still null add no fields, since spreading null adds nothing.
    return {
      status,
      address,
      ...(received && { incomingCoin: received / UNITS, incomingType: coin.toUpperCase() }),
      ...(sent && { outgoingCoin: sent / UNITS, outgoingType: outgoing.toUpperCase() }),
      ...(txid && { transaction: txid }),
    };
  }

  /**
   * Looks at the open swaps afresh on each event and not at the event itself. Offers that ran out
   * stay open, so that a late deposit is still found and sent back.
   */
  private settle(coin: SwapCoin): void {
    // Keyed by the coin's own form of the address, in which the chain is asked and its deposits
    // are compared.
    const open = new Map(
      this.read("coin = ? AND status IN ('no_deposits', 'received')", coin).map((swap) => [
        convert(swap.address, 'btc', coin),
        swap,
      ]),
    );
    const deposits = this.chainOf(coin).unspent([...open.keys()]);
    for (const [address, swap] of open) {
      const own = deposits.filter((deposit) => deposit.address === address);
      if (!own.length) continue;
      // Several payments to one address count together: 40,000,000 and 60,000,000 units make up an
      // offer of 1 coin.
      const received = own.reduce((sum, { amount }) => sum + Number(amount), 0);
      // Keeps the time of the first sight, so a deposit that was seen in time isn't late when its
      // block comes after the expiration.
      const receivedOn = swap.received_on ?? Date.now();
      this.db
        .sql("UPDATE swaps SET status = 'received', received = ?, received_on = ? WHERE number = ?")
        .run(received, receivedOn, swap.number);
      // One payment without a height, so not in a block yet, holds back the decision for the whole
      // swap.
      if (own.every(({ height }) => height !== undefined)) this.pay(swap, received, receivedOn);
    }
  }

  private pay(swap: Swap, received: number, receivedOn: number): void {
    // The amount must match to the unit: for 100,000,000 agreed, both 99,999,999 and 100,000,001
    // are sent back.
    const isAgreed = received === swap.deposit && receivedOn <= swap.expiration;
    const [status, coin, address, amount] = isAgreed
      ? (['complete', swap.payout_coin, swap.payout_address, swap.payout] as const)
      : (['failed', swap.coin, swap.return_address, received] as const);
    this.db.write(() => {
      // Goes first, as the update stores its txid. `BigInt` throws on fractions, which is why
      // `create` rounds the payout to whole units.
      const txid = this.chainOf(coin).fund(convert(address, 'btc', coin), BigInt(amount));
      this.db
        .sql('UPDATE swaps SET status = ?, txid = ?, sent = ? WHERE number = ?')
        .run(status, txid, amount, swap.number);
    });
  }

  /**
   * The condition becomes part of the SQL, so it must be fixed text of this class. Only the value
   * is bound.
   */
  private read(condition: string, value: string): Swap[] {
    const rows = this.db.sql(`SELECT * FROM swaps WHERE ${condition}`).all(value);
    return rows as unknown as Swap[];
  }

  private chainOf(coin: SwapCoin): Chain {
    return this.chains.of(coin, 'livenet');
  }
}

/**
 * Changes how an address is written and not whom it pays. It must be in the form of `from`.
 */
function convert(address: string, from: SwapCoin, to: SwapCoin): string {
  return encodeAddress(to, 'livenet', decodeAddress(from, 'livenet', address));
}
