import type { Page } from '@playwright/test';
import { appOf } from '../../e2e/wallets';
import type { PaymentPreview } from '../../src/components/clipboard-card/clipboard-card';
import type { Profile } from '../../src/models/profile';
import type { Wallet, WalletGroup } from '../../src/models/wallet';
import type { HomePage } from '../../src/pages/home/home.page';
import type { FeedbackCardPage } from '../../src/pages/includes/feedback-card/feedback-card';
import type { SurveyCardPage } from '../../src/pages/includes/survey-card/survey-card';
import type { IncomingDataType } from '../../src/providers/incoming-data/incoming-data.provider';
import type { ServerMessage } from '../../src/providers/wallet-refresh/wallet-refresh.provider';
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
    name: 'home-lost',
    open: async (page) => {
      await showWallets(page, []);
      await changePage(page, (home) => {
        const { profile } = home['profile'];
        const stored = { ...profile, lostKeys: ['a'] };
        home['profile'].profile = (profile.constructor as typeof Profile).fromObj(stored);
      });
    },
  },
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
      await changePage(page, (home) => home.loading.set(true));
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
      await changePage(page, (home) => home['refresh']['refused'].set(true));
    },
  },
  {
    name: 'home-cards',
    open: async (page) => {
      await showWallets(page, [NVX]);
      await changePage(page, (home) => home['ethLiveCard']().setShowEthLiveCard(true));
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
      await showWallets(page, [NVX]);
      await changePage(page, (home) => home.showPriceChart.set(true));
      await page.locator('price-card').waitFor();
      await changePage(page, (home) => {
        for (const { historicalRates } of home['priceCard']()!.coins) {
          const rates = [91200, 90100, 92800, 92300, 95100, 94200, 96841.5];
          historicalRates.set(rates.map((rate) => ({ rate, ts: Date.now() })));
        }
      });
    },
  },
  ...Object.entries<object | undefined>({
    loading: undefined,
    request: { amount: 123456, coin: 'btc', host: 'shop.example.org', verified: true },
    invoice: {
      ...{ amount: 4.5, coin: 'USD', isFiat: true },
      ...{ host: 'A very long name of a shop', verified: false },
    },
    failed: { error: 'This invoice is no longer accepting payments' },
  }).map(([name, details]) => ({
    name: `home-clipboard-${name}`,
    open: (page: Page) => showClipboard(page, 'PayPro', 'Payment URL', details),
  })),
  {
    name: 'home-clipboard-uri',
    open: async (page) => {
      await showClipboard(page, 'BitcoinUri', 'Bitcoin URI');
      // Without a total above it.
      await showWallets(page, [{ ...NVX, fields: { cachedStatus: undefined } }]);
    },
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
        (home, text) =>
          void home['clipboard']['incomingData'].redir(text, { activePage: 'ScanPage' }),
        text,
      );
      await page.locator('incoming-data-menu.open').waitFor();
    },
  })),
];

/** As if this had been copied elsewhere. A browser keeps its clipboard to itself. */
async function showClipboard(
  page: Page,
  type: IncomingDataType,
  title: string,
  details?: object,
): Promise<void> {
  await showWallets(page, [NVX]);
  await changePage(
    page,
    (home, [type, title, details]) => {
      const clipboard = home['clipboard'];
      const data = 'bitcoin:1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA?amount=0.5';
      clipboard.validDataFromClipboard.set({ data, type, title });
      clipboard.payProDetailsData.set(details as PaymentPreview | undefined);
      clipboard['countDown'].paymentTimeControl(Date.now() + 872_000);
      clipboard.slideDown.set(true);
    },
    [type, title, details] as const,
  );
}

/** Shows the home screen with these wallets in place of the profile's. */
export async function showWallets(page: Page, wallets: Facts[]): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await page.locator('page-home').waitFor();
  const app = await appOf(page);
  await app.evaluate(({ persistence, profile }, wallets) => {
    persistence.getEthLiveCardFlag = () => Promise.resolve(true);
    const list = wallets.map(({ fields, amount, value, incomplete, ...wallet }, index) => {
      const { coin = 'btc', keyId = 'Key 1', m = 1, n = 1, network = 'livenet' } = wallet;
      return {
        ...{ id: String(index), coin, keyId, network, name: wallet.name, credentials: { m, n } },
        canAddNewAccount: true,
        isComplete: () => !incomplete,
        serviceTime: () => Date.now(),
        cachedStatus: {
          totalBalanceStr: `${amount} ${coin.toUpperCase()}`,
          availableBalanceSat: amount === '0.00' ? 0 : 1,
          totalBalanceAlternative: value,
          alternativeIsoCode: 'USD',
        },
        ...fields,
      };
    });
    profile.getWallets = () => list as object[] as Wallet[];
    profile.getWalletGroup = (name) => ({ name }) as WalletGroup;
  }, wallets);
  await changePage(page, (home) => home.ionViewWillEnter());
}

function showMessage(page: Page, message: Partial<ServerMessage>): Promise<void> {
  return changePage(
    page,
    (home, message) => home['refresh']['messages'].set([message as ServerMessage]),
    message,
  );
}

/** Runs a function on the home page's component. */
async function changePage<Arg>(
  page: Page,
  change: (home: HomePage, arg: Arg) => unknown,
  arg?: Arg,
): Promise<void> {
  const home = await page
    .locator('page-home')
    .evaluateHandle((element) => ng.getComponent<HomePage>(element));
  await home.evaluate(change as never, arg);
}
