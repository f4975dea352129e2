/*
 * Turns a payment request into a priced, funded proposal, or refuses it with the error code that
 * the app acts on. A request is first checked for its fee choice and outputs, then planned by
 * coin: bitcoin selects coins and change, while eth works from one account with a number and gas.
 * A new proposal is stored as temporary unless it is a dry run. The same planning serves renewal,
 * and later checks catch eth payments that the chain has overtaken.
 */
import { randomUUID } from 'node:crypto';
import { isAddress, outputScript } from '../../wallet-client/addresses/codec';
import { coins, networkNames } from '../../wallet-client/coins';
import { errors } from '../../wallet-client/errors';
import { estimateSize, feeOf, LARGEST_TRANSACTION } from '../../wallet-client/transactions/fees';
import { requestOf } from '../../wallet-client/transactions/proposal';
import type { MemberOperations, WireProposal } from '../../wallet-client/wire';
import { ChainError } from '../chains/chain';
import { nextChangeAddress } from './addresses';
import { selectInputs, type Selection, settle } from './coin-selection';
import { feeRateOf } from './fee-levels';
import { ethFundsOf, outpointOf, sumOf, toWireInput, type Utxo, utxosOf } from './funds';
import {
  insertProposal,
  openProposals,
  type Payment,
  type Proposal,
  toWireProposal,
} from './proposal-store';
import { type Member, type Service, secondsNow } from './service';
import { requireComplete, type Wallet } from './wallets';

type Request = MemberOperations['createTxProposal']['request'];

/**
 * The checks that need no funds run first. The plan is made before anything is stored, so a
 * payment that can't be funded leaves no proposal behind.
 */
export function createTxProposal(
  service: Service,
  member: Member,
  { dryRun = false, ...request }: Request,
): WireProposal {
  const { wallet } = member;
  requireComplete(wallet);
  checkFeeChoice(request);
  checkOutputs(wallet, request);
  // A dry run stores nothing and can't compete for a number, so it may be priced while a signed
  // payment still waits.
  if (!dryRun) requireSettled(service, wallet);
  const proposal: Proposal = {
    id: randomUUID(),
    walletId: wallet.id,
    creatorId: member.id,
    createdOn: secondsNow(service),
    status: 'temporary',
    payment: plan(service, wallet, request),
    actions: [],
  };
  if (!dryRun) insertProposal(service, proposal);
  return toWireProposal(service, member, proposal);
}

/**
 * The same payment, with the funds, the number and the fee of now. `replaced` is the proposal that
 * asks for it.
 */
export function planAnew(service: Service, wallet: Wallet, replaced: Proposal): Payment {
  requireSettled(service, wallet);
  // The id goes along so that the eth funds are worked out with the replaced proposal in view.
  // Otherwise a renewal could be refused for what it locks itself.
  return plan(service, wallet, requestOf(replaced.payment), replaced.id);
}

function plan(service: Service, wallet: Wallet, request: Request, replacedId?: string): Payment {
  return wallet.coin === 'eth'
    ? planEthereum(service, wallet, request, replacedId)
    : planBitcoin(service, wallet, request);
}

/**
 * A signed eth payment has the next number until it is sent or deleted. Another one signed before that
 * would get the same, and only one of them could be made.
 */
function requireSettled(service: Service, { id, coin }: Wallet): void {
  // Accepted means signed but not yet sent. Merely published proposals don't block, as they can be
  // renewed with a later number.
  const isUnsent = ({ status }: Proposal) => status === 'accepted';
  if (coin === 'eth' && openProposals(service, id).some(isUnsent)) {
    throw new errors.EARLIER_TX_UNSENT();
  }
}

/**
 * Exactly one way to set the fee is allowed, and inputs come only with a fixed fee. Inputs with
 * fee pass. Inputs with feeLevel fail, because one of inputs and fee is then missing, and so does
 * feeLevel with feePerKb.
 */
function checkFeeChoice({ feeLevel, feePerKb, inputs, fee }: Request): void {
  const choices = [feeLevel, feePerKb, fee].filter((choice) => choice !== undefined);
  if (choices.length !== 1 || (fee === undefined) !== (inputs === undefined)) {
    throw new errors.BAD_RESPONSE_CODE('expected feeLevel, feePerKb, or inputs with fee');
  }
}

function checkOutputs({ coin, network }: Wallet, { outputs, data }: Request): void {
  if (outputs.length === 0) throw new errors.BAD_RESPONSE_CODE('outputs: expected at least one');
  for (const { toAddress, amount } of outputs) {
    if (!isAddress(coin, network, toAddress)) {
      // Tells an address that is valid on another network from one that is valid nowhere, so that
      // the user learns which mistake it is.
      const isElsewhere = networkNames.some((name) => isAddress(coin, name, toAddress));
      throw new errors[isElsewhere ? 'INCORRECT_ADDRESS_NETWORK' : 'INVALID_ADDRESS']();
    }
    // A plain eth payment must move at least 1 wei. With data, the coin's own limit applies
    // instead.
    const least = coin === 'eth' && data === undefined ? 1n : coins[coin].dust;
    if (BigInt(amount) < least) throw new errors.DUST_AMOUNT();
  }
}

/** Refuses a fee that is too low now, rather than when everyone has signed. */
function checkFeeRate(fee: bigint, least: bigint): void {
  if (fee < least) throw new errors.FEE_TOO_LOW();
}

function commonPart(request: Request, amount: bigint) {
  const { outputs, feeLevel, feePerKb, message, payProUrl, customData } = request;
  return {
    outputs,
    amount: String(amount),
    feeLevel,
    feePerKb,
    message,
    payProUrl: payProUrl || undefined,
    customData,
    excludeUnconfirmedUtxos: request.excludeUnconfirmedUtxos ?? false,
  };
}

function planBitcoin(service: Service, wallet: Wallet, request: Request): Payment {
  const { coin, network } = wallet;
  const amount = request.outputs.reduce((sum, output) => sum + BigInt(output.amount), 0n);
  const changeAddress = nextChangeAddress(service, wallet, openProposals(service, wallet.id));
  const paid = request.outputs.map(({ toAddress }) => ({
    script: outputScript(coin, network, toAddress),
  }));
  const withChange = [...paid, { script: outputScript(coin, network, changeAddress.address) }];
  // Change adds an output and thereby to the fee, so each size is estimated for a given input
  // count, with or without it.
  const sizeOf = (inputCount: number, hasChange: boolean) =>
    estimateSize(wallet, inputCount, hasChange ? withChange : paid);

  const selection =
    request.inputs !== undefined
      ? takeInputs(service, wallet, request, amount)
      : chooseInputs(service, wallet, request, amount, sizeOf);
  const { inputs, fee, change } = selection;
  const size = sizeOf(inputs.length, change > 0n);
  if (size > LARGEST_TRANSACTION) {
    throw new errors.COULD_NOT_BUILD_TRANSACTION('The payment needs too many inputs');
  }
  // The size serves as the least fee, at 1 satoshi a byte: a transaction of 250 bytes needs at
  // least 250.
  checkFeeRate(fee, BigInt(size));
  return {
    ...commonPart(request, amount),
    fee: String(fee),
    inputs: inputs.map(toWireInput),
    ...(change > 0n && { change: { ...changeAddress, amount: String(change) } }),
    hasUnconfirmedInputs: inputs.some(({ confirmations }) => confirmations === 0),
    size,
  };
}

/** Send max names its inputs and the fee: what neither the payment nor the fee takes comes back. */
function takeInputs(service: Service, wallet: Wallet, request: Request, amount: bigint): Selection {
  const utxos = new Map(utxosOf(service, wallet).map((utxo) => [outpointOf(utxo), utxo]));
  // A set, so that an input named twice counts once and can't inflate the sum.
  const wanted = new Set(request.inputs!.map(outpointOf));
  const inputs = Array.from(wanted, (outpoint) => {
    const utxo = utxos.get(outpoint);
    // An input that isn't among the wallet's coins now, such as one spent since send max was
    // asked, counts as missing funds.
    if (!utxo) throw new errors.INSUFFICIENT_FUNDS();
    if (utxo.locked) throw new errors.LOCKED_FUNDS();
    return utxo;
  });
  const fee = BigInt(request.fee!);
  if (sumOf(inputs) < amount) throw new errors.INSUFFICIENT_FUNDS();
  if (sumOf(inputs) < amount + fee) throw new errors.INSUFFICIENT_FUNDS_FOR_FEE();
  // The fee is the same with or without change. From an input of 100000000, a payment of 5000 and
  // a fee of 1500 leave 99993500.
  return settle(inputs, amount, () => fee, coins[wallet.coin].dust);
}

function chooseInputs(
  service: Service,
  wallet: Wallet,
  request: Request,
  amount: bigint,
  sizeOf: (inputCount: number, hasChange: boolean) => number,
): Selection {
  const rate = feeRateOf(service, wallet, request);
  const select = (utxos: Utxo[]) =>
    selectInputs(
      utxos,
      amount,
      (inputCount, hasChange) => feeOf(sizeOf(inputCount, hasChange), rate),
      coins[wallet.coin].dust,
    );
  const all = utxosOf(service, wallet);
  const confirmed = all.filter(({ confirmations }) => confirmations > 0);
  const allowed = request.excludeUnconfirmedUtxos ? confirmed : all;
  const isFree = ({ locked }: Utxo) => !locked;

  // Confirmed coins are tried alone first. Unconfirmed ones join only if those don't suffice and
  // the request allows them.
  const selection = select(confirmed.filter(isFree)) ?? select(allowed.filter(isFree));
  if (selection) return selection;
  // From here on only the reason is sought. If the payment works once locks are ignored, another
  // proposal is in the way.
  if (select(allowed)) throw new errors.LOCKED_FUNDS();
  // Where unconfirmed funds would do, the app offers to use them when it reads this code.
  if (sumOf(allowed) < amount || select(all)) throw new errors.INSUFFICIENT_FUNDS();
  // The amount is covered but the fee isn't, even with every coin: two coins of 1 BTC can't pay 2
  // BTC.
  throw new errors.INSUFFICIENT_FUNDS_FOR_FEE();
}

function planEthereum(
  service: Service,
  wallet: Wallet,
  request: Request,
  replacedId?: string,
): Payment {
  if (request.outputs.length !== 1) {
    throw new errors.COULD_NOT_BUILD_TRANSACTION('An eth payment has one recipient');
  }
  const [{ toAddress: to, amount: value }] = request.outputs;
  const { data } = request;
  const amount = BigInt(value);
  // Comes before the funds are checked, since the fee depends on the gas and so on the recipient
  // and the data.
  const gas = gasOf(service, wallet, { to, amount, data });
  // A fixed fee is turned back into a price by whole division, so the final fee may be slightly
  // lower. With 21000 gas, 210005 gives a price of 10 and a fee of 210000.
  const gasPrice =
    request.fee !== undefined ? BigInt(request.fee) / gas : feeRateOf(service, wallet, request);
  const fee = gasPrice * gas;
  checkFeeRate(gasPrice, service.chains.ethereum(wallet.network).gasPrice());

  const funds = ethFundsOf(service, wallet, replacedId);
  // The order decides the code: first the amount against all funds, then the fee, then confirmed
  // funds, then what other proposals lock. With 3 ether confirmed and 2 of them locked, paying 1
  // plus the fee ends at LOCKED_FUNDS.
  if (!funds || funds.total < amount) throw new errors.INSUFFICIENT_FUNDS();
  if (funds.total < amount + fee) throw new errors.INSUFFICIENT_FUNDS_FOR_FEE();
  if (funds.confirmed < amount + fee) throw new errors.INSUFFICIENT_FUNDS();
  if (funds.confirmed < amount + fee + funds.locked) throw new errors.LOCKED_FUNDS();
  const { address: from, nonce } = funds;
  return {
    ...commonPart(request, amount),
    fee: String(fee),
    inputs: [],
    eth: { from, nonce, gasPrice: String(gasPrice), gasLimit: Number(gas), data },
    hasUnconfirmedInputs: false,
    size: 0,
  };
}

/** The gas that an eth payment takes. */
export function gasOf(
  service: Service,
  { network }: Wallet,
  payment: { to: string; amount: bigint; data?: string },
): bigint {
  // Checked here as well, because getEstimateGas comes without the output checks of a proposal.
  if (!isAddress('eth', network, payment.to)) throw new errors.INVALID_ADDRESS();
  try {
    return service.chains.ethereum(network).estimateGas(payment);
  } catch (error) {
    // Only the chain's own refusal becomes PAYMENT_REFUSED. Other failures pass through unchanged,
    // so that a fault isn't mistaken for a refusing recipient.
    if (!(error instanceof ChainError)) throw error;
    throw new errors.PAYMENT_REFUSED();
  }
}

/** A signed eth payment that was left lying may come too late. */
export function requireTimely(service: Service, { network }: Wallet, { eth }: Payment): void {
  if (!eth) return;
  const chain = service.chains.ethereum(network);
  // The account's nonce is the next free number. If it is 1 and the payment has 0, another payment
  // took its place. Equal numbers are fine.
  if (chain.account(eth.from).nonce > eth.nonce) throw new errors.TX_REPLACED();
  checkFeeRate(BigInt(eth.gasPrice), chain.gasPrice());
}

/**
 * Looks at neither balance nor price, so it answers for an empty wallet too, unless the chain
 * refuses. Without a value the call is estimated as moving nothing.
 */
export function getEstimateGas(
  service: Service,
  { wallet }: Member,
  { to, value = '0', data }: MemberOperations['getEstimateGas']['request'],
): MemberOperations['getEstimateGas']['answer'] {
  return { gas: Number(gasOf(service, wallet, { to, amount: BigInt(value), data })) };
}
