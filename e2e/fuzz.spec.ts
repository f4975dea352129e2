/*
 * Puts altered answers between the app and its services and checks that the screens still show
 * something useful. Most tests route requests through `alter`, which asks the test's own service
 * and hands the answer to a function that changes it; others fulfil the route themselves.
 * `variantsOf` makes the odd forms, used either all at once beside sound records or one per round
 * through `oddAnswer`. The route handlers read the round when a request comes in, so the loops
 * change the answers by counting on. Each test ends a pass by asking `crashesAmong` for uncaught
 * errors.
 */
import { type Page, expect } from '@playwright/test';
import type { Invoice } from '../services/payment-service/invoices';
import type { CoinbasePage } from '../src/pages/integrations/coinbase/coinbase.page';
import type { ShapeshiftPage } from '../src/pages/integrations/shapeshift/shapeshift.page';
import { variantsOf } from '../src/testing/variants';
import { priceOfPair, tradingPairs } from '../services/trading-service/market';
import { PairSignals } from '../services/trading-service/signals';
import { offer } from './app';
import { shortenPauses } from './pauses';
import { PROFILE, test } from './phone';
import { createWallet, fund, openWallet, openWalletTab, pushPage, skipBackup } from './wallets';

/**
 * Whatever a service answers, no screen goes blank or gets stuck, and what is in order still shows.
 * `FUZZ=500 npx playwright test fuzz` alters so many answers of each service that people pay by.
 */
const ROUNDS = Number(process.env['FUZZ'] ?? 4);

/** What a service says in one of the rounds. The step meets other fields in each. */
function oddAnswer(answer: unknown, round: number): unknown {
  // The stride of 37 spreads a few rounds over the whole list. With 100 variants, rounds 0 to 3
  // take numbers 0, 37, 74 and 11. As 37 is prime, each variant has its turn before one repeats,
  // unless the length is a multiple of 37.
  const variants = variantsOf(answer);
  return variants[(round * 37) % variants.length];
}

/**
 * The parameter is `never` so that functions which expect some particular shape of answer can be
 * passed. With `unknown`, the compiler would refuse them.
 */
type Change = (answer: never) => unknown;

/**
 * From the port that the app calls to the name under which the test's own service is found. Other
 * ports, and addresses without one, count as the wallet service.
 */
const SERVICES: Record<string, string> = { 3234: 'payments', 3235: 'exchange', 3236: 'swaps' };

/** Lets a service answer something else. `change` gets what it would say. */
async function alter(
  page: Page,
  services: Record<string, string>,
  path: string | RegExp,
  change: Change,
): Promise<void> {
  // The handler runs anew for each matching request, so `change` may read variables that the test
  // goes on changing after this call.
  await page.route(path, async (route) => {
    const request = route.request();
    const { pathname, search, port } = new URL(request.url());
    const service = services[SERVICES[port] ?? 'wallet'];
    // Asked from Node, not from the page, with path, query, method and body kept. A request to
    // port 3235 thus ends at `services['exchange']`, wherever that listens.
    const response = await fetch(service + pathname + search, {
      method: request.method(),
      headers: { ...request.headers(), origin: 'http://127.0.0.1' },
      body: request.postData(),
    });
    const answer = (await response.json().catch(() => null)) as never;
    // A refusal keeps its status and its content; only successful answers are changed. A body that
    // is not JSON has become null by now, and `change` has to cope with that.
    const body = response.ok ? change(answer) : answer;
    await route.fulfill({
      status: response.status,
      headers: { 'access-control-allow-origin': '*', 'content-type': 'application/json' },
      body: JSON.stringify(body) ?? '',
    });
  });
}

interface Screen {
  /**
   * The name by which the tab button is found, which also goes into the titles of the tests.
   */
  tab: string;
  path: string;
  /** Puts odd records before those that are in order. */
  spoil: (answer: never, odd: (record: unknown) => unknown[]) => unknown;
  /** Shown all the same. */
  shows: string[];
}

/**
 * Shared by all altered posts and counted on from request to request, so that no two of them get
 * the same number: 1000000, then 1000001, and so on.
 */
let id = 1e6;
/**
 * `Object` turns null and undefined into an empty object, so that reading `id` cannot throw. Posts
 * whose id is itself odd fail the test and are passed on untouched.
 */
const isPost = (post: unknown): post is object =>
  typeof (Object(post) as { id?: unknown }).id === 'number';

const SCREENS: Screen[] = [
  {
    tab: 'Trade',
    path: '**/GetTopCoins',
    // The model for the odd coins gets a symbol of its own, so that they do not pass for one of
    // the coins looked for. The whole original list follows them.
    spoil: (coins: { Symbol: string }[], odd) => [...odd({ ...coins[1], Symbol: 'ODD' }), ...coins],
    shows: ['BTC', 'ETH', 'SOL'],
  },
  {
    tab: 'News',
    path: '**/posts?*',
    // Variants of one post would share its id, so those with a numeric id get a fresh one. The
    // sound post comes last, with a title that can be looked for.
    spoil: (posts: object[], odd) => [
      ...odd(posts[0]).map((post) => (isPost(post) ? { ...post, id: id++ } : post)),
      { ...posts[0], id: id++, title: { rendered: 'In order' } },
    ],
    shows: ['In order'],
  },
  {
    tab: 'Shop',
    path: '**/storedatav2.json?*',
    // Both lists are spoilt in the same answer, and the sound entries of each stay behind the odd
    // ones.
    spoil: ({ Categories, Stores }: Record<string, object[]>, odd) => ({
      Categories: [...odd(Categories[0]), ...Categories],
      Stores: [...odd(Stores[0]), ...Stores],
    }),
    shows: ['Books', 'Garden'],
  },
];

/** Those that nobody has caught. Others only tell of what was odd. */
function crashesAmong(errors: string[]): string[] {
  // `splice(0)` empties the array that the test shares with its fixture. A later call, as in the
  // next round, therefore sees only what has come since.
  return errors.splice(0).filter((error) => !/^\[error\]|^Failed to load|inline event/.test(error));
}

for (const { tab, path, spoil, shows } of SCREENS) {
  // Loads the app anew each time, so that the list is asked for again. The locator leaves out
  // hidden tabs, whose text would otherwise count as shown.
  const open = async (page: Page) => {
    await page.goto('/?ionic:animated=false');
    await page.getByRole('tab', { name: tab }).click();
    return page.locator('ion-tab:not(.tab-hidden)');
  };

  test(`${tab} shows what is in order among odd records`, async ({ errors, page, services }) => {
    await alter(page, services, path, (answer) => spoil(answer, variantsOf));
    const screen = await open(page);
    for (const text of shows) {
      await expect(screen.getByText(text, { exact: true }).first()).toBeVisible();
    }
    expect(await page.evaluate(() => 'stolen' in window)).toBe(false);
    expect(crashesAmong(errors)).toEqual([]);
  });

  test(`${tab} says something, whatever comes in place of a list`, async ({
    errors,
    page,
    services,
  }) => {
    let odd: unknown;
    // Gives back whatever `odd` holds when the request arrives. The loop below assigns that very
    // variable, so one route serves all four answers.
    await alter(page, services, path, () => odd);
    for (odd of [null, 'text', [], {}]) {
      const screen = await open(page);
      await expect(screen.locator('.state h2')).toBeVisible();
    }
    expect(crashesAmong(errors)).toEqual([]);
  });
}

test('gift cards are sold though some brands are odd', async ({ errors, page, services }) => {
  await offer(page, 'giftcards');
  await alter(page, services, '**/gift-cards/cards', (brands: Record<string, object[]>) => {
    // The first brand's list is the model. Each variant is filed under a name of its own, 'Odd 0',
    // 'Odd 1' and so on, as equal names would overwrite each other.
    const [first] = Object.values(brands);
    const odd = variantsOf(first).map((entries, index) => [`Odd ${index}`, entries] as const);
    // The sound brands are spread last, so they would win if a name occurred twice.
    return { ...Object.fromEntries(odd), ...brands };
  });
  await page.goto('/?ionic:animated=false');
  await expect(page.locator('page-topcoins')).toBeVisible();
  await pushPage(page, 'CardCatalogPage');
  await expect(page.locator('card-catalog-page').getByText('Umikoro Rail')).toBeVisible();
  expect(crashesAmong(errors)).toEqual([]);
});

test('currencies are found though some rates are odd', async ({ errors, page, services }) => {
  // The odd rates stand in front, so the search for 'euro' runs on a list that holds them as well.
  await alter(page, services, '**/api/rates', (rates: object[]) => [
    ...variantsOf(rates[0]),
    ...rates,
  ]);
  await page.goto('/?ionic:animated=false');
  await expect(page.locator('page-topcoins')).toBeVisible();
  await pushPage(page, 'AltCurrencyPage');
  await page.getByRole('searchbox').fill('euro');
  await expect(page.locator('page-alt-currency').getByText('EUR', { exact: true })).toBeVisible();
  expect(crashesAmong(errors)).toEqual([]);
});

test('live signals go on after odd news', async ({ errors, page }) => {
  const { Exchange, Symbol } = tradingPairs().find(({ BaseAsset }) => BaseAsset === 'ETH')!;
  const signals = new PairSignals(priceOfPair(Exchange, Symbol)!);
  // Levels and tick come from the trading service's own code, so the sound messages have the form
  // that it sends.
  const [levels, tick] = [signals.levels(Date.now()), signals.tick(Date.now())];
  // The order matters: for both kinds of message the sound one follows the odd ones. It can only
  // show on the page if the odd ones before it have not stopped the handling.
  const news = [
    ...variantsOf(shorten(levels)).map((odd) => ({ M: 'ProcessResistance', A: [odd] })),
    { M: 'ProcessResistance', A: [levels] },
    ...variantsOf(shorten(tick)).map((odd) => ({ M: 'ProcessMarketTick', A: [odd] })),
    { M: 'ProcessMarketTick', A: [tick] },
  ];
  // Only the connect request gets an event stream, in which a blank line ends each event: first
  // the opening, then all the news in one message. The other requests are given a token.
  await page.route('**/Trader.Web/signalr/**', (route) =>
    route.request().url().includes('/connect?')
      ? route.fulfill({ body: `data: {"S":1}\n\ndata: ${JSON.stringify({ M: news })}\n\n` })
      : route.fulfill({ json: { ConnectionToken: 'odd' } }),
  );
  await page.goto('/?ionic:animated=false');
  await page.locator('page-topcoins').getByText('ETH', { exact: true }).click();
  const screen = page.locator('page-datafeed');
  await expect(screen.locator('h1')).toHaveText(/^\$\d,\d{3}/);
  await expect(screen.locator('.currentfib')).toBeVisible();
  expect(crashesAmong(errors)).toEqual([]);
});

/** Of each map within, only the first entries: the others are alike. */
function shorten(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  // Six entries are kept at each depth, so a map of ten maps with ten numbers each shrinks from
  // 100 values to 36. That keeps the number of variants down. An array would come out as an object
  // with its indexes as names.
  const entries = Object.entries(value).slice(0, 6);
  return Object.fromEntries(entries.map(([name, inner]) => [name, shorten(inner)]));
}

test('wallets stay in sight whatever the wallet service answers', async ({
  errors,
  page,
  services,
}) => {
  await page.goto('/?ionic:animated=false');
  await expect(page.locator('page-topcoins')).toBeVisible();
  // The wallet has to exist before the route is set, since the pattern also catches paths that
  // begin with 'create'.
  const { walletId } = await createWallet(page);
  let round = 0;
  // The pattern has no end, so it takes in every path that goes on from one of these words.
  await alter(page, services, /\/tws\/api\/v1\/(get|create|fiatrates)/, (answer) =>
    oddAnswer(answer, round),
  );
  for (; round < ROUNDS; round++) {
    await openWalletTab(page);
    await expect(page.locator('page-home').getByText('Savings')).toBeVisible();
    for (const tab of [0, 1, 2]) {
      await openWallet(page, walletId, tab);
      await expect(page.locator('ion-modal ion-title').first()).toBeVisible();
    }
  }
  expect(crashesAmong(errors)).toEqual([]);
});

/** Opens the app again, with all that is stored. */
async function restart(page: Page): Promise<void> {
  await page.goto('/?ionic:animated=false');
  await expect(page.locator('page-topcoins')).toBeVisible();
}

async function createFundedWallet(
  page: Page,
  services: Record<string, string>,
  coin: 'btc' | 'bch',
): Promise<void> {
  // The two ids serve different steps: the backup is skipped for the key, while the money goes to
  // the wallet.
  const { keyId, walletId } = await createWallet(page, { coin });
  await skipBackup(page, keyId);
  await fund(page, services, walletId, '25000000');
}

/**
 * Two ways to the same kind of invoice, by its id or by the payment link within it. `path` names
 * the answer that is altered for each.
 */
const REQUESTS = {
  invoice: { path: '**/invoices/*', linkOf: ({ id }: Invoice) => `http://localhost:3234/i/${id}` },
  'payment request': {
    path: /:3234\/i\//,
    linkOf: ({ paymentCodes }: Invoice) => paymentCodes['BTC'].BIP73!,
  },
};

for (const [name, { path, linkOf }] of Object.entries(REQUESTS)) {
  test(`an odd ${name} is shown or refused`, async ({ errors, page, phone, services }) => {
    // A minute for the preparations and twenty seconds a round: 140 seconds for 4 rounds, and
    // 10,060 for 500.
    test.setTimeout(60_000 + ROUNDS * 20_000);
    phone.files.set('profile', PROFILE);
    await restart(page);
    await createFundedWallet(page, services, 'btc');
    // Ordered from Node, past the page's routes, so that the invoice itself is sound. Only what
    // the app later fetches about it is altered.
    const response = await fetch(`${services['payments']}/invoices`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ price: 50, currency: 'USD' }),
    });
    const { data } = (await response.json()) as { data: Invoice };
    let round = 0;
    await alter(page, services, path, (answer) => oddAnswer(answer, round));
    // Either outcome will do: the amount on one of the confirming pages, or a dialog that tells of
    // the trouble.
    const shown = page.locator('confirm-invoice-page .total, page-confirm .total');
    const told = page.getByRole('alertdialog').or(page.getByRole('dialog'));
    for (; round < ROUNDS; round++) {
      await phone.openUrl(linkOf(data));
      await expect(shown.or(told).first(), `round ${round}`).toHaveText(/\w/);
      expect(crashesAmong(errors), `round ${round}`).toEqual([]);
      // The way back is open, too.
      await expect(async () => {
        // Pressed again until neither page nor dialog is left, as there may be several to leave.
        // The short timeout soon gives way to the next press.
        await phone.pressBack();
        await expect(shown.or(told)).toHaveCount(0, { timeout: 500 });
      }).toPass();
    }
  });
}

/** Lets the app in at a service, where its link leads. Gives the page that tells the code. */
async function logIn(link: string, service: string): Promise<string> {
  // Of the link, only path and query are used, as the query carries what the service needs to
  // know; the host is replaced by `service`. The answer is returned as plain text because callers
  // read it differently: one parses JSON, the other searches a page for the code.
  const { pathname, search } = new URL(link);
  const response = await fetch(service + pathname + search, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ email: 'ann@example.com', username: 'Ann', verified: true }),
  });
  return response.text();
}

test('what is bought stays in sight, whatever the exchange tells of it', async ({
  errors,
  page,
  services,
}) => {
  test.setTimeout(60_000 + ROUNDS * 20_000);
  await shortenPauses(page);
  await offer(page, 'coinbase');
  await restart(page);
  await pushPage(page, 'CoinbasePage');
  // A handle to the object inside the page, reached by its name in brackets. It does not outlive
  // the page load, so the token and the orders have to be stored before the loop restarts the app.
  const exchange = await page.locator('page-coinbase').evaluateHandle((element) => {
    return ng.getComponent<CoinbasePage>(element)['coinbase'];
  });
  const login = await exchange.evaluate((exchange) => exchange.getOauthCodeUrl());
  const answer = await logIn(login, services['exchange']);
  const { code, state } = JSON.parse(answer) as Record<string, string>;
  const buy = (id: string, amount: string) => ({
    ...{ id, type: 'buy', status: 'pending', created_at: '2026-01-01T12:00:00Z' },
    ...{ amount: { amount, currency: 'BTC' }, native_amount: { amount: '50', currency: 'USD' } },
    ...{ description: 'Bought', details: { title: 'Bitcoin', subtitle: 'by bank' } },
  });
  const orders = [buy('odd', '0.01'), buy('in-order', '0.02')];
  await exchange.evaluate(
    async (exchange, [code, state, orders]) => {
      // Callbacks are wrapped in promises so that the steps keep their order: first the token,
      // then one order after the other.
      await new Promise((resolve) => exchange.getToken(code, state, resolve));
      for (const order of orders) {
        await new Promise<void>((resolve) =>
          exchange.savePendingTransaction(order, {}, () => resolve()),
        );
      }
    },
    [code, state, orders] as const,
  );

  let round = 0;
  await alter(page, services, '**/v2/prices/*', (answer) => oddAnswer(answer, round));
  await page.route('**/transactions/*', (route) => {
    const [odd, order] = orders.map((data) => ({ data }));
    // Only the order with the id 'odd' is answered oddly. The path of the other ends in
    // '/in-order', and it gets its record unchanged.
    const isOdd = route.request().url().endsWith('/odd');
    return route.fulfill({ json: isOdd ? oddAnswer(odd, round) : order });
  });
  for (; round < ROUNDS; round++) {
    await restart(page);
    // Listening starts before the page is pushed, as the answer might otherwise come and go
    // unnoticed.
    const told = page.waitForResponse('**/transactions/odd');
    await pushPage(page, 'CoinbasePage');
    await (await told).finished();
    // `all` does not wait but takes the rows that are there now, which is why the odd answer has
    // to be complete first.
    for (const row of await page
      .locator('page-coinbase ion-item')
      .getByText(/0\.0\d/)
      .all()) {
      await row.click();
      const details = page.locator('page-coinbase-tx-details');
      await expect(details, `round ${round}`).toContainText(/0\.0\d/);
      await details.getByRole('button', { name: 'Close' }).click();
    }
    // The amounts saved at the start, 0.01 and 0.02, must both survive, whatever was answered for
    // the first. The `s` flag lets the match run across line breaks.
    await expect(page.locator('page-coinbase')).toContainText(/0\.01.*0\.02 BTC/s);
    expect(crashesAmong(errors), `round ${round}`).toEqual([]);
  }
});

test('swaps stay in sight, whatever their service answers', async ({ errors, page, services }) => {
  test.setTimeout(60_000 + ROUNDS * 20_000);
  await offer(page, 'shapeshift');
  // The app is handed the settings that the swap service itself gives out. The route is in place
  // before the restart, so that the app finds them when it starts.
  const settings = (await (await fetch(services['swaps'])).json()) as object;
  await page.route('**/externalServices.json', (route) => route.fulfill({ json: settings }));
  await restart(page);
  for (const coin of ['btc', 'bch'] as const) await createFundedWallet(page, services, coin);
  await pushPage(page, 'ShapeshiftPage');
  const swaps = await page.locator('page-shapeshift').evaluateHandle((element) => {
    return ng.getComponent<ShapeshiftPage>(element)['shapeshift'];
  });
  const login = await swaps.evaluate((swaps) => swaps.getOauthCodeUrl());
  // The code stands in the value of a field on the page. If there is none, the destructuring
  // throws and the test stops here.
  const [, code] = /value="(\w+)"/.exec(await logIn(login, services['swaps']))!;
  const swap = {
    ...{ address: '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu', status: 'received', transaction: 'a1' },
    ...{ incomingCoin: 0.015, incomingType: 'BTC', outgoingCoin: 0.6, outgoingType: 'BCH' },
  };
  // What the app stores is the service's record of the swap with more fields, such as the date and
  // the title by which the row is found below.
  const record = {
    ...{ ...swap, withdrawal: '3CWFddi6m4ndiGyKqzYvsFYagqDLPVMTzC', date: Date.now() },
    ...{ amount: '0.015 BTC', rate: '41.2 BCH per BTC', title: 'BTC to BCH' },
  };
  await swaps.evaluate(
    async (swaps, [code, record]) => {
      await new Promise((resolve) => swaps.getToken(code, resolve));
      await new Promise<void>((resolve) => swaps.saveShapeshift(record, null, () => resolve()));
    },
    [code, record] as const,
  );

  let round = 0;
  // The state of the swap is made up here and asks no service, while the market's answer comes
  // from the service and is altered on its way.
  await page.route('**/txStat/*', (route) => route.fulfill({ json: oddAnswer(swap, round) }));
  await alter(page, services, '**/marketinfo/*', (answer) => oddAnswer(answer, round));
  for (; round < ROUNDS; round++) {
    await restart(page);
    await pushPage(page, 'ShapeshiftPage');
    await page.locator('page-shapeshift ion-item').getByText('BTC to BCH').click();
    const details = page.locator('page-shapeshift-details');
    // Amount and address are known from the stored record, so they must show even when the state
    // that was fetched is of no use.
    await expect(details, `round ${round}`).toContainText(/0\.015.*1BpEi6/s);
    await details.getByRole('button', { name: 'Close' }).click();
    await pushPage(page, 'ShapeshiftShiftPage');
    const rate = page.locator('page-shapeshift-shift').getByText(/[\d.]+ BCH per BTC/);
    // Without a usable rate, an alert is accepted in its place. An empty page is not.
    await expect(rate.or(page.getByRole('alertdialog')), `round ${round}`).toBeVisible();
    expect(crashesAmong(errors), `round ${round}`).toEqual([]);
  }
});
