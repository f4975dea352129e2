import type { Page } from '@playwright/test';
import { ADD } from './add';
import { CONTACTS } from './contacts';
import { AMOUNT } from './amount';
import { EXCHANGE } from './exchange';
import { GIFT_CARDS } from './gift-cards';
import { HOME } from './home';
import { IMPORT } from './import';
import { INVOICES } from './invoice';
import { MARKET } from './market';
import { openModal, push } from '../../e2e/app';
import type { PageName, PageParams } from '../../src/pages/registry';
import { NEWS } from './news';
import { PROPOSALS } from './proposals';
import { PAY } from './pay';
import { PAYMENT_CARDS } from './payment-card';
import { PREFERENCES } from './preferences';
import { RECEIVE } from './receive';
import { SEND } from './send';
import { SCAN } from './scan';
import { SETTINGS } from './settings';
import { SIGNALS } from './signals';
import { SWAP } from './swap';
import { TX_DETAILS } from './tx-details';
import { WALLET } from './wallet';
import { WALLET_SETTINGS } from './wallet-settings';
import { WIDGETS } from './widgets';

/** A screen to take pictures of, which no browser test reaches. */
export interface Screen {
  /** The name of its pictures. Those that begin alike stand together. */
  name: string;
  /** The way there, from the app as it is when it starts for the first time. */
  open(page: Page): Promise<unknown>;
  /** For a page that scrolls: the height at which all of it shows. */
  height?: number;
}

/** A new screen is a new line. Its empty, loading and failed states are screens too. */
export const SCREENS: Screen[] = [
  ...MARKET,
  { name: 'tabs-wallet', open: (page) => openTab(page, 'Wallet') },
  {
    name: 'tabs-late',
    open: async (page) => {
      await page.route('**/*.js', (route) => route.abort());
      await openTab(page, 'Shop');
      await page.locator('page-late').waitFor();
    },
  },
  ...HOME,
  ...EXCHANGE,
  { name: 'tabs-chat', open: (page) => openTab(page, 'Chat') },
  { name: 'lock-pin', open: (page) => showModal(page, 'PinModalPage', { action: 'checkPin' }) },
  { name: 'lock-pin-new', open: (page) => typePins(page) },
  { name: 'lock-finger', open: (page) => showModal(page, 'FingerprintModalPage') },
  ...['success', 'warning', 'danger', 'primary'].map((cssClass) => ({
    name: `finish-${cssClass}`,
    open: (page: Page) =>
      showModal(page, 'FinishModalPage', { cssClass, finishComment: 'It took a while.' }),
  })),
  { name: 'onboarding-1-welcome', open: (page) => push(page, 'OnboardingPage') },
  { name: 'onboarding-2-email', open: (page) => push(page, 'CollectEmailPage') },
  { name: 'onboarding-3-disclaimer', open: (page) => agree(page) },
  { name: 'theme-patterns', open: (page) => openPatterns(page), height: 2400 },
  { name: 'theme-dialog', open: (page) => openPatterns(page, 'ion-alert') },
  { name: 'theme-busy', open: (page) => openPatterns(page, 'ion-loading') },
  { name: 'theme-toast', open: (page) => openPatterns(page, 'ion-toast') },
  { name: 'theme-sheet', open: (page) => openPatterns(page, '.bottom-sheet') },
  ...ADD,
  ...IMPORT,
  ...CONTACTS,
  ...NEWS,
  ...AMOUNT,
  ...PROPOSALS,
  ...PAY,
  ...INVOICES,
  ...GIFT_CARDS,
  ...PAYMENT_CARDS,
  ...PREFERENCES,
  ...RECEIVE,
  ...SCAN,
  ...SEND,
  ...SETTINGS,
  ...SIGNALS,
  ...SWAP,
  ...TX_DETAILS,
  ...WALLET,
  ...WALLET_SETTINGS,
  ...WIDGETS,
];

function openTab(page: Page, name: string): Promise<void> {
  return page.getByRole('tab', { name }).click();
}

async function showModal<N extends PageName>(
  page: Page,
  name: N,
  params?: PageParams<N>,
): Promise<void> {
  await openModal(page, name, params);
  await page.locator('ion-modal .ion-page').waitFor();
}

/** Two that differ. */
async function typePins(page: Page): Promise<void> {
  await showModal(page, 'PinModalPage', { action: 'pinSetUp' });
  const tap = (key: string) => page.locator('pin-pad').getByRole('button', { name: key }).click();
  for (const key of '1234') await tap(key);
  await page.getByText('Confirm your PIN').waitFor();
  for (const key of '12') await tap(key);
}

async function agree(page: Page): Promise<void> {
  await push(page, 'DisclaimerPage');
  for (const box of await page.getByRole('checkbox').all()) await box.click();
  await page.getByText('agree to the Terms of Use').waitFor();
}

/** Not a screen of the app: all patterns of the style sheet, on the framework alone. */
export async function openPatterns(page: Page, overlay?: string): Promise<void> {
  await page.route('**/patterns.html', (route) =>
    route.fulfill({ path: 'scripts/pictures/patterns.html' }),
  );
  await page.route('**/ionic/*.js', (route) =>
    route.fulfill({
      path: `node_modules/@ionic/core/dist${new URL(route.request().url()).pathname}`,
    }),
  );
  await page.goto('/patterns.html');
  await page.locator('ion-skeleton-text.hydrated').last().waitFor();
  if (!overlay) return;
  await page.locator(overlay).evaluate((element) => {
    Object.assign(element, { isOpen: true });
    element.classList.add('open');
  });
}
