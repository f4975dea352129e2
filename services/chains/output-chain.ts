/*
 * Keeps a ledger in which a transaction spends whole outputs of earlier ones, with a row for each
 * output that has an address and the id of its spender. Here read judges the bytes and the
 * outputs, check looks at the state, the fee and the signatures, and apply marks the inputs as
 * spent and adds the new outputs; revert undoes that. The constructor opens the faucet, whose
 * first output is all the money, so other addresses get theirs from it through fund. An output
 * spent by a waiting transaction counts as spent, and rivals finds that spender.
 */
import { secp256k1 } from '@noble/curves/secp256k1.js';
import { hex } from '@scure/base';
import { OutScript, p2pkh } from '@scure/btc-signer';
import { OP, RawOldTx, Script } from '@scure/btc-signer/script.js';
import { sha256x2 } from '@scure/btc-signer/utils.js';
import {
  type AddressTarget,
  encodeAddress,
  outputScript,
} from '../../wallet-client/addresses/codec';
import type { CoinCode, NetworkName } from '../../wallet-client/wire';
import type { Database } from '../database';
import { type ChainBalance, ChainError, type ChainTransaction, type ChainUnspent } from './chain';
import { type CheckedTransaction, LEDGER_TABLES, LedgerChain } from './ledger-chain';
import { checkInput, type RawTransaction, signedDigest } from './spending';

/**
 * The number vout is the position within the transaction, with gaps where an output has no
 * address. A null spender means that the output is free, and the partial index covers just those,
 * which unspent and balances ask for.
 */
export const OUTPUT_CHAIN_TABLES = `
  ${LEDGER_TABLES}
  -- Outputs that can be spent, and the transaction that does.
  CREATE TABLE outputs (
    seq INTEGER NOT NULL,
    vout INTEGER NOT NULL,
    address TEXT NOT NULL,
    amount INTEGER NOT NULL,
    spender TEXT,
    PRIMARY KEY (seq, vout)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX unspent ON outputs (address) WHERE spender IS NULL;

  CREATE TABLE faucet (key BLOB NOT NULL) STRICT;
`;

/**
 * This is 2.1 × 10^15 base units, below 2^53 (about 9 × 10^15), so amounts pass through Number
 * without loss. Sums of unspent outputs do too, as nothing adds money after the faucet's first
 * output.
 */
const MOST_MONEY = 21_000_000n * 100_000_000n;
const LARGEST_TRANSACTION = 100_000;
/** Base units per byte. */
const LEAST_FEE = 1n;
/**
 * An input with this sequence waives the lock time; the lock counts as soon as one input has
 * another.
 */
const NO_LOCK = 0xffffffff;
/** Lock times from here on are seconds, those below are heights. */
const FIRST_LOCK_SECOND = 500_000_000;

type ReadTransaction = RawTransaction & { txid: string; raw: string };

/** btc, bch and nvx: each transaction spends outputs of earlier ones. */
export class OutputChain extends LedgerChain<ReadTransaction> {
  private readonly faucetKey: Uint8Array;
  private readonly faucetAddress: string;

  constructor(coin: CoinCode, network: NetworkName, db: Database) {
    super(coin, network, db);
    // Needs coin, network and db, which super sets, and comes before the address, which follows
    // from the key. One write covers the key, the first transaction and its block.
    this.faucetKey = db.write(() => this.openFaucet());
    this.faucetAddress = this.addressOf(p2pkh(secp256k1.getPublicKey(this.faucetKey)).script)!;
  }

  /**
   * Outputs of waiting transactions are included, with height undefined, so change can be spent
   * before it is in a block.
   */
  unspent(addresses: readonly string[]): ChainUnspent[] {
    return this.db
      .sql(
        `SELECT txid, vout, amount, address, height
         FROM outputs JOIN transactions USING (seq)
         WHERE address IN (SELECT value FROM json_each(?)) AND spender IS NULL
         ORDER BY seq, vout`,
      )
      .all(JSON.stringify(addresses))
      .map((row) => ({
        txid: String(row['txid']),
        vout: Number(row['vout']),
        amount: BigInt(Number(row['amount'])),
        address: String(row['address']),
        height: row['height'] === null ? undefined : Number(row['height']),
      }));
  }

  /**
   * An address without unspent outputs gets no entry. What waits in the mempool counts in total
   * and adds 0 to confirmed: 39,000 in a block and 59,000 waiting give 98,000 and 39,000.
   */
  balances(addresses: readonly string[]): ChainBalance[] {
    return this.db
      .sql(
        `SELECT address, count(*) AS outputs, sum(amount) AS total,
           sum(iif(height IS NULL, 0, amount)) AS confirmed
         FROM outputs JOIN transactions USING (seq)
         WHERE address IN (SELECT value FROM json_each(?)) AND spender IS NULL
         GROUP BY address ORDER BY min(seq)`,
      )
      .all(JSON.stringify(addresses))
      .map(({ address, outputs, total, confirmed }) => ({
        address: String(address),
        total: BigInt(Number(total)),
        confirmed: BigInt(Number(confirmed)),
        outputs: Number(outputs),
      }));
  }

  account(address: string): { balance: bigint; confirmedBalance: bigint; nonce: number } {
    // The default stands for the entry that balances leaves out when an address holds nothing.
    const [{ total, confirmed } = { total: 0n, confirmed: 0n }] = this.balances([address]);
    return { balance: total, confirmedBalance: confirmed, nonce: 0 };
  }

  fund(address: string, amount: bigint): string {
    // The purse is chosen and spent in one write. As broadcast opens a write of its own inside it,
    // writes have to nest.
    return this.db.write(() => {
      // Takes the largest output, and reduce needs at least one. There is one, as each funding
      // returns change to the faucet, and change below the dust limit makes the whole funding
      // fail.
      const purse = this.unspent([this.faucetAddress]).reduce((a, b) =>
        a.amount < b.amount ? b : a,
      );
      // One input and two outputs take some 226 bytes, so this lies above the minimum of one unit
      // per byte.
      const fee = 1000n;
      if (purse.amount < amount + fee) throw new ChainError('the faucet holds less than that');
      const script = this.scriptOf(this.faucetAddress);
      const payment: RawTransaction = {
        version: 2,
        inputs: [
          {
            txid: Buffer.from(purse.txid, 'hex'),
            index: purse.vout,
            finalScriptSig: new Uint8Array(),
            sequence: NO_LOCK,
          },
        ],
        outputs: [
          { amount, script: this.scriptOf(address) },
          { amount: purse.amount - amount - fee, script },
        ],
        lockTime: 0,
      };
      // The signature covers the outputs and the amount of change, so the payment has to be
      // complete by now, apart from finalScriptSig.
      const digest = signedDigest(payment, 0, { script, amount: purse.amount }, this.cash);
      const signature = secp256k1.sign(digest, this.faucetKey, { prehash: false, format: 'der' });
      payment.inputs[0].finalScriptSig = Script.encode([
        Uint8Array.of(...signature, this.cash ? 0x41 : 0x01),
        secp256k1.getPublicKey(this.faucetKey),
      ]);
      return this.broadcast(toHex(RawOldTx.encode(payment)));
    });
  }

  protected read(raw: string): ReadTransaction {
    const transaction = decode(raw);
    const { version, inputs, outputs } = transaction;
    if (version !== 1 && version !== 2) throw new ChainError('unknown version of transaction');
    if (!inputs.length || !outputs.length) throw new ChainError('nothing is spent or paid');
    // Without this, check would find the output free both times and count its amount twice.
    if (new Set(inputs.map(outpointOf)).size < inputs.length) {
      throw new ChainError('an output is spent twice');
    }
    for (const output of outputs) this.checkOutput(output);
    return { ...transaction, txid: idOf(hex.decode(raw)), raw };
  }

  protected check(transaction: ReadTransaction): CheckedTransaction {
    const { txid, raw } = transaction;
    this.checkLockTime(transaction);
    // The inputs get their amounts from the outputs table, as a transaction itself names just the
    // id and position of what it spends.
    const inputs = transaction.inputs.map((input) => this.spentOutput(input));
    const outputs = transaction.outputs.map(({ amount, script }) => ({
      address: this.addressOf(script),
      amount,
    }));
    const size = raw.length / 2;
    // The fee is what the inputs leave over. With 100,000 spent and 99,990 paid it is 10, far
    // below one unit for each byte.
    const fee = sum(inputs) - sum(outputs);
    if (fee < 0n) throw new ChainError('more is paid than spent');
    if (fee < BigInt(size) * LEAST_FEE) {
      throw new ChainError(`the fee of ${fee} is below the minimum of ${size}`);
    }
    // The table keeps addresses, not scripts, so the script to satisfy is made from the address
    // again. This costly step comes after the cheap ones.
    inputs.forEach(({ address, amount }, index) =>
      checkInput(transaction, index, { script: this.scriptOf(address), amount }, this.cash),
    );
    return { txid, raw, size, fee, inputs, outputs };
  }

  /**
   * A spender with a height is in a block and stays there, so it is no rival, and check then
   * refuses the double spend. One that spends two of the inputs is listed twice, which replace
   * tolerates.
   */
  protected rivals(transaction: ReadTransaction): string[] {
    return transaction.inputs
      .map((input) => this.findOutput(input)?.spender ?? '')
      .filter((txid) => txid && this.transaction(txid)!.height === undefined);
  }

  protected apply({ txid, inputs, outputs }: CheckedTransaction, seq: number): void {
    for (const input of inputs) this.setSpender(input, txid);
    const add = this.db.sql('INSERT INTO outputs (seq, vout, address, amount) VALUES (?, ?, ?, ?)');
    outputs.forEach(({ address, amount }, vout) => {
      // Without an address there is no row, so what a note holds can never be spent.
      if (address) add.run(seq, vout, address, amount);
    });
  }

  protected revert({ txid, inputs }: ChainTransaction): void {
    const mine = '(SELECT seq FROM transactions WHERE txid = ?)';
    const spenders = this.db
      .sql(`SELECT spender FROM outputs WHERE seq = ${mine} AND spender NOT NULL`)
      .all(txid);
    // The spenders go first, while the rows that name them exist. Each may have spenders of its
    // own, so the whole chain of payments falls, and then the inputs are free for others.
    for (const { spender } of spenders) this.replace(String(spender));
    this.db.sql(`DELETE FROM outputs WHERE seq = ${mine}`).run(txid);
    for (const input of inputs) this.setSpender(input, null);
  }

  private get cash(): boolean {
    return this.coin === 'bch';
  }

  private checkOutput({ amount, script }: { amount: bigint; script: Uint8Array }): void {
    if (amount > MOST_MONEY) throw new ChainError('an output holds more than there is');
    // Has to come before the dust limit, as a note may hold nothing at all.
    if (isNote(script)) return;
    const address = this.addressOf(script);
    if (!address) throw new ChainError('an output pays no address that this chain knows');
    const least = dustLimit(script);
    if (amount < least) throw new ChainError(`an output below ${least} is dust`);
  }

  private checkLockTime({ lockTime, inputs }: RawTransaction): void {
    // A height lock is met once the chain has reached it: at height 5 a lock of 5 passes, as the
    // next block is 6, and a lock of 6 is refused.
    const now = lockTime < FIRST_LOCK_SECOND ? this.height : Date.now() / 1000;
    if (lockTime > now && inputs.some(({ sequence }) => sequence !== NO_LOCK)) {
      throw new ChainError('the transaction is locked for now');
    }
  }

  private spentOutput(input: RawTransaction['inputs'][number]) {
    const output = this.findOutput(input);
    if (!output) throw new ChainError('an input spends an output that does not exist');
    if (output.spender !== null) throw new ChainError('double spend: an output is spent already');
    const txid = toHex(input.txid);
    return { txid, vout: input.index, address: output.address, amount: output.amount };
  }

  /**
   * Gives undefined for an unknown transaction, a position without a row, and outputs that revert
   * has deleted.
   */
  private findOutput(input: RawTransaction['inputs'][number]) {
    const row = this.db
      .sql(
        `SELECT address, amount, spender FROM outputs
         WHERE seq = (SELECT seq FROM transactions WHERE txid = ?) AND vout = ?`,
      )
      .get(toHex(input.txid), input.index);
    return (
      row && {
        address: String(row['address']),
        amount: BigInt(Number(row['amount'])),
        spender: row['spender'] as string | null,
      }
    );
  }

  private setSpender({ txid, vout }: { txid: string; vout: number }, spender: string | null) {
    this.db
      .sql(
        `UPDATE outputs SET spender = ?
         WHERE seq = (SELECT seq FROM transactions WHERE txid = ?) AND vout = ?`,
      )
      .run(spender, txid, vout);
  }

  private scriptOf(address: string): Uint8Array {
    try {
      return outputScript(this.coin, this.network, address);
    } catch {
      throw new ChainError(`expected an address of ${this.coin} ${this.network}`);
    }
  }

  private addressOf(script: Uint8Array): string | undefined {
    try {
      // A script of an unknown form and one that this coin has no address for both end as
      // undefined, and the caller decides whether that is an error.
      return encodeAddress(this.coin, this.network, OutScript.decode(script) as AddressTarget);
    } catch {
      return undefined;
    }
  }

  /** All the money there is starts in the faucet. */
  private openFaucet(): Uint8Array {
    // The key lasts as long as the database. On later starts it is returned at once, so the money
    // is made a single time.
    const row = this.db.sql('SELECT key FROM faucet').get();
    if (row) return row['key'] as Uint8Array;
    const key = secp256k1.utils.randomSecretKey();
    this.db.sql('INSERT INTO faucet (key) VALUES (?)').run(key);
    const { script } = p2pkh(secp256k1.getPublicKey(key));
    const first = RawOldTx.encode({
      version: 1,
      inputs: [
        {
          txid: new Uint8Array(32),
          index: 0xffffffff,
          finalScriptSig: new Uint8Array(),
          sequence: NO_LOCK,
        },
      ],
      outputs: [{ amount: MOST_MONEY, script }],
      lockTime: 0,
    });
    // Skips read and check, which would refuse an input that spends no known output. The inputs
    // are stored as empty, so apply marks nothing as spent.
    this.store({
      txid: idOf(first),
      raw: toHex(first),
      size: first.length,
      fee: 0n,
      inputs: [],
      outputs: [{ address: this.addressOf(script), amount: MOST_MONEY }],
    });
    // Makes block 1, so the faucet's money is confirmed from the start.
    this.mine();
    return key;
  }
}

function decode(raw: string): RawTransaction {
  // Two hex digits make a byte, so the limit is 200,000 digits, tested before any work is spent on
  // decoding.
  if (raw.length > 2 * LARGEST_TRANSACTION) throw new ChainError('the transaction is too large');
  try {
    return RawOldTx.decode(hex.decode(raw));
  } catch {
    throw new ChainError('not a transaction of this chain');
  }
}

/**
 * Ids are written with the bytes of the hash reversed. RawOldTx gives the txid of an input in that
 * same order, so it can be looked up as it is.
 */
function idOf(raw: Uint8Array): string {
  return toHex(sha256x2(raw).reverse());
}

function toHex(bytes: Uint8Array): string {
  return Buffer.from(bytes).toString('hex');
}

function outpointOf({ txid, index }: RawTransaction['inputs'][number]): string {
  return `${toHex(txid)}:${index}`;
}

/** An output that pays nobody and holds up to 80 bytes of text. */
function isNote(script: Uint8Array): boolean {
  // The opcode, two bytes for the length and 80 of text make 83.
  return script[0] === OP.RETURN && script.length <= 83;
}

/** What it costs to make an output and to spend it, three times over. */
function dustLimit(script: Uint8Array): bigint {
  // Such a script is a version byte, a length byte and that many bytes more, so a script of 22
  // bytes has 20 in second place.
  const isWitnessProgram =
    script.length >= 4 && script.length <= 42 && script[1] === script.length - 2;
  // For a script of 25 bytes this is 3 × (9 + 25 + 148) = 546, and for a witness program of 22
  // bytes 3 × (9 + 22 + 67) = 294, as the input that spends it is smaller.
  return 3n * BigInt(9 + script.length + (isWitnessProgram ? 67 : 148));
}

function sum(parts: readonly { amount: bigint }[]): bigint {
  return parts.reduce((total, { amount }) => total + amount, 0n);
}
