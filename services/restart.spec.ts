/*
 * Starts the services as processes on a real data folder, lets them die in the middle of a write
 * by a fault set through the control service, and checks what is left. Payments are then read
 * straight from the chain files, or the same person carries on with restarted services. The last
 * test looks at the temporary folder that the services make when they get no data folder.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startServices } from '../scripts/services.mjs';
import { Key } from '../wallet-client/key';
import { openChains } from './chains/chains';
import { ask, Person } from './testing';

const ADDRESS = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';

it('keeps every accepted payment when it dies in the middle of a write', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'restart-'));
  const { addresses, ended } = await startServices({ dataDir, freePorts: true, faults: true });
  // Attached before the death, so that the rejection of `ended` finds a handler while the test
  // waits for something else.
  const death = expect(ended).rejects.toThrow();
  const send = (method: string, url: string, body: unknown) =>
    fetch(url, {
      method,
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
  const payment = { coin: 'btc', network: 'livenet', address: ADDRESS, amount: '1000' };
  const accepted: string[] = [];
  // Pays without end until a request fails. A txid is noted only once its answer has been read, so
  // `accepted` holds just what the service has promised.
  const payOn = async (): Promise<void> => {
    const response = await send('POST', `${addresses['control']}/faucet`, payment);
    accepted.push(((await response.json()) as { txid: string }).txid);
    return payOn();
  };

  const payers = Promise.allSettled([payOn(), payOn(), payOn()]);
  await vi.waitUntil(() => accepted.length > 5, 30_000);
  await send('PUT', `${addresses['control']}/faults`, [{ dieInWrite: true }]);
  // The service may be gone by now, so a failure here does not matter.
  await fetch(`${addresses['wallet']}/api/rates`).catch(() => undefined);
  await Promise.all([death, payers]);

  const chains = openChains({ folder: join(dataDir, 'chains'), byHand: true });
  const chain = chains.of('btc', 'livenet');
  const kept = chain.history([ADDRESS]).map(({ txid }) => txid);
  // There may be more kept than accepted: a payment can be written while its answer is lost.
  expect(kept).toEqual(expect.arrayContaining(accepted));
  // No payment counts by half or twice: with 7 kept, the balance has to be 7000.
  expect(chain.account(ADDRESS).balance).toBe(1000n * BigInt(kept.length));
  expect(chain.fund(ADDRESS, 1000n)).toHaveLength(64);
  chains.close();
  await rm(dataDir, { recursive: true });
});

it('takes a payment up again, whichever step the service died in', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'restart-'));
  const start = () => startServices({ dataDir, freePorts: true, faults: true });
  const key = Key.create();
  let services = await start();
  let payer = new Person(services, 'btc', 1, key);
  await payer.create();
  await payer.receive('1000000');
  let txp = await payer.createProposal({
    outputs: [{ toAddress: ADDRESS, amount: 5000 }],
    feeLevel: 'normal',
  });

  // Functions, because `payer` and `txp` are replaced after each restart and have to be read at
  // the time of the call.
  const steps = {
    publishTxProposal: () => payer.publish(txp),
    pushSignatures: () => payer.sign(txp),
    broadcastTxProposal: () => payer.send(txp),
  };
  for (const [path, step] of Object.entries(steps)) {
    await fetch(`${services.addresses['control']}/faults`, {
      method: 'PUT',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify([{ path, dieInWrite: true }]),
    });
    const death = expect(services.ended).rejects.toThrow();
    await expect(step(), path).rejects.toThrow('no answer');
    await death;

    services = await start();
    payer = new Person(services, 'btc', 1, key);
    await ask((done) => payer.client.openWallet(done));
    // The same step again, now with an answer. Its proposal is what the next step works on.
    txp = await step();
  }
  expect(txp.status).toBe('broadcasted');
  expect((await payer.status()).balance.totalAmount).toBe(1_000_000 - 5000 - txp.fee);
  await services.stop();
  await rm(dataDir, { recursive: true });
});

it('leaves no temporary folder behind, however its parent ends', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'restart-'));
  // Node's tmpdir reads this variable on POSIX systems, so it has to be set before the services
  // start.
  vi.stubEnv('TMPDIR', folder);
  const { stop } = await startServices({ freePorts: true });
  vi.unstubAllEnvs();
  expect(await readdir(folder)).toEqual([expect.stringMatching('^fernwick-')]);
  await stop();
  expect(await readdir(folder)).toEqual([]);
  await rm(folder, { recursive: true });
});
