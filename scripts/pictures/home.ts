/*
 * Brings the home screen into its states: loading, offline, denied, with few or many wallets, with
 * its cards and with the sheet for scanned data. Most begin with openWith, which creates wallets
 * and waits until they are listed. restart then opens the app again with another answer from the
 * wallet service, and changePage reaches into the component for states that are hard to bring
 * about by hand. What the app reads at its start has to be stored before the wallet tab is opened.
 */
import type { Page, Route } from '@playwright/test';
import { Phone, PROFILE } from '../../e2e/phone';
import { appOf, createWallet, forgetKey, fund, openWalletTab } from '../../e2e/wallets';
import type { HomePage } from '../../src/pages/home/home.page';
import type { FeedbackCardPage } from '../../src/pages/includes/feedback-card/feedback-card';
import type { SurveyCardPage } from '../../src/pages/includes/survey-card/survey-card';
import type { Screen } from './screens';

const LONG_NAME = 'Savings of the whole family for the house by the lake';

export const HOME: Screen[] = [
  {
    name: 'home-lost',
    open: async (page) => {
      const app = await appOf(page);
      // Stores a copy of the profile with a lost key added. The brackets reach a member that
      // TypeScript would refuse after a dot if it is private.
      await app.evaluate(({ persistence, profile }) =>
        persistence.storeProfile({ ...profile['profile'], lostKeys: ['a'] }),
      );
      await openWalletTab(page);
      await page.locator('lost-wallets-card ion-button').waitFor();
    },
  },
  {
    name: 'home-loading',
    open: async (page) => {
      // The handler never answers, so the requests stay open and the wallets keep loading.
      await page.route('**/getStatus', () => undefined);
      await openWith(page, 3);
    },
  },
  {
    name: 'home-offline',
    open: async (page) => {
      await openWith(page, 3);
      // Lets the balances arrive once before the service is cut off.
      await page.getByText('0.00').last().waitFor();
      await restart(page, (route) => route.abort());
    },
  },
  {
    name: 'home-denied',
    open: async (page) => {
      await openWith(page, 1);
      // Without this header the browser would hide the answer from a page of another origin, and
      // the 403 would look like a failed connection.
      const headers = { 'access-control-allow-origin': '*' };
      await restart(page, (route) => route.fulfill({ status: 403, headers, json: {} }));
      await page.locator('server-message-card').waitFor();
    },
  },
  {
    name: 'home-keys',
    open: async (page, services) => {
      const { keyId, walletId } = await createWallet(page, { name: LONG_NAME });
      // With eight decimals this is 1,234.56789012; the wait at the end looks for its beginning.
      await fund(page, services, walletId, '123456789012');
      // This wallet and the next are given the first one's key. The shop and the last wallet are
      // created without one, so that the screen shows several keys.
      await createWallet(page, { keyId, name: 'Club', coin: 'nvx', m: 2, n: 3 });
      await createWallet(page, { keyId, name: 'Trials', coin: 'eth', networkName: 'testnet' });
      const shop = await createWallet(page, { name: 'The shop' });
      await forgetKey(page, shop.keyId);
      const second = await createWallet(page);
      const app = await appOf(page);
      await app.evaluate(
        ({ profile }, keyId) =>
          profile.setWalletGroupName(keyId, 'The key of the first years, kept in the safe'),
        second.keyId,
      );
      await openWalletTab(page);
      await page.getByText('1,234.56').first().waitFor();
    },
    height: 1000,
  },
  { name: 'home-many', open: (page) => openWith(page, 12) },
  {
    name: 'home-refresh',
    open: async (page) => {
      await openWith(page, 2);
      // Sets the signal itself, so no real refresh has to be caught in time.
      await changePage(page, (home) => home.loading.set(true));
    },
  },
  {
    name: 'home-cards',
    open: async (page) => {
      await openWith(page, 1);
      await changePage(page, (home) => home['ethLiveCard']().setShowEthLiveCard(true));
      // `ng` is the debugging global that Angular offers in development builds, so this needs such
      // a build.
      await page
        .locator('page-survey-card')
        .evaluate((element) => ng.getComponent<SurveyCardPage>(element).setShowSurveyCard(true));
      await page.locator('page-feedback-card').evaluate((element) => {
        const feedback = ng.getComponent<FeedbackCardPage>(element);
        feedback.setShowRateCard(true);
        feedback.setScore(3);
      });
    },
    height: 1600,
  },
  {
    name: 'home-prices',
    open: async (page) => {
      const app = await appOf(page);
      // Stored before the home screen opens, so that the price card is there when it does.
      await app.evaluate(({ persistence }) => persistence.setHiddenFeaturesFlag('enabled'));
      await openWith(page, 1);
      await page.locator('price-card').waitFor();
    },
  },
  {
    name: 'home-clipboard-loading',
    open: async (page) => {
      const phone = new Phone(page);
      // Profile and clipboard are filled before the phone is connected, so that the app finds both
      // at its start. The invoice behind the copied link is never answered, which keeps its card
      // loading.
      phone.files.set('profile', PROFILE);
      phone.clipboard = 'http://localhost:3234/i/1';
      await phone.connect();
      await page.route('**/invoices/**', () => undefined);
      await openWalletTab(page);
      await page.locator('page-home .clipboard').waitFor();
    },
  },
  ...Object.entries({
    bch: 'qqyx49mu0kkn9ftfj6hje6g2wfer34yfnq5tahq3q6',
    text: 'A table for two',
  }).map(([name, text]) => ({
    name: `sheet-scanned-${name}`,
    // The type is written out, as the parameter gets none from Screen inside map.
    open: async (page: Page) => {
      await openWith(page, 1);
      // `void` drops what redir returns. Otherwise evaluate would wait for a promise from it,
      // perhaps for as long as the sheet is open.
      await changePage(
        page,
        (home, text) =>
          void home['clipboard']['incomingData'].redir(text, { activePage: 'ScanPage' }),
        text,
      );
      await page.locator('incoming-data-menu.open').waitFor();
    },
  })),
];

/** Opens the home screen with new wallets. */
async function openWith(page: Page, count: number): Promise<void> {
  // Undefined for the first wallet; each later one is given the key that came back from the call
  // before.
  let keyId: string | undefined;
  for (let i = 0; i < count; i++) {
    // Takes the coins in turn: wallets 1 to 4 get nvx, btc, eth and nvx again.
    const coin = (['nvx', 'btc', 'eth'] as const)[i % 3];
    ({ keyId } = await createWallet(page, { keyId, coin, name: `Wallet ${i + 1}` }));
  }
  await openWalletTab(page);
  // nth counts from zero, so the twelfth wallet is nth(11). The count must be at least 1, as -1
  // would mean the last item and wait for one that never comes.
  await page
    .locator('page-home wallet-item-content')
    .nth(count - 1)
    .waitFor();
}

/** Starts the app again, with a wallet service that gives this answer. */
async function restart(page: Page, answer: (route: Route) => Promise<void>): Promise<void> {
  // Takes precedence over a route set earlier for the same address.
  await page.route('**/getStatus', answer);
  await openWalletTab(page);
  await page.locator('page-home wallet-item-content').first().waitFor();
}

/** Runs a function on the home page's component. */
async function changePage<Arg>(
  page: Page,
  change: (home: HomePage, arg: Arg) => unknown,
  arg?: Arg,
): Promise<void> {
  // A handle leaves the component in the browser, as it can't be serialized.
  const home = await page
    .locator('page-home')
    .evaluateHandle((element) => ng.getComponent<HomePage>(element));
  // The function is sent as source text, so it can use only its parameters and what the page has;
  // other values must come through `arg`.
  await home.evaluate(change as never, arg);
}
