/*
 * Checks the path from the wallet client through the wallet service to the chain and back, with a
 * single wallet of one key. It takes the provider from `TestBed`, so no `TestDevice` is started.
 */
import { TestBed } from '@angular/core/testing';
import type { Status } from 'wallet-client';
import { answerOf } from '../providers/twc/answer-of';
import { TwcProvider } from '../providers/twc/twc.provider';
import { LocalServices } from './local-services';

let services: LocalServices;
beforeAll(async () => {
  services = await LocalServices.start();
});
afterAll(() => services.leave());

it('lets the app use a wallet', async () => {
  const twc = TestBed.inject(TwcProvider);
  await twc.load();
  const client = twc.getClient();
  // The client takes on the credentials of a fresh key first, as the calls below act for that
  // wallet.
  client.fromString(
    twc.getKey().create().createCredentials(null, { coin: 'btc', network: 'livenet', n: 1 }),
  );
  await answerOf((done) => client.createWallet('Savings', 'Ann', 1, 1, {}, done));
  const { address } = await answerOf<{ address: string }>((done) => client.createAddress({}, done));
  await services.fund('btc', address, 50_000);
  // Without this block the payment would not count in `totalConfirmedAmount`.
  await services.mine('btc');
  const status = await answerOf<Status>((done) => client.getStatus({}, done));
  expect(status.balance.totalConfirmedAmount).toBe(50_000);
});
