/*
 * Lets tests run the services and act as users of a wallet against them. The addresses that
 * `startTestServices` gives are what a `Person` needs: its client talks to the wallet service,
 * while coins and blocks come from the control address. The methods of a `Person` turn the
 * client's callbacks into promises, mostly through `ask`, and share that one client, so what one
 * call changes in it holds for the next. A payment passes through `createProposal`, `publish`,
 * `sign` and `send`, each handing its proposal on to the next.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Callback } from '../wallet-client/callbacks';
import { Client } from '../wallet-client/client';
import { Key } from '../wallet-client/key';
import type { Txp, TxpRequest } from '../wallet-client/proposals';
import type { HistoryEntry, Status } from '../wallet-client/records';
import type { CoinCode, WireAddress } from '../wallet-client/wire';
import { Faults } from './faults';
import { holdMarket } from './market-time';
import { FREE_PORTS } from './ports';
import { type Services, startServices } from './start-services';

/** All services on free ports and in a fresh folder, which is gone after `stop`. */
export async function startTestServices(): Promise<Services> {
  holdMarket();
  const dataDir = mkdtempSync(join(tmpdir(), 'fernwick-'));
  const services = await startServices({ dataDir, ports: FREE_PORTS, faults: new Faults() });
  return {
    ...services,
    // Takes the place of the `stop` that the spread above brought in. The folder goes only once
    // the services have ended; if ending them fails, the error passes on and the folder stays.
    async stop() {
      await services.stop();
      rmSync(dataDir, { recursive: true });
    },
  };
}

/** What clients take as the address of the wallet service. */
export function baseUrlOf({ addresses }: { addresses: Record<string, string> }): string {
  return addresses['wallet'] + '/tws/api';
}

/**
 * Any truthy error rejects, and otherwise the result resolves, even if it is undefined, which
 * suits calls that only report success. An operation that throws before it calls back rejects as
 * well, because it runs inside the promise's executor.
 */
export function ask<Result = void>(
  operation: (callback: Callback<Result>) => void,
): Promise<Result> {
  return new Promise((resolve, reject) =>
    operation((error, result) => (error ? reject(error) : resolve(result))),
  );
}

/** Someone with a key and one wallet, who uses the wallet client as the app does. */
export class Person {
  readonly client: Client;

  /**
   * Pass the key of another person to get a second client with credentials from the same key; by
   * default each person has a fresh one.
   */
  constructor(
    private readonly services: { addresses: Record<string, string> },
    readonly coin: CoinCode,
    n = 1,
    readonly key = Key.create(),
  ) {
    this.client = new Client({ baseUrl: baseUrlOf(services) });
    const options = { coin, network: 'livenet', n } as const;
    this.client.fromString(key.createCredentials(null, options));
  }

  create(m = 1, n = 1): Promise<void> {
    const options = { singleAddress: this.coin === 'eth' };
    return ask((done) => this.client.createWallet('Savings', 'Ann', m, n, options, done));
  }

  join(secret: string, name: string): Promise<void> {
    return ask((done) => this.client.joinWallet(secret, name, {}, done));
  }

  open(): Promise<void> {
    return ask((done) => this.client.openWallet(done));
  }

  status(): Promise<Status> {
    return ask((done) => this.client.getStatus({}, done));
  }

  async address(): Promise<string> {
    const { address } = await ask<WireAddress>((done) => this.client.createAddress({}, done));
    return address;
  }

  /**
   * The steps run strictly in turn: the faucet has answered before a block is asked for, so the
   * payment is there to be mined.
   */
  async receive(amount: string): Promise<void> {
    await this.fund(await this.address(), amount);
    await this.mine();
  }

  /** Pays any address from the faucet. */
  fund(address: string, amount: string): Promise<void> {
    return this.control('/faucet', { address, amount });
  }

  mine(): Promise<void> {
    return this.control('/mine', {});
  }

  /**
   * Fields of `body` come last and would win over the coin and network set here. An answer outside
   * 200 to 299 fails the running test through the global `expect`, so this works only under the
   * test runner.
   */
  private async control(path: string, body: object): Promise<void> {
    const response = await fetch(this.services.addresses['control'] + path, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ coin: this.coin, network: 'livenet', ...body }),
    });
    expect(response.ok).toBe(true);
  }

  createProposal(request: TxpRequest): Promise<Txp> {
    return ask((done) => this.client.createTxProposal(request, done));
  }

  publish(txp: Txp): Promise<Txp> {
    return ask((done) => this.client.publishTxProposal({ txp }, done));
  }

  async propose(request: TxpRequest): Promise<Txp> {
    return this.publish(await this.createProposal(request));
  }

  /** The payment as it costs now. */
  renew(txp: Txp): Promise<Txp> {
    return ask((done) => this.client.renewTxProposal({ txp, highestFee: Infinity }, done));
  }

  /**
   * Signs the renewed proposal, not the one passed in, and pushes the signatures together with
   * that same renewed one, as they wouldn't fit another. Unlike `renew`, it sets no `highestFee`.
   * Go on with the proposal that this returns.
   */
  async sign(txp: Txp): Promise<Txp> {
    const current = await ask<Txp>((done) => this.client.renewTxProposal({ txp }, done));
    const signatures = this.key.sign(this.client.getRootPath(), current);
    return ask((done) => this.client.pushSignatures(current, signatures, done));
  }

  send(txp: Txp): Promise<Txp> {
    return new Promise((resolve, reject) =>
      this.client.broadcastTxProposal(txp, (error, sent) =>
        // eslint-disable-next-line @typescript-eslint/prefer-promise-reject-errors
        error ? reject(error) : resolve(sent),
      ),
    );
  }

  history(): Promise<HistoryEntry[]> {
    return ask((done) => this.client.getTxHistory({}, done));
  }
}
