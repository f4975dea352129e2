/*
 * Lists the screens to be pictured, each a name with a function that brings a Playwright page to
 * the wanted state. The helpers below build on one another: `openPage` loads the app and pushes a
 * page, and the three that open a sheet start from there, then call `sheets` inside the browser.
 * The info sheets aren't listed by hand: each key of `INFO_SHEETS` gives one screen.
 */
import type { Page } from '@playwright/test';
import { appOf, push } from '../../e2e/harness/harness';
import type { Widgets } from '../../e2e/harness/door';
import { type InfoSheetParams, INFO_SHEETS } from '../../src/components/info-sheet/info-sheets';
import type { OptionsSheetParams } from '../../src/components/options-sheet/options-sheet.component';
import type { Screen } from './screens';

/** For all messages together: each takes what it needs. */
const PARAMS = {
  address: 'bc1qrp33g0q5c5txsp9arysrx4k6zdkfs4nce4xj0gdcccefvpysxf3qccfmv3',
  amount: '0.00123456 BTC',
  appName: 'Fernwick',
  body: 'The wallet service rests on <b>Sunday</b>.<br>Payments wait until it is back.',
  brand: 'Riverside Books',
  cardConfig: {
    redeemInstructions:
      'Open [your account](https://example.com), choose **Redeem**, and paste the code.',
  },
  claimCode: '7WQX-2NP4-99KD-LLR8-0MZB',
  coin: 'btc',
  coinName: 'Bitcoin Cash',
  currency: 'USD',
  displayName: 'Riverside Books',
  fee: 0.00004512,
  invoiceUrl: 'https://example.com/invoice?id=Hqk7m2vW4dT9',
  maxAmount: 2000,
  minAmount: 5,
  msg: 'A total of 0.00000546 BTC were excluded. These funds come from UTXOs smaller than the network fee provided.\nhttps://example.com/answers/small-amounts-and-what-becomes-of-them',
  name: 'Savings',
  qrAddress: 'bitcoin:bc1qxy2kgdygjrsqtzq2n0yrf2493p83kkfjhx0wlh?amount=0.00123456',
  secret: 'Nd2qqJ1s2qjJyWLMQ1EZrPKxpVnB8zBSEUBr1dFVyUxkYqPFuN3sTQCZ5LbtcaNTvhxxJxhQ6Lbtc',
  storeName: 'App Store',
  title: 'Could not broadcast payment',
  walletType: 'Bitcoin',
};

const CARD = { card: { archived: false }, showShare: true };

/** The shared sheets and components, as the browser tests' own app shows them. */
export const WIDGETS: Screen[] = [
  { name: 'widgets', open: (page) => openPage(page, 'WidgetsPage'), height: 1500 },
  { name: 'widgets-wide-header', open: (page) => openPage(page, 'WidePage') },
  { name: 'sheet-wallets', open: (page) => openWalletSelector(page) },
  { name: 'sheet-wallets-none', open: (page) => openWalletSelector(page, []) },
  {
    name: 'sheet-options-card',
    open: (page) => openOptions(page, 'gift-card-options', CARD),
  },
  {
    name: 'sheet-options-address',
    open: (page) => openOptions(page, 'address-options', { showShare: true }),
  },
  {
    name: 'sheet-long',
    open: (page) => {
      // The message already has two lines, so eight copies make sixteen, each copy closed by its
      // own line break.
      const msg = `${PARAMS.msg}\n`.repeat(8);
      return openMessage(page, 'default-error', { title: PARAMS.title, msg });
    },
  },
  ...(Object.keys(INFO_SHEETS) as (keyof InfoSheetParams)[]).map((type) => ({
    name: `sheet-${type}`,
    open: (page: Page) => {
      // This one sheet gets the address under `appName`. The field stands after the spread below,
      // so it replaces the usual name.
      const appName = type === 'clipboard-address-info' ? PARAMS.address : PARAMS.appName;
      return openMessage(page, type, { ...PARAMS, appName });
    },
  })),
];

async function openPage(page: Page, name: Parameters<typeof push>[1]): Promise<void> {
  // `HARNESS_URL` has to be set before. The query turns off Ionic's animations, so that no page or
  // sheet is caught halfway.
  await page.goto(`${process.env['HARNESS_URL']}/?ionic:animated=false`);
  await page.locator('page-market').waitFor();
  await push(page, name);
  // Waiting for the first page isn't enough: the back button shows that the pushed one has
  // arrived. A page without such a button would wait here until the timeout.
  await page.locator('ion-back-button').waitFor();
}

async function openOptions(page: Page, type: keyof OptionsSheetParams, params: object) {
  await openPage(page, 'WidgetsPage');
  const app = await appOf(page);
  // The function runs in the browser and can't see the variables out here, so type and parameters
  // travel as its argument. `as never` switches off the check that they fit together; callers have
  // to see to that.
  await app.evaluate(
    ({ sheets }, [type, params]) => sheets.createOptionsSheet(type, params as never).present(),
    [type, params] as const,
  );
}

async function openMessage(page: Page, type: keyof InfoSheetParams, params: object) {
  await openPage(page, 'WidgetsPage');
  const app = await appOf(page);
  await app.evaluate(
    ({ sheets }, [type, params]) => sheets.createInfoSheet(type, params as never).present(),
    [type, params] as const,
  );
}

/**
 * The type `[]` admits nothing but an empty list. Left out, the sheet shows the wallets of the
 * widgets page.
 */
async function openWalletSelector(page: Page, wallets?: []): Promise<void> {
  await openPage(page, 'WidgetsPage');
  // A handle leaves the wallets in the browser. Given to `evaluate` below, it stands for the same
  // live objects there, where a plain result would be a serialised copy.
  const shown = await page
    .locator('page-widgets')
    .evaluateHandle((element) => ng.getComponent<Widgets>(element).wallets);
  const app = await appOf(page);
  await app.evaluate(
    ({ sheets }, wallets) => sheets.createWalletSelector({ title: 'Send from', wallets }).present(),
    wallets ?? shown,
  );
}
