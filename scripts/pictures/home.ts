import type { Page } from '@playwright/test';
import type {} from '../../e2e/test';
import type { Screen } from './screens';

/** What the pictures change of a wallet. */
interface Facts {
  name?: string;
  coin?: string;
  keyId?: string;
  network?: string;
  m?: number;
  n?: number;
  amount?: string;
  value?: string;
  incomplete?: boolean;
  fields?: object;
}

const NVX: Facts = { name: 'Savings', coin: 'nvx', amount: '4,417.23', value: '1,027.16' };
const BTC: Facts = { name: 'Everyday', coin: 'btc', amount: '0.12345678', value: '11,234.57' };
const ETH: Facts = {
  name: 'Personal Wallet [ETH]',
  coin: 'eth',
  amount: '2.50',
  value: '8,125.00',
};
const EMPTY: Facts = { amount: '0.00', value: '0.00' };
const UNBACKED = { needsBackup: true };

const LONG_NAME = 'Savings of the whole family for the house by the lake';

export const HOME: Screen[] = [
  { name: 'home-first', open: (page) => showWallets(page, []) },
  {
    name: 'home-new',
    open: (page) =>
      showWallets(page, [
        { ...NVX, ...EMPTY, name: 'Personal Wallet [NVX]', fields: UNBACKED },
        { ...BTC, ...EMPTY, name: 'Personal Wallet [BTC]', fields: UNBACKED },
        { ...ETH, ...EMPTY, fields: UNBACKED },
      ]),
  },
  { name: 'home-wallets', open: (page) => showWallets(page, [NVX, BTC, ETH]) },
  {
    name: 'home-loading',
    open: (page) =>
      showWallets(
        page,
        [NVX, BTC, ETH].map((wallet) => ({ ...wallet, fields: { cachedStatus: {} } })),
      ),
  },
  {
    name: 'home-offline',
    open: (page) =>
      showWallets(
        page,
        [NVX, BTC, ETH].map((wallet) => ({
          ...wallet,
          fields: {
            cachedStatus: undefined,
            lastKnownBalance: `${wallet.amount} ${wallet.coin!.toUpperCase()}`,
          },
        })),
      ),
  },
  {
    name: 'home-hidden',
    open: (page) =>
      showWallets(
        page,
        [NVX, BTC, ETH].map((wallet) => ({ ...wallet, fields: { balanceHidden: true } })),
      ),
  },
  {
    name: 'home-keys',
    open: (page) =>
      showWallets(page, [
        { ...BTC, name: LONG_NAME, amount: '1,234.56789012', value: '112,345,678.90' },
        { ...NVX, name: 'Club', m: 2, n: 3, incomplete: true, ...EMPTY },
        { ...ETH, name: 'Trials', network: 'testnet' },
        { ...BTC, keyId: 'The key of the first years, kept in the safe', fields: UNBACKED },
        { ...NVX, keyId: 'Old phone', fields: { canAddNewAccount: false } },
        { ...BTC, name: 'The shop', keyId: 'read-only' },
      ]),
    height: 1000,
  },
  {
    name: 'home-many',
    open: (page) =>
      showWallets(
        page,
        Array.from({ length: 12 }, (_, i) => ({ ...[BTC, NVX, ETH][i % 3], name: `Wallet ${i}` })),
      ),
  },
  {
    name: 'home-slid',
    open: async (page) => {
      await showWallets(page, [NVX, BTC, ETH]);
      const line = page.locator('page-home ion-item-sliding').first();
      await line.evaluate(async (line: HTMLIonItemSlidingElement) => {
        // It takes a moment to find its options.
        while (!(await line.getOpenAmount())) {
          await line.open('end');
          await new Promise(requestAnimationFrame);
        }
      });
    },
  },
  {
    name: 'home-refresh',
    open: async (page) => {
      await showWallets(page, [NVX, BTC]);
      await changePage(page, `page.loading.set(true)`);
    },
  },
  {
    name: 'home-message',
    open: async (page) => {
      await showWallets(page, [NVX]);
      await showMessage(page, {
        id: 'rest',
        category: 'info',
        title: 'The wallet service rests on Sunday',
        body: 'From 2 to 4 in the morning, balances may be late. Your coins are safe.',
        link: 'https://example.com',
        dismissible: true,
      });
    },
  },
  {
    name: 'home-message-critical',
    open: async (page) => {
      await showWallets(page, [NVX]);
      await showMessage(page, { id: 'update', category: 'critical', title: 'Update the app now' });
    },
  },
  {
    name: 'home-denied',
    open: async (page) => {
      await showWallets(page, [{ ...NVX, fields: { cachedStatus: undefined } }]);
      await changePage(page, `page.refresh.refused.set(true)`);
    },
  },
  {
    name: 'home-cards',
    open: async (page) => {
      await showWallets(page, [NVX]);
      await changePage(
        page,
        `page.ethLiveCard().setShowEthLiveCard(true);
        ng.getComponent(document.querySelector('page-survey-card')).setShowSurveyCard(true);
        const feedback = ng.getComponent(document.querySelector('page-feedback-card'));
        feedback.setShowRateCard(true);
        feedback.setScore(3)`,
      );
    },
    height: 1600,
  },
  {
    name: 'home-prices',
    open: async (page) => {
      await showWallets(page, [NVX]);
      await changePage(page, `page.showPriceChart.set(true)`);
      await page.locator('price-card').waitFor();
      await changePage(
        page,
        `for (const { historicalRates } of page.priceCard().coins) {
          const rates = [91200, 90100, 92800, 92300, 95100, 94200, 96841.5];
          historicalRates.set(rates.map((rate) => ({ rate, ts: Date.now() })));
        }`,
      );
    },
  },
  ...Object.entries({
    loading: `undefined`,
    request: `{ amount: 123456, coin: 'btc', host: 'shop.example.org', verified: true }`,
    invoice: `{ amount: 4.5, coin: 'USD', isFiat: true, host: 'A very long name of a shop', verified: false }`,
    failed: `{ error: 'This invoice is no longer accepting payments' }`,
  }).map(([name, details]) => ({
    name: `home-clipboard-${name}`,
    open: (page: Page) => showClipboard(page, 'PayPro', 'Payment URL', details),
  })),
  {
    name: 'home-clipboard-uri',
    open: (page) => showClipboard(page, 'BitcoinUri', 'Bitcoin URI'),
  },
  ...Object.entries({
    url: 'https://example.org/a/long/way/to/the/page/that/was/scanned?with=parameters',
    bch: 'qqyx49mu0kkn9ftfj6hje6g2wfer34yfnq5tahq3q6',
    key: 'L4rK1yDtCWekvXuE6oXD9jCYfFNV2cWRpVuPLBcCU2z8TrisoyY1',
    text: 'A table for two',
  }).map(([name, text]) => ({
    name: `sheet-scanned-${name}`,
    open: async (page: Page) => {
      await showWallets(page, [NVX]);
      await changePage(
        page,
        `page.clipboard.incomingData.redir('${text}', { activePage: 'ScanPage' })`,
      );
      await page.locator('incoming-data-menu.open').waitFor();
    },
  })),
];

/** As if this had been copied elsewhere. A browser keeps its clipboard to itself. */
async function showClipboard(
  page: Page,
  type: string,
  title: string,
  details = 'undefined',
): Promise<void> {
  await showWallets(page, [NVX]);
  await changePage(
    page,
    `const { clipboard } = page;
    const data = 'bitcoin:1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA?amount=0.5';
    clipboard.validDataFromClipboard.set({ data, type: '${type}', title: '${title}' });
    clipboard.payProDetailsData.set(${details});
    clipboard.countDown.paymentTimeControl(Date.now() + 872_000);
    clipboard.slideDown.set(true)`,
  );
}

/** Shows the home screen with these wallets in place of the profile's. */
export async function showWallets(page: Page, wallets: Facts[]): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await page.locator('page-home').waitFor();
  await page.evaluate((wallets) => {
    const { persistence, profile } = ng.getComponent<Home>(document.querySelector('page-home'));
    persistence.getEthLiveCardFlag = () => Promise.resolve(true);
    const list = wallets.map(({ fields, amount, value, incomplete, ...wallet }, index) => {
      const { coin = 'btc', keyId = 'Key 1', m = 1, n = 1, network = 'livenet' } = wallet;
      return {
        ...{ id: String(index), coin, keyId, network, name: wallet.name, credentials: { m, n } },
        canAddNewAccount: true,
        isComplete: () => !incomplete,
        cachedStatus: {
          totalBalanceStr: `${amount} ${coin.toUpperCase()}`,
          availableBalanceSat: amount === '0.00' ? 0 : 1,
          totalBalanceAlternative: value,
          alternativeIsoCode: 'USD',
        },
        ...fields,
      };
    });
    profile.getWallets = () => list;
    profile.getWalletGroup = (name) => ({ name });
  }, wallets);
  await changePage(page, `page.ionViewWillEnter()`);
}

interface Home {
  persistence: { getEthLiveCardFlag(): Promise<boolean> };
  profile: { getWallets(): object[]; getWalletGroup(keyId: string): object };
}

function showMessage(page: Page, message: object): Promise<void> {
  return changePage(page, `page.refresh.messages.set([${JSON.stringify(message)}])`);
}

/** Runs a line on the home page's component. */
function changePage(page: Page, change: string): Promise<void> {
  return page.evaluate(`{
    const page = ng.getComponent(document.querySelector('page-home'));
    ${change};
  }`);
}
