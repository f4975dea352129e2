import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Callback } from '../wallet-client/callbacks';
import { Client } from '../wallet-client/client';
import { Key } from '../wallet-client/key';
import type { Txp, TxpRequest } from '../wallet-client/proposals';
import type { HistoryEntry, SendMaxInfo, Status } from '../wallet-client/records';
import type { CoinCode, WireAddress } from '../wallet-client/wire';
import { Faults } from './faults';
import { FREE_PORTS } from './ports';
import { type Services, startServices } from './start-services';

/** The wallet client against the real wallet service. */

let services: Services;
let dataDir: string;

beforeAll(async () => {
  dataDir = mkdtempSync(join(tmpdir(), 'fernwick-'));
  services = await startServices({ dataDir, ports: FREE_PORTS, faults: new Faults() });
});

afterAll(async () => {
  await services.stop();
  rmSync(dataDir, { recursive: true });
});

function ask<Result = void>(operation: (callback: Callback<Result>) => void): Promise<Result> {
  return new Promise((resolve, reject) =>
    operation((error, result) => (error ? reject(error) : resolve(result))),
  );
}

async function control(path: string, body: object): Promise<void> {
  const response = await fetch(services.addresses.control + path, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ network: 'livenet', ...body }),
  });
  expect(response.ok).toBe(true);
}

/** Someone with a key and one wallet. */
class Person {
  readonly client = new Client({ baseUrl: services.addresses.wallet + '/tws/api' });

  constructor(
    readonly coin: CoinCode,
    n = 1,
    readonly key = Key.create(),
  ) {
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

  status(): Promise<Status> {
    return ask((done) => this.client.getStatus({}, done));
  }

  async address(): Promise<string> {
    const { address } = await ask<WireAddress>((done) => this.client.createAddress({}, done));
    return address;
  }

  async receive(amount: string): Promise<void> {
    await control('/faucet', { coin: this.coin, address: await this.address(), amount });
    await control('/mine', { coin: this.coin });
  }

  createProposal(request: TxpRequest): Promise<Txp> {
    return ask((done) => this.client.createTxProposal(request, done));
  }

  async propose(request: TxpRequest): Promise<Txp> {
    const txp = await this.createProposal(request);
    return ask((done) => this.client.publishTxProposal({ txp }, done));
  }

  sign(txp: Txp): Promise<Txp> {
    const signatures = this.key.sign(this.client.getRootPath(), txp);
    return ask((done) => this.client.pushSignatures(txp, signatures, done));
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

describe.each([
  ['btc', '5000000', 1_000_000],
  ['bch', '5000000', 1_000_000],
  ['nvx', '5000000', 1_000_000],
  ['eth', '1234567890123456789', 1e17],
] as const)('a %s wallet', (coin, funds, amount) => {
  let payer: Person;
  let payee: Person;

  beforeAll(async () => {
    payer = new Person(coin);
    payee = new Person(coin);
    await payer.create();
    await payee.create();
    await payer.receive(funds);
  });

  it('pays, and shows what is left and the memo', async () => {
    const before = await payer.status();
    const toAddress = await payee.address();
    const request: TxpRequest = {
      outputs: [{ toAddress, amount, message: 'rent' }],
      feeLevel: 'normal',
      message: 'rent',
      customData: { toWalletName: 'Bob' },
    };
    const quote = await payer.createProposal({ ...request, dryRun: true });
    const published = await payer.propose(request);
    expect(published).toMatchObject({ status: 'pending', fee: quote.fee, amount, message: 'rent' });

    const accepted = await payer.sign(published);
    expect(accepted.status).toBe('accepted');
    const sent = await payer.send(accepted);
    expect(sent).toMatchObject({ status: 'broadcasted', txid: expect.any(String) as string });

    const { balance } = await payer.status();
    expect(balance.totalAmount).toBe(before.balance.totalAmount - amount - sent.fee);
    expect((await payee.status()).balance.totalAmount).toBe(amount);
    expect((await payer.history())[0]).toMatchObject({
      txid: sent.txid,
      action: 'sent',
      message: 'rent',
      customData: { toWalletName: 'Bob' },
      outputs: [{ toAddress, amount }],
    });
  });

  it('sends all that it has', async () => {
    const { amount, inputs, fee } = await ask<SendMaxInfo>((done) =>
      payer.client.getSendMaxInfo({ feePerKb: coin === 'eth' ? 2e9 : 5000 }, done),
    );
    const toAddress = await payee.address();
    const txp = await payer.propose({ outputs: [{ toAddress, amount }], inputs, fee });
    expect(txp.fee).toBe(fee);
    await payer.send(await payer.sign(txp));
    // ETH amounts are finer than the floats that the app holds.
    expect((await payer.status()).balance.totalAmount).toBeLessThan(1000);
  });
});
