import type { TxpRequest } from '../wallet-client/proposals';
import type { SendMaxInfo } from '../wallet-client/records';
import type { Services } from './start-services';
import { ask, Person, startTestServices } from './testing';

/** The wallet client against the real wallet service. */

let services: Services;
beforeAll(async () => {
  services = await startTestServices();
});
afterAll(() => services.stop());

describe.each([
  ['btc', '5000000', 1_000_000],
  ['bch', '5000000', 1_000_000],
  ['nvx', '5000000', 1_000_000],
  ['eth', '1234567890123456789', 1e17],
] as const)('a %s wallet', (coin, funds, amount) => {
  let payer: Person;
  let payee: Person;

  beforeAll(async () => {
    payer = new Person(services, coin);
    payee = new Person(services, coin);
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
