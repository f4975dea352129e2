/*
 * Shows the page that confirms an invoice, for several coins, prices and states. One base invoice
 * is varied by a few fields, the page is opened with it, and a made-up wallet is then chosen by
 * calling the page's own method instead of clicking. Leaving the wallet out stops earlier, with
 * the opening sheet still on screen.
 */
import type { Page } from '@playwright/test';
import { Phone } from '../../e2e/phone';
import { pushPage } from '../../e2e/wallets';
import type { Wallet } from '../../src/models/wallet';
import type { ConfirmInvoicePage } from '../../src/pages/integrations/invoice/confirm-invoice/confirm-invoice.page';
import type { Invoice } from '../../src/providers/invoice/invoice.provider';
import { setRates } from './rates';
import type { Screen } from './screens';

const RATES = { btc: 96_841.5, bch: 512.4, eth: 3_306.17 };
const LONG = 'Savings of the whole family for the house by the lake';

/**
 * Times count from the loading of the module: 847,000 ms leave 14:07 at first, and less by the
 * time a later picture is taken. Totals and fees are in the smallest unit of each coin, so 26,589
 * stands for 0.00026589 BTC.
 */
const INVOICE: Invoice = {
  id: '7f3c9a51e2b84d06a1c5f0',
  url: '',
  status: 'new',
  invoiceTime: Date.now(),
  expirationTime: Date.now() + 847_000,
  price: 25,
  currency: 'USD',
  paymentTotals: { BTC: 26_589, BCH: 4_879_296, ETH: 7_771_000_000_000_000 },
  minerFees: {
    BTC: { totalFee: 740, satoshisPerByte: 5 },
    BCH: { totalFee: 296, satoshisPerByte: 2 },
    ETH: { totalFee: 210_000_000_000_000, satoshisPerByte: 10e9 },
  },
  paymentCodes: {},
  supportedTransactionCurrencies: {
    BTC: { enabled: true },
    BCH: { enabled: true },
    ETH: { enabled: true },
  },
};

/** The last look at an invoice. Without wallet, the page tells that none can pay. */
const invoice = (name: string, facts: Partial<Invoice>, wallet?: object): Screen => ({
  name: `invoice-${name}`,
  open: (page) => openInvoice(page, facts, wallet),
});

/**
 * The entries call the arrow function above while this list is built, so it must stay above;
 * openInvoice is hoisted and may stand below.
 */
export const INVOICES: Screen[] = [
  invoice('btc', {}, { coin: 'btc' }),
  invoice('eth', { price: 0.0078, currency: 'ETH' }, { coin: 'eth' }),
  invoice('expired', { expirationTime: 0 }, { coin: 'bch' }),
  invoice(
    'long',
    { price: 1_234_567, currency: 'JPY', paymentTotals: { ETH: 1_234_567_890_123e9 } },
    { coin: 'eth', name: LONG, network: 'testnet' },
  ),
  invoice('no-wallet', {}),
  {
    name: 'invoice-none-chosen',
    open: async (page) => {
      await openInvoice(page, {});
      await page.getByRole('button', { name: 'GOT IT' }).click();
      // Waits until the sheet has left the page, or it could still be seen in the picture.
      await page.locator('info-sheet').waitFor({ state: 'detached' });
    },
  },
  {
    name: 'invoice-phone',
    open: async (page) => {
      await new Phone(page).connect();
      // Loads the app anew after the phone is connected, with Ionic's animations turned off.
      await page.goto('/?ionic:animated=false');
      await openInvoice(page, {}, { coin: 'btc' });
    },
  },
];

async function openInvoice(page: Page, facts: Partial<Invoice>, wallet?: object): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  // A shallow merge: a given field replaces the whole one, so paymentTotals with only ETH leaves
  // no totals for BTC and BCH.
  const invoiceData = { ...INVOICE, ...facts };
  await pushPage(page, 'ConfirmInvoicePage', { invoiceData, invoiceId: invoiceData.id });
  await page.getByRole('button', { name: 'GOT IT' }).waitFor();
  // Here the sheet with its button is still open, which is the state of the picture without a
  // wallet.
  if (!wallet) return;
  await page.getByRole('button', { name: 'GOT IT' }).click();
  await setRates(page, RATES);
  await page.locator('confirm-invoice-page').evaluate((element, wallet) => {
    // ng.getComponent is there only while Angular runs in development mode; a production build
    // would fail here.
    const page = ng.getComponent<ConfirmInvoicePage>(element);
    // Not awaited, so evaluate returns while the page may still be working on the choice. The
    // given fields come last and can replace the name and the network; the coin has no default and
    // must be among them.
    void page.onWalletSelect({
      id: 'w',
      name: 'Savings',
      network: 'livenet',
      credentials: { sharedEncryptingKey: 'x' },
      ...wallet,
    } as Wallet);
  }, wallet);
}
