import { Injectable, inject } from '@angular/core';
import type {
  Balance,
  CoinCode,
  KeySecrets,
  NetworkName,
  SendMaxInfo,
  TxNote,
  Txp,
  TxpRequest,
} from 'wallet-client';
import type { TxHistoryItem, Wallet } from '../../models/wallet';
import { Logger } from '../logger/logger';
import { Payments } from '../payments/payments.provider';
import { invalidateCache } from './caches';
import { getAddressView, getProtoAddress, getProtocolHandler } from './coins';
import { FeeEstimates, type LowUtxos } from './fee-estimates';
import { KeyAccess } from './key-access';
import { Maintenance } from './maintenance';
import { type GasOptions, Proposals, type SendMaxOptions } from './proposals';
import { ReceiveAddresses, type WalletAddress } from './receive-addresses';
import { RemotePreferences } from './remote-preferences';
import { type HistoryOptions, type HistoryProgress, WalletHistory } from './wallet-history';
import { type FetchedStatus, type StatusOptions, WalletStatus } from './wallet-status';

/**
 * All that can be done with a wallet at the wallet service. Each subject has a service of its own
 * beside this one, which only this one uses. Amounts are in base units.
 */
@Injectable({ providedIn: 'root' })
export class WalletProvider {
  private readonly access = inject(KeyAccess);
  private readonly addresses = inject(ReceiveAddresses);
  private readonly fees = inject(FeeEstimates);
  private readonly history = inject(WalletHistory);
  private readonly maintenance = inject(Maintenance);
  private readonly payments = inject(Payments);
  private readonly preferences = inject(RemotePreferences);
  private readonly proposals = inject(Proposals);
  private readonly status = inject(WalletStatus);

  constructor() {
    inject(Logger).debug('WalletProvider initialized');
  }

  // Status

  /**
   * Fills `cachedStatus` and `pendingTxps` of the wallet, and asks the service only if something may
   * have changed. Fails with INPROGRESS while another fetch runs, and with WALLET_NOT_REGISTERED.
   */
  fetchStatus(wallet: Wallet, opts?: StatusOptions): Promise<FetchedStatus> {
    return this.status.fetchStatus(wallet, opts);
  }

  /** The next fetch of the status or of the history asks the service again. */
  invalidateCache(wallet: Wallet): void {
    invalidateCache(wallet);
  }

  getBalance(wallet: Wallet): Promise<Balance> {
    return this.status.getBalance(wallet);
  }

  // History

  /**
   * Fills `completeHistory` of the wallet, and fetches only what is new. Fails with
   * HISTORY_IN_PROGRESS while another fetch runs, which then reports to this caller.
   */
  fetchTxHistory(
    wallet: Wallet,
    progressFn?: HistoryProgress,
    opts?: HistoryOptions,
  ): Promise<TxHistoryItem[] | undefined> {
    return this.history.fetchTxHistory(wallet, progressFn, opts);
  }

  getTx(wallet: Wallet, txid: string): Promise<TxHistoryItem> {
    return this.history.getTx(wallet, txid);
  }

  /** The next fetch gets all entries again. What only this device knows of them stays. */
  renewTxHistory(wallet: Wallet): Promise<void> {
    return this.history.renewTxHistory(wallet);
  }

  /** The next fetch begins from nothing. */
  clearTxHistory(wallet: Wallet): Promise<void> {
    return this.history.clearTxHistory(wallet);
  }

  getTxNote(wallet: Wallet, txid: string): Promise<TxNote | undefined> {
    return this.history.getTxNote(wallet, txid);
  }

  editTxNote(wallet: Wallet, note: Pick<TxNote, 'txid' | 'body'>): Promise<TxNote> {
    return this.history.editTxNote(wallet, note);
  }

  // Receiving

  /**
   * The current address, bare. A new one if asked for or needed; when the service gives out no more,
   * the user is told and the newest one serves on. May fail with INVALID_ADDRESS: ask again.
   */
  getAddress(wallet: Wallet, forceNew?: boolean): Promise<string> {
    return this.addresses.getAddress(wallet, forceNew);
  }

  /** The next `getAddress` makes a new one. */
  expireAddress(walletId: string): Promise<void> {
    return this.addresses.expireAddress(walletId);
  }

  /** Newest first. */
  getMainAddresses(
    wallet: Wallet,
    opts?: { doNotVerify?: boolean; limit?: number },
  ): Promise<WalletAddress[]> {
    return this.addresses.getMainAddresses(wallet, opts);
  }

  /** An address as people see and copy it. */
  getAddressView(coin: CoinCode, network: NetworkName, address: string): string {
    return getAddressView(coin, network, address);
  }

  /** An address with the scheme of its coin. */
  getProtoAddress(coin: CoinCode, network: NetworkName, address: string): string {
    return getProtoAddress(coin, network, address);
  }

  /** The scheme of a coin's payment links. */
  getProtocolHandler(coin: CoinCode, network: NetworkName): string {
    return getProtocolHandler(coin, network);
  }

  // Paying: the flows show what they do in the busy indicator, and leave it to the caller to clear it

  createTx(wallet: Wallet, request: TxpRequest): Promise<Txp> {
    return this.proposals.createTx(wallet, request);
  }

  /**
   * Asks for all that protects the key, then publishes the payment unless it is, signs it, and sends
   * it if no more signatures are needed: only then the answer has a `txid`. Screens end silently on
   * FINGERPRINT_CANCELLED and PASSWORD_CANCELLED.
   */
  publishAndSign(wallet: Wallet, txp: Txp): Promise<Txp> {
    return this.payments.publishAndSign(wallet, txp);
  }

  /** For wallets that can't sign here. */
  onlyPublish(wallet: Wallet, txp: Txp): Promise<void> {
    return this.payments.onlyPublish(wallet, txp);
  }

  /** Signs a published payment, and sends it if no more signatures are needed. */
  signAndBroadcast(wallet: Wallet, txp: Txp, password?: string): Promise<Txp> {
    return this.payments.signAndBroadcast(wallet, txp, password);
  }

  /** Asks for the password once. In place of a payment that failed stands the reason. */
  signMultipleTxps(wallet: Wallet, txps: Txp[]): Promise<(Txp | string)[]> {
    return this.payments.signMultipleTxps(wallet, txps);
  }

  /** Checks who is there, and gives the password of the key if it has one. */
  prepare(wallet: Wallet): Promise<string | undefined> {
    return this.access.prepare(wallet);
  }

  /** The same before the secrets of a key are shown or leave the app. */
  prepareSecrets(keyId: string): Promise<string | undefined> {
    return this.access.prepareSecrets(keyId);
  }

  reject(wallet: Wallet, txp: Txp): Promise<Txp> {
    return this.payments.reject(wallet, txp);
  }

  /** Gives the error if the service refused. */
  removeTx(wallet: Wallet, txp: Txp): Promise<unknown> {
    return this.proposals.removeTx(wallet, txp);
  }

  /** Sends a payment that has all its signatures. */
  broadcastTx(wallet: Wallet, txp: Txp): Promise<Txp> {
    return this.payments.broadcast(wallet, txp);
  }

  /** The payment as the service has it now. */
  getTxp(wallet: Wallet, id: string): Promise<Txp> {
    return this.proposals.getTxp(wallet, id);
  }

  /** The payment as it would be signed now, whatever it costs by then. */
  renewTxp(wallet: Wallet, txp: Txp): Promise<Txp> {
    return this.proposals.renewTx(wallet, txp, Infinity);
  }

  getSendMaxInfo(wallet: Wallet, opts?: SendMaxOptions): Promise<SendMaxInfo> {
    return this.proposals.getSendMaxInfo(wallet, opts);
  }

  getEstimateGas(wallet: Wallet, opts: GasOptions): Promise<number> {
    return this.proposals.getEstimateGas(wallet, opts);
  }

  /** An output below it is hardly worth its fee. Not rounded. */
  getLowAmount(wallet: Wallet): Promise<number> {
    return this.fees.getLowAmount(wallet);
  }

  /** Fails with "No UTXOs" if there is none. */
  getLowUtxos(wallet: Wallet): Promise<LowUtxos> {
    return this.fees.getLowUtxos(wallet);
  }

  /** Whether the fee takes too much of what the wallet holds. Fails with "No UTXOs", too. */
  getLowUtxosWarning(wallet: Wallet): Promise<boolean> {
    return this.fees.getLowUtxosWarning(wallet);
  }

  // Settings and secrets

  /**
   * Tells the service at once where and in which language to write about the wallets. The user is told of
   * a failure, which the next start makes up for.
   */
  updateRemotePreferences(): Promise<void> {
    return this.preferences.update();
  }

  /** Registers a wallet again that the service has lost, and lets it look for its addresses and funds. */
  recreate(wallet: Wallet): Promise<void> {
    return this.maintenance.recreate(wallet);
  }

  /** Lets the service look for addresses and funds. `scanning` tells whether it still does. */
  startScan(wallet: Wallet): Promise<void> {
    return this.status.startScan(wallet);
  }

  /** Whether the wallets ask for a fingerprint before they sign or show secrets. */
  setTouchId(wallets: readonly Wallet[], enabled: boolean): Promise<void> {
    return this.maintenance.setTouchId(wallets, enabled);
  }

  /** Nothing if the key can't be read. */
  getKeys(wallet: Wallet): Promise<KeySecrets | undefined> {
    return this.maintenance.getKeys(wallet);
  }

  getKeysWithPassword(wallet: Wallet, password?: string): KeySecrets | undefined {
    return this.maintenance.getKeysWithPassword(wallet, password);
  }

  getMnemonicAndPassword(wallet: Wallet): Promise<{ mnemonic?: string; password?: string }> {
    return this.maintenance.getMnemonicAndPassword(wallet);
  }

  /** A text by which another device can import the wallet. Nothing for a wallet without a key. */
  getEncodedWalletInfo(wallet: Wallet, password?: string): string | undefined {
    return this.maintenance.getEncodedWalletInfo(wallet, password);
  }

  /** Joins the velkers of shared wallets into their duplicates, where they are missing. */
  completeDuplicates(): Promise<void> {
    return this.maintenance.completeDuplicates();
  }

  /** Joins all velkers of a shared wallet into its duplicate. */
  copyVelkers(wallet: Wallet, newWallet: Wallet): Promise<void> {
    return this.maintenance.copyVelkers(wallet, newWallet);
  }
}
