/*
 * Runs the signals page of a coin through its life: live prices, hiding, closing, failure,
 * reconnection, favourites, intervals and the trial variant. `openSignals` asks the service for
 * the pairs, pushes the page with them and returns a locator that is resolved anew at each use, so
 * it also finds a page opened later under the same tag. Live values change by themselves, so tests
 * compare price patterns, or take a text once and wait until it differs. Faults are made with
 * routes on the feed's requests, which must be in place before the page opens; one test replaces
 * the feed with `startHub` and moves the clock itself.
 */
import { type Locator, type Page, expect } from '@playwright/test';
import { priceOfPair } from '../services/trading-service/market';
import { PairSignals } from '../services/trading-service/signals';
import type { DatafeedPage } from '../src/pages/trader/datafeed/datafeed.page';
import type { TradingPair } from '../src/providers/trader/trader.provider';
import { holdTimers } from './pauses';
import { picture } from './picture';
import { test } from './test';
import { createWallet, openWallet, pushPage } from './wallets';

/** Opens the signals of a coin, as the list of top coins does. */
async function openSignals(
  page: Page,
  services: Record<string, string>,
  coin: string,
  name: 'DatafeedPage' | 'DatafeednewPage' = 'DatafeedPage',
): Promise<Locator> {
  const answer = await fetch(
    `${services['wallet']}/Trader.Web/InfoService.svc/GetValidCalculators`,
  );
  // The match is exact: 'BTC' does not bring in the pairs of 'BTC.B', and a name that no pair has,
  // such as 'NONE', gives the empty list that one test needs.
  const pairs = ((await answer.json()) as TradingPair[]).filter(
    ({ BaseAsset }) => BaseAsset === coin,
  );
  // `coin` is evaluated before `validPairs`, so `pairs[0]` is still the first pair in the
  // service's order when `reverse` turns the array round in place. A coin with a dot in its name
  // needs at least one pair here, while other coins may have none.
  await pushPage(page, name, {
    coin: { Exchange: coin.includes('.') ? pairs[0].Exchange : 'BINANCE' },
    // In no order.
    validPairs: pairs.reverse(),
  });
  return page.locator(name === 'DatafeedPage' ? 'page-datafeed' : 'page-datafeednew');
}

test.beforeEach(async ({ page }) => {
  // Without Ionic's animations a page change is over at once, so pictures and counts do not catch
  // two pages halfway.
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'Trade' }).click();
});

// The steps build on each other: the second leaves the page on ETHBTC, which is what makes the
// return to the first pair visible in the third.
test('the signals of a pair live while they are shown', async ({ page, services }) => {
  const signals = await openSignals(page, services, 'ETH');
  const price = signals.locator('h1');
  // The row marked `currentfib` is left out, so that the check for movement rests on the other
  // rows alone.
  const levels = signals.locator('tbody tr:not(.currentfib)');
  await expect(price).toHaveText(/^\$\d,\d{3}\.\d\d$/);
  await expect(signals.locator('#curprice')).not.toHaveText('0');

  await test.step('prices and levels move, and the needle follows the score', async () => {
    // The short list of intervals has no '1 m', so it must be unfolded first.
    await signals.getByRole('button', { name: 'More intervals' }).click();
    await signals.getByRole('button', { name: '1 m', exact: true }).click();
    // Both texts are read once, as a snapshot; the two checks that follow repeat until the page
    // differs from it. `allInnerTexts` does not wait by itself, hence the poll.
    const [shown, first] = [await price.innerText(), await levels.allInnerTexts()];
    await expect(price).not.toHaveText(shown);
    await expect.poll(() => levels.allInnerTexts()).not.toEqual(first);
    await expect(signals.locator('.meter-clock')).toHaveAttribute('style', /rotate/);
    await expect(signals.locator('#arrowprice')).toHaveAttribute('style', /color/);
    await picture(page, 'signals');
    await picture(page, 'signals-scrolled', 1200);
  });

  await test.step('another pair has another price', async () => {
    await signals.locator('ion-select').click();
    const pair = page.locator('ion-popover').getByText('ETHBTC');
    await pair.waitFor();
    await picture(page, 'signals-pairs');
    await pair.click();
    // ETHBTC is quoted in bitcoin, so a text such as $0.034567 fits, with at least six decimals,
    // and the earlier one in thousands does not.
    await expect(price).toHaveText(/^\$0\.0\d{5,}$/);
    await expect(levels.first()).toContainText('$0.0');
  });

  // The handle holds the feed object itself, not the element, so it can still be asked after the
  // page is gone and the locator finds nothing.
  const feed = await signals.evaluateHandle(
    (element) => ng.getComponent<DatafeedPage>(element)['feed'],
  );
  // Counts what the feed follows, whether it has a line, and whether the gauge's timer runs.
  // `intervalId` is a global of the page, not a member of the feed.
  const running = () =>
    feed.evaluate((feed) => ({
      followed: feed['followings']().length,
      connected: feed['connection']['line'] !== undefined,
      gauge: intervalId !== null,
    }));
  await expect.poll(running).toEqual({ followed: 1, connected: true, gauge: true });

  await test.step('another tab stops it, and the way back begins with the first pair', async () => {
    await page.getByRole('tab', { name: 'News' }).click();
    await expect.poll(running).toEqual({ followed: 0, connected: false, gauge: false });
    // Another gauge would paint with what this one defines, and that paints nothing while hidden.
    await expect(signals.locator('defs')).toHaveCount(0);
    await page.getByRole('tab', { name: 'Trade' }).click();
    await expect(signals.locator('defs')).toHaveCount(1);
    // The pattern in thousands shows that the first pair is back: the price of ETHBTC, chosen
    // before, begins with $0.0 and would not match.
    await expect(price).toHaveText(/^\$\d,\d{3}\.\d\d$/);
    await expect.poll(running).toEqual({ followed: 1, connected: true, gauge: true });
  });

  await test.step('nothing is left of a closed page', async () => {
    await signals.getByRole('button', { name: 'back' }).click();
    await expect(signals).toHaveCount(0);
    // Read once, without a poll: by the time the element is gone, everything must have stopped
    // already.
    expect(await running()).toEqual({ followed: 0, connected: false, gauge: false });
    await openSignals(page, services, 'BTC');
    await expect(price).toHaveText(/^\$\d{2,3},\d{3}\.\d\d$/);
    // `feed` was taken from the closed ETH page, yet it counts the pair of the BTC page, so both
    // pages share one feed. A count of 1 also shows that the old pair was not kept. The gauge is
    // left open here.
    expect(await running()).toMatchObject({ followed: 1, connected: true });
  });
});

// Two signals pages exist for a while: ETH in the tab and, over it, the one inside the wallet's
// modal. The price ranges tell them apart, four digits before the point for ETH and five or six
// for the other.
test('a page goes on once the wallet is closed whose signals lay over it', async ({
  page,
  services,
}) => {
  const { walletId } = await createWallet(page);
  const signals = await openSignals(page, services, 'ETH');
  const price = signals.locator('h1');
  await expect(price).toHaveText(/^\$\d,\d{3}/);

  await openWallet(page, walletId, 1);
  const modal = page.locator('ion-modal');
  await modal.getByRole('button', { name: 'Trade' }).click();
  await expect(modal.locator('page-datafeed h1')).toHaveText(/^\$\d{2,3},\d{3}/);
  await expect(modal.locator('.meter-clock')).toHaveAttribute('style', /rotate/);
  await modal.evaluate((element: HTMLIonModalElement) => element.dismiss());
  // `price` would match two headings while the modal is still there, and Playwright refuses to
  // check a text on two elements, so the modal has to be gone first.
  await expect(modal).toHaveCount(0);
  await expect(price).toHaveText(/^\$\d,\d{3}/);
  const shown = await price.innerText();
  await expect(price).not.toHaveText(shown);
});

test('signals that failed are asked for again', async ({ errors, page, services }) => {
  await holdTimers(page, 5000); // Or the app would ask by itself.
  // Just the first negotiation fails; with `times: 1` the route is then used up, and the second
  // attempt reaches the real service.
  await page.route('**/negotiate?*', (route) => route.fulfill({ status: 503 }), { times: 1 });
  const signals = await openSignals(page, services, 'ETH');
  const again = signals.getByRole('button', { name: 'Try again' });
  await again.waitFor();
  await picture(page, 'signals-away');
  await again.click();
  await expect(signals.locator('h1')).toHaveText(/^\$\d,\d{3}/);
  await expect(signals.getByText("can't be loaded")).toHaveCount(0);
  // `splice(0)` hands over the collected errors and empties the list in the same step.
  expect(errors.splice(0).join()).toContain('Failed to start');
});

test('a price that no longer moves says so', async ({ errors, page, services }) => {
  await page.clock.install();
  await startHub(page, 'ETHUSDT');
  const signals = await openSignals(page, services, 'ETH');
  await expect(signals.locator('h1')).toHaveText(/^\$\d,\d{3}/);
  await expect(signals.getByText('This price is old')).toHaveCount(0);
  // A route added later goes before an earlier one, so this one cuts off the answers of
  // `startHub`. Taking it away again with `unroute` brings those answers back, and the page can
  // recover.
  await page.route('**/signalr/**', (route) => route.abort());
  await page.clock.runFor(30_000);
  await expect(signals.getByText('This price is old')).toBeVisible();
  await picture(page, 'signals-old');
  await page.unroute('**/signalr/**');
  // The app tries again by itself, every few seconds.
  await page.clock.runFor(5000);
  await expect(signals.getByText('This price is old')).toHaveCount(0);
  expect(errors.splice(0).join()).toContain('ERR_FAILED');
});

test('whoever leaves before the feed begins has broken nothing', async ({ page, services }) => {
  // A handler that neither answers nor continues leaves the request open, so the page is left in
  // the middle of its start.
  await page.route('**/negotiate?*', () => undefined); // Never answered.
  // The wait is set up before the page opens, or the request could pass unnoticed. It is awaited
  // before going back, so that the page is not left before it has asked.
  const asked = page.waitForRequest('**/negotiate?*');
  const signals = await openSignals(page, services, 'ETH');
  await asked;
  await signals.getByRole('button', { name: 'back' }).click();
  await expect(signals).toHaveCount(0);
});

test('a star marks the coin for the list of top coins', async ({ page, services }) => {
  const signals = await openSignals(page, services, 'LTC');
  await signals.getByRole('button', { name: 'Add to favorites' }).click();
  await expect(page.getByText('Coin was added to favorites')).toBeVisible();
  const stored = () => page.evaluate(() => localStorage.getItem('view:favList'));
  expect(await stored()).toContain('{"id":14}');
  await signals.getByRole('button', { name: 'Remove from favorites' }).click();
  await expect(signals.getByRole('button', { name: 'Add to favorites' })).toBeVisible();
  // Storage is read once, right after the button has changed its name, so the list must be written
  // by then.
  expect(await stored()).not.toContain('{"id":14}');
});

test('the chart closes, and intervals stay that are chosen', async ({ page, services }) => {
  const signals = await openSignals(page, services, 'SHIB');
  await expect(signals.locator('table')).toBeVisible();
  await signals.getByRole('button', { name: 'Hide chart' }).click();
  await expect(signals.locator('table')).toBeHidden();
  await expect(signals.getByRole('button', { name: '4 h - 1 d' })).toHaveCount(0);
  await picture(page, 'signals-no-chart');
  await signals.getByRole('button', { name: 'SHOW CHART' }).click();
  await expect(signals.locator('table')).toBeVisible();

  await signals.getByRole('button', { name: 'More intervals' }).click();
  await picture(page, 'signals-intervals', 1350);
  await signals.getByRole('button', { name: '2 d', exact: true }).click();
  await signals.getByRole('button', { name: 'Fewer intervals' }).click();
  // An array asks for exactly these eight buttons in this order. '2 d' was chosen while the list
  // was unfolded and must stay in the short one; the last button has no text.
  await expect(signals.locator('.intervals').last().getByRole('button')).toHaveText([
    ...['1 h', '4 h', '1 d', '2 d', '3 d', '7 d', '30 d', ''],
  ]);
  await signals.getByRole('button', { name: 'Price zone' }).click();
  await expect(page.getByRole('alertdialog')).toContainText('Fibonacci retracement');
  await picture(page, 'signals-about');
  await page.getByRole('button', { name: 'OK' }).click();
});

test('what exchanges hold has neither gauge nor star, and no pair leaves the page empty', async ({
  page,
  services,
}) => {
  const signals = await openSignals(page, services, 'BTC.B');
  await expect(signals.locator('.currentfib')).toBeVisible();
  await expect(signals.locator('signal-gauge')).toBeHidden();
  // The name matches as a part, so this covers both 'Add to favorites' and 'Remove from
  // favorites'.
  await expect(signals.getByRole('button', { name: 'favorites' })).toHaveCount(0);
  await expect(signals.locator('#arrowprice')).toHaveAttribute('style', /color/);
  await picture(page, 'signals-exchange');

  await signals.getByRole('button', { name: 'back' }).click();
  await openSignals(page, services, 'NONE');
  await expect(signals.getByText('There are no signals for this coin')).toBeVisible();
  await picture(page, 'signals-no-pairs');
  await expect(signals.getByRole('button', { name: 'favorites' })).toHaveCount(0);
  await expect(signals.locator('table')).toHaveCount(0);
});

test('the trial page keeps its feed while its forms are shown', async ({ page, services }) => {
  const trial = await openSignals(page, services, 'ETH', 'DatafeednewPage');
  await expect(trial.locator('.currentfib')).toBeVisible();
  await expect.poll(() => page.evaluate(() => intervalId)).not.toBeNull();
  await picture(page, 'signals-trial');

  await trial.getByText('FUNDS').click();
  await picture(page, 'signals-trial-predict');
  await trial.getByText('Buy', { exact: true }).click();
  // The gauge has stopped with the forms open, but the worth of the coins below still changes, so
  // the feed must be running on.
  expect(await page.evaluate(() => intervalId)).toBeNull();
  const worth = trial.locator('ion-item', { hasText: 'Coins USD' });
  const shown = await worth.innerText();
  await expect(worth).not.toHaveText(shown);

  const dollars = trial.getByRole('textbox', { name: 'Dollars' });
  // The share is taken of 300 dollars: 45 / 300 = 15%, which presses that button. 350 and 3000
  // both lie above the limit and are cut to 300.00.
  await dollars.fill('45');
  await expect(trial.getByRole('button', { name: '15%' })).toHaveAttribute('aria-pressed', 'true');
  for (const text of ['350', '3000']) {
    await dollars.fill(text);
    await expect(dollars).toHaveValue('300.00');
  }
  await trial.getByRole('textbox', { name: 'Coins' }).fill('0.01');
  // A hundredth of a coin at a price in the thousands has two digits before the point: at
  // $2,345.67 it comes to about 23.46.
  await expect(dollars).toHaveValue(/^\d\d\.\d\d$/);
  await picture(page, 'signals-trial-buy');
  for (const order of ['Limit', 'Stop']) {
    await trial.getByText(order, { exact: true }).click();
    await expect(trial.locator('ion-toggle').first()).toBeVisible();
    await picture(page, `signals-trial-${order.toLowerCase()}`, 1350);
  }

  await trial.getByText('CONNECT EXCHANGE').click();
  const next = trial.getByRole('button', { name: 'NEXT' });
  await next.waitFor();
  await picture(page, 'signals-trial-connect');
  await next.click();
  await expect(trial.getByText('Trade Enabled')).toBeVisible();
  await picture(page, 'signals-trial-setup');
  await trial.getByText('TRADE', { exact: true }).click();
  await expect(trial.locator('.currentfib')).toBeVisible();
  await expect.poll(() => page.evaluate(() => intervalId)).not.toBeNull();
});

/** A feed that says at once what it knows of a pair, and hangs up. */
async function startHub(page: Page, symbol: string): Promise<void> {
  const signals = new PairSignals(priceOfPair('BINA', symbol)!);
  await page.route('**/Trader.Web/signalr/**', (route) => {
    const time = Date.now();
    const news = [
      { M: 'ProcessResistance', A: [signals.levels(time)] },
      { M: 'ProcessMarketTick', A: [signals.tick(time)] },
    ];
    // A body given to `fulfill` is complete, so the stream ends right after its two events, each
    // closed by a blank line, and the app has to connect again. Other requests under this path get
    // the token.
    return route.request().url().includes('/connect?')
      ? route.fulfill({ body: `data: {"S":1}\n\ndata: ${JSON.stringify({ M: news })}\n\n` })
      : route.fulfill({ json: { ConnectionToken: 'token' } });
  });
}
