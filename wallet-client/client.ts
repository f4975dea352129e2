import { utf8ToBytes } from '@noble/hashes/utils.js';
import { deriveAddress } from './addresses/derive';
import { decryptPaperKey } from './bip38';
import { answer, type Callback, nextTurn } from './callbacks';
import { Connection, MerchantRefusal } from './connection';
import { areMembersKnown, type Credentials, isComplete, readCredentials } from './credentials';
import { Emitter } from './emitter';
import { errors } from './errors';
import { findWallets, type ImportOptions } from './import';
import type { Key } from './key';
import { isDerivationSound, isDeviceSound } from './key-check';
import { completeCredentials, personalOf, termsOf } from './members';
import { Poller } from './poller';
import {
  approvedPayment,
  checkAnswer,
  highestFee,
  sealMemo,
  toPublishedTxp,
  toTxp,
  toWireRequest,
  type Txp,
  type TxpRequest,
} from './proposals';
import {
  type Balance,
  type FeeLevel,
  type HistoryEntry,
  type Notification,
  type SendMaxInfo,
  type Status,
  toBalance,
  toFeeLevel,
  toHistoryEntry,
  toNote,
  toNotification,
  toSendMaxInfo,
  toStatus,
  toUtxo,
  type TxNote,
  type Utxo,
} from './records';
import { createWallet, joinVelker, joinWallet, recreateWallet } from './registration';
import { signText } from './signing';
import { fetchPaperFunds, sweepPaperWallet } from './sweep';
import { ETHEREUM_PATH, proposalText, requestOf } from './transactions/proposal';
import { type Amount, toAmountText, toNumber } from './wire-amounts';
import type {
  CoinCode,
  MemberOperations,
  NetworkName,
  WireAddress,
  WirePreferences,
  WireProposal,
  WireProposalRequest,
  WireWallet,
} from './wire';

interface CoinChoice {
  coin?: CoinCode;
  network?: NetworkName;
}

export interface ClientOptions {
  /** Any text: a wrong address shows when the service is asked. */
  baseUrl?: string;
  /** Reports every answer, not only the refusals. */
  verbose?: boolean;
  /** Milliseconds until a request counts as unanswered. */
  timeout?: number;
  /** Name and version of the app. */
  xq_partner?: string;
  xq_partner_version?: string;
}

/** A signed transaction that empties a paper wallet, but for what it has no room for. */
export interface PaperTx extends Pick<
  SendMaxInfo,
  'amount' | 'utxosAboveMaxSize' | 'amountAboveMaxSize'
> {
  id: string;
  /** In hex. */
  serialize(): string;
}

type ClientEvents = {
  /** A line for the log. */
  report: [line: string];
  /** The last member has joined, and the credentials know it. */
  walletCompleted: [];
  /** The members are known to be genuine, and the credentials may know their names now. */
  membersKnown: [];
  /** From now on, notifications tell all that happens. What was asked for before may be out of date. */
  listening: [];
  notification: [notification: Notification];
};

/**
 * One wallet at the wallet service. Answers come by callback, once and never before the call has
 * returned. The app puts fields of its own on the client, so new fields here need names that it
 * doesn't use.
 */
export class Client extends Emitter<ClientEvents> {
  /** For clients without an address. The build sets it. */
  static defaultBaseUrl = 'http://127.0.0.1:2053/tws/api';

  readonly baseUrl: string;
  /** Unset until `fromString`: fee levels need none. */
  credentials!: Credentials;
  /** The next ones are fetched from here on. */
  lastNotificationId?: string;

  private readonly connection: Connection;
  private readonly notificationPoller = new Poller(() => this.fetchNotifications());
  private includesOwnNotifications = false;
  /** The wallet's own addresses by path, as they are asked for again and again. */
  private readonly derivedAddresses = new Map<string, string>();
  /** The last fee that was shown for approval, and the payment that it was for. */
  private quote?: { payment: string; fee: bigint };

  constructor(options: ClientOptions = {}) {
    super();
    this.baseUrl = options.baseUrl || Client.defaultBaseUrl;
    this.connection = new Connection({
      baseUrl: this.baseUrl,
      timeout: options.timeout ?? 100_000,
      partner: options.xq_partner,
      partnerVersion: options.xq_partner_version,
      report: (line, status) => {
        if (status !== 200 || options.verbose) this.emit('report', line);
      },
    });
  }

  /** Finds every wallet of a recovery phrase or an extended private key. There may be none. */
  static serverAssistedImport(
    options: ImportOptions,
    clientOptions: ClientOptions,
    callback: (error: Error | null, key: Key, clients: Client[]) => void,
  ): void {
    answer<{ key: Key; clients: Client[] }>(
      (error, found) => callback(error, found?.key, found?.clients),
      async () => {
        const { key, credentials } = await findWallets(
          new Client(clientOptions).connection,
          options,
        );
        const clients = credentials.map((found) => {
          const client = new Client(clientOptions);
          client.fromString(JSON.stringify(found));
          return client;
        });
        return { key, clients: await Client.openGenuine(clients) };
      },
    );
  }

  /** A forged wallet must not keep anyone from their other ones. */
  private static async openGenuine(clients: Client[]): Promise<Client[]> {
    const forged = new Map<Client, Error>();
    const openings = clients.map(async (client) => {
      try {
        await client.open();
      } catch (error) {
        if (!(error instanceof errors.SERVER_COMPROMISED)) throw error;
        forged.set(client, error);
      }
    });
    await Promise.all(openings);
    const genuine = clients.filter((client) => !forged.has(client));
    const [refusal] = forged.values();
    if (refusal && genuine.length === 0) throw refusal;
    return genuine;
  }

  /** Loads the credentials of a wallet. Throws when they can't be read. */
  fromString(text: string): void {
    this.credentials = readCredentials(text);
    this.derivedAddresses.clear();
  }

  override toString(): string {
    return JSON.stringify(this.credentials);
  }

  /** Now, in milliseconds, by the clock of the wallet's service: the device's may be wrong. */
  serviceTime(): number {
    return this.connection.now();
  }

  isComplete(): boolean {
    return isComplete(this.credentials);
  }

  /**
   * Whether the members are known to be genuine. They aren't after a restore without proof, when
   * the service could have put in members of its own. Until `confirmMembers`, the wallet gives no
   * address.
   */
  areMembersKnown(): boolean {
    return areMembersKnown(this.credentials);
  }

  getRootPath(): string {
    return this.credentials.rootPath;
  }

  override removeAllListeners(): this {
    this.notificationPoller.stop();
    return super.removeAllListeners();
  }

  validateKeyDerivation(
    { skipDeviceValidation = false }: { skipDeviceValidation?: boolean },
    callback: Callback<boolean>,
  ): void {
    answer(callback, () => {
      const { credentials } = this;
      return (skipDeviceValidation || isDeviceSound()) && isDerivationSound(credentials);
    });
  }

  createWallet(
    name: string,
    velkerName: string,
    m: number,
    n: number,
    options: { singleAddress?: boolean; walletPrivKey?: string } & CoinChoice,
    callback: Callback,
  ): void {
    answer(callback, async () => {
      this.requireCoin(options);
      const { singleAddress, walletPrivKey } = options;
      const wallet = { name, velkerName, m, n, singleAddress, walletPrivKey };
      this.credentials = await createWallet(this.connection, this.credentials, wallet);
    });
  }

  /**
   * @param options.keep stores the credentials by which the wallet is found again, should its answer get
   * lost. The seat is asked for afterwards.
   */
  joinWallet(
    secret: string,
    velkerName: string,
    options: CoinChoice & { keep?: (planned: Credentials) => Promise<void> },
    callback: Callback,
  ): void {
    answer(callback, async () => {
      this.requireCoin(options);
      const { connection, credentials } = this;
      this.complete(await joinWallet(connection, credentials, secret, velkerName, options.keep));
    });
  }

  /** Joins another member, whose public keys are known from another wallet. */
  _doJoinWallet(
    walletId: string,
    walletPrivKey: string | { toString(): string },
    xPubKey: string,
    requestPubKey: string,
    velkerName: string,
    _options: object,
    callback: Callback,
  ): void {
    answer(callback, async () => {
      const member = { xPubKey, requestPubKey, velkerName };
      const key = String(walletPrivKey);
      const wallet = await joinVelker(this.connection, this.credentials, walletId, key, member);
      if (walletId === this.credentials.walletId) this.update(wallet);
    });
  }

  /** Fetches the wallet, and completes fresh credentials from it. */
  openWallet(callback: Callback): void {
    answer(callback, async () => {
      await this.open();
    });
  }

  /**
   * Frees this member's seat in an incomplete wallet, and gives true once it has none. If all have
   * joined by now it gives false, and the credentials know it: their keys are needed.
   */
  leaveWallet(callback: Callback<boolean>): void {
    answer(callback, async () => {
      const { id: walletId } = termsOf(this.credentials);
      const wallet = await this.ask('leaveWallet', { walletId }).catch((error: unknown) => {
        // This member was never there, or the answer to an earlier request got lost.
        if (error instanceof errors.NOT_AUTHORIZED) return null;
        throw error;
      });
      if (!wallet) return true;
      this.update(wallet);
      if (!this.isComplete()) throw new errors.SERVER_COMPROMISED();
      return false;
    });
  }

  /**
   * Called when the user has found the public keys of the members, and m and n, to be those that a
   * co-signer sees.
   */
  confirmMembers(callback: Callback): void {
    answer(callback, async () => {
      if (!this.isComplete()) throw new errors.WALLET_NOT_COMPLETE();
      const wallet = await this.ask('getWallet', {});
      const confirmed = { ...this.credentials, areMembersConfirmed: true };
      this.complete(completeCredentials(confirmed, wallet));
    });
  }

  recreateWallet(callback: Callback): void {
    answer(callback, async () => {
      const wallet = await this.open().catch((error: unknown) => {
        if (!(error instanceof errors.WALLET_NOT_FOUND)) throw error;
      });
      if (!wallet || this.lacksMembers(wallet)) {
        this.complete(await recreateWallet(this.connection, this.credentials));
      }
    });
  }

  /** Recreating a shared wallet takes a request for each member, and may have ended in between. */
  private lacksMembers({ velkers }: WireWallet): boolean {
    return velkers.length < this.credentials.publicKeyRing.length;
  }

  private async open(): Promise<WireWallet> {
    try {
      const wallet = await this.ask('getWallet', {});
      this.update(wallet);
      return wallet;
    } catch (error) {
      throw error instanceof errors.NOT_AUTHORIZED ? new errors.WALLET_NOT_FOUND() : error;
    }
  }

  private update(wallet: WireWallet): void {
    this.complete(completeCredentials(this.credentials, wallet));
  }

  private complete(credentials: Credentials): void {
    const wasComplete = this.isComplete();
    const wereMembersKnown = this.areMembersKnown();
    const hasNewKey = credentials.walletPrivKey !== this.credentials.walletPrivKey;
    this.credentials = credentials;
    if (!wasComplete && this.isComplete() && credentials.n > 1) this.emit('walletCompleted');
    if (this.areMembersKnown() && (hasNewKey || !wereMembersKnown)) this.emit('membersKnown');
  }

  /** The keys were derived for one coin and network, so no other can be meant. */
  private requireCoin({ coin, network }: CoinChoice): void {
    const { credentials } = this;
    const isSame =
      (coin ?? credentials.coin) === credentials.coin &&
      (network ?? credentials.network) === credentials.network;
    if (!isSame) throw new errors.ERROR('The credentials are for another coin or network');
  }

  getStatus(_options: object, callback: Callback<Status>): void {
    answer(callback, async () => {
      const wasComplete = this.isComplete();
      const status = await this.ask('getStatus', {});
      // Whoever is told so can recreate the wallet. Its funds would seem to be gone otherwise.
      if (wasComplete && this.lacksMembers(status.wallet)) throw new errors.NOT_AUTHORIZED();
      this.update(status.wallet);
      await this.leaveWalletKey(status.wallet);
      await this.verify(status.balance.byAddress);
      return toStatus(this.credentials, status);
    });
  }

  /**
   * Leaves the wallet's key at the service for this member: if another one or an earlier version has
   * registered it, and again once all have joined. Without it, the phrase of this member would bring the
   * wallet back without its names and memos, or not at all.
   */
  private async leaveWalletKey({ velkers }: WireWallet): Promise<void> {
    const { velkerId, walletPrivKey, requestPrivKey } = this.credentials;
    if (!walletPrivKey || !requestPrivKey) return;
    const own = velkers.find(({ id }) => id === velkerId);
    const personal = personalOf(this.credentials, requestPrivKey);
    if (own?.personal === personal) return;
    // The next status tries again.
    await this.ask('savePersonal', { personal }).catch(() => undefined);
  }

  getBalance(_options: object, callback: Callback<Balance>): void {
    answer(callback, async () => {
      const balance = await this.ask('getBalance', {});
      await this.verify(balance.byAddress);
      return toBalance(this.credentials, balance);
    });
  }

  getUtxos(_options: object, callback: Callback<Utxo[]>): void {
    answer(callback, async () => {
      const utxos = await this.ask('getUtxos', {});
      await this.verify(utxos);
      return utxos.map(toUtxo);
    });
  }

  /**
   * A new address to receive with. A single-address wallet gives its one address.
   * @param options.after the path of the one that is shown so far.
   */
  createAddress({ after }: { after?: string }, callback: Callback<WireAddress>): void {
    answer(callback, async () => {
      this.requireKnownMembers();
      const address = await this.ask('createAddress', { after });
      await this.verify([address]);
      return address;
    });
  }

  getMainAddresses(
    options: { reverse?: boolean; limit?: number; doNotVerify?: boolean },
    callback: Callback<WireAddress[]>,
  ): void {
    answer(callback, async () => {
      this.requireKnownMembers();
      const { reverse, limit, doNotVerify } = options;
      const addresses = await this.ask('getMainAddresses', { reverse, limit });
      if (!doNotVerify) await this.verify(addresses);
      return addresses;
    });
  }

  private requireKnownMembers(): void {
    if (!this.areMembersKnown()) throw new errors.MEMBERS_UNCONFIRMED();
  }

  /** Refuses addresses that aren't the wallet's. */
  private async verify(entries: Pick<WireAddress, 'address' | 'path'>[]): Promise<void> {
    // Without the keys of all members no one could ever spend what is paid there.
    if (entries.length > 0 && !this.isComplete()) throw new errors.WALLET_NOT_COMPLETE();
    for (const entry of entries) {
      const isNew = !this.derivedAddresses.has(entry.path);
      if (!this.isDerived(entry)) throw new errors.SERVER_COMPROMISED();
      if (isNew && this.derivedAddresses.size % 100 === 0) await nextTurn();
    }
  }

  /** Whether the members are known, and their keys give this address. Asks the service nothing. */
  isOwnAddress(entry: Pick<WireAddress, 'address' | 'path'>): boolean {
    return this.areMembersKnown() && this.isDerived(entry);
  }

  private isDerived({ address, path }: Pick<WireAddress, 'address' | 'path'>): boolean {
    if (!this.isComplete()) return false;
    const { credentials, derivedAddresses: known } = this;
    // Nothing that is paid to another address of eth could be spent.
    if (credentials.coin === 'eth' && path !== ETHEREUM_PATH) return false;
    if (!known.has(path)) {
      const source = { ...credentials, m: credentials.m! };
      known.set(path, deriveAddress(source, path).address);
    }
    return known.get(path) === address;
  }

  /** Answers once the service has taken the request; `scanStatus` tells how it goes on. */
  startScan(_options: object, callback: Callback): void {
    answer(callback, async () => {
      await this.ask('startScan', {});
    });
  }

  /** Newest first. */
  getTxHistory(
    { skip = 0, limit = 100 }: { skip?: number; limit?: number },
    callback: Callback<HistoryEntry[]>,
  ): void {
    answer(callback, async () => {
      const entries = await this.ask('getTxHistory', { skip, limit });
      return entries.map((entry) => toHistoryEntry(this.credentials, entry));
    });
  }

  /** The notes edited since `minTs`, in seconds. */
  getTxNotes({ minTs = 0 }: { minTs?: number }, callback: Callback<TxNote[]>): void {
    answer(callback, async () => {
      const notes = await this.ask('getTxNotes', { minTs });
      return notes.map((note) => toNote(this.credentials, note));
    });
  }

  getTxNote({ txid }: { txid: string }, callback: Callback<TxNote | undefined>): void {
    answer(callback, async () => {
      const note = await this.ask('getTxNote', { txid });
      return note ? toNote(this.credentials, note) : undefined;
    });
  }

  /** @param note.editedOn for one that the service has lost. A newer one stays there. */
  editTxNote(
    { txid, body, editedOn }: { txid: string; body: string; editedOn?: number },
    callback: Callback<TxNote>,
  ): void {
    answer(callback, async () => {
      const note = { txid, body: sealMemo(this.credentials, body), editedOn };
      return toNote(this.credentials, await this.ask('editTxNote', note));
    });
  }

  createTxProposal(request: TxpRequest, callback: Callback<Txp>): void {
    answer(callback, async () => {
      const asked = toWireRequest(this.credentials, request);
      const proposal = await this.ask('createTxProposal', asked);
      checkAnswer(this.credentials, asked, proposal);
      this.checkQuote(asked, proposal);
      return toTxp(this.credentials, proposal);
    });
  }

  /**
   * Refuses a fee far above that of the dry run, which people have approved. The network's fees may
   * have moved a little in between.
   */
  private checkQuote(
    { outputs, feeLevel, dryRun }: WireProposalRequest,
    proposal: WireProposal,
  ): void {
    const payment = JSON.stringify([
      outputs.map(({ toAddress, amount }) => [toAddress, amount]),
      feeLevel,
    ]);
    const fee = BigInt(proposal.fee);
    if (dryRun) this.quote = { payment, fee };
    else if (this.quote?.payment === payment && fee > 2n * this.quote.fee) {
      throw new errors.FEE_RISEN('The fee is far above the one that was shown');
    }
  }

  publishTxProposal({ txp }: { txp: Txp }, callback: Callback<Txp>): void {
    answer(callback, async () => {
      try {
        return await this.publish(txp);
      } catch (error) {
        const { LOCKED_FUNDS, INSUFFICIENT_FUNDS } = errors;
        if (!(error instanceof LOCKED_FUNDS || error instanceof INSUFFICIENT_FUNDS)) throw error;
        // Another device was faster, but there may be other funds.
        return this.publish(await this.renew(txp, txp.fee));
      }
    });
  }

  private async publish(txp: Txp): Promise<Txp> {
    const signature = this.signTerms(txp);
    const published = await this.ask('publishTxProposal', { id: txp.id, signature });
    // The answer is what will be signed next.
    if (proposalText(published) !== proposalText(txp.exact.proposal)) {
      throw new errors.SERVER_COMPROMISED();
    }
    return toPublishedTxp(this.credentials, published);
  }

  /** Signs what the app shows, as the creator of the proposal. */
  private signTerms(txp: Txp): string {
    const { requestPrivKey } = this.credentials;
    if (!requestPrivKey) throw new errors.MISSING_PRIVATE_KEY();
    return signText(requestPrivKey, proposalText(approvedPayment(txp).proposal));
  }

  /**
   * Comes before each signature, and gives what is to be signed: a payment of eth gets its number and
   * its fee only then. One that would cost more than was shown fails with `FEE_RISEN`. To show what it
   * costs now, ask with an endless `highestFee`.
   */
  renewTxProposal(
    { txp, highestFee = txp.fee }: { txp: Txp; highestFee?: number },
    callback: Callback<Txp>,
  ): void {
    answer(callback, () => {
      const isOpen = txp.coin === 'eth' && txp.status === 'pending';
      return isOpen ? this.renew(txp, highestFee) : { ...txp };
    });
  }

  private async renew(txp: Txp, highestFee: number): Promise<Txp> {
    const { id } = txp;
    const renewed = await this.ask('renewTxProposal', { id });
    if (renewed.id !== id) throw new errors.SERVER_COMPROMISED();
    checkAnswer(this.credentials, requestOf(approvedPayment(txp).proposal), renewed);
    if (toNumber(renewed.fee) > highestFee) throw new errors.FEE_RISEN();
    return toTxp(this.credentials, renewed);
  }

  /**
   * `signatures` as `sign` of the key gives them. They are handed over once: after `TX_OUTDATED` the
   * user approves the payment anew, as the service could else have it signed twice.
   */
  pushSignatures(txp: Txp, signatures: string[], callback: Callback<Txp>): void {
    answer(callback, async () => {
      const signature = txp.coin === 'eth' ? this.signTerms(txp) : undefined;
      const request = { id: txp.id, signatures, signature };
      return toPublishedTxp(this.credentials, await this.ask('pushSignatures', request));
    });
  }

  rejectTxProposal({ id }: Txp, _reason: string | null, callback: Callback<Txp>): void {
    answer(callback, async () =>
      toPublishedTxp(this.credentials, await this.ask('rejectTxProposal', { id })),
    );
  }

  removeTxProposal({ id }: Txp, callback: Callback): void {
    answer(callback, async () => {
      await this.ask('removeTxProposal', { id });
    });
  }

  /** A merchant's refusal comes as the bytes of its text, a merchant's answer as the memo. */
  broadcastTxProposal(
    { id }: Txp,
    callback: (error: Error | Uint8Array | null, txp: Txp, memo?: string) => void,
  ): void {
    answer<{ txp: Txp; memo?: string }>(
      (error, result) => {
        const reason = error instanceof MerchantRefusal ? utf8ToBytes(error.message) : error;
        callback(reason, result?.txp, result?.memo);
      },
      async () => {
        const { txp, memo } = await this.ask('broadcastTxProposal', { id });
        return { txp: toPublishedTxp(this.credentials, txp), memo };
      },
    );
  }

  getTx(id: string, callback: Callback<Txp>): void {
    answer(callback, async () => {
      const proposal = await this.ask('getTx', { id });
      if (proposal.id !== id) throw new errors.SERVER_COMPROMISED();
      // Before its publication, nobody has signed for what stands in a proposal.
      if (proposal.status === 'temporary') throw new errors.TX_NOT_FOUND();
      return toPublishedTxp(this.credentials, proposal);
    });
  }

  getSendMaxInfo(
    options: {
      feePerKb?: Amount;
      excludeUnconfirmedUtxos?: boolean;
      returnInputs?: boolean;
      /** For eth, whose fee depends on them. */
      toAddress?: string;
      data?: string;
    },
    callback: Callback<SendMaxInfo>,
  ): void {
    answer(callback, async () => {
      const { excludeUnconfirmedUtxos, toAddress, data } = options;
      const feePerKb = options.feePerKb === undefined ? undefined : toAmountText(options.feePerKb);
      const choice = { feePerKb, excludeUnconfirmedUtxos, toAddress, data: data || undefined };
      const info = await this.ask('getSendMaxInfo', choice);
      const { fee, inputs } = info;
      const isTooHigh =
        feePerKb !== undefined &&
        this.credentials.coin !== 'eth' &&
        BigInt(fee) > highestFee(this.credentials, feePerKb, inputs.length, 1);
      if (isTooHigh) throw new errors.SERVER_COMPROMISED('The fee is above the rate asked for');
      return toSendMaxInfo(info);
    });
  }

  /** Gas that an eth payment uses up. */
  getEstimateGas(
    { to, value, data }: { to: string; value?: Amount; data?: string },
    callback: Callback<number>,
  ): void {
    answer(callback, async () => {
      const amount = value === undefined ? undefined : toAmountText(value);
      const { gas } = await this.ask('getEstimateGas', { to, value: amount, data });
      return gas;
    });
  }

  /** Needs no credentials. */
  getFeeLevels(coin: CoinCode, network: NetworkName, callback: Callback<FeeLevel[]>): void {
    answer(callback, async () => {
      const levels = await this.connection.ask('getFeeLevels', { coin, network });
      return levels.map(toFeeLevel);
    });
  }

  // Paper wallets

  decryptBIP38PrivateKey(
    encrypted: string,
    passphrase: string,
    _options: object | null,
    callback: Callback<string>,
  ): void {
    answer(callback, () => decryptPaperKey(encrypted, passphrase));
  }

  getBalanceFromPrivateKey(key: string, coin: CoinCode, callback: Callback<number>): void {
    answer(callback, async () => {
      const { utxos } = await fetchPaperFunds(this.connection, key, coin);
      return utxos.reduce((total, { amount }) => total + toNumber(amount), 0);
    });
  }

  /** Pays all that the key holds, or the most that fits, less the fee. */
  buildTxFromPrivateKey(
    key: string,
    address: string,
    { coin, fee = 0 }: { coin: CoinCode; fee?: Amount },
    callback: Callback<PaperTx>,
  ): void {
    answer(callback, async () => {
      const charged = BigInt(toAmountText(fee));
      const sweep = await sweepPaperWallet(this.connection, key, coin, address, charged);
      return {
        id: sweep.txid,
        amount: Number(sweep.amount),
        utxosAboveMaxSize: sweep.utxosAboveMaxSize,
        amountAboveMaxSize: Number(sweep.amountAboveMaxSize),
        serialize: () => sweep.raw,
      };
    });
  }

  broadcastRawTx(
    { rawTx, network, coin }: { rawTx: string; network: NetworkName; coin: CoinCode },
    callback: Callback<string>,
  ): void {
    answer(callback, async () => {
      const { txid } = await this.connection.ask('broadcastRawTx', { coin, network, rawTx });
      return txid;
    });
  }

  // Preferences and notifications

  /** Changes the preferences that are given; the others stay. */
  savePreferences({ email, language, unit }: WirePreferences, callback: Callback): void {
    answer(callback, async () => {
      await this.ask('savePreferences', { email, language, unit });
    });
  }

  pushNotificationsSubscribe(
    subscription: MemberOperations['pushNotificationsSubscribe']['request'],
    callback: Callback,
  ): void {
    answer(callback, async () => {
      const { token, platform, packageName } = subscription;
      await this.ask('pushNotificationsSubscribe', { token, platform, packageName });
    });
  }

  pushNotificationsUnsubscribe(token: string, callback: Callback): void {
    answer(callback, async () => {
      await this.ask('pushNotificationsUnsubscribe', { token });
    });
  }

  /** One notification follows when the transaction is confirmed. */
  txConfirmationSubscribe({ txid }: { txid: string }, callback: Callback): void {
    answer(callback, async () => {
      await this.ask('txConfirmationSubscribe', { txid });
    });
  }

  txConfirmationUnsubscribe(txid: string, callback: Callback): void {
    answer(callback, async () => {
      await this.ask('txConfirmationUnsubscribe', { txid });
    });
  }

  /** Notifications follow after `lastNotificationId`; without one, those from now on. */
  initialize(
    options: { notificationIncludeOwn?: boolean; lastNotificationId?: string },
    callback: Callback,
  ): void {
    answer(callback, () => {
      this.includesOwnNotifications = !!options.notificationIncludeOwn;
      this.lastNotificationId = options.lastNotificationId;
      this.notificationPoller.start();
    });
  }

  /** Until the next `initialize`. */
  pauseNotifications(): void {
    this.notificationPoller.stop();
  }

  setNotificationsInterval(seconds: number): void {
    this.notificationPoller.setInterval(seconds);
  }

  private async fetchNotifications(): Promise<void> {
    const after = this.lastNotificationId;
    const { notifications, last } = await this.ask('getNotifications', { after });
    for (const notification of notifications) {
      // Set first: a handler that fails must not get the same one for ever.
      this.lastNotificationId = notification.id;
      const isOwn = notification.creatorId === this.credentials.velkerId;
      if (!isOwn || this.includesOwnNotifications) {
        this.emit('notification', toNotification(notification));
      }
    }
    this.lastNotificationId = last;
    if (after === undefined) this.emit('listening');
  }

  private ask<Name extends keyof MemberOperations>(
    operation: Name,
    request: MemberOperations[Name]['request'],
  ): Promise<MemberOperations[Name]['answer']> {
    return this.connection.askAs(this.credentials, operation, request);
  }
}
