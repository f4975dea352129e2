/** What the wallet client and the wallet service say to each other. PROTOCOL.md tells how. */

export type CoinCode = 'btc' | 'bch' | 'nvx' | 'eth';
export type NetworkName = 'livenet' | 'testnet';

/** P2SH pays to the m-of-n script of the members' keys, in sorted order. Always P2PKH for eth. */
export type AddressType = 'P2PKH' | 'P2SH';

/** A whole number of base units in decimal digits, as ETH amounts pass what a float holds. */
export type AmountText = string;

/** A text that members share, sealed with the wallet's shared key. */
export type SealedText = string;

export interface WireVelker {
  id: string;
  name: SealedText;
  xPubKey: string;
  requestPubKey: string;
  /** By the wallet's private key, over what `velkerText` gives: the member and what it agreed to. */
  signature: string;
  /** By the account's own key, over what `proveRequestKey` tells. Others can't give it. */
  proof?: string;
  /** What only this member can open: the wallet's private key, for the day its phrase is restored. */
  personal?: string;
  /** The same from another member, who registered this one. The two of them can open it. */
  handedKey?: string;
}

export interface WireWallet {
  id: string;
  name: SealedText;
  coin: CoinCode;
  network: NetworkName;
  m: number;
  n: number;
  addressType: AddressType;
  singleAddress: boolean;
  /** Public half of the wallet's private key, in hex. */
  pubKey: string;
  /** By the wallet's private key, over all that its members agree on. */
  termsSignature: string;
  createdOn: number;
  /** `ended` once its creator has left it incomplete: nobody can join it any more. */
  status: 'pending' | 'complete' | 'ended';
  /** In the order of joining. */
  velkers: WireVelker[];
}

export interface WireAddress {
  /** Without scheme; the cash form for bch. */
  address: string;
  /** Below the root path: m/0/i receives, m/1/i takes change. */
  path: string;
  createdOn: number;
}

export interface WireBalance {
  totalAmount: AmountText;
  lockedAmount: AmountText;
  availableAmount: AmountText;
  totalConfirmedAmount: AmountText;
  lockedConfirmedAmount: AmountText;
  availableConfirmedAmount: AmountText;
  byAddress: { address: string; path: string; amount: AmountText }[];
  /** Unspent outputs, for clients that needn't fetch them. Earlier services don't tell. */
  utxoCount?: number;
}

export interface WireInput {
  txid: string;
  vout: number;
  amount: AmountText;
  address: string;
  path: string;
}

export interface WireUtxo extends WireInput {
  confirmations: number;
  locked: boolean;
}

export interface WireAction {
  type: 'accept' | 'reject';
  velkerId: string;
  createdOn: number;
}

/** What is asked of the service. Exactly one of `feeLevel`, `feePerKb` and `inputs` with `fee`. */
export interface WireProposalRequest {
  outputs: { toAddress: string; amount: AmountText; message?: SealedText }[];
  feeLevel?: string;
  feePerKb?: AmountText;
  inputs?: WireInput[];
  fee?: AmountText;
  message?: SealedText;
  payProUrl?: string;
  excludeUnconfirmedUtxos?: boolean;
  dryRun?: boolean;
  /** Call data of an eth transaction, in hex. */
  data?: string;
  /** A record of the app's, as JSON text, sealed where the wallet has a shared key. */
  customData?: string;
}

export interface WireProposal {
  id: string;
  walletId: string;
  coin: CoinCode;
  network: NetworkName;
  creatorId: string;
  createdOn: number;
  status: 'temporary' | 'pending' | 'accepted' | 'rejected' | 'broadcasted';
  outputs: { toAddress: string; amount: AmountText; message?: SealedText }[];
  /** Sum of the outputs. */
  amount: AmountText;
  fee: AmountText;
  feeLevel?: string;
  feePerKb?: AmountText;
  /** Empty for eth. The transaction orders inputs and outputs by BIP 69. */
  inputs: WireInput[];
  /** The transactions that the inputs come from, in hex, each once. */
  previousTxs: string[];
  change?: { address: string; path: string; amount: AmountText };
  /** Only for eth. */
  eth?: { from: string; nonce: number; gasPrice: AmountText; gasLimit: number; data?: string };
  message?: SealedText;
  payProUrl?: string;
  customData?: string;
  excludeUnconfirmedUtxos: boolean;
  hasUnconfirmedInputs: boolean;
  size: number;
  requiredSignatures: number;
  actions: WireAction[];
  /** By the creator's request key, over what `proposalText` gives. Set when published. */
  signature?: string;
  txid?: string;
  broadcastedOn?: number;
  /** Until then (seconds) the asking member can't remove it. */
  deleteLockTime?: number;
}

export interface WireHistoryEntry {
  txid: string;
  /**
   * `invalid` once another transaction took its place. `failed` when the recipient, a program, took no
   * payment: the fee is gone.
   */
  action: 'sent' | 'received' | 'moved' | 'invalid' | 'failed';
  amount: AmountText;
  fees: AmountText;
  time: number;
  confirmations: number;
  size: number;
  /** Recipients without the change; of a received payment the wallet's own outputs. */
  outputs: { address: string; amount: AmountText; message?: SealedText }[];
  /** It waits: it offers too little for now, or is one of eth that can't be made yet. */
  lowFees?: boolean;
  /** From the proposal that made the transaction. */
  proposal?: Pick<
    WireProposal,
    'message' | 'customData' | 'creatorId' | 'createdOn' | 'actions' | 'payProUrl'
  >;
  note?: WireNote;
}

export interface WireNote {
  txid: string;
  body: SealedText;
  editedBy: string;
  editedOn: number;
}

export interface WirePreferences {
  email?: string | null;
  language?: string;
  unit?: string;
}

export interface WireServerMessage {
  id: string;
  priority: number;
  app?: string;
  dismissible?: boolean;
  category?: 'critical' | 'info';
  title?: string;
  body?: string;
  link?: string;
  linkText?: string;
}

export interface WireStatus {
  wallet: WireWallet & { scanStatus: 'running' | 'success' | 'error' | null };
  balance: WireBalance;
  /** Published and not finished. */
  pendingTxps: WireProposal[];
  preferences: WirePreferences;
  serverMessages: WireServerMessage[];
}

export interface WireNotification {
  /** Digits of a fixed length, so that a later one is also the greater text. */
  id: string;
  type: string;
  createdOn: number;
  creatorId?: string;
  data: { network: NetworkName; coin: CoinCode; creatorId?: string; [field: string]: unknown };
}

export interface WireFeeLevel {
  level: 'urgent' | 'priority' | 'normal' | 'economy' | 'superEconomy';
  /** Base units per 1000 bytes; the gas price for eth. */
  feePerKb: AmountText;
  nbBlocks: number;
}

export interface WireSendMaxInfo {
  amount: AmountText;
  fee: AmountText;
  inputs: WireInput[];
  utxosBelowFee: number;
  amountBelowFee: AmountText;
  utxosAboveMaxSize: number;
  amountAboveMaxSize: AmountText;
}

type Nothing = Record<string, never>;

/** Anyone may ask these. */
export interface OpenOperations {
  /** Registers a wallet with its first member. */
  createWallet: {
    request: Pick<
      WireWallet,
      | 'id'
      | 'name'
      | 'coin'
      | 'network'
      | 'm'
      | 'n'
      | 'addressType'
      | 'singleAddress'
      | 'pubKey'
      | 'termsSignature'
    > & {
      velker: WireVelker;
      /** Of a wallet that the service has lost: all are there with it, or it isn't made. */
      others?: WireVelker[];
    };
    answer: WireWallet;
  };
  joinWallet: { request: { walletId: string; velker: WireVelker }; answer: WireWallet };
  /** What someone who holds an invitation needs to join: no members, no sealed texts but the name. */
  getInvitation: {
    request: { walletId: string };
    answer: Omit<WireWallet, 'velkers'>;
  };
  /** Which of these members exist. Each signature is by the member's request key over `text`. */
  findVelkers: {
    request: { text: string; velkers: { id: string; signature: string }[] };
    /** `n` is that of the member's wallet. */
    answer: { id: string; n: number }[];
  };
  getFeeLevels: { request: { coin: CoinCode; network: NetworkName }; answer: WireFeeLevel[] };
  /** Funds of any address, also of one that belongs to no wallet. */
  getAddressFunds: {
    request: { coin: CoinCode; network: NetworkName; address: string };
    answer: {
      amount: AmountText;
      utxos: Omit<WireUtxo, 'path' | 'locked'>[];
      previousTxs: string[];
    };
  };
  broadcastRawTx: {
    request: { coin: CoinCode; network: NetworkName; rawTx: string };
    answer: { txid: string };
  };
}

/** Asked by a member, of its own wallet. */
export interface MemberOperations {
  getWallet: { request: Nothing; answer: WireWallet };
  getStatus: { request: Nothing; answer: WireStatus };
  /** For a member that others registered. */
  savePersonal: { request: { personal: string }; answer: Nothing };
  /**
   * Null once the seat is free. A complete wallet loses nobody: then this answers the wallet. Named, as
   * the account may be in another one by now.
   */
  leaveWallet: { request: { walletId: string }; answer: WireWallet | null };
  getBalance: { request: Nothing; answer: WireBalance };
  getUtxos: { request: Nothing; answer: WireUtxo[] };
  /** `after` is the path of the one that a device shows: the service may have lost that it gave it. */
  createAddress: { request: { after?: string }; answer: WireAddress };
  getMainAddresses: { request: { reverse?: boolean; limit?: number }; answer: WireAddress[] };
  startScan: { request: Nothing; answer: Nothing };

  getTxHistory: { request: { skip: number; limit: number }; answer: WireHistoryEntry[] };
  getTxNotes: { request: { minTs: number }; answer: WireNote[] };
  getTxNote: { request: { txid: string }; answer: WireNote | null };
  /**
   * An empty body empties the note. `editedOn` comes with one that the service has lost: a newer one
   * stays, and is the answer.
   */
  editTxNote: {
    request: { txid: string; body: SealedText; editedOn?: number };
    answer: WireNote;
  };

  createTxProposal: { request: WireProposalRequest; answer: WireProposal };
  /**
   * The same payment with the funds, the number and the fee of now. One that is published already
   * changes only with its signature.
   */
  renewTxProposal: { request: { id: string }; answer: WireProposal };
  publishTxProposal: { request: { id: string; signature: string }; answer: WireProposal };
  /**
   * One signature an input, in the order of the transaction. A single one for eth, where the creator
   * signs the proposal anew too, with the number and the fee of now.
   */
  pushSignatures: {
    request: { id: string; signatures: string[]; signature?: string };
    answer: WireProposal;
  };
  rejectTxProposal: { request: { id: string }; answer: WireProposal };
  removeTxProposal: { request: { id: string }; answer: Nothing };
  /** `memo` is the merchant's answer. A merchant's refusal has the code `MERCHANT_REFUSED`. */
  broadcastTxProposal: { request: { id: string }; answer: { txp: WireProposal; memo?: string } };
  getTx: { request: { id: string }; answer: WireProposal };
  getSendMaxInfo: {
    request: {
      feePerKb?: AmountText;
      feeLevel?: string;
      excludeUnconfirmedUtxos?: boolean;
      /** The fee of eth depends on the recipient. */
      toAddress?: string;
      data?: string;
    };
    answer: WireSendMaxInfo;
  };
  getEstimateGas: {
    request: { to: string; value?: AmountText; data?: string };
    answer: { gas: number };
  };

  savePreferences: { request: WirePreferences; answer: WirePreferences };
  pushNotificationsSubscribe: {
    request: { token: string; platform: 'ios' | 'android' | null; packageName?: string };
    answer: Nothing;
  };
  pushNotificationsUnsubscribe: { request: { token: string }; answer: Nothing };
  txConfirmationSubscribe: { request: { txid: string }; answer: Nothing };
  txConfirmationUnsubscribe: { request: { txid: string }; answer: Nothing };
  /** Those after `after`; without it none, but `last` to go on from. */
  getNotifications: {
    request: { after?: string };
    answer: { notifications: WireNotification[]; last: string };
  };
}

export type Operations = OpenOperations & MemberOperations;
export type OperationName = keyof Operations;

/** The body of an answer that is no success. */
export interface WireError {
  code: string;
  message: string;
  /** With the code `CLOCK`: the service's time in milliseconds. */
  time?: number;
}
