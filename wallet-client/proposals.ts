import type { HDKey } from '@scure/bip32';
import { equalBytes } from '@scure/btc-signer/utils.js';
import type { AddressSource } from './addresses/derive';
import { readExtendedKey } from './addresses/public-keys';
import { type Amount, toAmountText, toNumber } from './wire-amounts';
import { coins } from './coins';
import type { Credentials } from './credentials';
import { errors } from './errors';
import { memberOf, nameOf, readText, termsOf } from './members';
import { sealText } from './sealing';
import { isSignedBy } from './signing';
import { estimateSize, feeOf } from './transactions/fees';
import { buildProposal, checkInputs, proposalText, signProposal } from './transactions/proposal';
import type {
  AmountText,
  CoinCode,
  NetworkName,
  SealedText,
  WireAction,
  WireInput,
  WireProposal,
  WireProposalRequest,
} from './wire';

/** What the app asks for. Exactly one of `feeLevel`, `feePerKb`, and `inputs` with `fee`. */
export interface TxpRequest {
  outputs: { toAddress: string; amount: Amount; message?: string }[];
  feeLevel?: string;
  feePerKb?: Amount;
  /** As `getSendMaxInfo` gave them. */
  inputs?: WireInput[];
  fee?: Amount;
  message?: string;
  payProUrl?: string;
  excludeUnconfirmedUtxos?: boolean;
  dryRun?: boolean;
  data?: string;
  customData?: unknown;
}

export interface TxpAction extends WireAction {
  velkerName: string;
}

/** A payment on its way to the signatures that it needs. The app adds fields of its own. */
export interface Txp {
  id: string;
  walletId: string;
  coin: CoinCode;
  network: NetworkName;
  status: WireProposal['status'];
  outputs: { toAddress: string; amount: number; message?: string }[];
  amount: number;
  fee: number;
  feeLevel?: string;
  size: number;
  hasUnconfirmedInputs: boolean;
  message?: string;
  payProUrl?: string;
  customData?: unknown;
  creatorName: string;
  createdOn: number;
  requiredSignatures: number;
  actions: TxpAction[];
  txid?: string;
  broadcastedOn?: number;
  /** Absent when this member may remove the proposal now. */
  deleteLockTime?: number;
  /** What is signed: the fields above in exact amounts, and the wallet that it is paid from. */
  exact: { proposal: WireProposal; wallet: AddressSource };
}

export function sealMemo({ sharedEncryptingKey }: Credentials, text: string): SealedText {
  if (!sharedEncryptingKey) throw new errors.ERROR('The wallet has no key to seal a memo with');
  return sealText(sharedEncryptingKey, text);
}

/** Reads only what it needs: the app puts more into its requests. */
export function toWireRequest(credentials: Credentials, request: TxpRequest): WireProposalRequest {
  const { coin, sharedEncryptingKey } = credentials;
  const { outputs, feeLevel, feePerKb, inputs, fee, message, customData } = request;
  const seal = (text: string | undefined) => (text ? sealMemo(credentials, text) : undefined);
  const data = customData === undefined ? undefined : JSON.stringify(customData);
  return {
    outputs: outputs.map(({ toAddress, amount, message }) => ({
      toAddress: coin === 'bch' ? toAddress.replace(/^.*:/, '') : toAddress,
      amount: toAmountText(amount),
      message: seal(message),
    })),
    feeLevel,
    feePerKb: feePerKb === undefined ? undefined : toAmountText(feePerKb),
    inputs,
    fee: fee === undefined ? undefined : toAmountText(fee),
    message: seal(message),
    payProUrl: request.payProUrl || undefined,
    excludeUnconfirmedUtxos: request.excludeUnconfirmedUtxos,
    dryRun: request.dryRun,
    data: request.data || undefined,
    customData: data && sharedEncryptingKey ? sealText(sharedEncryptingKey, data) : data,
  };
}

/** Refuses a proposal that isn't what was asked for. */
export function checkAnswer(
  wallet: Credentials,
  request: WireProposalRequest,
  proposal: WireProposal,
): void {
  const isSame =
    textOf(request, request.data) === textOf(proposal, proposal.eth?.data) &&
    isFeeAgreed(wallet, request, proposal);
  if (!isSame) throw new errors.SERVER_COMPROMISED('The proposal differs from the request');
}

function textOf(
  { outputs, message, payProUrl, customData }: WireProposalRequest | WireProposal,
  data: string | undefined,
): string {
  const paid = outputs.map(({ toAddress, amount, message }) => [toAddress, amount, message]);
  return JSON.stringify([paid, message, payProUrl, customData, data]);
}

/** The fee of a level is the service's to say and the user's to approve. */
function isFeeAgreed(
  wallet: Credentials,
  { fee, feePerKb }: WireProposalRequest,
  { eth, inputs, outputs, fee: charged }: WireProposal,
): boolean {
  if (fee === undefined && feePerKb === undefined) return true;
  if (wallet.coin === 'eth' && feePerKb !== undefined) return eth?.gasPrice === feePerKb;
  const agreed = fee ?? highestFee(wallet, feePerKb!, inputs.length, outputs.length + 1);
  // Change that is too small to be an output is left to the fee.
  return BigInt(charged) <= BigInt(agreed) + coins[wallet.coin].dust;
}

/** What a transaction of btc, nvx or bch may cost at this rate, whomever it pays. */
export function highestFee(
  wallet: Credentials,
  feePerKb: AmountText,
  inputCount: number,
  outputCount: number,
): bigint {
  const outputs = Array<typeof LONGEST_OUTPUT>(outputCount).fill(LONGEST_OUTPUT);
  return feeOf(estimateSize(termsOf(wallet), inputCount, outputs), BigInt(feePerKb));
}

/** No address stands for a longer script. */
const LONGEST_OUTPUT = { script: new Uint8Array(34) };

/** Reads a published proposal, which its creator must have signed as it stands. */
export function toPublishedTxp(credentials: Credentials, proposal: WireProposal): Txp {
  const { requestPubKey = '' } = memberOf(credentials, proposal.creatorId) ?? {};
  if (!isSignedBy(requestPubKey, proposalText(proposal), proposal.signature ?? '')) {
    throw new errors.SERVER_COMPROMISED('A proposal was altered');
  }
  return toTxp(credentials, proposal);
}

export function toTxp(credentials: Credentials, proposal: WireProposal): Txp {
  const { walletId, coin, network, sharedEncryptingKey } = credentials;
  const isOurs =
    proposal.walletId === walletId && proposal.coin === coin && proposal.network === network;
  if (!isOurs) throw new errors.SERVER_COMPROMISED('The proposal is of another wallet');
  return {
    id: proposal.id,
    walletId,
    coin,
    network,
    status: proposal.status,
    outputs: proposal.outputs.map(({ toAddress, amount, message }) => ({
      toAddress,
      amount: toNumber(amount),
      message: readText(sharedEncryptingKey, message),
    })),
    amount: toNumber(sumOf(proposal.outputs)),
    fee: toNumber(proposal.fee),
    feeLevel: proposal.feeLevel,
    size: proposal.size,
    hasUnconfirmedInputs: proposal.hasUnconfirmedInputs,
    message: readText(sharedEncryptingKey, proposal.message),
    payProUrl: proposal.payProUrl,
    customData: readCustomData(sharedEncryptingKey, proposal.customData),
    creatorName: nameOf(credentials, proposal.creatorId),
    createdOn: proposal.createdOn,
    requiredSignatures: proposal.requiredSignatures,
    actions: toActions(credentials, proposal.actions),
    txid: proposal.txid,
    broadcastedOn: proposal.broadcastedOn,
    deleteLockTime: proposal.deleteLockTime,
    exact: { proposal, wallet: addressSourceOf(credentials) },
  };
}

function sumOf(outputs: WireProposal['outputs']): string {
  return String(outputs.reduce((sum, { amount }) => sum + BigInt(amount), 0n));
}

/** Without the secrets of the credentials: proposals are handed around. */
function addressSourceOf({ coin, network, m, addressType, publicKeyRing }: Credentials) {
  if (m === undefined) throw new errors.WALLET_NOT_COMPLETE();
  return {
    coin,
    network,
    m,
    addressType,
    publicKeyRing: publicKeyRing.map(({ xPubKey }) => ({ xPubKey })),
  };
}

export function toActions(credentials: Credentials, actions: WireAction[]): TxpAction[] {
  return actions.map(({ type, velkerId, createdOn }) => ({
    type,
    velkerId,
    velkerName: nameOf(credentials, velkerId),
    createdOn,
  }));
}

/** A wallet without a shared key leaves the app's data open. */
export function readCustomData(key: string | undefined, data: string | undefined): unknown {
  try {
    return data && JSON.parse(readText(key, data) ?? data);
  } catch {
    return undefined;
  }
}

/** What the app shows, in exact amounts. Only this is published and signed. */
export function approvedPayment({ outputs, fee, exact }: Txp): Txp['exact'] {
  const { proposal } = exact;
  const isShown =
    fee === toNumber(proposal.fee) &&
    outputs.length === proposal.outputs.length &&
    proposal.outputs.every(
      ({ toAddress, amount }, index) =>
        outputs[index].toAddress === toAddress && outputs[index].amount === toNumber(amount),
    );
  if (!isShown) throw new errors.COULD_NOT_BUILD_TRANSACTION('The payment was changed');
  return exact;
}

/** Signs with the private key of the account that is a member. Gives what `pushSignatures` takes. */
export function signTxp(accounts: HDKey[], txp: Txp): string[] {
  const { proposal, wallet } = approvedPayment(txp);
  const members = wallet.publicKeyRing.map(({ xPubKey }) => readExtendedKey(xPubKey).publicKey!);
  const account = accounts.find(({ publicKey }) =>
    members.some((member) => equalBytes(member, publicKey!)),
  );
  if (!account) throw new errors.MISSING_PRIVATE_KEY('The key is of another wallet');
  checkInputs(wallet, proposal);
  return signProposal(buildProposal(wallet, proposal), account);
}
