/*
 * Works out what a wallet holds and what of it is still free, from what the chain reports for its
 * addresses and what open proposals claim. Coins with outputs go through `utxosOf` for the list,
 * and through `fundsByAddress` and `lockedFunds` for the balance; eth goes through `ethFundsOf`,
 * which reads a single account. Amounts are bigint for all sums and become decimal strings in the
 * wire objects. The funds by address are kept in `service.balances` between requests, while the
 * locks are read anew.
 */
import type { WireBalance, WireInput, WireUtxo } from '../../wallet-client/wire';
import type { ChainUnspent } from '../chains/chain';
import { pathsByAddress } from './addresses';
import { openProposals } from './proposal-store';
import type { Member, Service } from './service';
import type { Wallet } from './wallets';

export interface Utxo {
  txid: string;
  vout: number;
  amount: bigint;
  address: string;
  path: string;
  confirmations: number;
  /** Promised to a published proposal. */
  locked: boolean;
  /** A deleted payment that a merchant may have kept would spend it. */
  exposed: boolean;
}

/** What the wallet can spend. Always empty for eth. */
export function utxosOf(service: Service, wallet: Wallet): Utxo[] {
  const chain = service.chains.of(wallet.coin, wallet.network);
  const paths = pathsByAddress(service, wallet);
  // Outpoints are compared as text, since a Set would tell two equal objects apart.
  const locked = new Set(
    openProposals(service, wallet.id).flatMap(({ payment }) => payment.inputs.map(outpointOf)),
  );
  const exposed = new Set(
    service.db
      .sql('SELECT outpoint FROM exposedOutputs WHERE walletId = ?')
      .all(wallet.id)
      .map(({ outpoint }) => outpoint),
  );
  // An output in the newest block has one confirmation: with the chain at 100 and the output at
  // 98, 100 - 98 + 1 = 3. One without a height is unconfirmed and counts 0.
  const now = chain.height;
  return chain.unspent([...paths.keys()]).map(({ height, ...output }) => ({
    ...output,
    path: paths.get(output.address)!,
    confirmations: height === undefined ? 0 : now - height + 1,
    locked: locked.has(outpointOf(output)),
    exposed: exposed.has(outpointOf(output)),
  }));
}

export function outpointOf({ txid, vout }: { txid: string; vout: number }): string {
  return `${txid}:${vout}`;
}

/**
 * The amount becomes text because JSON has no bigint.
 */
export function toWireInput({ txid, vout, amount, address, path }: Utxo): WireInput {
  return { txid, vout, amount: String(amount), address, path };
}

/**
 * The answer leaves out `exposed`, which `utxosOf` gives to callers inside the service.
 */
export function getUtxos(service: Service, { wallet }: Member): WireUtxo[] {
  return utxosOf(service, wallet).map((utxo) => ({
    ...toWireInput(utxo),
    confirmations: utxo.confirmations,
    locked: utxo.locked,
  }));
}

export interface EthFunds {
  address: string;
  path: string;
  total: bigint;
  /** Nothing else can be spent. */
  confirmed: bigint;
  /** Promised to published proposals. */
  locked: bigint;
  /** The next free number. */
  nonce: number;
}

/**
 * Undefined before the wallet has made its address. What the proposal `exceptId` would spend isn't
 * locked.
 */
export function ethFundsOf(
  service: Service,
  wallet: Wallet,
  exceptId?: string,
): EthFunds | undefined {
  // The first address stands for the whole wallet, so funds at a second one wouldn't be counted.
  const [first] = pathsByAddress(service, wallet);
  if (!first) return undefined;
  const [address, path] = first;
  const { balance, confirmedBalance, nonce } = service.chains
    .ethereum(wallet.network)
    .account(address);
  // A proposal holds back its fee as well as its amount: one of 5000 with a fee of 200 locks 5200.
  const locked = openProposals(service, wallet.id)
    .filter(({ id }) => id !== exceptId)
    .reduce((sum, { payment }) => sum + BigInt(payment.amount) + BigInt(payment.fee), 0n);
  return { address, path, total: balance, confirmed: confirmedBalance, locked, nonce };
}

export function getBalance(service: Service, { wallet }: Member): WireBalance {
  // Until the wallet is complete it gets zeros without a look at the chain, and no `utxoCount`.
  if (wallet.status !== 'complete') return balanceOf(0n, 0n, 0n, 0n, []);
  if (wallet.coin === 'eth') {
    const funds = ethFundsOf(service, wallet);
    if (!funds) return balanceOf(0n, 0n, 0n, 0n, []);
    const { address, path, total, confirmed } = funds;
    // Someone who holds the key may have spent elsewhere what a proposal still claims.
    const locked = least(funds.locked, total);
    const byAddress = total > 0n ? [{ address, path, amount: String(total) }] : [];
    // Locked funds are capped by the confirmed ones too, which keeps both available amounts from
    // going below zero: with a total of 10, 4 of it confirmed and claims of 7, 3 are available and
    // 0 of the confirmed.
    return balanceOf(total, locked, confirmed, least(locked, confirmed), byAddress);
  }
  const funds = service.balances.listOf(service, wallet, () => fundsByAddress(service, wallet));
  // Not kept with the funds: a proposal can be published or removed without a change to the chain
  // or the addresses, by which a kept list is judged.
  const locked = lockedFunds(service, wallet);
  const balance = balanceOf(
    sumOf(funds),
    sumOf(locked),
    funds.reduce((sum, { confirmed }) => sum + confirmed, 0n),
    sumOf(locked.filter(({ height }) => height !== undefined)),
    funds.map(({ address, path, amount }) => ({ address, path, amount: String(amount) })),
  );
  return { ...balance, utxoCount: funds.reduce((sum, { utxoCount }) => sum + utxoCount, 0) };
}

function balanceOf(
  total: bigint,
  locked: bigint,
  confirmed: bigint,
  lockedConfirmed: bigint,
  byAddress: WireBalance['byAddress'],
): WireBalance {
  // Needs `locked` to be at most `total`, and `lockedConfirmed` at most `confirmed`, or the
  // available amounts turn negative.
  return {
    totalAmount: String(total),
    lockedAmount: String(locked),
    availableAmount: String(total - locked),
    totalConfirmedAmount: String(confirmed),
    lockedConfirmedAmount: String(lockedConfirmed),
    availableConfirmedAmount: String(confirmed - lockedConfirmed),
    byAddress,
  };
}

/** What an address of btc, bch or nvx holds. */
export interface AddressFunds {
  address: string;
  path: string;
  amount: bigint;
  confirmed: bigint;
  utxoCount: number;
}

function fundsByAddress(service: Service, wallet: Wallet): AddressFunds[] {
  // The chain is asked about the keys of this map, so the path of each address in its answer is
  // found here again.
  const paths = pathsByAddress(service, wallet);
  return service.chains
    .of(wallet.coin, wallet.network)
    .balances([...paths.keys()])
    .map(({ address, total, confirmed, outputs }) => ({
      address,
      path: paths.get(address)!,
      amount: total,
      confirmed,
      utxoCount: outputs,
    }));
}

/** What can be spent but is promised to published proposals. */
function lockedFunds(service: Service, { id, coin, network }: Wallet): ChainUnspent[] {
  const inputs = openProposals(service, id).flatMap(({ payment }) => payment.inputs);
  // An address may hold other outputs than the promised ones, so the chain's answer is filtered by
  // outpoint. An input that has been spent meanwhile isn't in that answer and no longer counts as
  // locked.
  const outpoints = new Set(inputs.map(outpointOf));
  return service.chains
    .of(coin, network)
    .unspent(inputs.map(({ address }) => address))
    .filter((output) => outpoints.has(outpointOf(output)));
}

export function sumOf(entries: readonly { amount: bigint }[]): bigint {
  return entries.reduce((sum, { amount }) => sum + amount, 0n);
}

function least(a: bigint, b: bigint): bigint {
  return a < b ? a : b;
}
