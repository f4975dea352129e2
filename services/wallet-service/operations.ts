/*
 * Ties each operation name of the wire protocol to the function that answers it, in two tables.
 * The handlers of one table take the service and the request. Those of the other also take the
 * member who asks, which the caller must have established beforehand. No logic runs here: the work
 * is done in the imported modules.
 */
import type { MemberOperations, OpenOperations } from '../../wallet-client/wire';
import { createAddress, getMainAddresses } from './addresses';
import { broadcastRawTx, getAddressFunds } from './any-address';
import { getFeeLevels } from './fee-levels';
import { getBalance, getUtxos } from './funds';
import { getTxHistory } from './history';
import { editTxNote, getTxNote, getTxNotes } from './notes';
import {
  getNotifications,
  pushNotificationsSubscribe,
  pushNotificationsUnsubscribe,
  txConfirmationSubscribe,
  txConfirmationUnsubscribe,
} from './notifications';
import { createTxProposal, getEstimateGas } from './payments';
import {
  broadcastTxProposal,
  getTx,
  publishTxProposal,
  pushSignatures,
  rejectTxProposal,
  removeTxProposal,
  renewTxProposal,
} from './proposals';
import { startScan } from './scans';
import { getSendMaxInfo } from './send-max';
import type { Member, Service } from './service';
import { getStatus } from './status';
import {
  createWallet,
  findVelkers,
  getInvitation,
  getWallet,
  joinWallet,
  leaveWallet,
  savePersonal,
  savePreferences,
} from './wallets';

/**
 * A handler may answer at once or through a promise, so a caller has to await the result in both
 * cases.
 */
type Answer<T> = T | Promise<T>;

/** Anyone may ask these. */
export const openOperations: {
  /**
   * Mapped over the wire type, so an operation declared there without a handler here, or with one
   * whose request or answer doesn't fit, fails to compile.
   */
  [K in keyof OpenOperations]: (
    service: Service,
    request: OpenOperations[K]['request'],
  ) => Answer<OpenOperations[K]['answer']>;
} = {
  createWallet,
  joinWallet,
  getInvitation,
  findVelkers,
  getFeeLevels,
  getAddressFunds,
  broadcastRawTx,
};

/** Asked by a member of its own wallet: none of them reaches another. */
export const memberOperations: {
  /**
   * The member is an argument apart from the request, so a handler such as createTxProposal takes
   * the wallet from it.
   */
  [K in keyof MemberOperations]: (
    service: Service,
    member: Member,
    request: MemberOperations[K]['request'],
  ) => Answer<MemberOperations[K]['answer']>;
} = {
  getWallet,
  getStatus,
  savePersonal,
  leaveWallet,
  getBalance,
  getUtxos,
  createAddress,
  getMainAddresses,
  startScan,
  getTxHistory,
  getTxNotes,
  getTxNote,
  editTxNote,
  createTxProposal,
  renewTxProposal,
  publishTxProposal,
  pushSignatures,
  rejectTxProposal,
  removeTxProposal,
  broadcastTxProposal,
  getTx,
  getSendMaxInfo,
  getEstimateGas,
  savePreferences,
  pushNotificationsSubscribe,
  pushNotificationsUnsubscribe,
  txConfirmationSubscribe,
  txConfirmationUnsubscribe,
  getNotifications,
};
