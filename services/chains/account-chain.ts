import { hex } from '@scure/base';
import { addr, Transaction } from 'micro-eth-signer';
import type { NetworkName } from '../../wallet-client/wire';
import type { Database } from '../database';
import { ChainError, type ChainTransaction } from './chain';
import { gasOfRecipient, isRefused } from './contracts';
import { demandAt } from './demand';
import { type CheckedTransaction, LEDGER_TABLES, LedgerChain, secondsNow } from './ledger-chain';

export const ACCOUNT_CHAIN_TABLES = [
  `
  ${LEDGER_TABLES}
  -- As after the last transaction of the mempool.
  CREATE TABLE accounts (
    address TEXT PRIMARY KEY,
    balance TEXT NOT NULL,
    nonce INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE faucet (key BLOB NOT NULL) STRICT;
  `,
  `
  -- From now on accounts are as after the last block, so what they held of the mempool is in it.
  UPDATE transactions SET height = (SELECT max(height) FROM events)
    WHERE height IS NULL AND NOT replaced;
  ALTER TABLE transactions ADD COLUMN failed INTEGER NOT NULL DEFAULT 0;
  `,
];

type SignedPayment = InstanceType<typeof Transaction<'legacy'>>;

const CHAIN_IDS: Readonly<Record<NetworkName, bigint>> = { livenet: 1n, testnet: 11155111n };
const ETHER = 10n ** 18n;
const GWEI = 10n ** 9n;
/** The least price of gas: nodes keep no payment that offers less. */
const LEAST_GAS_PRICE = GWEI;
/** The price of gas that gets into a block at an ordinary hour. */
const GAS_PRICE = 6_400_000_000n;
const LARGEST_TRANSACTION = 131_072;

interface ReadTransaction {
  txid: string;
  raw: string;
  from: string;
  to: string;
  amount: bigint;
  nonce: number;
  /** The gas that the payment needs. */
  gas: bigint;
  gasLimit: bigint;
  gasPrice: bigint;
}

/**
 * eth: each transaction moves funds from one account to another. That happens in blocks: the mempool
 * is only what waits for one, and may wait for long.
 */
export class AccountChain extends LedgerChain<ReadTransaction> {
  /** What a payment has to offer for its gas to get into the next block. Tests set it. */
  gasPrice = () => GAS_PRICE;
  private readonly faucetKey: Uint8Array;

  constructor(network: NetworkName, db: Database) {
    super('eth', network, db);
    this.faucetKey = db.write(() => this.openFaucet());
  }

  unspent(): [] {
    return [];
  }

  balances(): [] {
    return [];
  }

  account(address: string): { balance: bigint; confirmedBalance: bigint; nonce: number } {
    const own = addressOf(address);
    const { balance, nonce } = this.state(own);
    const sent = this.sentFrom(own);
    const rest = balance - sum(sent.map(({ inputs: [from] }) => from.amount));
    const confirmedBalance = rest > 0n ? rest : 0n;
    const senders = new Set(this.waiting(own).map(({ inputs: [from] }) => from.address));
    const received = Array.from(senders, (sender) => this.due(sender))
      .flat()
      .filter(({ outputs: [to] }) => to.address === own);
    const numbers = new Set(sent.map(({ inputs: [from] }) => from.vout));
    let next = nonce;
    while (numbers.has(next)) next++;
    return {
      balance: confirmedBalance + sum(received.map(({ outputs: [to] }) => to.amount)),
      confirmedBalance,
      nonce: next,
    };
  }

  /** The gas that a payment takes. Throws a `ChainError` if its recipient refuses it. */
  estimateGas({ to, amount, data }: { to: string; amount: bigint; data?: string }): bigint {
    if (isRefused(addressOf(to), amount)) throw new ChainError('the recipient refuses the payment');
    return gasOf(to, data);
  }

  /** Whether a payment of the mempool, or one that goes before it, offers too little by now. */
  isOutpriced({ inputs: [{ address, vout }] }: ChainTransaction): boolean {
    return this.sentFrom(address).some(
      ({ inputs: [from], raw }) => from.vout <= vout && this.read(raw).gasPrice < this.gasPrice(),
    );
  }

  /**
   * What an account has sent that can be made as things stand: no number is missing before it, and the
   * funds do for all. The rest may wait for ever.
   */
  due(address: string): ChainTransaction[] {
    let { balance, nonce } = this.state(address);
    const due = [];
    for (const payment of this.sentFrom(address).sort(byNumber)) {
      const [{ amount, vout }] = payment.inputs;
      if (vout !== nonce || amount > balance) break;
      due.push(payment);
      balance -= amount;
      nonce++;
    }
    return due;
  }

  /** Whether that holds for a payment of the mempool. */
  isDue({ txid, inputs: [{ address }] }: ChainTransaction): boolean {
    return this.due(address).some((payment) => payment.txid === txid);
  }

  /** Refuses a payment that can't be made yet: for shops, which give something for it at once. */
  broadcastDue(raw: string): string {
    return this.db.write(() => {
      const txid = this.broadcast(raw);
      const payment = this.transaction(txid)!;
      if (payment.height === undefined && !this.isDue(payment)) {
        throw new ChainError('the account can not make the payment yet');
      }
      return txid;
    });
  }

  fund(address: string, amount: bigint): string {
    return this.db.write(() => {
      const payment = Transaction.prepare(
        {
          type: 'legacy',
          chainId: CHAIN_IDS[this.network],
          to: addressOf(address),
          value: amount,
          nonce: BigInt(this.account(addr.fromPrivateKey(this.faucetKey)).nonce),
          // The price doesn't rise as high before the next block.
          gasPrice: 3n * this.gasPrice(),
          gasLimit: gasOf(address),
          data: '',
        },
        false,
      );
      return this.broadcast(payment.signBy(this.faucetKey).toHex());
    });
  }

  override mineEvery(seconds: number): () => void {
    if (this.network === 'livenet') {
      this.gasPrice = () => BigInt(Math.round((Number(GAS_PRICE) * demandAt(Date.now())) / 2));
    }
    return super.mineEvery(seconds);
  }

  protected read(raw: string): ReadTransaction {
    const text = raw.replace(/^0x/, '').toLowerCase();
    if (text.length > 2 * LARGEST_TRANSACTION) {
      throw new ChainError('the transaction is too large');
    }
    const transaction = decode(text);
    const { chainId, to, value, nonce, gasLimit, gasPrice, data } = transaction.raw;
    if (chainId !== CHAIN_IDS[this.network]) {
      throw new ChainError('the transaction is signed for another chain');
    }
    if (to === '0x') throw new ChainError('this chain takes no new programs');
    const least = gasOfData(data);
    if (gasLimit < least) throw new ChainError(`the gas limit is below the ${least} that it takes`);
    if (gasPrice < LEAST_GAS_PRICE) throw new ChainError('the gas price is below the minimum');
    return {
      txid: transaction.hash,
      raw: text,
      from: senderOf(transaction),
      to: addressOf(to),
      amount: value,
      nonce: Number(nonce),
      gas: gasOf(to, data),
      gasLimit,
      gasPrice,
    };
  }

  /** A number that comes too early is fine: the payment waits until those before it have come. */
  protected check(transaction: ReadTransaction): CheckedTransaction {
    const { txid, raw, from, to, amount, nonce, gas, gasLimit, gasPrice } = transaction;
    const state = this.state(from);
    if (nonce < state.nonce) throw new ChainError(`nonce ${nonce} is used already`);
    this.outbid(transaction);
    // Each payment is checked for itself: the next block drops what is too much together.
    if (state.balance < amount + gasLimit * gasPrice) {
      throw new ChainError('the confirmed balance does not cover amount and gas');
    }
    const fee = (gas < gasLimit ? gas : gasLimit) * gasPrice;
    return {
      txid,
      raw,
      size: raw.length / 2,
      fee,
      inputs: [{ txid: '', vout: nonce, address: from, amount: amount + fee }],
      outputs: [{ address: to, amount }],
    };
  }

  /** Of two payments with one number, nodes keep the first, unless the other offers a tenth more. */
  private outbid(transaction: ReadTransaction): void {
    for (const txid of this.rivals(transaction)) {
      const { gasPrice } = this.read(this.transaction(txid)!.raw);
      if (10n * transaction.gasPrice < 11n * gasPrice) {
        throw new ChainError('another payment has this nonce, and offers as much');
      }
      this.replace(txid);
    }
  }

  protected rivals({ from, nonce }: ReadTransaction): string[] {
    return this.sentFrom(from)
      .filter(({ inputs }) => inputs[0].vout === nonce)
      .map(({ txid }) => txid);
  }

  protected apply(): void {
    // Only blocks move funds.
  }

  protected revert(): void {
    // Nothing was moved yet.
  }

  protected override fillBlock(height: number): void {
    const paid = new Map<string, bigint>();
    // What an account pays is taken in the order of its numbers.
    const waiting = this.allWaiting().sort(byNumber);
    for (const { txid, raw, fee, inputs, outputs } of waiting) {
      const [{ address: from, amount: cost, vout: nonce }] = inputs;
      const [{ address: to = '', amount }] = outputs;
      const state = this.state(from);
      const { gas, gasLimit, gasPrice } = this.read(raw);
      if (nonce !== state.nonce || gasPrice < this.gasPrice()) continue;
      if (state.balance < cost) {
        this.replace(txid);
        continue;
      }
      const received = (paid.get(to) ?? 0n) + amount;
      const failed = gasLimit < gas || isRefused(to, received);
      this.change(from, failed ? -fee : -cost, 1);
      if (!failed) {
        this.change(to, amount, 0);
        paid.set(to, received);
      }
      this.db
        .sql('UPDATE transactions SET height = ?, time = ?, failed = ? WHERE txid = ?')
        .run(height, secondsNow(), Number(failed), txid);
    }
  }

  private sentFrom(address: string): ChainTransaction[] {
    return this.waiting(address).filter(({ inputs }) => inputs[0].address === address);
  }

  private state(address: string): { balance: bigint; nonce: number } {
    const row = this.db.sql('SELECT balance, nonce FROM accounts WHERE address = ?').get(address);
    return { balance: BigInt(String(row?.['balance'] ?? 0)), nonce: Number(row?.['nonce'] ?? 0) };
  }

  private change(address: string, amount: bigint, nonces: number): void {
    const { balance, nonce } = this.state(address);
    this.db
      .sql('INSERT OR REPLACE INTO accounts (address, balance, nonce) VALUES (?, ?, ?)')
      .run(address, String(balance + amount), nonce + nonces);
  }

  private openFaucet(): Uint8Array {
    const row = this.db.sql('SELECT key FROM faucet').get();
    if (row) return row['key'] as Uint8Array;
    const { privateKey, address } = addr.random();
    const key = hex.decode(privateKey.replace(/^0x/, ''));
    this.db.sql('INSERT INTO faucet (key) VALUES (?)').run(key);
    this.change(address, 100_000_000n * ETHER, 0);
    this.mine();
    return key;
  }
}

function byNumber(a: ChainTransaction, b: ChainTransaction): number {
  return a.inputs[0].vout - b.inputs[0].vout;
}

/** What a payment takes anywhere, with the data that the chain stores. */
function gasOfData(data = ''): bigint {
  const bytes = hex.decode(data.replace(/^0x/, ''));
  return 21_000n + bytes.reduce((gas, byte) => gas + (byte === 0 ? 10n : 40n), 0n);
}

function gasOf(to: string, data?: string): bigint {
  return gasOfData(data) + gasOfRecipient(addressOf(to));
}

function sum(amounts: readonly bigint[]): bigint {
  return amounts.reduce((total, amount) => total + amount, 0n);
}

/** The one spelling under which an account is stored. */
function addressOf(text: string): string {
  if (!addr.isValid(text)) throw new ChainError('expected an address of eth');
  return addr.addChecksum(text);
}

function decode(raw: string): SignedPayment {
  let transaction;
  try {
    transaction = Transaction.fromHex(raw);
  } catch {
    throw new ChainError('not a transaction of this chain');
  }
  if (transaction.type !== 'legacy' || !transaction.isSigned) {
    throw new ChainError('only signed transactions with a gas price are taken');
  }
  return transaction as SignedPayment;
}

function senderOf(transaction: SignedPayment): string {
  try {
    return transaction.sender;
  } catch {
    throw new ChainError('the signature is wrong');
  }
}
