import type { Page } from '@playwright/test';
import appConfig from '../../src/assets/appConfig.json' with { type: 'json' };
import { Phone } from '../../e2e/phone';
import { pushPage } from '../../e2e/wallets';
import type { CardTransaction } from '../../src/providers/quenro-card/activity';
import { showWallets } from './home';
import type { Screen } from './screens';

const DAY = 86_400_000;
const ago = (days: number) => new Date(Date.now() - days * DAY).toISOString();
const EMAIL = 'maximiliane.featherstonehaugh@post.example.com';

const CARD = { eid: 'e', id: 'c', lastFourDigits: '4821', token: 't', currency: 'USD' };

const bought = (days: number, amount: number, mcc: number, name: string, city = 'Atlanta') => ({
  ...{ timestamp: ago(days), amount, mcc, type: 'unload | pos', description: ['Purchase'] },
  merchant: { name, city, state: 'GA' },
});
const TRANSACTIONS: CardTransaction[] = [
  bought(0.1, -4.5, 5812, 'Noodle House'),
  { ...bought(0.6, -75, 5542, 'Filling Station'), type: '93 = Hold' },
  bought(2, -1_204.99, 3500, 'The Grand Hotel by the Lake and Conference Centre', 'Stone Mountain'),
  { ...bought(3, 300, 0, ''), type: '00611 = Client Funded Deposit' },
  bought(12, -38, 7230, 'Hair by Jo'),
];
const INVOICE = {
  ...{ id: 'i', invoiceTime: Date.now() - 600_000, price: 50, status: 'paid' },
  transactions: [{ txid: 'f3' }],
};

const WALLET = {
  name: 'Savings of the whole family for the house by the lake',
  amount: '0.25',
  value: '24,210.38',
};

/** What the payment service answers to each method. */
type Answers = Record<string, unknown>;
const HISTORY = { transactionList: TRANSACTIONS, currentCardBalance: '1234.5' };
const ANSWERS: Answers = {
  createToken: 't',
  getBasicInfo: { givenName: 'Maximiliane', familyName: 'Featherstonehaugh' },
  getDebitCards: [CARD],
  getInvoiceHistory: [INVOICE],
  getTransactionHistory: HISTORY,
};

/** Begins on the home page, with cards, which the build leaves out. */
async function start(page: Page, answers: Answers = {}): Promise<void> {
  const _enabledExtensions = { ...appConfig._enabledExtensions, debitcard: true };
  await page.route('**/appConfig.json', (route) =>
    route.fulfill({ json: { ...appConfig, _enabledExtensions } }),
  );
  await page.route('http://localhost:3234/**', (route) => {
    const { method } = (route.request().postDataJSON() ?? {}) as { method: string };
    const data = { ...ANSWERS, ...answers }[method];
    return data === undefined ? undefined : route.fulfill({ json: { data } });
  });
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'Wallet' }).click();
}

async function link(page: Page, answers?: Answers): Promise<void> {
  await start(page, answers);
  await pushPage(page, 'QuenroCardIntroPage', { secret: 's', email: EMAIL });
  await page.getByRole('button', { name: 'Add account' }).click();
  await page.locator('page-quenro-card').waitFor();
}

const card = (name: string, answers?: Answers, height?: number): Screen => ({
  name: `payment-card-${name}`,
  height,
  open: async (page) => {
    await link(page, answers);
    await page.waitForTimeout(300);
  },
});

const topUp = (name: string, isPhone: boolean): Screen => ({
  name: `payment-card-top-up-${name}`,
  open: async (page) => {
    const phone = new Phone(page);
    if (isPhone) await phone.connect();
    await link(page);
    await showWallets(page, [WALLET]);
    const params = { id: CARD.id, amount: 50, currency: 'USD', useSendMax: false };
    await pushPage(page, 'QuenroCardTopUpPage', params);
    await page.locator('wallet-selector.open').waitFor();
    if (name === 'choose') return;
    if (isPhone) await phone.pressBack();
    else await page.keyboard.press('Escape');
    await page.locator('wallet-selector').waitFor({ state: 'detached' });
    await page.locator('page-quenro-card-top-up').evaluate((element) => {
      const page = ng.getComponent<TopUp>(element);
      page.rates.rates.btc = new Map([['USD', 96_841.5]]);
      page.rates.ratesAvailable.btc = true;
      page.wallet = page.wallets[0];
      page.rate.set({ coin: 'btc', value: 96_841.5 });
      page.amountUnitStr.set('50.00 USD');
      page.countDown.paymentTimeControl(Date.now() + 847_000);
      const txp = { coin: 'btc', amount: 52_371, fee: 1_130 };
      page.payment.set({ txp, amount: 51_631, invoiceFee: 740 });
    });
  },
});

export const PAYMENT_CARDS: Screen[] = [
  {
    name: 'payment-card-home',
    height: 1400,
    open: async (page) => {
      await start(page);
      await showWallets(page, [WALLET]);
      await page.locator('quenro-card-home').waitFor();
    },
  },
  {
    name: 'payment-card-intro',
    open: async (page) => {
      await start(page);
      await pushPage(page, 'QuenroCardIntroPage');
      await page.locator('page-quenro-card-intro').waitFor();
    },
  },
  card('activity', {}, 1100),
  card('loading', { getTransactionHistory: undefined }),
  card('new', { getTransactionHistory: { transactionList: [], currentCardBalance: '0' } }),
  topUp('choose', false),
  topUp('ready', false),
  topUp('phone', true),
  {
    name: 'payment-card-settings',
    open: async (page) => {
      await link(page);
      await pushPage(page, 'QuenroSettingsPage', { id: CARD.id });
      await page.getByText('Unlink account').waitFor();
    },
  },
  {
    name: 'payment-card-settings-home',
    open: async (page) => {
      await start(page);
      await pushPage(page, 'QuenroSettingsPage');
      await page.getByText('Show in Home').waitFor();
    },
  },
];

interface TopUp {
  rates: { rates: { btc: Map<string, number> }; ratesAvailable: { btc: boolean } };
  wallet: object;
  wallets: object[];
  rate: { set(rate: object): void };
  amountUnitStr: { set(text: string): void };
  countDown: { paymentTimeControl(expires: number): void };
  payment: { set(payment: object): void };
}
