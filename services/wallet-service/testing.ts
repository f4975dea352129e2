import { HDKey } from '@scure/bip32';
import fastify, { type FastifyInstance } from 'fastify';
import { createHash, randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { accountPath } from '../../wallet-client/paths';
import { newPrivateKey, publicKeyOf, requestText, signText } from '../../wallet-client/signing';
import {
  buildProposal,
  joinProposal,
  proposalText,
  signProposal,
} from '../../wallet-client/transactions/proposal';
import { proveRequestKey, signTerms, signVelker, velkerIdOf } from '../../wallet-client/velkers';
import type {
  CoinCode,
  MemberOperations,
  OperationName,
  Operations,
  WireProposal,
  WireProposalRequest,
  WireVelker,
  WireWallet,
} from '../../wallet-client/wire';
import { type Chains, openChains } from '../chains/chains';
import { openWalletService, type WalletService } from './wallet-service';

/** The wallet service on chains that make a block only when told, with a clock that tests set. */
export class TestBed {
  readonly chains: Chains;
  time = Date.now();
  service!: WalletService;
  private readonly folder = mkdtempSync(join(tmpdir(), 'fernwick-'));
  private app!: FastifyInstance;

  /** The chains live in memory, if not told otherwise. */
  constructor({ onDisk = false } = {}) {
    const folder = onDisk ? join(this.folder, 'chains') : undefined;
    this.chains = openChains({ byHand: true, folder });
    this.start();
  }

  start(): void {
    const folder = join(this.folder, 'wallets');
    this.service = openWalletService({ chains: this.chains, folder, now: () => this.time });
    this.app = fastify();
    this.service.addRoutes(this.app);
  }

  restart(): void {
    this.service.stop();
    this.start();
  }

  /** The chains go on. */
  forgetAll(): void {
    this.service.stop();
    rmSync(join(this.folder, 'wallets'), { recursive: true });
    this.start();
  }

  /**
   * The wallet service can store no notification, nor what it tells of, until the function that this
   * gives is called.
   */
  fillDisk(): () => void {
    const report = vi.spyOn(console, 'error').mockReturnValue();
    this.service.db
      .sql(
        `CREATE TRIGGER diskFull BEFORE INSERT ON notifications
         BEGIN SELECT RAISE(ABORT, 'the disk is full'); END`,
      )
      .run();
    return () => {
      this.service.db.sql('DROP TRIGGER diskFull').run();
      report.mockRestore();
    };
  }

  stop(): void {
    this.service.stop();
    this.chains.close();
    rmSync(this.folder, { recursive: true });
  }

  post(operation: string, payload?: string, method: 'POST' | 'OPTIONS' = 'POST', headers = {}) {
    return this.app.inject({
      method,
      url: `/tws/api/v1/${operation}`,
      headers: { 'content-type': 'application/json', ...headers },
      payload,
    });
  }

  get(path: string) {
    return this.app.inject(`/tws/api/v1/${path}`);
  }

  /** Fails with the code of a refusal. */
  async ask<K extends OperationName>(
    operation: K,
    request: Operations[K]['request'],
    headers: Record<string, string> = {},
  ): Promise<Operations[K]['answer']> {
    const response = await this.post(operation, JSON.stringify(request), 'POST', headers);
    if (response.statusCode === 200) return response.json();
    throw Object.assign(new Error(), { status: response.statusCode }, response.json());
  }
}

type Terms = Omit<WireWallet, 'velkers' | 'createdOn' | 'status' | 'termsSignature'>;

/** Someone with a key of its own, in one wallet. */
export class TestMember {
  readonly id: string;
  readonly velker: WireVelker;

  constructor(
    readonly bed: TestBed,
    readonly wallet: Terms,
    private readonly walletKey: string,
    private readonly account = HDKey.fromMasterSeed(randomBytes(32)).derive(accountPath(wallet)),
    private readonly requestKey = newPrivateKey(),
  ) {
    const keys = {
      name: 'sealed name',
      xPubKey: account.publicExtendedKey,
      requestPubKey: publicKeyOf(requestKey),
    };
    this.id = velkerIdOf(wallet.coin, wallet.network, keys.xPubKey);
    this.velker = { id: this.id, ...keys, signature: signVelker(walletKey, wallet, keys) };
  }

  /** As someone else may register this person, who knows the account's public key from a wallet. */
  forge(wallet: Terms, walletKey: string): TestMember {
    return new TestMember(this.bed, wallet, walletKey, this.account);
  }

  /** With the proof that only the owner of the account can give. */
  get provenVelker(): WireVelker {
    const key = Buffer.from(this.account.privateKey!).toString('hex');
    return { ...this.velker, proof: proveRequestKey(key, this.velker.requestPubKey) };
  }

  /** The same person in another wallet. */
  in(wallet: Terms, walletKey: string): TestMember {
    return new TestMember(this.bed, wallet, walletKey, this.account, this.requestKey);
  }

  /** Creates the wallet with this person as its first member. */
  createWallet(velker = this.velker): Promise<WireWallet> {
    const termsSignature = signTerms(this.walletKey, this.wallet);
    return this.bed.ask('createWallet', { ...this.wallet, termsSignature, velker });
  }

  ask<K extends keyof MemberOperations>(
    operation: K,
    request: MemberOperations[K]['request'],
  ): Promise<MemberOperations[K]['answer']> {
    return this.bed.ask(operation, request, this.headersFor(operation, request));
  }

  headersFor(operation: OperationName, request: unknown): Record<string, string> {
    const time = String(this.bed.time);
    const requestId = randomBytes(16).toString('hex');
    const digest = createHash('sha256').update(JSON.stringify(request)).digest('hex');
    return {
      'x-velker-id': this.id,
      'x-request-time': time,
      'x-request-id': requestId,
      'x-signature': this.signText(requestText(operation, this.id, time, requestId, digest)),
    };
  }

  signText(text: string): string {
    return signText(this.requestKey, text);
  }

  create(request: Partial<WireProposalRequest>): Promise<WireProposal> {
    const fee = request.feePerKb || request.fee ? {} : { feeLevel: 'normal' };
    return this.ask('createTxProposal', { outputs: [], ...fee, ...request });
  }

  publish(txp: WireProposal): Promise<WireProposal> {
    const signature = this.signText(proposalText(txp));
    return this.ask('publishTxProposal', { id: txp.id, signature });
  }

  async sign(txp: WireProposal): Promise<WireProposal> {
    const signatures = signProposal(await this.transactionOf(txp), this.account);
    const signature = txp.eth && this.signText(proposalText(txp));
    return this.ask('pushSignatures', { id: txp.id, signatures, signature });
  }

  /** What the network would take, from a wallet that needs no other signature. */
  async toRaw(txp: WireProposal): Promise<string> {
    const transaction = await this.transactionOf(txp);
    const signatures = signProposal(transaction, this.account);
    return joinProposal(transaction, [{ xPubKey: this.velker.xPubKey, signatures }]).raw;
  }

  private async transactionOf(txp: WireProposal) {
    const { velkers } = await this.ask('getWallet', {});
    return buildProposal({ ...this.wallet, publicKeyRing: velkers }, txp);
  }

  async broadcast({ id }: WireProposal): Promise<WireProposal> {
    return (await this.ask('broadcastTxProposal', { id })).txp;
  }

  /** Publishes a payment, and signs it as this member. */
  async propose(toAddress: string, amount: bigint): Promise<WireProposal> {
    const txp = await this.create({ outputs: [{ toAddress, amount: String(amount) }] });
    return this.sign(await this.publish(txp));
  }
}

/** A wallet with all its members. */
export async function createTestWallet(
  bed: TestBed,
  options: { coin?: CoinCode; m?: number; n?: number; singleAddress?: boolean } = {},
): Promise<TestMember[]> {
  const { coin = 'btc', m = 1, n = 1, singleAddress = coin === 'eth' } = options;
  const walletKey = newPrivateKey();
  const wallet = {
    id: randomBytes(16).toString('hex'),
    name: 'sealed name',
    coin,
    network: 'livenet' as const,
    m,
    n,
    addressType: n > 1 ? ('P2SH' as const) : ('P2PKH' as const),
    singleAddress,
    pubKey: publicKeyOf(walletKey),
  };
  const members = Array.from({ length: n }, () => new TestMember(bed, wallet, walletKey));
  const [first, ...others] = members;
  await first.createWallet();
  for (const { velker } of others) await bed.ask('joinWallet', { walletId: wallet.id, velker });
  return members;
}

/** Pays an address of the wallet from the faucet, and gives the address. */
export async function fund(member: TestMember, amount: bigint, confirmed = true): Promise<string> {
  const { address } = await member.ask('createAddress', {});
  const chain = member.bed.chains.of(member.wallet.coin, member.wallet.network);
  chain.fund(address, amount);
  if (confirmed) chain.mine();
  // The service hears of it in the next turn.
  await Promise.resolve();
  return address;
}
