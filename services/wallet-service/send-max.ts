/*
 * Works out the most that a wallet can pay to one recipient once the fee is taken off. For coins
 * with outputs, the free ones are sorted by value and split in three: those to spend, those that
 * cost more than they bring, and those that no longer fit into one transaction. A wallet of eth
 * has no outputs to choose from, so there the balance less the price of gas decides.
 */
import { estimateSize, feeOf, mostInputs } from '../../wallet-client/transactions/fees';
import type { MemberOperations } from '../../wallet-client/wire';
import { addressAt, RECEIVE } from './addresses';
import { feeRateOf } from './fee-levels';
import { ethFundsOf, sumOf, toWireInput, utxosOf } from './funds';
import { gasOf } from './payments';
import type { Member, Service } from './service';
import { requireComplete, type Wallet } from './wallets';

type Request = MemberOperations['getSendMaxInfo']['request'];
type SendMaxInfo = MemberOperations['getSendMaxInfo']['answer'];

/** The recipient isn't known yet, so the fee must do for the longest form of address. */
const OUTPUTS = [{ script: new Uint8Array(34) }];

/** The most that the wallet can pay at this rate. An `amount` of 0: the fee takes it all. */
export function getSendMaxInfo(
  service: Service,
  { wallet }: Member,
  request: Request,
): SendMaxInfo {
  requireComplete(wallet);
  const rate = feeRateOf(service, wallet, request);
  if (wallet.coin === 'eth') return ethSendMax(service, wallet, request, rate);

  const feeFor = (inputCount: number) => feeOf(estimateSize(wallet, inputCount, OUTPUTS), rate);
  // What all transactions share cancels out, leaving the price of one more input. With fees of
  // 1900 for one and 3400 for two, an output must hold more than 1500 to be worth spending.
  const inputFee = feeFor(2) - feeFor(1);
  // The largest come first, and both slices below rely on that order.
  const free = utxosOf(service, wallet)
    .filter(({ locked }) => !locked)
    .filter(({ confirmations }) => confirmations > 0 || !request.excludeUnconfirmedUtxos)
    .sort((a, b) => Number(b.amount - a.amount));
  const worthy = free.filter(({ amount }) => amount > inputFee);
  // As the order is descending, the worthy ones are the head of the list: with 3 worthy out of 5,
  // the last 2 are left.
  const belowFee = free.slice(worthy.length);
  const most = mostInputs(wallet, OUTPUTS);
  const inputs = worthy.slice(0, most);
  const aboveMaxSize = worthy.slice(most);

  const fee = feeFor(inputs.length);
  // This can fall below zero, for instance without inputs. The answer then gives an amount of 0
  // but still the whole fee.
  const amount = sumOf(inputs) - fee;
  return {
    amount: String(amount > 0n ? amount : 0n),
    fee: String(fee),
    inputs: inputs.map(toWireInput),
    utxosBelowFee: belowFee.length,
    amountBelowFee: String(sumOf(belowFee)),
    utxosAboveMaxSize: aboveMaxSize.length,
    amountAboveMaxSize: String(sumOf(aboveMaxSize)),
  };
}

function ethSendMax(
  service: Service,
  wallet: Wallet,
  { toAddress, data }: Request,
  gasPrice: bigint,
): SendMaxInfo {
  const funds = ethFundsOf(service, wallet);
  // Unknown funds, or locked ones that reach the confirmed, count as nothing free instead of a
  // negative sum.
  const free = funds && funds.confirmed > funds.locked ? funds.confirmed - funds.locked : 0n;
  // Until the recipient is known, it counts as a person: programs take more gas.
  const to = toAddress ?? addressAt(wallet, RECEIVE, 0);
  // Gas is reckoned for the whole free sum, as the final amount depends on this fee.
  const fee = gasPrice * gasOf(service, wallet, { to, amount: free, data });
  const amount = free - fee;
  return {
    amount: String(amount > 0n ? amount : 0n),
    fee: String(fee),
    inputs: [],
    utxosBelowFee: 0,
    amountBelowFee: '0',
    utxosAboveMaxSize: 0,
    amountAboveMaxSize: '0',
  };
}
