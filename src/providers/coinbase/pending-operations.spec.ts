/*
 * Drives real purchases, sales and deposits through CoinbaseProvider against local services, and
 * checks what ends up stored and how many satoshis reach the wallet. Helpers put operations into
 * the store as pending. Passes are then repeated until the holder shows the expected state, with
 * blocks mined in between to complete transactions. Services are shared by all tests while device,
 * login and link are made anew for each, so balances are compared as differences. Several tests
 * break the exchange's answers, restart the device or log out midway to show that nothing is paid
 * out or sold twice.
 */
import { env } from '../../environments/environment';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { AppProvider } from '../app/app.provider';
import { FeeProvider } from '../fee/fee.provider';
import { HttpRequestsProvider } from '../http-requests/http-requests.provider';
import { type CoinbaseLink, CoinbaseProvider } from './coinbase.provider';
import type { CoinbaseTxs, OperationHolder } from './pending-operations';
import { type Answer, type CoinbaseTx, type Money, type Trade, ask } from './records';

/** Trades at the real exchange. */

const toAddr = '1BoatSLRHtKNngkdXEeobR76b53LETtpyT';

let services: LocalServices;
let device: TestDevice;
let coinbase: CoinbaseProvider;
let link: CoinbaseLink;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // Date stays real, so the age of an order is measured against the true clock. Tests that need an
  // old order therefore give it a created_at in the year 2000.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  device = await TestDevice.start();
  open();
  // Each step needs the one before: the login at this address yields code and state, getToken
  // takes both, and init then gives the link whose accessToken and accountId the helpers use.
  const { code, state } = await services.logIn(coinbase.getOauthCodeUrl());
  await ask((cb) => coinbase.getToken(code, state, cb));
  link = await ask<CoinbaseLink>((cb) => coinbase.init(cb));
});
afterEach(async () => {
  await services.fail();
  device.stop();
  vi.useRealTimers();
});
afterAll(() => services.leave());

/**
 * Runs once per test and again after a restart, since the provider and the fixed fee rate belong
 * to the instances of the device as it was before.
 */
function open(): void {
  const app = device.get(AppProvider);
  app.servicesInfo = env.services;
  app.info = { nameCase: 'Fernwick' } as AppProvider['info'];
  vi.spyOn(device.get(FeeProvider), 'getFeeRate').mockResolvedValue(20_000);
  coinbase = device.get(CoinbaseProvider);
  coinbase.setCredentials();
}

/** Passes go on until what is stored is so. */
async function passUntil(check: (txs: CoinbaseTx[]) => void): Promise<CoinbaseTxs> {
  const holder: OperationHolder = {};
  // Starts a new pass at every try. The passes run on their own, so a try usually sees what an
  // earlier one has put into the same holder, and a failed check just leads to the next try.
  await vi.waitFor(
    () => {
      coinbase.getPendingTransactions(holder);
      // Skips ten seconds of setTimeout time per try, while the tries themselves are 50 ms apart.
      vi.advanceTimersByTime(10_000);
      // Data is undefined until a pass fills the holder and null when nothing is stored. Both
      // reach the check as an empty list.
      check(Object.values(holder.data ?? {}));
    },
    { timeout: 10_000, interval: 50 },
  );
  return holder.data!;
}

function store(tx: CoinbaseTx): Promise<void> {
  // The status is overwritten because process() leaves out whatever isFinal() accepts: a purchase
  // stored as completed would never be paid out.
  return ask((cb) => coinbase.savePendingTransaction({ ...tx, status: 'pending' }, {}, cb));
}

function look(id: string): Promise<Answer<CoinbaseTx>> {
  return ask((cb) => coinbase.api.getTransaction(link.accessToken, link.accountId, id, cb));
}

/**
 * The amount is in BTC. The order and its transaction have different ids, so the way leads from
 * the placed order to its transaction, and the result is what the exchange says of that
 * transaction.
 */
async function buy(amount: string): Promise<CoinbaseTx> {
  const { accessToken, accountId } = link;
  const order = { amount, currency: 'BTC', commit: true };
  const placed = await ask<Answer<Trade>>((cb) =>
    coinbase.api.buyRequest(accessToken, accountId, order, cb),
  );
  const { data } = await ask<Answer<Trade>>((cb) =>
    coinbase.api.getBuyOrder(accessToken, accountId, placed.data.id!, cb),
  );
  return (await look(data.transaction!.id)).data;
}

/** Coins that come in to be sold. */
async function deposit(satoshis: number): Promise<CoinbaseTx> {
  const { accessToken, accountId } = link;
  const { data } = await ask<Answer<{ address: string }>>((cb) =>
    coinbase.api.createAddress(accessToken, accountId, { name: 'Received' }, cb),
  );
  await services.fund('btc', data.address, satoshis);
  const list = await ask<Answer<CoinbaseTx[]>>((cb) =>
    coinbase.api.getTransactions(accessToken, accountId, cb),
  );
  // Amounts are compared as text with eight decimals: 1_000_000 satoshis give '0.01000000'.
  const amount = (satoshis / 1e8).toFixed(8);
  // Takes the first incoming transaction of this size. After several deposits of one amount it may
  // be any of them, so tests that make such deposits ignore the result.
  return list.data.find((tx) => tx.from && tx.amount.amount === amount)!;
}

it('sends what was bought to the wallet, once it is settled, and only once', async () => {
  const before = await services.fundsOf('btc', toAddr);
  const bought = await buy('0.01');
  await store({ ...bought, toAddr });
  await passUntil((txs) => expect(txs).toMatchObject([{ type: 'buy', toAddr }]));

  // Until this block the purchase isn't completed, and a pass merely refreshes it. Once completed,
  // it goes to _sendToWallet().
  await services.mine('btc');
  const txs = await passUntil((txs) => expect(txs).toMatchObject([{ type: 'send' }]));
  // replace() drops the purchase and stores the payout under its own id.
  expect(txs[bought.id]).toBeUndefined();
  expect(Object.values(txs)[0]).toMatchObject({ description: 'Fernwick Wallet' });
  await services.mine('btc');
  await passUntil((txs) => expect(txs).toMatchObject([{ status: 'completed' }]));
  // 0.01 BTC is 1_000_000 satoshis, of which 9_000 are kept back for the fee.
  expect((await services.fundsOf('btc', toAddr)) - before).toBe(991_000n);
});

it('sends each purchase once, though the app ended before it heard of that', async () => {
  const before = await services.fundsOf('btc', toAddr);
  await store({ ...(await buy('0.02')), toAddr });
  await store({ ...(await buy('0.01')), toAddr });
  await services.mine('btc');
  const sendTo = coinbase.api.sendTo.bind(coinbase.api);
  // The payout is really made, but the callback of the app is never called. The purchase stays
  // marked as attempted without a successor, and the second one waits behind it in the queue of
  // orders.
  let sent = false;
  vi.spyOn(coinbase.api, 'sendTo').mockImplementation((token, account, request) =>
    sendTo(token, account, request, () => (sent = true)),
  );
  await passUntil(() => expect(sent).toBe(true));
  await device.restart();
  open();
  // After the restart findAttempt() recognises the first payout by its address and its unknown id,
  // so it is taken over instead of being sent again.
  await passUntil((txs) => expect(txs).toMatchObject([{ type: 'send' }, { type: 'send' }]));
  // Two payouts, each 9_000 satoshis short: 3_000_000 - 18_000 = 2_982_000.
  expect((await services.fundsOf('btc', toAddr)) - before).toBe(2_982_000n);
});

it.each([
  ['sells', 1.004, 'sell', 'pending'],
  ['keeps after a fall', 1.2, 'send', 'error'],
  ['keeps after a rise', 0.8, 'send', 'error'],
  ['keeps without a price from before', 0, 'send', 'error'],
])('%s what came from a wallet', async (_name, factor, type, status) => {
  const arrived = await deposit(1_000_000);
  // The factor turns today's price into the one stored from before. With 1.2 the change is 0.2 /
  // 1.2, about 16.7 %, with 0.8 it is 25 %, and with 1.004 about 0.4 %. checkPrice() takes the
  // absolute change, so a rise stops a sale as a fall does.
  const price = await ask<Answer<Money>>((cb) =>
    coinbase.api.sellPrice(link.accessToken, 'USD', cb),
  );
  await store({
    ...arrived,
    price_sensitivity: coinbase.selectedPriceSensitivity,
    sell_price_amount: factor ? String(Number(price.data.amount) * factor) : '',
    sell_price_currency: 'USD',
  });
  await services.mine('btc');
  const txs = await passUntil((txs) => expect(txs).toMatchObject([{ type, status }]));
  if (status !== 'error') return;
  // A Failure without a body of its own wraps its message in the form that the exchange uses for
  // errors.
  const errors = [{ message: 'The price fell by more than the selected percentage' }];
  expect(txs).toMatchObject({ [arrived.id]: { error: { errors } } });
  await ask((cb) => coinbase.savePendingTransaction(arrived, { remove: true }, cb));
  await passUntil((txs) => expect(txs).toEqual([]));
});

it.each([
  ['fails', { status: 500, body: { errors: [{ message: 'Down' }] } }, false],
  ['is hidden by the login page of a network', { body: '<h1>Log in</h1>' }, false],
  ['refuses the token', { status: 401, body: { errors: [{ id: 'invalid_token' }] } }, false],
  ['refuses that of iOS', { status: 401, body: { errors: [{ id: 'invalid_token' }] } }, true],
])('sends each purchase once, though the exchange %s on the way', async (_name, trouble, isIOS) => {
  Object.assign(device.get(HttpRequestsProvider), { isIOS });
  const before = await services.fundsOf('btc', toAddr);
  await store({ ...(await buy('0.02')), toAddr });
  await store({ ...(await buy('0.01')), toAddr });
  await services.mine('btc');
  const lookup = { path: '/transactions/' };
  const order = { path: '/transactions', times: 1 };
  await services.fail(
    { ...lookup, times: 2, ...trouble },
    lookup,
    { ...order, ...trouble },
    { ...order, ...trouble, afterWork: true },
    order,
    { ...order, ...trouble, afterWork: true },
  );
  // A payout whose answer got lost is not repeated: its purchase was marked before the request, so
  // the next pass searches the account for the result first.
  await passUntil((txs) => expect(txs).toMatchObject([{ type: 'send' }, { type: 'send' }]));
  expect((await services.fundsOf('btc', toAddr)) - before).toBe(2_982_000n);
});

it('waits for the transaction of a purchase, but not for ever', async () => {
  // The transaction carries the id of its order in the field buy, which is what an order still
  // without a transaction is stored under.
  const { id, amount, buy: order } = (await buy('0.01')) as CoinbaseTx & { buy: { id: string } };
  // Without earlierIds, findPurchase() asks for the order by its id instead of comparing amounts.
  const placed: CoinbaseTx = {
    id: order.id,
    type: 'buy',
    status: 'pending',
    amount,
    isOrder: true,
    toAddr,
  };
  const body = { errors: [{ id: 'not_found', message: 'Not found' }] };
  // A refusal doesn't end an order younger than a day, as the exchange may not know it yet. The
  // next pass asks again and finds the transaction.
  await services.fail({ path: '/buys/', times: 1, status: 404, body });
  await store({ ...placed, created_at: new Date().toISOString() });
  await passUntil((txs) => expect(txs).toMatchObject([{ id, toAddr }]));

  // Now the order is known but has no transaction. That is tolerated for seven days, which the
  // date below exceeds by far.
  await services.fail({ path: '/buys/', body: { data: { id: order.id } } });
  await store({ ...placed, created_at: '2000-01-01T00:00:00Z' });
  await passUntil((txs) =>
    expect(txs).toContainEqual(expect.objectContaining({ status: 'error' })),
  );
});

/** For 0.03 BTC, which the exchange has yet to show. */
async function order(id: string, type: string, facts: Partial<CoinbaseTx>): Promise<CoinbaseTx> {
  const { accessToken, accountId } = link;
  // Whatever the account holds at this moment can't belong to the order. So this must be called
  // before the purchase or deposit that the order is meant to find.
  const { data: earlier } = await ask<Answer<CoinbaseTx[]>>((cb) =>
    coinbase.api.getTransactions(accessToken, accountId, cb),
  );
  return {
    id,
    type,
    status: 'pending',
    created_at: new Date().toISOString(),
    amount: { amount: '0.03', currency: 'BTC' },
    isOrder: true,
    earlierIds: earlier.map(({ id }) => id),
    ...facts,
  };
}

function orderSale(id: string): Promise<CoinbaseTx> {
  // Any order whose type isn't buy is handled by findDeposit(), which looks for an incoming send
  // of the same size.
  return order(id, 'send', { from: {}, payment_method: 'bank' });
}

it('pays a purchase out once, to the wallet chosen last, though it was ordered twice', async () => {
  const before = await services.fundsOf('btc', toAddr);
  // This purchase is in the earlierIds of both orders below, so neither may claim it.
  await buy('0.03');
  await store(await order('lost', 'buy', { toAddr: 'another wallet' }));
  await store(await order('placed', 'buy', { toAddr }));
  await buy('0.03');
  await services.mine('btc');
  const paid = { type: 'send', status: 'completed' };
  // The second purchase fits both orders, and findNew() gives it to the latest, 'placed'. The
  // order 'lost' stays first, because a replaced operation is added again at the end.
  await passUntil((txs) => expect(txs).toMatchObject([{ id: 'lost' }, { type: 'send' }]));
  await services.mine('btc');
  await passUntil((txs) => expect(txs).toMatchObject([{ id: 'lost' }, paid]));
  const look = vi.spyOn(coinbase.api, 'getTransactions');
  // Lets 'lost' search the account several more times after the payout. It still must not take the
  // purchase, whose id drop() added to its earlierIds.
  await passUntil(() => expect(look.mock.calls.length).toBeGreaterThan(2));
  await passUntil((txs) => expect(txs).toMatchObject([{ id: 'lost' }, paid]));
  expect((await services.fundsOf('btc', toAddr)) - before).toBe(2_991_000n);
});

it('pays out what an earlier order has bought, though a later one as large was never placed', async () => {
  await store(await order('placed', 'buy', { toAddr }));
  // Bought between the two orders, so it is among the earlierIds of 'lost' and can belong to
  // 'placed' alone.
  const { id } = await buy('0.03');
  await store(await order('lost', 'buy', { toAddr: 'another wallet' }));
  await passUntil((txs) => expect(txs).toMatchObject([{ id: 'lost' }, { id, toAddr }]));
});

it('leaves to a purchase what it has bought, though one as large has got no answer since', async () => {
  const { id, amount, buy: placed } = await buy('0.07');
  await store(await order((placed as Trade).id!, 'buy', { amount, toAddr, earlierIds: undefined }));
  // Empty earlierIds would let this order claim any purchase of 0.07, yet findNew() gives it
  // nothing while an order of the same size is to be found by its id. Afterwards the purchase is
  // stored and no longer free.
  await store(await order('lost', 'buy', { amount, toAddr: 'another wallet', earlierIds: [] }));
  await passUntil((txs) => expect(txs).toMatchObject([{ id: 'lost' }, { id, toAddr }]));
});

it('sells for each of two sales its own coins, though both are as large', async () => {
  // Both sales are ordered before any coins come, so both deposits fit both. The later sale takes
  // one first, and only then is the earlier one the latest open order and gets the other.
  for (const id of ['first', 'second']) await store(await orderSale(id));
  for (let count = 0; count < 2; count++) await deposit(3_000_000);
  await passUntil((txs) => expect(txs.map(({ isOrder }) => !isOrder)).toEqual([true, true]));
});

it('finds the coins of a sale among others of the same amount, but does not wait for ever', async () => {
  await deposit(3_000_000);
  const sale = await orderSale('sale');
  await store(sale);
  await deposit(3_000_000);
  const details = { title: 'Received Bitcoin' };
  const txs = await passUntil((txs) =>
    expect(txs).toMatchObject([{ details, payment_method: 'bank' }]),
  );
  // The first deposit was there before the sale was ordered, so the one found has to be the
  // second.
  expect(sale.earlierIds).not.toContain(Object.keys(txs)[0]);

  // What was found belongs to the first one.
  await store({ ...sale, created_at: '2000-01-01T00:00:00Z' });
  await passUntil((txs) =>
    expect(txs).toContainEqual(expect.objectContaining({ id: 'sale', status: 'error' })),
  );
});

it('sells once what came from a wallet, though the exchange fails on the way', async () => {
  const arrived = await deposit(2_000_000);
  const price = await ask<Answer<Money>>((cb) =>
    coinbase.api.sellPrice(link.accessToken, 'USD', cb),
  );
  await store({
    ...arrived,
    price_sensitivity: coinbase.selectedPriceSensitivity,
    sell_price_amount: price.data.amount,
  });
  await services.mine('btc');
  await services.fail(
    { path: '/prices/sell', times: 1, status: 503 },
    { path: '/prices/sell', times: 1, body: { data: { amount: null, currency: 'USD' } } },
    { path: '/sells', times: 1, status: 504, afterWork: true },
  );
  await passUntil((txs) => expect(txs).toMatchObject([{ type: 'sell' }]));
  const { data } = await ask<Answer<CoinbaseTx[]>>((cb) =>
    coinbase.api.getTransactions(link.accessToken, link.accountId, cb),
  );
  // Sales are listed with a minus. Exactly one of this size shows that the sale whose answer was a
  // 504 was found again, not repeated.
  expect(data.filter(({ amount }) => amount.amount === '-0.02000000')).toHaveLength(1);
});

it('shows each page what becomes of an operation, whichever pass is at it', async () => {
  const bought = await buy('0.01');
  await store({ ...bought, toAddr });
  await services.mine('btc');
  const holders: OperationHolder[] = [{}, {}];
  const expectBoth = (type: string) =>
    vi.waitFor(() => {
      for (const { data } of holders) expect(Object.values(data ?? {})).toMatchObject([{ type }]);
    });
  // Each holder is handed over once. The second pass meets the work of the first in inWork, waits
  // for it and then fills its own holder.
  for (const holder of holders) coinbase.getPendingTransactions(holder);
  await expectBoth('buy');
  vi.advanceTimersByTime(10_000);
  await expectBoth('send');
});

it('stores nothing odd that the exchange tells of an operation', async () => {
  const [first, second] = [await buy('0.01'), await buy('0.02')];
  const { id, amount } = first;
  await store(first);
  // An answer with another id, an amount that isn't text or a date that is a list makes look()
  // throw an ordinary error, so the stored operation stays as it was.
  for (const odd of [{ id: 'other' }, { amount: { ...amount, amount: 7 } }, { created_at: [] }]) {
    await services.fail({ path: id, body: { data: { ...first, ...odd } } });
    await store({ ...second, created_at: '2000-01-01T00:00:00Z' });
    // The old date given to the second purchase is replaced by that of the exchange, which shows
    // that a pass has stored something despite the odd answer.
    const txs = await passUntil((txs) =>
      expect(txs.find((tx) => tx.id === second.id)?.created_at).toBe(second.created_at),
    );
    expect(Object.keys(txs).sort()).toEqual([id, second.id].sort());
    expect(txs[id]).toMatchObject({ id, amount, created_at: first.created_at });
  }
});

it('goes on with the others if one fails, and stores nothing after a logout', async () => {
  const [first, second] = [await buy('0.01'), await buy('0.01')];
  await store(first);
  await store(second);
  // The refusal is stored as the error of this operation. The other has its own work and stays
  // pending, as no block was mined.
  await services.fail({ path: first.id, status: 404, body: { errors: [{ message: 'Gone' }] } });
  const txs = await passUntil((txs) =>
    expect(txs.map(({ status }) => status)).toEqual(['error', 'pending']),
  );
  expect(txs[first.id].error).toEqual({ errors: [{ message: 'Gone' }] });

  // Holds the answer back so that the logout falls into a running pass. change() compares the
  // count of logouts from the start of the pass and then stores nothing.
  await services.fail({ path: second.id, delay: 200 });
  const holder: OperationHolder = {};
  coinbase.getPendingTransactions(holder);
  vi.advanceTimersByTime(10_000);
  coinbase.logout();
  await passUntil((txs) => expect(txs).toEqual([]));
});
