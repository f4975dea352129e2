/*
 * Tests invoices in two ways: over HTTP with a wallet against services that are started once and
 * shared, and directly on an Invoices with chains of its own. For the first, create makes an
 * invoice, request asks what to pay, and propose turns the answer into a signed proposal that a
 * test sends. The second builds raw transactions of eth by hand, to reach cases in which the
 * network has to refuse them.
 */
import { addr, Transaction } from 'micro-eth-signer';
import type { CoinCode } from '../../wallet-client/wire';
import { PayProV2 } from '../../wallet-client/payment-protocol';
import { openChains } from '../chains/chains';
import type { Services } from '../start-services';
import { ask, Person, startTestServices } from '../testing';
import { type Invoice, type InvoiceOptions, Invoices } from './invoices';

let services: Services;
beforeAll(async () => {
  services = await startTestServices();
});
afterAll(() => services.stop());

async function create(options: Partial<InvoiceOptions> = {}): Promise<Invoice> {
  const response = await fetch(`${services.addresses.payments}/invoices`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ price: 5, currency: 'USD', ...options }),
  });
  return ((await response.json()) as { data: Invoice }).data;
}

async function read(id: string): Promise<{ data?: Invoice; message?: string }> {
  const response = await fetch(`${services.addresses.payments}/invoices/${id}`);
  return (await response.json()) as { data?: Invoice };
}

function request({ url }: Invoice, coin: CoinCode) {
  const currency = coin.toUpperCase();
  return PayProV2.selectPaymentOption({ paymentUrl: url, chain: currency, currency });
}

/**
 * A payment that is short by less, in base units. With 0 it pays exactly what was asked.
 */
async function propose(payer: Person, invoice: Invoice, less = 0) {
  const { amount, toAddress, requiredFeeRate, data, payProUrl } = (await request(
    invoice,
    payer.coin,
  ))!;
  // The service asks for a rate per byte, and the proposal takes one per 1024 bytes: 5 for btc
  // becomes 5120. For eth it is a gas price, and stays as it is.
  const feePerKb = payer.coin === 'eth' ? requiredFeeRate : requiredFeeRate! * 1024;
  const outputs = [{ toAddress, amount: amount - less }];
  return payer.sign(await payer.propose({ outputs, feePerKb, data, payProUrl }));
}

async function createPayer(coin: CoinCode): Promise<Person> {
  const payer = new Person(services, coin);
  await payer.create();
  // One ether in wei, or for btc ten coins in base units.
  await payer.receive(coin === 'eth' ? String(10n ** 18n) : '1000000000');
  return payer;
}

it.each(['btc', 'bch', 'nvx', 'eth'] as const)('is paid in %s', async (coin) => {
  const payer = await createPayer(coin);
  const invoice = await create({ itemDesc: 'Tea' });
  expect(await request(invoice, coin)).toMatchObject({ memo: 'Tea', verified: true });

  const tooLow = await propose(payer, invoice, 1000);
  // A refused payment rejects with the bytes of the answer, not with an Error, so they are decoded
  // before they are compared.
  const refusal = await payer.send(tooLow).catch((text: unknown) => text as Uint8Array);
  expect(Buffer.from(refusal as Uint8Array).toString()).toBe('The payment is too low');
  await ask((done) => payer.client.removeTxProposal(tooLow, done));

  const txp = await propose(payer, invoice);
  await payer.send(txp);
  // Paid while no block holds the payment, and confirmed once one is mined.
  expect((await read(invoice.id)).data).toMatchObject({ status: 'paid' });
  await payer.mine();
  expect((await read(invoice.id)).data).toMatchObject({ status: 'confirmed' });
  await expect(request(invoice, coin)).rejects.toThrow('This invoice was paid already');
});

it('refuses what it can not take', async () => {
  // It expired a second before it was made, so there is no need to wait.
  await expect(request(await create({ lifetime: -1 }), 'btc')).rejects.toThrow(
    'This invoice is no longer accepting payments',
  );
  await expect(
    request({ ...(await create()), url: `${services.addresses.payments}/i/x` }, 'btc'),
  ).rejects.toThrow('There is no such invoice');
  expect(await read('x')).toEqual({ message: 'There is no such invoice' });
  const { url } = await create({ network: 'testnet' });
  expect(new URL(url).hostname).toBe('test.localhost');
});

const ETHER = 10n ** 18n;

// The payer has sent a first transaction with nonce 0, so 1 is next and 5 leaves a gap. In the
// second case the nonce fits, but the first transaction has spent the whole ether.
it.each([
  ['whose number comes too early', 5n, 1n],
  ['for which an earlier one leaves nothing', 1n, ETHER],
])('takes no payment of eth %s', (_name, nonce, spent) => {
  const chains = openChains({ byHand: true });
  const chain = chains.ethereum('livenet');
  const invoices = new Invoices({ chains });
  const payer = addr.random();
  const gas = { gasPrice: 10n ** 10n, gasLimit: 21_000n };
  const sign = (to: string, value: bigint, nonce: bigint) =>
    Transaction.prepare({ type: 'legacy', chainId: 1n, to, value, nonce, data: '', ...gas }, false)
      .signBy(payer.privateKey)
      .toHex();
  // Enough for one ether and the gas of a single transaction, 10^10 * 21000 = 2.1 * 10^14 wei.
  chain.fund(payer.address, ETHER + gas.gasPrice * gas.gasLimit);
  chain.mine();
  chain.broadcast(sign(addr.random().address, spent, 0n));

  const { id, paymentTotals } = invoices.create({ price: 50, currency: 'USD' }, 1);
  const { toAddress } = invoices.requestPayment(id, 'ETH') as { toAddress: string };
  const raw = sign(toAddress, BigInt(paymentTotals['ETH']), nonce);
  const pay = () => invoices.pay(id, 'ETH', raw);
  expect(pay).toThrow('The network refused the payment');
  // The refused transaction must not have stayed on the chain either.
  expect(chain.history([toAddress])).toEqual([]);
  // Anyone can bring it there.
  chain.broadcast(raw);
  // Even when the chain has got it from someone else, it doesn't count as a payment, and the
  // invoice stays new.
  expect(pay).toThrow('The network refused the payment');
  expect(invoices.find(id)).toMatchObject({ status: 'new' });
  expect(chain.account(toAddress).balance).toBe(0n);
  invoices.close();
  chains.close();
});
