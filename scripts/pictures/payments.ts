/*
 * Pictures proposals, payments and invoices with funded wallets and the local services behind
 * them. An entry opens a wallet with enough funds for its coin, pushes the page or makes the
 * proposal, and waits for a sign that the numbers have come, mostly the fee. The helpers are
 * hoisted functions, because the list at the top calls them while the module loads. What they
 * return runs later, so it can use constants that are declared below the list.
 */
import type { Page } from '@playwright/test';
import type { CoinCode } from 'wallet-client';
import { createInvoice } from '../../e2e/app';
import { PAYEE, propose } from '../../e2e/shared-wallet';
import { appOf, createWallet, pushPage, skipBackup } from '../../e2e/wallets';
import type { InvoiceOptions } from '../../services/payment-service/invoices';
import type { PageParams } from '../../src/pages/registry';
import type { Screen } from './screens';
import { type Facts, LONG_NAME, open } from './wallets';

const ETH_PAYEE = '0x32ed5be73f5c395621287f5cbe1da96caf3c5dec';

/** The last look at a payment, in states that no test brings about. */
export const PAYMENTS: Screen[] = [
  proposal('alone', 'New sails', [1_234_567]),
  proposal('recipients', 'For the harbour', [250_000, 500_000, 750_000, 1_000_000]),
  proposal(
    'long',
    'The second half of the price for the house by the lake, as agreed with the former owners on the first of May',
    [12_345_678_901],
  ),
  payment('contact', { coin: 'nvx', amount: 5e8, recipientType: 'contact', name: 'Ann' }),
  payment('request-expired', request('2020-01-01')),
  payment('request-fee', { ...request(), requiredFeeRate: 20_000 }),
  payment(
    'testnet',
    { coin: 'eth', network: 'testnet', amount: '1234567890123456789012', name: LONG_NAME },
    { name: LONG_NAME, networkName: 'testnet' },
  ),
  {
    name: 'pay-wallet',
    open: async (page, services) => {
      // The receiving wallet is made first, and the paying one is opened afterwards by
      // openPayment.
      const { keyId, walletId } = await createWallet(page, { name: 'Holidays' });
      await skipBackup(page, keyId);
      const app = await appOf(page);
      // Asks the app for an address of the new wallet, so that the payment really goes to one of
      // its own wallets. evaluate waits if the answer is a promise.
      const toAddress = await app.evaluate(
        ({ profile, wallets }, id) => wallets.getAddress(profile.getWallet(id)!),
        walletId,
      );
      const recipient = { toAddress, recipientType: 'wallet', name: 'Holidays' } as const;
      await openPayment(page, services, { coin: 'btc', amount: 2_500_000, ...recipient });
    },
  },
  {
    name: 'pay-waiting',
    open: async (page, services) => {
      // The proposal is never answered, so no fee arrives. That is why openPayment is called
      // directly: the payment helper would wait for the fee in vain.
      await page.route('**/createTxProposal', () => undefined);
      await openPayment(page, services, { coin: 'btc', amount: 123_456 });
    },
  },
  invoice('btc', 'btc', { price: 50 }),
  invoice('eth', 'eth', { price: 0.0078, currency: 'ETH' }),
  invoice('expired', 'bch', { lifetime: -1 }),
  invoice('long', 'eth', { price: 1_234_567, currency: 'JPY' }),
];

/**
 * In the smallest unit, and as text because the ETH sum is beyond what a number holds exactly. It
 * covers the largest payment above: 2,234.57 ETH against 1,234.57. The others are 1,234.5 coins,
 * enough for the 123.45678901 BTC of the long proposal.
 */
const FUNDS: Record<CoinCode, string> = {
  btc: '123450000000',
  bch: '123450000000',
  nvx: '123450000000',
  eth: '2234567890123456789012',
};

function proposal(name: string, message: string, amounts: number[]): Screen {
  return {
    name: `proposal-${name}`,
    open: async (page, services) => {
      await open(page, services, 'Activity', { name: LONG_NAME, amount: FUNDS.btc });
      await propose(page, message, { amounts });
      // The proposal is found by its message, so the text must not occur elsewhere on the tab.
      await page.getByText(message).click();
      await page.locator('page-txp-details .fee').waitFor();
      // The recipients are folded into one line if there are several; a click opens them. With a
      // single amount there is no such line to click.
      if (amounts.length > 1) await page.getByText('Multiple recipients').click();
    },
    height: 1400,
  };
}

/** What a merchant asks for. */
function request(
  expires = new Date(Date.now() + 900_000).toISOString(),
): PageParams<'ConfirmPage'> {
  // Used for the payment and within paypro, so that both name the same sum. The default end lies
  // 900,000 ms, or 15 minutes, after the call, and the list makes that call while the module
  // loads.
  const amount = 1_250_000;
  const payProUrl = 'https://shop.example.com:8443/i/4711';
  const paypro = {
    amount,
    toAddress: PAYEE,
    network: 'livenet' as const,
    payProUrl,
    expires,
    verified: true,
  };
  return { coin: 'btc', amount, description: 'Order 4711', payProUrl, paypro };
}

function payment(name: string, params: PageParams<'ConfirmPage'>, facts?: Facts): Screen {
  return {
    name: `pay-${name}`,
    open: async (page, services) => {
      await openPayment(page, services, params, facts);
      // The fee appears only after the service has answered, so waiting for it keeps half-filled
      // pages out of the picture.
      await page.locator('page-confirm .fee .amount').first().waitFor();
    },
  };
}

async function openPayment(
  page: Page,
  services: Record<string, string>,
  { coin, ...params }: PageParams<'ConfirmPage'>,
  facts?: Facts,
): Promise<void> {
  // The facts come last and can replace the coin's defaults, as the testnet entry does with the
  // name and the network.
  await open(page, services, 'Activity', { coin, amount: FUNDS[coin], ...facts });
  const toAddress = coin === 'eth' ? ETH_PAYEE : PAYEE;
  // An address among the parameters wins over the usual payee; the payment to an own wallet relies
  // on this.
  await pushPage(page, 'ConfirmPage', { coin, toAddress, ...params });
  await page.locator('page-confirm ion-list').first().waitFor();
}

function invoice(name: string, coin: CoinCode, options: Partial<InvoiceOptions>): Screen {
  return {
    name: `invoice-${name}`,
    open: async (page, services) => {
      // The invoice is made by the service, so its id is known there when the page opens.
      const invoiceData = await createInvoice(services, options);
      await open(page, services, 'Activity', { name: LONG_NAME, coin, amount: FUNDS[coin] });
      await pushPage(page, 'ConfirmInvoicePage', { invoiceData, invoiceId: invoiceData.id });
      // The name of the wallet on the invoice page shows that a payer has been chosen. The search
      // is kept to this page, as the name also stands on the pages beneath.
      await page.locator('confirm-invoice-page').getByText(LONG_NAME).waitFor();
    },
  };
}
