import { hex } from '@scure/base';
import { addr, Transaction } from 'micro-eth-signer';
import type { NetworkName } from '../../wallet-client/wire';
import type { Database } from '../database';
import { ChainError, type ChainTransaction } from './chain';
import { type CheckedTransaction, LEDGER_TABLES, LedgerChain } from './ledger-chain';

export const ACCOUNT_CHAIN_TABLES = `
  ${LEDGER_TABLES}
  -- As after the last transaction of the mempool.
  CREATE TABLE accounts (
    address TEXT PRIMARY KEY,
    balance TEXT NOT NULL,
    nonce INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE faucet (key BLOB NOT NULL) STRICT;
`;

type SignedPayment = InstanceType<typeof Transaction<'legacy'>>;

const CHAIN_IDS: Readonly<Record<NetworkName, bigint>> = { livenet: 1n, testnet: 11155111n };
const ETHER = 10n ** 18n;
const GWEI = 10n ** 9n;
export const LEAST_GAS_PRICE = GWEI;
const LARGEST_TRANSACTION = 131_072;

interface ReadTransaction {
  txid: string;
  raw: string;
  from: string;
  to: string;
  amount: bigint;
  nonce: number;
  gas: bigint;
  gasLimit: bigint;
  gasPrice: bigint;
}

/** Gas of a payment that calls no program: the call data is only stored. */
export function gasOfPayment(data = ''): bigint {
  const bytes = hex.decode(data.replace(/^0x/, ''));
  return 21_000n + bytes.reduce((gas, byte) => gas + (byte === 0 ? 10n : 40n), 0n);
}

/** eth: each transaction moves funds from one account to another. No account is a program. */
export class AccountChain extends LedgerChain<ReadTransaction> {
  private readonly faucetKey: Uint8Array;

  constructor(network: NetworkName, db: Database) {
    super('eth', network, db);
    this.faucetKey = db.write(() => this.openFaucet());
  }

  unspent(): [] {
    return [];
  }

  account(address: string): { balance: bigint; confirmedBalance: bigint; nonce: number } {
    const own = addressOf(address);
    const { balance, nonce } = this.state(own);
    const incoming = this.waiting(own).flatMap(({ outputs }) =>
      outputs.filter((output) => output.address === own),
    );
    const confirmed = incoming.reduce((rest, { amount }) => rest - amount, balance);
    return { balance, confirmedBalance: confirmed < 0n ? 0n : confirmed, nonce };
  }

  fund(address: string, amount: bigint): string {
    return this.db.write(() => {
      const payment = Transaction.prepare(
        {
          type: 'legacy',
          chainId: CHAIN_IDS[this.network],
          to: addressOf(address),
          value: amount,
          nonce: BigInt(this.state(addr.fromPrivateKey(this.faucetKey)).nonce),
          gasPrice: 2n * GWEI,
          gasLimit: gasOfPayment(),
          data: '',
        },
        false,
      );
      return this.broadcast(payment.signBy(this.faucetKey).toHex());
    });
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
    if (to === '0x') throw new ChainError('this chain runs no programs');
    const gas = gasOfPayment(data);
    if (gasLimit < gas) throw new ChainError(`the gas limit is below the ${gas} that it takes`);
    if (gasPrice < LEAST_GAS_PRICE) throw new ChainError('the gas price is below the minimum');
    return {
      txid: transaction.hash,
      raw: text,
      from: senderOf(transaction),
      to: addressOf(to),
      amount: value,
      nonce: Number(nonce),
      gas,
      gasLimit,
      gasPrice,
    };
  }

  protected check(transaction: ReadTransaction): CheckedTransaction {
    const { txid, raw, from, to, amount, nonce, gas, gasLimit, gasPrice } = transaction;
    const state = this.state(from);
    if (nonce < state.nonce) throw new ChainError(`nonce ${nonce} is used already`);
    if (nonce > state.nonce) {
      throw new ChainError('an earlier payment of the account was not sent yet');
    }
    if (state.balance < amount + gasLimit * gasPrice) {
      throw new ChainError('the balance does not cover amount and gas');
    }
    const fee = gas * gasPrice;
    return {
      txid,
      raw,
      size: raw.length / 2,
      fee,
      inputs: [{ txid: '', vout: nonce, address: from, amount: amount + fee }],
      outputs: [{ address: to, amount }],
    };
  }

  protected rivals({ from, nonce }: ReadTransaction): string[] {
    return this.sentFrom(from)
      .filter(({ inputs }) => inputs[0].vout === nonce)
      .map(({ txid }) => txid);
  }

  protected apply({ inputs: [from], outputs: [to] }: CheckedTransaction): void {
    this.change(from.address, -from.amount, 1);
    this.change(to.address!, to.amount, 0);
  }

  protected revert({ inputs: [from], outputs: [to] }: ChainTransaction): void {
    const later = this.sentFrom(from.address).filter(({ inputs }) => inputs[0].vout > from.vout);
    for (const { txid } of later) this.replace(txid);
    this.change(from.address, from.amount, -1);
    this.change(to.address!, -to.amount, 0);
    // The payee may have spent it.
    while (this.state(to.address!).balance < 0n) {
      this.replace(this.sentFrom(to.address!)[0].txid);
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
