/*
 * Plays mishaps against local services with two devices that share one eth wallet. Before each
 * test the services start on a new data directory, the phone creates the wallet and gets funds,
 * and the desktop opens it. An entry of the table then causes its trouble, and the shared test at
 * the end makes one more payment of 100, mines, and compares history and balance on both devices
 * with the chain. That extra payment shows that the wallet still works afterwards. A restart
 * replaces the services and both devices, so a scenario must read those variables anew after it.
 */
import { addr, Transaction } from 'micro-eth-signer';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Key } from '../wallet-client/key';
import type { Txp } from '../wallet-client/proposals';
import type { HistoryEntry } from '../wallet-client/records';
import type { Operations } from '../wallet-client/wire';
import { toNumber } from '../wallet-client/wire-amounts';
import { SALE } from './chains/contracts';
import { Faults } from './faults';
import { FREE_PORTS } from './ports';
import { type Services, startServices } from './start-services';
import { ask, Person } from './testing';

/** Accounts of eth in trouble. Whatever happens, each payment is made once, or shown as not paid. */

const FUNDS = 2n * 10n ** 18n;
/**
 * The last check reads all that this address holds, so a payment made twice shows as too much. The
 * fixed key keeps the address the same in each run.
 */
const SHOP = addr.fromPrivateKey(new Uint8Array(32).fill(7));

let dataDir: string;
let services: Services;
let key: Key;
/** Two devices with one phrase. */
let phone: Person;
let desktop: Person;

// The order counts: the desktop opens the wallet that the phone has just created from the same
// key, and the funds come when both know it.
beforeEach(async () => {
  dataDir = mkdtempSync(join(tmpdir(), 'ether-'));
  key = Key.create();
  await start();
  await phone.create();
  await ask((done) => desktop.client.openWallet(done));
  await phone.receive(String(FUNDS));
});

// The services stop first, as they work in the directory that is removed next.
afterEach(async () => {
  await services.stop();
  rmSync(dataDir, { recursive: true });
});

/**
 * Leaves the directory and the key alone, so a second call comes back to the same wallet with new
 * devices.
 */
async function start(): Promise<void> {
  services = await startServices({ dataDir, ports: FREE_PORTS, faults: new Faults() });
  [phone, desktop] = [1, 2].map(() => new Person(services, 'eth', 1, key));
}

/** Restarts the services and both devices. */
async function restart(): Promise<void> {
  // What the old devices held in memory is gone after this. The wallet is opened, not created, as
  // the services still know it from the directory.
  await services.stop();
  await start();
  for (const { client } of [phone, desktop]) await ask((done) => client.openWallet(done));
}

/**
 * Matches an error by its code alone, whatever its message says.
 */
const code = (code: string) => expect.objectContaining({ code }) as Error;

function propose(device: Person, amount: number, toAddress = SHOP): Promise<Txp> {
  return device.createProposal({ outputs: [{ toAddress, amount }], feeLevel: 'normal' });
}

async function pay(device: Person, amount: number, toAddress = SHOP): Promise<Txp> {
  const txp = await device.publish(await propose(device, amount, toAddress));
  return device.send(await device.sign(txp));
}

/** A payment by another program that holds the phrase. */
function signElsewhere(nonce: number): string {
  // The nonce is the caller's choice, so this can collide with a payment of the wallet or leave a
  // gap before it. It pays 10^15, which the history shows as "sent 1".
  const { privateKey } = key.accountKey(phone.client.getRootPath()).derive('m/0/0');
  return Transaction.prepare({
    ...{ type: 'legacy', chainId: 1n, nonce: BigInt(nonce), gasPrice: 20_000_000_000n },
    ...{ to: SHOP, value: 10n ** 15n, gasLimit: 21_000n, data: '' },
  })
    .signBy(privateKey!)
    .toHex();
}

async function control(path: string, body: object): Promise<void> {
  const response = await fetch(services.addresses.control + path, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ coin: 'eth', network: 'livenet', ...body }),
  });
  // A refused command fails here, not later as a puzzling balance.
  expect(response.ok).toBe(true);
}

const setGasPrice = (gwei: number) => control('/gas-price', { gasPrice: gwei * 1e9 });

async function onChain(address: string): Promise<bigint> {
  const response = await fetch(`${services.addresses.wallet}/tws/api/v1/getAddressFunds`, {
    method: 'POST',
    body: JSON.stringify({ coin: 'eth', network: 'livenet', address }),
  });
  return BigInt(((await response.json()) as Operations['getAddressFunds']['answer']).amount);
}

interface Trouble {
  /** What the history shows in the end, without what was received: the newest first. */
  ends: string[];
  /** What the shop has got, in 10^15. */
  paid: number;
  happen: () => Promise<void>;
}

/**
 * Amounts are floats here, yet exact: 300 * 1e15 is a small number times a power of two, and so
 * are the others in the table.
 */
const milli = 1e15;

const troubles: Record<string, Trouble> = {
  'the app dies before it sends, and the user sends later': {
    ends: ['sent 100', 'sent 300'],
    paid: 400,
    async happen() {
      await phone.sign(await phone.publish(await propose(phone, 300 * milli)));
      await restart();
      // While a signed payment waits unsent, a new one is refused. The desktop can still find the
      // signed one among the pending and send it, though the phone signed it.
      await expect(propose(phone, 100 * milli)).rejects.toEqual(code('EARLIER_TX_UNSENT'));
      const [signed] = (await desktop.status()).pendingTxps;
      await desktop.send(signed);
    },
  },
  'the app dies before it sends, and the user deletes the payment': {
    ends: ['sent 100'],
    paid: 100,
    async happen() {
      const signed = await phone.sign(await phone.publish(await propose(phone, 300 * milli)));
      await restart();
      // Once the signed payment is removed, the 100 at the end is no longer held up by it, and the
      // 300 must not reach the shop.
      await ask((done) => desktop.client.removeTxProposal(signed, done));
    },
  },
  'the answer to the signature and to the sending get lost': {
    ends: ['sent 100', 'sent 300'],
    paid: 400,
    async happen() {
      const txp = await phone.publish(await propose(phone, 300 * milli));
      // With afterWork the service does what was asked and then answers 500, once. The device sees
      // a failure although the work is done.
      const lose = async (path: string) => {
        await fetch(`${services.addresses.control}/faults`, {
          method: 'PUT',
          headers: { 'content-type': 'application/json' },
          body: JSON.stringify([{ path, status: 500, afterWork: true, times: 1 }]),
        });
      };
      await lose('pushSignatures');
      await expect(phone.sign(txp)).rejects.toThrow('500');
      // The signature did arrive, so the device fetches the proposal again instead of signing
      // twice.
      const signed = await ask<Txp>((done) => phone.client.getTx(txp.id, done));
      expect(signed.status).toBe('accepted');
      await lose('broadcastTxProposal');
      await expect(phone.send(signed)).rejects.toThrow('500');
      await restart();
      // Sending again must be recognised as done, and so must a removal, or the user could pay a
      // second time for the same thing.
      await expect(phone.send(signed)).rejects.toEqual(code('TX_ALREADY_BROADCASTED'));
      const removed = ask((done) => phone.client.removeTxProposal(signed, done));
      await expect(removed).rejects.toEqual(code('TX_ALREADY_BROADCASTED'));
    },
  },
  'another program takes the place of a payment': {
    ends: ['sent 100', 'sent 1', 'sent 200', 'invalid 300'],
    paid: 301,
    async happen() {
      await pay(phone, 300 * milli);
      await pay(desktop, 200 * milli);
      // The block takes the other program's transaction with nonce 0, which the phone's 300 also
      // had. That one can then no longer be mined, while the desktop's 200 with nonce 1 still can:
      // 1 + 200 + 100 makes 301.
      await control('/mine', { others: [signElsewhere(0)] });
      await restart();
    },
  },
  'another program has paid with a number that comes later': {
    ends: ['sent 100', 'sent 300', 'sent 1'],
    paid: 401,
    async happen() {
      const rawTx = signElsewhere(1).slice(2);
      const request = { rawTx, network: 'livenet', coin: 'eth' } as const;
      await ask<string>((done) => phone.client.broadcastRawTx(request, done));
      // Nonce 1 can't be mined before nonce 0, so this block leaves the transaction waiting. The
      // 300 has to fill the gap with nonce 0, and the 100 at the end has to go past it to nonce 2.
      await phone.mine();
      await restart();
      await pay(phone, 300 * milli);
    },
  },
  'the fee rises between the approval and the signature': {
    ends: ['sent 100', 'sent 300'],
    paid: 400,
    async happen() {
      const txp = await phone.publish(await propose(phone, 300 * milli));
      await restart();
      await setGasPrice(30);
      // A proposal approved at the old price is not signed at the new one. The renewed proposal
      // has the higher fee and goes through the signature again.
      await expect(phone.sign(txp)).rejects.toEqual(code('FEE_RISEN'));
      const renewed = await phone.renew(txp);
      expect(renewed.fee).toBeGreaterThan(txp.fee);
      await phone.send(await phone.sign(renewed));
    },
  },
  'the fee rises between the signature and the sending': {
    ends: ['sent 100', 'sent 300'],
    paid: 400,
    async happen() {
      const signed = await phone.sign(await phone.publish(await propose(phone, 300 * milli)));
      await setGasPrice(30);
      // Here the signature already fixes the fee, so the payment can't be renewed: it is removed
      // and made afresh.
      await expect(phone.send(signed)).rejects.toEqual(code('FEE_TOO_LOW'));
      await ask((done) => phone.client.removeTxProposal(signed, done));
      await pay(phone, 300 * milli);
    },
  },
  'the price outruns a payment that was sent': {
    ends: ['sent 100', 'sent 200', 'sent 300'],
    paid: 600,
    async happen() {
      await pay(phone, 300 * milli);
      await setGasPrice(30);
      await pay(desktop, 200 * milli);
      await phone.mine();
      // Both payments were sent and a block was mined, yet both still wait and are marked for
      // their low fees.
      const waiting = { confirmations: 0, lowFees: true };
      expect((await phone.history()).slice(0, 2)).toMatchObject([waiting, waiting]);
      // The price comes down again so that the block at the end can take the waiting payments.
      // Otherwise the check on confirmations would fail.
      await setGasPrice(6);
    },
  },
  'a program refuses the payment after it was sent': {
    ends: ['sent 100', 'failed 600', 'sent 600'],
    paid: 100,
    async happen() {
      // Both pay the contract, which refuses the second. The shop gets the 100 at the end and
      // nothing else, and the failed 600 must be back in the balance.
      await pay(phone, 600 * milli, SALE);
      await pay(desktop, 600 * milli, SALE);
      await phone.mine();
      await restart();
    },
  },
  'two devices pay at once': {
    ends: ['sent 100', 'sent 200', 'sent 300'],
    paid: 600,
    async happen() {
      // Both proposals are made before either is published, so neither device knows of the other's
      // payment when it proposes.
      const first = await propose(phone, 300 * milli);
      const second = await propose(desktop, 200 * milli);
      await phone.send(await phone.sign(await phone.publish(first)));
      await desktop.send(await desktop.sign(await desktop.publish(second)));
    },
  },
  'two payments that wait are signed in the other order': {
    ends: ['sent 100', 'sent 300', 'sent 200'],
    paid: 600,
    async happen() {
      const first = await phone.publish(await propose(phone, 300 * milli));
      const second = await desktop.publish(await propose(desktop, 200 * milli));
      await restart();
      // The devices swap proposals, and the later one goes first. The history follows the order of
      // sending: 200 is older than 300.
      await phone.send(await phone.sign(second));
      await desktop.send(await desktop.sign(first));
    },
  },
};

// The name of an entry is the title of its test.
it.each(Object.entries(troubles))('%s', async (_name, { ends, paid, happen }) => {
  await happen();
  await pay(phone, 100 * milli);
  await phone.mine();

  const show = ({ action, amount }: HistoryEntry) => `${action} ${amount / milli}`;
  const held = await onChain(await phone.address());
  for (const device of [phone, desktop]) {
    // The funds from the setup would show as received, which the table leaves out.
    const history = (await device.history()).filter(({ action }) => action !== 'received');
    expect(history.map(show)).toEqual(ends);
    expect(history.every(({ confirmations }) => confirmations > 0)).toBe(true);
    const { balance, pendingTxps } = await device.status();
    expect(pendingTxps).toEqual([]);
    // The client's balance is a float, so the digits from the chain go through the client's own
    // conversion before they are compared.
    expect(balance.availableAmount).toBe(toNumber(String(held)));
  }
  expect(await onChain(SHOP)).toBe(BigInt(paid) * 10n ** 15n);
});
