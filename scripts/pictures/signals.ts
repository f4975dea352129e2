import type { Page } from '@playwright/test';
import { pushPage } from '../../e2e/wallets';
import { logoOf } from '../../services/trading-service/logos';
import { priceOfPair, tradingPairs } from '../../services/trading-service/market';
import { PairSignals } from '../../services/trading-service/signals';
import type { DatafeedPage } from '../../src/pages/trader/datafeed/datafeed.page';
import type { Screen } from './screens';

export const SIGNALS: Screen[] = [
  { name: 'signals', open: (page) => openSignals(page, 'BTC') },
  { name: 'signals-scrolled', open: (page) => openSignals(page, 'BTC'), height: 1200 },
  {
    name: 'signals-intervals',
    open: async (page) => {
      await openSignals(page, 'SHIB');
      await page.getByRole('button', { name: 'More intervals' }).click();
    },
    height: 1350,
  },
  {
    name: 'signals-no-chart',
    open: async (page) => {
      await openSignals(page, 'NVX');
      await page.getByRole('button', { name: 'Hide chart' }).click();
    },
  },
  {
    name: 'signals-pairs',
    open: async (page) => {
      await openSignals(page, 'ETH');
      await page.locator('signal-feed ion-select').click();
      await page.locator('ion-popover').getByText('ETHBTC').waitFor();
    },
  },
  {
    name: 'signals-about',
    open: async (page) => {
      await openSignals(page, 'ETH');
      await page.getByRole('button', { name: 'Price zone' }).click();
    },
  },
  { name: 'signals-top20', open: (page) => openSignals(page, 'TOP20') },
  { name: 'signals-trial', open: (page) => openTrial(page) },
  { name: 'signals-trial-connect', open: (page) => openTrial(page, 'CONNECT EXCHANGE') },
  { name: 'signals-trial-setup', open: (page) => openTrial(page, 'CONNECT EXCHANGE', 'NEXT') },
  { name: 'signals-trial-predict', open: (page) => openTrial(page, 'FUNDS') },
  {
    name: 'signals-trial-buy',
    open: async (page) => {
      await openTrial(page, 'FUNDS', 'Buy');
      await page.getByRole('button', { name: '50%' }).click();
    },
  },
  {
    name: 'signals-trial-limit',
    open: (page) => openTrial(page, 'FUNDS', 'Buy', 'Limit'),
    height: 1350,
  },
  { name: 'signals-trial-stop', open: (page) => openTrial(page, 'FUNDS', 'Buy', 'Stop') },
  {
    name: 'signals-away',
    open: async (page) => {
      // Without a hub no price arrives, so this goes through openPage: openSignals would wait in
      // vain for the current price.
      await page.route('**/signalr/**', (route) => route.abort());
      await openPage(page, 'BTC');
      await page.getByRole('button', { name: 'Try again' }).last().waitFor();
    },
  },
  {
    name: 'signals-old',
    open: async (page) => {
      await openSignals(page, 'BTC');
      await page.locator('page-datafeed').evaluate((element) => {
        // Set only after openSignals has seen a price, since the screen needs one that was
        // received and has then gone stale.
        ng.getComponent<DatafeedPage>(element)['feed']['news'].set('failed');
      });
      await page.getByText('This price is old').waitFor();
    },
  },
  { name: 'signals-no-pairs', open: (page) => openPage(page, 'NONE') },
];

type SignalPageName = 'DatafeedPage' | 'DatafeednewPage';

async function openSignals(page: Page, coin: string, name?: SignalPageName): Promise<void> {
  // The routes have to be in place before the page opens and connects. A coin without pairs fails
  // here already, which is why 'NONE' takes openPage instead.
  await startHub(page, coin);
  await openPage(page, coin, name);
  await page.locator('signal-feed .currentfib').waitFor();
  await page.waitForTimeout(3500); // Until the gauge has moved.
}

/** The page that no button leads to, and there what some buttons lead to. */
async function openTrial(page: Page, ...buttons: string[]): Promise<void> {
  await openSignals(page, 'NVX', 'DatafeednewPage');
  // The order matters, as each button may appear only after the one before: 'FUNDS', 'Buy',
  // 'Limit' leads three steps deep. The exact match keeps 'Buy' from also finding longer texts
  // that contain it.
  for (const name of buttons) {
    await page.locator('page-datafeednew').getByText(name, { exact: true }).click();
    await page.waitForTimeout(300);
  }
}

/**
 * An undefined name, as openSignals passes on when it gets none, falls back to the default page. A
 * coin that is no base asset gives an empty list of pairs, which is the state that
 * signals-no-pairs shows.
 */
async function openPage(page: Page, coin: string, name: SignalPageName = 'DatafeedPage') {
  await page.getByRole('tab', { name: 'Trade' }).click();
  await pushPage(page, name, {
    coin: { Exchange: 'BINANCE' },
    validPairs: pairsOf(coin),
  });
  await page.locator('signal-feed').waitFor();
}

/** Pictures are taken without services. This one says at once what it knows, and hangs up. */
export async function startHub(page: Page, coin: string): Promise<void> {
  // Only the first pair of the coin gets prices. With no pair at all, taking the fields of
  // undefined throws.
  const { Exchange, Symbol } = pairsOf(coin)[0];
  const signals = new PairSignals(priceOfPair(Exchange, Symbol)!);
  await page.route('**/Trader.Web/signalr/**', (route) => {
    // Read anew for each request, so a page that connects again gets levels and a tick of that
    // moment.
    const time = Date.now();
    const news = [
      { M: 'ProcessResistance', A: [signals.levels(time)] },
      { M: 'ProcessMarketTick', A: [signals.tick(time)] },
    ];
    // The connect request gets a finished stream of two server-sent events, each closed by an
    // empty line: the opening one, then both messages together. Other requests under this path get
    // a token, which the client needs before it connects.
    return route.request().url().includes('/connect?')
      ? route.fulfill({ body: `data: {"S":1}\n\ndata: ${JSON.stringify({ M: news })}\n\n` })
      : route.fulfill({ json: { ConnectionToken: 'picture' } });
  });
  await page.route('**/logoscoinss/*.png', (route) => {
    // Takes the symbol from the file name, 'btc' from a path ending in /btc.png. The answer is an
    // SVG in spite of that ending; the browser goes by the content type.
    const [, symbol] = /(\w+)\.png/.exec(route.request().url())!;
    return route.fulfill({ contentType: 'image/svg+xml', body: logoOf(symbol) });
  });
}

function pairsOf(coin: string) {
  return tradingPairs().filter(({ BaseAsset }) => BaseAsset === coin);
}
