/*
 * Checks and narrows the body of each request before an operation works with it. Small checks of
 * single fields come first, are put together into records, and end up in one table keyed by the
 * operation's name. The routes look a name up in that table, answer as not found if it has no
 * entry, and otherwise run the check on the parsed JSON and hand its result on. The mapped type of
 * the table makes the compiler demand an entry for each operation, with a result that fits its
 * request type.
 */
import type { Operations, WireInput, WirePreferences, WireVelker } from '../../wallet-client/wire';
import { coinCodes, networkNames } from '../../wallet-client/coins';
import {
  amount,
  type Check,
  flag,
  hex,
  list,
  nullable,
  oneOf,
  optional,
  record,
  text,
  whole,
} from './checks';

/**
 * The codes come from the client's own list, so a coin added there passes here without a change.
 */
const coin = oneOf(...coinCodes);
const network = oneOf(...networkNames);
/**
 * The pattern sets only the lower bound of 16 characters; the upper one is the 64.
 */
const walletId = text(64, /^[\w-]{16,}$/, 'the id of a wallet');
const velkerId = text(64, /^[0-9a-f]{64}$/, 'the id of a velker');
const proposalId = text(36);
/**
 * The 66 characters are 64 digits and the 0x that may stand before them. Capitals don't match.
 */
const txid = text(66, /^(0x)?[0-9a-f]{64}$/, 'the id of a transaction');
const address = text(120);
/**
 * The middle number is the branch, 0 for receiving and 1 for change, and the last one the
 * position: m/1/7 passes, m/2/7 doesn't.
 */
const path = text(20, /^m\/[01]\/\d+$/, 'the path of an address');
/**
 * 02 or 03 and then 64 digits. The long form, which starts with 04, doesn't match.
 */
const publicKey = text(66, /^0[23][0-9a-f]{64}$/, 'a compressed public key');
const signature = text(128, /^[0-9a-f]{128}$/, 'a signature');
/**
 * Digits must come in pairs, so 0xabc fails, while an empty text and a bare 0x pass as no data.
 */
const callData = text(20_000, /^(0x)?([0-9a-f]{2})*$/i, 'hexadecimal');
const name = text(1000);
/** Memos and notes are sealed, which takes a third more than the text. */
const sealedText = text(10_000);
const personal = text(1000);
const noFields = record<Record<string, never>>({});

/**
 * Only the form is checked here. That the id follows from the xPubKey, or that the signature was
 * made with the wallet's key, can't be seen from these patterns.
 */
const velker = record<WireVelker>({
  id: velkerId,
  name,
  xPubKey: text(120),
  requestPubKey: publicKey,
  signature,
  proof: optional(signature),
  personal: optional(personal),
  handedKey: optional(personal),
});

/**
 * The highest vout, 4294967295, is the most that the four bytes of an output's index can hold.
 */
const input = record<WireInput>({ txid, vout: whole(0, 0xffffffff), amount, address, path });

/**
 * For the email, a missing field, null and an empty text all pass.
 */
const preferences = record<WirePreferences>({
  // Whatever else it holds, a line break would start another field of the mail.
  email: optional(nullable(text(254, /^([^\r\n]+@[^\s@]+)?$/, 'an address of e-mail'))),
  language: optional(text(20)),
  unit: optional(text(10)),
});

/** What each operation takes. Fields that stand in no record here are left out. */
export const requests: { [K in keyof Operations]: Check<Operations[K]['request']> } = {
  createWallet: record({
    id: walletId,
    name,
    coin,
    network,
    m: whole(1, 6),
    n: whole(1, 6),
    addressType: oneOf('P2PKH', 'P2SH'),
    singleAddress: flag,
    pubKey: publicKey,
    termsSignature: signature,
    velker,
    others: optional(list(velker, 5)),
  }),
  joinWallet: record({ walletId, velker }),
  getInvitation: record({ walletId }),
  findVelkers: record({
    text: text(200),
    velkers: list(record({ id: velkerId, signature }), 1000),
  }),
  getFeeLevels: record({ coin, network }),
  getAddressFunds: record({ coin, network, address }),
  broadcastRawTx: record({ coin, network, rawTx: hex(300_000) }),

  getWallet: noFields,
  getStatus: noFields,
  savePersonal: record({ personal }),
  leaveWallet: record({ walletId }),
  getBalance: noFields,
  getUtxos: noFields,
  createAddress: record({ after: optional(path) }),
  getMainAddresses: record({ reverse: optional(flag), limit: optional(whole(1, 1e6)) }),
  startScan: noFields,

  getTxHistory: record({ skip: whole(0, 1e9), limit: whole(1, 1000) }),
  getTxNotes: record({ minTs: whole(0, 1e11) }),
  getTxNote: record({ txid }),
  editTxNote: record({ txid, body: sealedText, editedOn: optional(whole(0, 1e11)) }),

  createTxProposal: record({
    outputs: list(record({ toAddress: address, amount, message: optional(sealedText) }), 1000),
    feeLevel: optional(text(20)),
    feePerKb: optional(amount),
    inputs: optional(list(input, 1000)),
    fee: optional(amount),
    message: optional(sealedText),
    payProUrl: optional(text(2000, /^(https?:\/\/.*)?$/, 'a web address')),
    excludeUnconfirmedUtxos: optional(flag),
    dryRun: optional(flag),
    data: optional(callData),
    customData: optional(text(50_000)),
  }),
  renewTxProposal: record({ id: proposalId }),
  publishTxProposal: record({ id: proposalId, signature }),
  pushSignatures: record({
    id: proposalId,
    signatures: list(signature, 1000),
    signature: optional(signature),
  }),
  rejectTxProposal: record({ id: proposalId }),
  removeTxProposal: record({ id: proposalId }),
  broadcastTxProposal: record({ id: proposalId }),
  getTx: record({ id: proposalId }),
  getSendMaxInfo: record({
    feePerKb: optional(amount),
    feeLevel: optional(text(20)),
    excludeUnconfirmedUtxos: optional(flag),
    toAddress: optional(address),
    data: optional(callData),
  }),
  getEstimateGas: record({ to: address, value: optional(amount), data: optional(callData) }),

  savePreferences: preferences,
  pushNotificationsSubscribe: record({
    token: text(4096),
    platform: nullable(oneOf('ios', 'android')),
    packageName: optional(text(200)),
  }),
  pushNotificationsUnsubscribe: record({ token: text(4096) }),
  txConfirmationSubscribe: record({ txid }),
  txConfirmationUnsubscribe: record({ txid }),
  getNotifications: record({ after: optional(text(16, /^\d+$/, 'the id of a notification')) }),
};
