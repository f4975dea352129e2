/*
 * Opens gift cards, a payment card and a failed exchange sale in states to be pictured. Each entry
 * first turns on the service it needs or hands the page its data, then waits for an element or a
 * text where the state shows. Routes that fake an answer are set before the page that asks is
 * opened, or the real answer could come first. The payment card is linked through an invitation
 * from the local service, whose other calls go through untouched.
 */
import type { Page } from '@playwright/test';
import { inviteCardHolder, offer, openModal, typeAmount } from '../../e2e/app';
import { openFunded, openWalletTab, pushPage } from '../../e2e/wallets';
import type { GiftCard } from '../../src/providers/gift-card/gift-card';
import type { Screen } from './screens';

/** Services beside the wallets, which the build leaves out. */
export const INTEGRATIONS: Screen[] = [
  {
    name: 'gift-cards-catalogue-failed',
    open: async (page) => {
      // Has to be in place before the catalogue opens, as the aborted request is what brings up
      // the sheet waited for below.
      await page.route('**/gift-cards/cards', (route) => route.abort());
      await openGiftCards(page);
      await pushPage(page, 'CardCatalogPage');
      await page.locator('info-sheet.open').waitFor();
    },
  },
  giftCard('barcode', { name: 'Tavrello', claimCode: '6035710429981164027735' }),
  giftCard('link', { name: 'Zelquist', claimLink: 'http://localhost:3234/claim' }),
  giftCard('pending', { name: 'Quillmoor', status: 'FAILURE' }),
  {
    name: 'payment-card-loading',
    open: async (page, services) => {
      // Without data the history request stays open, so the card page is caught while it loads.
      await answerHistory(page);
      await linkCard(page, services);
    },
  },
  {
    name: 'payment-card-new',
    open: async (page, services) => {
      // An empty history with balance "0" is answered at once, and the page shows it as 0.00 USD.
      await answerHistory(page, { transactionList: [], currentCardBalance: '0' });
      await linkCard(page, services);
      await page.getByText('0.00 USD').waitFor();
    },
  },
  {
    name: 'payment-card-top-up-ready',
    open: async (page, services) => {
      await linkCard(page, services);
      await openFunded(page, services);
      await page.keyboard.press('Escape');
      await page.getByRole('button', { name: 'Add funds' }).click();
      await typeAmount(page, '25');
      await page.keyboard.press('Enter');
      await page.locator('wallet-selector').getByText('Savings').click();
      await page.getByText('Funds to be added').waitFor();
    },
  },
  {
    name: 'payment-card-settings-home',
    open: async (page) => {
      await offer(page, 'debitcard');
      await openWalletTab(page);
      await pushPage(page, 'QuenroSettingsPage');
      await page.getByText('Show in Home').waitFor();
    },
  },
  {
    name: 'exchange-operation-failed',
    // The operation is handed over as a parameter, so no exchange has to answer. FAILED_SALE is
    // declared further down, which works because this function runs only after the module has
    // loaded.
    open: (page) =>
      openModal(page, 'CoinbaseTxDetailsPage', { tx: FAILED_SALE, list: { data: {} } }),
  },
];

const FAILED_SALE = {
  ...{ id: '5', type: 'send', from: {}, status: 'error', created_at: '2026-12-30T12:00:00Z' },
  amount: { amount: '1234.56789012', currency: 'BTC' },
  native_amount: { amount: '123456789.01', currency: 'USD' },
  error: { errors: [{ message: 'Price falls over the selected percentage' }] },
  details: {
    title: 'Received Bitcoin',
    subtitle: 'Using First National Bank - Total Checking ****4321',
  },
  price_sensitivity: { value: 1, name: '1%' },
  sell_price_amount: '100000.00',
  sell_price_currency: 'USD',
  description: 'Fernwick Wallet: Savings of the whole family for the house by the lake',
};

async function openGiftCards(page: Page): Promise<void> {
  await offer(page, 'giftcards');
  await openWalletTab(page);
}

/**
 * Called while INTEGRATIONS is being built, which works above the declaration because functions
 * are hoisted; turned into a const arrow, it would have to move up.
 */
function giftCard(name: string, card: Partial<GiftCard>): Screen {
  // The fields of the given card come last and win: the third card replaces SUCCESS with FAILURE.
  // The date lies 30 hours (30 × 3,600,000 ms) before the module was loaded.
  const bought = {
    ...{ invoiceId: 'i', uuid: 'w', status: 'SUCCESS', invoiceUrl: 'http://localhost:3234/i/i' },
    ...{ amount: 50, currency: 'USD', date: Date.now() - 30 * 3_600_000 },
    ...card,
  } as GiftCard;
  return {
    name: `gift-cards-card-${name}`,
    height: 1000,
    open: async (page) => {
      // Answers the redeem call with an empty object, so that the picture doesn't depend on a
      // service knowing this made-up invoice.
      await page.route('**/gift-cards/redeem', (route) => route.fulfill({ json: {} }));
      await openGiftCards(page);
      await pushPage(page, 'CardDetailsPage', { card: bought });
      await page.locator('card-details-page .card-image').waitFor();
    },
  };
}

async function linkCard(page: Page, services: Record<string, string>): Promise<void> {
  await offer(page, 'debitcard');
  await openWalletTab(page);
  const { link } = await inviteCardHolder(services);
  // The secret and the email are taken from the query of the invitation link: ?secret=a&email=b
  // becomes { secret: 'a', email: 'b' }.
  const { secret, email } = Object.fromEntries(new URL(link).searchParams);
  await pushPage(page, 'QuenroCardIntroPage', { secret, email });
  await page.getByRole('button', { name: 'Add account' }).click();
  await page.locator('page-quenro-card').waitFor();
}

/** Has the payment service tell this of what was paid by card. Without it, there is no answer. */
async function answerHistory(page: Page, data?: object): Promise<void> {
  await page.route('http://localhost:3234/api/**', (route) => {
    // The calls share one address and are told apart by their body only, so anything that doesn't
    // name the history method is passed on to the service.
    if (!route.request().postData()?.includes('getTransactionHistory')) return route.continue();
    // Returning without fulfil, abort or continue leaves the request pending, which is what keeps
    // the page loading when no data is given.
    return data && route.fulfill({ json: { data } });
  });
}
