import type { Page } from '@playwright/test';
import { openModal } from '../../e2e/app';
import { pushPage } from '../../e2e/wallets';
import type { Trade } from '../../src/providers/coinbase/records';
import type { Screen } from './screens';

const LONG = 'Savings of the whole family for the house by the lake';
const usd = (amount: string) => ({ amount, currency: 'USD' });
const btc = (amount: string) => ({ amount, currency: 'BTC' });
const time = '2026-12-30T12:00:00Z';

const QUOTE: Trade = {
  amount: btc('0.01234567'),
  subtotal: usd('1234.57'),
  fees: [
    { type: 'service', amount: usd('18.40') },
    { type: 'bank', amount: usd('0.00') },
  ],
  total: usd('1216.17'),
};

const OPERATIONS = [
  { id: '1', type: 'buy', status: 'pending', amount: btc('0.01000000') },
  { id: '2', type: 'send', to: {}, status: 'completed', amount: btc('-0.01000000') },
  { id: '3', type: 'send', from: {}, status: 'pending', amount: btc('0.02500000') },
  { id: '4', type: 'sell', status: 'completed', amount: btc('-0.02500000') },
  { id: '5', type: 'send', from: {}, status: 'error', amount: btc('1234.56789012') },
].map((tx) => ({ ...tx, created_at: time }));

const FAILED = {
  ...OPERATIONS[4],
  native_amount: usd('123456789.01'),
  error: { errors: [{ message: 'Price falls over the selected percentage' }] },
  details: {
    title: 'Received Bitcoin',
    subtitle: 'Using First National Bank - Total Checking ****4321',
  },
  price_sensitivity: { value: 1, name: '1%' },
  sell_price_amount: '100000.00',
  sell_price_currency: 'USD',
  description: `Fernwick Wallet: ${LONG}`,
};

export const EXCHANGE: Screen[] = [
  { name: 'exchange-link', open: (page) => open(page, {}) },
  { name: 'exchange-code', open: (page) => open(page, { showOauthForm: true }) },
  {
    name: 'exchange-account',
    open: (page) =>
      open(page, {
        accessToken: 'token',
        buyPrice: usd('100290.69'),
        sellPrice: usd('99290.12'),
      }),
  },
  {
    name: 'exchange-operation',
    open: (page) => openModal(page, 'CoinbaseTxDetailsPage', { tx: OPERATIONS[1] }),
  },
  {
    name: 'exchange-operation-failed',
    open: (page) => openModal(page, 'CoinbaseTxDetailsPage', { tx: FAILED }),
  },
  { name: 'exchange-buy', open: (page) => openTrade(page, 'BuyCoinbasePage'), height: 900 },
  { name: 'exchange-sell', open: (page) => openTrade(page, 'SellCoinbasePage'), height: 1160 },
  {
    name: 'exchange-settings',
    open: (page) =>
      openWith(page, 'CoinbaseSettingsPage', 'page-coinbase-settings', {
        isLinked: true,
        coinbaseAccount: {
          id: '58542935-67b5-56e1-a3f9-42686e07fa40',
          name: 'BTC Wallet',
          balance: btc('0.12345678'),
        },
        coinbaseUser: {
          id: '9da7a204-544e-5fd1-9a12-61176c5d4cd8',
          email: 'annabella.baker-smithson@mail.example.com',
        },
      }),
  },
];

async function open(page: Page, fields: object): Promise<void> {
  await openWith(page, 'CoinbasePage', 'page-coinbase', fields);
  await page.locator('page-coinbase').evaluate((element, txs) => {
    const { pendingTransactions } = ng.getComponent<{ pendingTransactions: object }>(element);
    Object.assign(pendingTransactions, { data: Object.fromEntries(txs.map((tx) => [tx.id, tx])) });
  }, OPERATIONS);
}

async function openTrade(page: Page, name: 'BuyCoinbasePage' | 'SellCoinbasePage'): Promise<void> {
  const selector = name === 'BuyCoinbasePage' ? 'page-buy-coinbase' : 'page-sell-coinbase';
  await openWith(
    page,
    name,
    selector,
    {
      quote: QUOTE,
      price: usd('100000.00'),
      amountUnitStr: '1,234.57 USD',
      paymentMethods: [{ id: 'bank', name: 'Checking account ****4321' }],
      selectedPaymentMethodId: 'bank',
    },
    { amount: 1234.57, currency: 'USD', coin: 'btc' },
  );
  await page.locator(selector).evaluate((element, name) => {
    ng.getComponent<{ wallet: object }>(element).wallet = { coin: 'btc', name };
  }, LONG);
}

/** Shows a page without its service, which the pictures have no account at. */
async function openWith(
  page: Page,
  name: 'CoinbasePage' | 'CoinbaseSettingsPage' | 'BuyCoinbasePage' | 'SellCoinbasePage',
  selector: string,
  fields: object,
  params?: object,
): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await pushPage(page, name, params as never);
  await page.getByRole('button', { name: 'Ok' }).waitFor();
  await page.locator(selector).evaluate((element, fields) => {
    const component = ng.getComponent<Record<string, { set(value: unknown): void }>>(element);
    // The answer to the dialog would close the page.
    Object.assign(component, { isShown: false });
    for (const [name, value] of Object.entries(fields)) component[name].set(value);
  }, fields);
  await page.getByRole('button', { name: 'Ok' }).click();
}
