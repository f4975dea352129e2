import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { HomeIntegrationsProvider } from '../home-integrations/home-integrations.provider';
import { PayproProvider } from '../paypro/paypro.provider';
import { type ApiContext, QuenroAccountProvider } from '../quenro-account/quenro-account.provider';
import { WalletProvider } from '../wallet/wallet.provider';
import { type PaymentCard, QuenroCardProvider } from './quenro-card.provider';

/** Cards of the real payment service. */

let services: LocalServices;
let device: TestDevice;
let cards: QuenroCardProvider;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  // Several tests provoke failures, which would otherwise fill the output.
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start();
  cards = device.get(QuenroCardProvider);
});
afterEach(async () => {
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

/** The result, or fails with the error. */
function resultOf<T>(operation: (done: (error?: unknown, result?: T) => void) => void): Promise<T> {
  // A truthy error rejects even if a result came with it. It is wrapped in an Error with the text
  // as its message, so that toThrow can match it. A callback without arguments resolves to
  // undefined.
  return new Promise((resolve, reject) =>
    operation((error, result) => (error ? reject(new Error(error as string)) : resolve(result!))),
  );
}

/**
 * Joins the account but stores no cards; the caller has to pass the context to sync for that. The
 * secret is taken from the query of the invitation link.
 */
async function pair(email: string, currency = 'USD'): Promise<ApiContext> {
  const { link } = await services.inviteToAccount({ email, currency });
  const secret = new URL(link).searchParams.get('secret')!;
  return new Promise((resolve) =>
    device
      .get(QuenroAccountProvider)
      .pair({ secret, email }, '', (_error, _paired, apiContext) => resolve(apiContext!)),
  );
}

/**
 * The default holds just for a call without arguments. list({}) replaces it as a whole, so
 * noRefresh is unset and the service is asked for new balances.
 */
function list(opts: { cardId?: string; noRefresh?: boolean } = { noRefresh: true }) {
  return resultOf<PaymentCard[]>((done) => cards.get(opts, done));
}

it('lists the cards of all accounts with their balances, until they are removed', async () => {
  const integrations = device.get(HomeIntegrationsProvider);
  cards.register();
  await vi.waitFor(() => expect(integrations.shouldShowInHome('debitcard')).toBe(true));
  // With no card stored, get calls back without arguments, so this is undefined and not an empty
  // list.
  expect(await list()).toBeUndefined();

  for (const [email, currency] of [
    ['ann@example.com', 'USD'],
    ['bob@example.com', 'EUR'],
  ]) {
    const apiContext = await pair(email, currency);
    await resultOf((done) => cards.sync(apiContext, done));
  }
  // This call refreshes: it starts updateHistory for both cards, whose balances are then stored in
  // the background.
  const [first, second] = await list({});
  // get has already told the home screen that cards are linked, before it called back, so no
  // waiting is needed here.
  expect(integrations.shouldShowInHome('debitcard')).toBe(false);
  expect([first, second]).toMatchObject([
    { email: 'ann@example.com', currencySymbol: '$' },
    { email: 'bob@example.com', currencySymbol: '€' },
  ]);
  // The balance starts as undefined and turns null once storage turns out to have none. The
  // refresh doesn't touch the cards given out here.
  await vi.waitFor(() => expect(first.balance).toBeNull());
  // Since the refresh writes to storage alone, each try lists the card anew, and the inner wait
  // gives that copy time to read its balance.
  await vi.waitFor(async () => {
    const [card] = await list({ cardId: second.id, noRefresh: true });
    await vi.waitFor(() => expect(card.balance).toBeDefined());
    expect(card.balance).toBe(220.55);
  });

  await resultOf((done) => cards.remove(first.id, done));
  expect(await list()).toMatchObject([{ id: second.id }]);
});

it('tops a card up by an invoice', async () => {
  const apiContext = await pair('eve@example.com');
  // sync gives cards as they are stored, without the fields for screens, hence the cast; only the
  // id is used.
  const [{ id }] = await resultOf<PaymentCard[]>((done) => cards.sync(apiContext, done as never));
  const { rate } = await resultOf<{ rate: number }>((done) =>
    cards.getRatesFromCoin('BTC', 'USD', done),
  );
  expect(rate).toBeGreaterThan(1000);
  const options = { amount: 25, currency: 'USD', buyerSelectedTransactionCurrency: 'BTC' };
  const invoiceId = await resultOf<string>((done) => cards.topUp(id, options, done));
  const { paymentCodes } = await resultOf<{ paymentCodes: Record<string, { BIP73: string }> }>(
    (done) => cards.getInvoice(invoiceId, done as never),
  );
  // The payment link carries the address of the payment request, percent-encoded, after "?r=".
  await pay(decodeURIComponent(paymentCodes['BTC'].BIP73.split('?r=')[1]));

  const readHistory = () =>
    resultOf<{ currentCardBalance?: unknown; txs: { pending?: true; price: number }[] }>((done) =>
      cards.updateHistory(id, {}, done),
    );
  // The payment is known but not yet in a block, so the top-up leads the history as pending.
  // Mining a block then settles it.
  expect((await readHistory()).txs[0]).toMatchObject({ pending: true, price: 25 });
  await services.mine('btc');
  const { currentCardBalance, txs } = await readHistory();
  expect(currentCardBalance).toBe('245.55');
  // The entries add up to the balance: 25 - 12.75 - 2 - 18.5 - 46.2 + 300 = 245.55.
  expect(txs.map(({ price }) => price)).toEqual([25, -12.75, -2, -18.5, -46.2, 300]);
  expect(txs[0].pending).toBeUndefined();
});

/**
 * The order matters: the coins must be mined and the status fetched before the wallet can build a
 * transaction from them. Amount and address come from the payment request, whose URL goes along to
 * createTx.
 */
async function pay(payProUrl: string): Promise<void> {
  const wallets = device.get(WalletProvider);
  const wallet = await device.createWallet({ coin: 'btc' });
  await services.fund('btc', await wallets.getAddress(wallet), 9_000_000);
  await services.mine('btc');
  await wallets.fetchStatus(wallet);
  const request = (await device.get(PayproProvider).getPayProDetails(payProUrl, 'btc'))!;
  const { amount, toAddress } = request;
  const outputs = [{ amount, toAddress }];
  const txp = await wallets.createTx(wallet, { outputs, payProUrl, feeLevel: 'normal' });
  await wallets.publishAndSign(wallet, txp);
}

it('tells why cards could not be fetched, and keeps what it had', async () => {
  const apiContext = await pair('joe@example.com');
  await resultOf((done) => cards.sync(apiContext, done));
  const sync = () => resultOf((done) => cards.sync(apiContext, done));
  await services.fail({ path: '/api/v2/', status: 500 });
  await expect(sync()).rejects.toThrow('Quenro Card Error: Get Debit Cards');
  await services.fail({ path: '/api/v2/', body: { error: 'The account is closed' } });
  await expect(sync()).rejects.toThrow('The account is closed');
  // Neither a page in place of JSON nor an answer without a list brings a text from the service,
  // so the fallback is given.
  for (const body of ['<p>Welcome to the WiFi of our hotel</p>', { data: null }]) {
    await services.fail({ path: '/api/v2/', body });
    await expect(sync()).rejects.toThrow('Quenro Card Error: Get Debit Cards');
  }
  // The argument is worked out before mockReturnValue takes hold, so the spy still calls the real
  // timeout. Later callers share this one signal, whose 50 ms start now, far below the delay of
  // 2000.
  const patience = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.timeout(50));
  await services.fail({ path: '/api/v2/', delay: 2000 });
  await expect(sync()).rejects.toThrow('Quenro Card Error: Get Debit Cards');
  // Without this, later requests would get the signal that has already run out.
  patience.mockRestore();
  // The card of the first sync is still there, as a failed sync writes nothing.
  expect(await list()).toHaveLength(1);

  // This card lacks eid and lastFourDigits, so it is dropped and an empty list replaces the one
  // stored. The warning about it must not show the token.
  await services.fail({ path: '/api/v2/', body: { data: [{ id: '1', token: 'secret' }] } });
  await sync();
  expect(await list()).toBeUndefined();
  expect(JSON.stringify(vi.mocked(console.warn).mock.calls)).not.toContain('secret');
  // Nothing is stored any more, so the lookup by id fails before a request for the history is
  // made.
  const history = resultOf((done) => cards.updateHistory('1', {}, done));
  await expect(history).rejects.toThrow('Card not found');
});
