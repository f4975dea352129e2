import { toNumber } from './wire-amounts';
import { areMembersKnown, type Credentials } from './credentials';
import { invitationCode, isInvitable } from './invitation';
import { nameOf, readText } from './members';
import { readCustomData, toActions, toPublishedTxp, type Txp, type TxpAction } from './proposals';
import type {
  WireBalance,
  WireFeeLevel,
  WireHistoryEntry,
  WireInput,
  WireNote,
  WireNotification,
  WirePreferences,
  WireSendMaxInfo,
  WireServerMessage,
  WireStatus,
  WireUtxo,
  WireWallet,
} from './wire';

/** The service's records as the app reads them: amounts as numbers, shared texts opened. */

export interface Balance {
  totalAmount: number;
  lockedAmount: number;
  availableAmount: number;
  totalConfirmedAmount: number;
  lockedConfirmedAmount: number;
  availableConfirmedAmount: number;
  /** Addresses with funds only. None as long as the members aren't known. */
  byAddress: { address: string; path: string; amount: number }[];
  /** How many `getUtxos` would give. Missing for eth and if the service doesn't tell. */
  utxoCount?: number;
}

export function toBalance(credentials: Credentials, balance: WireBalance): Balance {
  return {
    totalAmount: toNumber(balance.totalAmount),
    lockedAmount: toNumber(balance.lockedAmount),
    availableAmount: toNumber(balance.availableAmount),
    totalConfirmedAmount: toNumber(balance.totalConfirmedAmount),
    lockedConfirmedAmount: toNumber(balance.lockedConfirmedAmount),
    availableConfirmedAmount: toNumber(balance.availableConfirmedAmount),
    byAddress: (areMembersKnown(credentials) ? balance.byAddress : []).map(
      ({ address, path, amount }) => ({ address, path, amount: toNumber(amount) }),
    ),
    utxoCount: balance.utxoCount,
  };
}

export interface Utxo {
  txid: string;
  vout: number;
  satoshis: number;
  address: string;
  path: string;
  confirmations: number;
  locked: boolean;
}

/** Field by field: a wallet can have thousands, and copying them as they are takes far longer. */
export function toUtxo(utxo: WireUtxo): Utxo {
  const { txid, vout, amount, address, path, confirmations, locked } = utxo;
  return { txid, vout, satoshis: toNumber(amount), address, path, confirmations, locked };
}

/** Shared by all members. */
export interface TxNote {
  txid: string;
  body: string;
  editedByName: string;
  editedOn: number;
}

export function toNote(
  credentials: Credentials,
  { txid, body, editedBy, editedOn }: WireNote,
): TxNote {
  return {
    txid,
    body: readText(credentials.sharedEncryptingKey, body) ?? '',
    editedByName: nameOf(credentials, editedBy),
    editedOn,
  };
}

export interface HistoryEntry {
  txid: string;
  /** `invalid` once another transaction took its place, `failed` if its recipient took no payment. */
  action: WireHistoryEntry['action'];
  amount: number;
  fees: number;
  /** Recipients without the change; of a received payment the wallet's own outputs. */
  outputs: { toAddress: string; address: string; amount: number; message?: string }[];
  addressTo?: string;
  time: number;
  confirmations: number;
  size: number;
  lowFees?: boolean;
  note?: TxNote;
  /** From the proposal that made the transaction. */
  message?: string;
  customData?: unknown;
  payProUrl?: string;
  creatorName?: string;
  createdOn?: number;
  actions?: TxpAction[];
}

export function toHistoryEntry(credentials: Credentials, entry: WireHistoryEntry): HistoryEntry {
  const { txid, action, time, confirmations, size, lowFees, proposal, note } = entry;
  const key = credentials.sharedEncryptingKey;
  return {
    txid,
    action,
    amount: toNumber(entry.amount),
    fees: toNumber(entry.fees),
    outputs: entry.outputs.map(({ address, amount, message }) => ({
      toAddress: address,
      address,
      amount: toNumber(amount),
      message: readText(key, message),
    })),
    addressTo: entry.outputs[0]?.address,
    time,
    confirmations,
    size,
    ...(lowFees && { lowFees }),
    ...(note && { note: toNote(credentials, note) }),
    ...(proposal && {
      message: readText(key, proposal.message),
      customData: readCustomData(key, proposal.customData),
      payProUrl: proposal.payProUrl,
      creatorName: nameOf(credentials, proposal.creatorId),
      createdOn: proposal.createdOn,
      actions: toActions(credentials, proposal.actions),
    }),
  };
}

export interface FeeLevel {
  level: WireFeeLevel['level'];
  feePerKb: number;
  nbBlocks: number;
}

export function toFeeLevel({ level, feePerKb, nbBlocks }: WireFeeLevel): FeeLevel {
  return { level, feePerKb: toNumber(feePerKb), nbBlocks };
}

export interface SendMaxInfo {
  /** 0 when the fee takes it all. */
  amount: number;
  fee: number;
  /** To hand back to `createTxProposal`. */
  inputs: WireInput[];
  utxosBelowFee: number;
  amountBelowFee: number;
  utxosAboveMaxSize: number;
  amountAboveMaxSize: number;
  /** To the last base unit, so that nothing is left behind. */
  exact: Pick<WireSendMaxInfo, 'amount' | 'fee'>;
}

export function toSendMaxInfo(info: WireSendMaxInfo): SendMaxInfo {
  const { amount, fee } = info;
  return {
    ...info,
    exact: { amount, fee },
    amount: toNumber(amount),
    fee: toNumber(fee),
    amountBelowFee: toNumber(info.amountBelowFee),
    amountAboveMaxSize: toNumber(info.amountAboveMaxSize),
  };
}

export interface Status {
  wallet: {
    status: WireWallet['status'];
    velkers: { id: string; name: string }[];
    /** The invitation code of a shared wallet. */
    secret?: string;
    singleAddress: boolean;
    /** `running` while the service looks for addresses and funds. */
    scanStatus: WireStatus['wallet']['scanStatus'];
  };
  balance: Balance;
  /** Published and not finished. */
  pendingTxps: Txp[];
  preferences: WirePreferences;
  serverMessages: WireServerMessage[];
}

export function toStatus(credentials: Credentials, status: WireStatus): Status {
  const { wallet, balance, pendingTxps, preferences, serverMessages } = status;
  const { coin, network, walletPrivKey, sharedEncryptingKey } = credentials;
  return {
    wallet: {
      status: wallet.status,
      velkers: wallet.velkers.map(({ id, name }) => ({
        id,
        name: readText(sharedEncryptingKey, name) ?? '',
      })),
      secret:
        wallet.n > 1 && wallet.status !== 'ended' && walletPrivKey && isInvitable(wallet.id)
          ? invitationCode({ walletId: wallet.id, coin, network, walletPrivKey })
          : undefined,
      singleAddress: wallet.singleAddress,
      scanStatus: wallet.scanStatus,
    },
    balance: toBalance(credentials, balance),
    pendingTxps: pendingTxps.map((proposal) => toPublishedTxp(credentials, proposal)),
    preferences,
    serverMessages,
  };
}

/** `creatorId` is the member that caused it, where one did. */
export type Notification = WireNotification;

export function toNotification(notification: WireNotification): Notification {
  const { amount } = notification.data;
  if (typeof amount !== 'string') return notification;
  return { ...notification, data: { ...notification.data, amount: toNumber(amount) } };
}
