/*
 * Follows the list of coins in the market: its prices, currencies and exchanges, the search, the
 * favourites, and how it keeps itself up to date. The tests find lines by their symbol and compare
 * prices by pattern, so the exact numbers may vary. Some step in between the page and the
 * services, by holding back an answer, counting requests or having the trading service fail. These
 * steps come before the page or tab that triggers the request is opened.
 */
import { type Page, expect } from '@playwright/test';
import type { DatafeedPage } from '../src/pages/trader/datafeed/datafeed.page';
import { whenOpened } from './app';
import { drag } from './finger';
import { holdTimers } from './pauses';
import { picture } from './picture';
import { control, test } from './test';

const market = (page: Page) => page.locator('page-topcoins');
const lines = (page: Page) => market(page).locator('ion-item-sliding');
/**
 * `exact` keeps "BTC" from also finding "BTC.B", which matters where one is expected and the other
 * must be gone.
 */
const line = (page: Page, symbol: string) =>
  lines(page).filter({ has: page.getByText(symbol, { exact: true }) });

test('shows what coins cost, on any exchange and in any currency', async ({ page }) => {
  // This parameter turns off Ionic's animations, so that pages and pictures don't depend on a
  // moment in between.
  await page.goto('/?ionic:animated=false');
  // A price with thousands and two decimals, then the change in percent: "BTC $64,250.10 -1.25%"
  // would match.
  await expect(line(page, 'BTC')).toHaveText(/BTC\s*\$\d{2,3},\d{3}\.\d\d\s*-?\d+\.\d\d%/);
  await expect(line(page, 'TOP20')).toHaveText(/\$\d+\.\d\dB/);
  await picture(page, 'market');

  await market(page).getByRole('button', { name: 'Currency USD' }).click();
  await expect(page.getByText('Euro (EUR)')).toBeVisible();
  await picture(page, 'market-currency');
  await page.getByRole('searchbox').fill('euro');
  await page.getByText('Euro (EUR)').click();
  await expect(line(page, 'ETH')).toHaveText(/ETH\s*EUR\d,\d{3}\.\d\d/);

  await market(page).locator('ion-select').click();
  const exchange = page.locator('ion-popover').getByText('Binance Hot Wallets');
  await exchange.waitFor();
  await picture(page, 'market-exchange');
  await exchange.click();
  // Here the amounts are shortened and end in B or M, unlike the full prices of the first list.
  await expect(line(page, 'BTC.B')).toHaveText(/EUR\d+\.\d\d[BM]/);
  await picture(page, 'market-wallets');
  await expect(line(page, 'BTC')).toHaveCount(0);

  await page.reload();
  // The chosen currency outlives the reload.
  await expect(line(page, 'ETH')).toHaveText(/ETH\s*EUR\d,\d{3}\.\d\d/);
});

test('opens the currencies once they have come', async ({ page }) => {
  // The promise sets this at once, but TypeScript can't see that, hence the `!`.
  let answer!: () => void;
  const answered = new Promise<void>((resolve) => (answer = resolve));
  // Holds back the rates until the test calls `answer`. The route has to stand before the page is
  // opened, or the request would slip through.
  await page.route('**/api/rates', async (route) => {
    await answered;
    await route.continue();
  });
  await page.goto('/?ionic:animated=false');
  const button = market(page).getByRole('button', { name: 'Currency USD' });
  // Tapped while the rates are still on their way. This one tap is remembered, as the list opens
  // later without another.
  await button.click();
  // Each tap would open them once more.
  await expect(button).toBeDisabled();
  answer();
  await page.getByText('Euro (EUR)').click();
  await expect(market(page).getByRole('button', { name: 'Currency EUR' })).toBeEnabled();
});

test('finds coins, and opens one', async ({ page }) => {
  await page.goto('/?ionic:animated=false');
  await market(page).getByRole('button', { name: 'Search' }).click();
  // Mixed case on purpose: "Bt" has to find symbols in capitals.
  await market(page).getByRole('searchbox').fill('Bt');
  // An array asks for exactly these lines in this order, so a third match would fail.
  await expect(lines(page)).toHaveText([/BTC/, /BTT/]);
  await picture(page, 'market-search');
  await lines(page).first().click();
  const datafeed = page.locator('page-datafeed');
  await expect(datafeed).toBeVisible();
  // Angular puts `ng` on the window in development builds. It gives access to the component, whose
  // pairs are read directly instead of from the screen.
  const pairs = await datafeed.evaluate((element) =>
    ng
      .getComponent<DatafeedPage>(element)
      .validPairs()
      .map(({ Symbol }) => Symbol),
  );
  expect(pairs).toEqual(['BTCUSDT']);

  await datafeed.locator('ion-back-button').click();
  await market(page).getByRole('button', { name: 'Close' }).click();
  await expect(line(page, 'ETH')).toBeVisible();
  await lines(page).last().scrollIntoViewIfNeeded();
  await expect(market(page).locator('.strip')).toBeVisible();
  await picture(page, 'market-scrolled');
});

test('keeps the favourite coins, and tells once how to mark them', async ({ page }) => {
  await page.goto('/?ionic:animated=false');
  const favorites = market(page).locator('.favorites');
  await expect(favorites).toHaveText('4');
  await swipe(page, 'SOL');
  const add = line(page, 'SOL').getByRole('button', { name: 'Add to favorites' });
  await add.click({ trial: true }); // Waits until it stands still.
  await picture(page, 'market-swiped');
  await add.click();
  await expect(page.getByText('Coin was added to favorites')).toBeVisible();
  await expect(favorites).toHaveText('5');
  await swipe(page, 'ETH');
  await line(page, 'ETH').getByRole('button', { name: 'Remove from favorites' }).click();
  // SOL came and ETH went, so there are four again. The list further down has SOL in it and no
  // ETH.
  await expect(favorites).toHaveText('4');

  await page.reload();
  await expect(favorites).toHaveText('4');
  // The first visit to the favourites brings the hint. It is confirmed here, and must stay away
  // after the next reload.
  await favorites.click();
  const understood = page.getByRole('button', { name: 'OK' });
  await understood.waitFor();
  await picture(page, 'market-favorites-hint');
  await understood.click();
  await expect(lines(page)).toHaveText([/TOP20/, /BTC/, /NVX/, /SOL/]);
  await picture(page, 'market-favorites');

  // Installed before the reload, so that the delay of the hint can be passed at once instead of
  // waited for.
  await page.clock.install();
  await page.reload();
  await expect(favorites).toHaveText('4');
  await favorites.click();
  await expect(lines(page)).toHaveCount(4);
  // The hint would come after a moment.
  await page.clock.runFor(300);
  await whenOpened(page);
  await expect(page.locator('page-instructions')).toHaveCount(0);
});

test('asks for new prices every 15 seconds, but only while it is shown', async ({
  errors,
  page,
}) => {
  let requests = 0;
  // Listens before the page is opened, so that the very first request is counted too.
  page.on('request', (request) => {
    if (request.url().endsWith('/GetTopCoins')) requests++;
  });
  const passTime = await holdTimers(page, 10_000);
  await page.goto('/?ionic:animated=false');
  await expect(line(page, 'BTC')).toBeVisible();
  expect(requests).toBe(1);
  // Two rounds of 15 seconds on top of the first request make 3.
  await passTime(30_000);
  await expect.poll(() => requests).toBe(3);

  await page.getByRole('tab', { name: 'Wallet' }).click();
  await expect(page.locator('page-home')).toBeVisible();
  // A minute would bring four more requests if the hidden page still asked.
  await passTime(60_000);
  expect(requests).toBe(3);

  await page.getByRole('tab', { name: 'Trade' }).click();
  // Coming back asks at once, and the next round follows 15 seconds later.
  await expect.poll(() => requests).toBe(4);
  await passTime(15_000);
  await expect.poll(() => requests).toBe(5);
  // Time may outrun other requests.
  expect(errors.splice(0).filter((error) => !error.includes('got no answer'))).toEqual([]);
});

test('tells that the trading service is away, and goes on when it is back', async ({
  page,
  services,
  errors,
}) => {
  // Sends the whole list of faults each time, so a call without arguments sends an empty one and
  // the service works again.
  const setFaults = (...faults: object[]) => control(services, '/faults', faults);
  await setFaults({ path: 'GetTopCoins', status: 500 });
  await page.goto('/?ionic:animated=false');
  await expect(market(page).getByText("The trading service can't be reached.")).toBeVisible();
  await picture(page, 'market-away');
  await setFaults();
  await market(page).getByRole('button', { name: 'Try again' }).click();
  await expect(line(page, 'BTC')).toBeVisible();

  // The answer arrives but is not JSON. Prices were loaded before, so they stay, marked as old,
  // instead of giving way to the message above.
  await setFaults({ path: 'GetTopCoins', body: '<html>' });
  // Leaving and coming back makes the page ask again without waiting for the next round.
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await page.getByRole('tab', { name: 'Trade' }).click();
  await expect(market(page).getByText('These prices are old')).toBeVisible();
  await expect(line(page, 'BTC')).toBeVisible();
  await picture(page, 'market-old');
  await setFaults();
  expect(errors.splice(0).join('\n')).toContain('Could not load the top coins');
});

/** Slides a line to the left, as far as its star. */
async function swipe(page: Page, symbol: string): Promise<void> {
  const { y, height } = (await line(page, symbol).boundingBox())!;
  // Drags along the middle of the line, from x = 250 to 120 in steps.
  await drag(page, y + height / 2, 250, 200, 150, 120);
}
