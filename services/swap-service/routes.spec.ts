/*
 * Tests the swap service over HTTP, with one set of services shared by the tests. `logIn` posts an
 * account, reads the code from the page and adds the app's own settings, which together buy a
 * token. With it the tests ask for offers, pay deposits as one person and watch the payout reach
 * another.
 */
import { Tavrin, TavrinCash } from '../../wallet-client/addresses/tavrin';
import { holdMarket } from '../market-time';
import type { Services } from '../start-services';
import { Person, startTestServices } from '../testing';
import type { SwapApp } from './logins';
import { type Market, marketOf } from './market';

/**
 * Fields of several answers in one type. A single answer has just some of them, and nothing checks
 * which.
 */
interface Answer {
  access_token: string;
  error_description: string;
  error: string;
  success: { deposit: string; depositAmount: string; withdrawalAmount: string };
  shapeshift: { production: SwapApp };
  user: { verificationStatus: string };
}

let services: Services;
beforeAll(async () => {
  services = await startTestServices();
});
// Gives `Date.now` back its real clock, so that a mocked time doesn't reach the next test.
afterEach(() => vi.restoreAllMocks());
afterAll(() => services.stop());

/**
 * A body makes it a POST. The status isn't looked at, so refusals come back as values that a test
 * can compare.
 */
async function ask<T = Answer>(path: string, body?: object, token?: string): Promise<T> {
  const response = await fetch(services.addresses.swaps + path, {
    method: body ? 'POST' : 'GET',
    headers: {
      ...(body && { 'content-type': 'application/json' }),
      ...(token && { authorization: `Bearer ${token}` }),
    },
    body: body && JSON.stringify(body),
  });
  const text = await response.text();
  // Pages don't begin with a brace and stay text.
  return (text.startsWith('{') ? JSON.parse(text) : text) as T;
}

async function logIn(account: object = { email: 'ann@example.com', verified: true }) {
  // The state is `a"b`. It must stay encoded in the page, as a bare quote would end the link's
  // attribute.
  const page = await ask<string>('/oauth/authorize?state=a%22b', account);
  expect(page).toContain('state=a%22b');
  const [, code] = /value="(\w+)"/.exec(page)!;
  const { production } = (await ask('/')).shapeshift;
  return { ...production, code };
}

it('gives a token to the app alone, and once for a code', async () => {
  const login = await logIn();
  // The secret is compared before the code is looked up, so this try doesn't use up the code, and
  // the next one succeeds.
  const forged = await ask('/oauth/token', { ...login, client_secret: 'guess' });
  expect(forged.error_description).toBe('This code is wrong or was used already');
  const { access_token: token } = await ask('/oauth/token', login);
  expect((await ask('/oauth/token', login)).access_token).toBeUndefined();
  const { user } = await ask('/oauth/token/details', undefined, token);
  expect(user.verificationStatus).toBe('VERIFIED');
  expect((await ask('/oauth/token/details', undefined, 'guess')).error).toBe('access_denied');
});

it('pays out the other coin, or sends back what was not agreed on', async () => {
  const { access_token: token } = await ask('/oauth/token', await logIn());
  const [payer, receiver] = [new Person(services, 'bch'), new Person(services, 'btc')];
  for (const person of [payer, receiver]) await person.create();
  const market = await ask<Market>('/marketinfo/bch_btc');
  // The return address has to be in the older form, which the service checks like one of btc,
  // though the coin is bch.
  const request = {
    pair: 'bch_btc',
    withdrawal: await receiver.address(),
    returnAddress: new TavrinCash.Address(await payer.address()).toLegacyAddress(),
    depositAmount: 1,
  };
  const tooMuch = { ...request, depositAmount: market.maxLimit + 1 };
  expect((await ask('/sendamount', tooMuch, token)).error).toBe('The amount is above the limit');

  const offer = async () => (await ask('/sendamount', request, token)).success;
  const statusOf = ({ deposit }: { deposit: string }) =>
    ask<object>(`/txStat/${deposit}`, undefined, token);
  // Turns the older form of the deposit address into that of bch before paying to it.
  const pay = ({ deposit }: { deposit: string }, amount: string) =>
    payer.fund(
      TavrinCash.Address.fromObject(new Tavrin.Address(deposit).toObject()).toString(true),
      amount,
    );
  // The same request twice gives two offers with addresses of their own, one to be paid in full
  // and one too low.
  const [agreed, tooLow] = [await offer(), await offer()];
  expect(await statusOf(agreed)).toEqual({ status: 'no_deposits', address: agreed.deposit });
  // In base units: the agreed 1 coin here, and 0.9 for the other offer.
  await pay(agreed, '100000000');
  await pay(tooLow, '90000000');
  // Seen but not yet in a block, so it is noted and nothing is paid out.
  await expect.poll(() => statusOf(agreed)).toMatchObject({ status: 'received', incomingCoin: 1 });

  await payer.mine();
  await expect
    .poll(() => statusOf(tooLow))
    .toMatchObject({
      status: 'failed',
      outgoingCoin: 0.9,
      outgoingType: 'BCH',
    });
  // Needs no poll: `settle` goes through the open swaps of a coin in one pass without waiting, so
  // deposits of one block are decided together.
  expect(await statusOf(agreed)).toMatchObject({ status: 'complete', outgoingType: 'BTC' });
  await expect
    .poll(async () => (await receiver.status()).balance.totalAmount)
    .toBe(Math.round(Number(agreed.withdrawalAmount) * 1e8));
  // The whole 0.9 comes back, since no miner fee is taken from a deposit that is returned.
  await expect.poll(async () => (await payer.status()).balance.totalAmount).toBe(90_000_000);
});

it('takes as much as it allowed a minute ago', async () => {
  const MINUTE = 60_000;
  holdMarket(false);
  const now = vi.spyOn(Date, 'now');
  const limitAt = (time: number) => {
    now.mockReturnValue(time);
    return marketOf('bch_btc')!.maxLimit;
  };
  // The spy has no value to return yet, so this is still the real time.
  let time = Date.now();
  // Goes on by minutes until the limit falls from one to the next. With prices that stand still
  // this would not end.
  while (limitAt(time) <= limitAt(time + MINUTE)) time += MINUTE;
  const depositAmount = limitAt(time);
  // The offer is asked for a minute later, when its amount is above the limit but within the
  // tolerance of 1 %. This clock reaches the service only if it runs in the same process.
  now.mockReturnValue(time + MINUTE);
  const { access_token: token } = await ask('/oauth/token', await logIn());
  const address = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';
  const request = { pair: 'bch_btc', withdrawal: address, returnAddress: address, depositAmount };
  expect(await ask('/sendamount', request, token)).toMatchObject({
    success: { depositAmount: depositAmount.toFixed(8) },
  });
});

it('shows its terms', async () => {
  const path = '/sites/default/files/ShapeShift_Terms_Conditions%20v1.1.pdf';
  expect(await ask<string>(path)).toContain('worth nothing');
});
