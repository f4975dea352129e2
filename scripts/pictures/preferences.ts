/*
 * Lists the screens of the pages for app-wide preferences and information, with the way to reach
 * each. A table of pages is crossed with two languages, and further entries add states that need a
 * click, some text, a score or another device. All of them go through openPage, which answers the
 * app's requests from the constants at the end, sets device and language, and only then pushes the
 * page.
 */
import type { Page } from '@playwright/test';
import { appOf, pushPage } from '../../e2e/wallets';
import { webPage } from '../../services/web-page';
import type { SessionLogPage } from '../../src/pages/settings/about/session-log/session-log.page';
import type { PageName, PageParams } from '../../src/pages/registry';
import { playDevice } from './device';
import type { Screen } from './screens';

/**
 * The first string goes into the name of the picture, the second is the page to push. Each pair
 * yields two screens: 'fee' becomes preferences-fee in English and preferences-fee-de in German.
 */
const PAGES = [
  ['currency', 'AltCurrencyPage'],
  ['entry', 'DefaultWalletCurrencyPage'],
  ['fee', 'FeePolicyPage'],
  ['language', 'LanguagePage'],
  ['notifications', 'NotificationsPage'],
  ['advanced', 'AdvancedPage'],
  ['about', 'AboutPage'],
  ['log', 'SessionLogPage'],
  ['chat', 'LiveChatPage'],
  ['feedback', 'SendFeedbackPage'],
  ['share', 'SharePage'],
  ['api', 'ApiPage'],
] as const satisfies [string, PageName][];

/** What the whole app goes by, and what it tells of itself: also in a language of long words. */
export const PREFERENCES: Screen[] = [
  ...PAGES.flatMap(([name, page]) =>
    ['en', 'de'].map((language) => ({
      name: `preferences-${name}${language === 'en' ? '' : `-${language}`}`,
      open: (browser: Page) => openPage(browser, page, undefined, language),
      height: name === 'language' ? 1100 : undefined,
    })),
  ),
  {
    name: 'preferences-notifications-email',
    open: async (page) => {
      await openPage(page, 'NotificationsPage');
      await page.getByRole('switch', { name: 'email' }).click();
      // Without an at sign this is no email address, so the field is pictured with input that is
      // not valid.
      await page.getByLabel('Email').fill('ann at home');
    },
  },
  {
    name: 'preferences-currency-none',
    open: async (page) => {
      await openPage(page, 'AltCurrencyPage');
      await page.getByRole('searchbox').fill('none of these');
    },
  },
  {
    // There, the chat opens above the app.
    name: 'preferences-chat-iphone',
    open: async (page) => {
      await playDevice(page, { isIOS: true });
      await openPage(page, 'LiveChatPage');
    },
  },
  {
    name: 'preferences-log-menu',
    open: async (page) => {
      await openPage(page, 'SessionLogPage');
      await page.getByRole('button', { name: 'Options' }).click();
      await page.locator('ion-action-sheet').waitFor();
    },
  },
  {
    name: 'preferences-log-empty',
    open: async (page) => {
      await openPage(page, 'SessionLogPage');
      await page.locator('page-session-log').evaluate((element) => {
        // This runs in the browser, where Angular offers ng.getComponent only in development mode.
        // The brackets reach a member by its name as a string, so a renamed signal has to be
        // renamed here too.
        ng.getComponent<SessionLogPage>(element)['filteredLogs'].set([]);
      });
    },
  },
  ...[1, 2].map((score) => ({
    name: `preferences-feedback-${score}`,
    open: (page: Page) => openPage(page, 'SendFeedbackPage', { score, fromCard: true }),
  })),
];

async function openPage<N extends PageName>(
  page: Page,
  name: N,
  params?: PageParams<N>,
  language = 'en',
): Promise<void> {
  // A route catches only requests made after it is registered, so all three stand before the first
  // click.
  await page.route('**/api/rates*', (route) => route.fulfill({ json: RATES }));
  await page.route('**/getFeeLevels', (route) => route.fulfill({ json: FEES }));
  const chat = webPage('Support chat', '<p>Nobody answers here.</p>');
  await page.route('**/chat', (route) => route.fulfill({ contentType: 'text/html', body: chat }));
  await page.getByRole('tab').nth(1).click();
  await page.locator('page-home').waitFor();
  await playDevice(page, { isPhoneShell: true });
  const app = await appOf(page);
  await app.evaluate(({ language }, code) => language.set(code), language);
  await pushPage(page, name, params);
  // A fixed wait, because pages with no element in common share this function.
  await page.waitForTimeout(1000);
}

const RATES = [
  { code: 'USD', name: 'US Dollar', rate: 9000 },
  { code: 'EUR', name: 'Eurozone Euro', rate: 8000 },
  {
    code: 'BAM',
    name: 'The convertible mark of Bosnia and Herzegovina, as it has been since 1998',
    rate: 16000,
  },
];

/**
 * The index drives both numbers: 'urgent' gets 10,000 * 5 = 50,000 and 1 block, 'superEconomy'
 * 10,000 * 1 = 10,000 and 2 ** 4 = 16 blocks. A sixth level would come out with a fee of 0.
 */
const FEES = ['urgent', 'priority', 'normal', 'economy', 'superEconomy'].map((level, index) => ({
  level,
  feePerKb: String(10_000 * (5 - index)),
  nbBlocks: 2 ** index,
}));
