/*
 * Pictures the settings of the app, of a key and of a wallet. The app-wide pages come from a table
 * crossed with two languages. The wallet pages first create a real wallet under a very long name,
 * and some forget its key again, before they go through the same openPage as the rest. Failing and
 * loading states are made by routes that are registered before the wallet is created.
 */
import type { Page } from '@playwright/test';
import { playDevice } from '../../e2e/app';
import { appOf, createWallet, forgetKey, pushPage } from '../../e2e/wallets';
import type { PageName, PageParams } from '../../src/pages/registry';
import type { Screen } from './screens';

/**
 * Holds one very long word, which has no space to break at and so shows how a narrow layout copes.
 */
const LONG_NAME =
  'Haushaltskasse der Wohngemeinschaft Donaudampfschifffahrtsgesellschaftsstraße 12';

/** Pages that are pictured in English, and in a language of long words. */
const PREFERENCES = {
  currency: 'AltCurrencyPage',
  entry: 'DefaultWalletCurrencyPage',
  fee: 'FeePolicyPage',
  language: 'LanguagePage',
  notifications: 'NotificationsPage',
  advanced: 'AdvancedPage',
  about: 'AboutPage',
  log: 'SessionLogPage',
  chat: 'LiveChatPage',
  feedback: 'SendFeedbackPage',
  share: 'SharePage',
  api: 'ApiPage',
} as const;

/** The settings of the app, of its keys and of its wallets. */
export const SETTINGS: Screen[] = [
  ...Object.entries(PREFERENCES).flatMap(([name, preference]) =>
    ['en', 'de'].map((language) => ({
      name: `preferences-${name}${language === 'en' ? '' : `-${language}`}`,
      open: (page: Page) => openPage(page, preference, undefined, language),
      height: name === 'language' ? 1100 : undefined,
    })),
  ),
  {
    name: 'preferences-notifications-email',
    open: async (page) => {
      await openPage(page, 'NotificationsPage');
      await page.getByRole('switch', { name: 'email' }).click();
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
      // Comes before openPage, so that the page is already created on the played device; openPage
      // then makes a call of its own for the phone shell.
      await playDevice(page, { isIOS: true });
      await openPage(page, 'LiveChatPage');
    },
  },
  ...[1, 2].map((score) => ({
    name: `preferences-feedback-${score}`,
    open: (page: Page) => openPage(page, 'SendFeedbackPage', { score, fromCard: true }),
  })),
  { name: 'settings-none', open: (page) => openPage(page, 'SettingsPage') },
  {
    name: 'key-settings-read-only',
    open: async (page) => {
      await createReadOnly(page);
      // The id is a fixed word here, so the wallet id that createReadOnly returns is not needed;
      // the call is made for the wallet it leaves behind.
      await openPage(page, 'WalletGroupSettingsPage', { keyId: 'read-only' });
    },
  },
  {
    name: 'wallet-settings-export-without-key',
    open: async (page) => {
      const walletId = await createReadOnly(page);
      await openPage(page, 'WalletExportPage', { walletId });
    },
  },
  {
    name: 'wallet-settings-information',
    open: (page) => openNew(page, 'WalletInformationPage'),
    height: 1500,
  },
  {
    name: 'wallet-settings-duplicate-needs-backup',
    open: (page) => openNew(page, 'WalletDuplicatePage'),
  },
  {
    name: 'wallet-settings-history-failed',
    open: async (page) => {
      // Aborting makes the request fail at once, as if the network were gone.
      await page.route('**/getTxHistory', (route) => route.abort());
      await openNew(page, 'WalletTransactionHistoryPage');
    },
  },
  {
    name: 'wallet-settings-addresses-failed',
    open: async (page) => {
      await page.route('**/getMainAddresses', (route) => route.abort());
      await openNew(page, 'WalletAddressesPage');
      // The failure shows only after the request has been turned down, so the picture waits for
      // its text.
      await page.getByText('Could not').waitFor();
    },
  },
  {
    name: 'wallet-settings-addresses-loading',
    open: async (page) => {
      // A handler that neither fulfils, continues nor aborts leaves the request open, which holds
      // the page in its loading state. Waiting for the addresses here would never end.
      await page.route('**/getMainAddresses', () => undefined);
      await openNew(page, 'WalletAddressesPage');
    },
  },
];

async function openPage<N extends PageName>(
  page: Page,
  name: N,
  params?: PageParams<N>,
  language = 'en',
): Promise<void> {
  // Counted from 0, this is the second tab. The home page has to be there before device and
  // language are set and the next page is pushed on top.
  await page.getByRole('tab').nth(1).click();
  await page.locator('page-home').waitFor();
  await playDevice(page, { isPhoneShell: true });
  const app = await appOf(page);
  await app.evaluate(({ language }, code) => language.set(code), language);
  await pushPage(page, name, params);
  await page.waitForTimeout(1000); // What a page reads once it is shown.
}

/** Opens a page of a new wallet. */
async function openNew(
  page: Page,
  name:
    | 'WalletInformationPage'
    | 'WalletDuplicatePage'
    | 'WalletTransactionHistoryPage'
    | 'WalletAddressesPage',
): Promise<void> {
  // The wallet has to exist first, as its id is the parameter of the page. The four names allowed
  // above are pages that take just a walletId.
  const { walletId } = await createWallet(page, { name: LONG_NAME });
  await openPage(page, name, { walletId });
}

/**
 * Creates a wallet and then has the app forget its key, in that order because the key's id comes
 * from the creation. The wallet's id is returned for pages that open by it.
 */
async function createReadOnly(page: Page): Promise<string> {
  const { keyId, walletId } = await createWallet(page, { name: LONG_NAME });
  await forgetKey(page, keyId);
  return walletId;
}
