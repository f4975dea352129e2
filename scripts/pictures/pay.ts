/*
 * Pictures the page that confirms a payment, and the choice of its fee, without a funded wallet or
 * a proposal from a service. The page is opened with its parameters, and then its component is
 * filled from outside with a payer, rates, fee and countdown. That order matters, because the
 * component and its payment must exist before they can be changed. Entries may add a last step,
 * such as opening the fee dialog.
 */
import type { Page } from '@playwright/test';
import { pushPage } from '../../e2e/wallets';
import type { PageParams } from '../../src/pages/registry';
import type { Wallet } from '../../src/models/wallet';
import type { ConfirmPage } from '../../src/pages/send/confirm/confirm.page';
import type { DryRun } from '../../src/pages/send/confirm/payment-record';
import { setRates } from './rates';
import type { Screen } from './screens';

/**
 * Looked up by the coin of the payment, so a coin added to the pictures needs an entry here, in
 * OWN_ADDRESS and in RATES.
 */
const ADDRESS = {
  btc: '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8',
  bch: 'qr6m7j9njldwwzlg9v7v53unlr4jkmx6eylep8ekg2',
  nvx: '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8',
  eth: '0x32ed5be73f5c395621287f5cbe1da96caf3c5dec',
};
const OWN_ADDRESS = {
  btc: '15ew9sr4CXttAdTFvVAhNSU3NLKA3HvKf3',
  bch: 'bitcoincash:qrvcdmgpk73zyfd8pmdl9wnuld36zh9n4gms8s0u59',
  nvx: '15ew9sr4CXttAdTFvVAhNSU3NLKA3HvKf3',
  eth: '0x9858EfFD232B4033E47d90003D41EC34EcaEda94',
};
const RATES = { btc: 96_841.5, bch: 512.4, nvx: 0.2325, eth: 3_306.17 };
/**
 * 847,000 ms after the module was loaded, so the countdown begins at 14:07 and has run on by the
 * time of the picture.
 */
const IN_TIME = new Date(Date.now() + 847_000).toISOString();
const LONG = 'Savings of the whole family for the house by the lake';

type Params = Partial<PageParams<'ConfirmPage'>>;

/**
 * Leaving a field out and setting it to null differ: defaults replace only undefined. No wallet
 * field gives the usual payer "Savings", null gives none; no dryRun gives a fee of 4512, null
 * leaves the fee unknown.
 */
interface Facts {
  /** Fields of the wallet that pays. Null for none. */
  wallet?: object | null;
  /** What the service makes of the payment. Null while it is asked. */
  dryRun?: { fee: number; feeRatePerStr: string } | null;
  /** Fields of the payment that are found out later. */
  tx?: object;
  /**
   * Balance of the receiving wallet, as shown; it is set only if given.
   */
  toBalance?: string;
  merchantFeeLabel?: string;
}

const payment = (name: string, params: Params, facts?: Facts, then?: (page: Page) => unknown) => ({
  name: `pay-${name}`,
  open: async (page: Page) => {
    await openConfirm(page, params, facts);
    // Runs after the page has been filled, so it can click on what is shown by then.
    await then?.(page);
  },
});

/**
 * The amount and the address of the request appear twice, once for the payment and once within
 * paypro, and should be kept equal.
 */
const request = (expires: string): Params => ({
  coin: 'btc',
  amount: 1_250_000,
  description: 'Order 4711',
  payProUrl: 'https://shop.example.com:8443/i/4711',
  paypro: {
    amount: 1_250_000,
    toAddress: ADDRESS.btc,
    network: 'livenet',
    payProUrl: 'https://shop.example.com:8443/i/4711',
    verified: true,
    expires,
  },
});

/** The last look at a payment, and the choice of its fee. */
export const PAY: Screen[] = [
  payment('contact', { coin: 'nvx', amount: 5e10, recipientType: 'contact', name: 'Ann' }),
  payment(
    'wallet',
    { coin: 'btc', amount: 2_500_000, recipientType: 'wallet', name: 'Holidays' },
    { toBalance: '0.75 BTC' },
  ),
  payment('request', request(IN_TIME), {
    tx: { paypro: { ...request(IN_TIME).paypro, host: 'shop.example.com:8443' } },
  }),
  payment('request-expired', request('2020-01-01'), {
    tx: { paypro: { expires: '2020-01-01', host: 'shop.example.com:8443' } },
  }),
  payment(
    'request-fee',
    { ...request(IN_TIME), requiredFeeRate: 20 },
    { merchantFeeLabel: 'This payment requires a miner fee of:' },
  ),
  payment('waiting', { coin: 'btc', amount: 123_456 }, { dryRun: null }),
  payment('no-wallet', { coin: 'eth', amount: '70000000000000000' }, { wallet: null }),
  payment(
    'testnet',
    { coin: 'eth', network: 'testnet', amount: '1234567890123456789012', name: LONG },
    { wallet: { name: LONG, network: 'testnet' }, dryRun: { fee: 168e12, feeRatePerStr: '0.00%' } },
  ),
  payment('fee-levels', { coin: 'btc', amount: 1e6 }, {}, (page) => chooseFee(page, 'Economy')),
  payment('fee-low', { coin: 'btc', amount: 1e6 }, {}, (page) => chooseFee(page, 'Custom', '0.5')),
];

/**
 * Stops at three depths: without a level once the dialog is open, without a rate with the level
 * marked but not confirmed, and with a rate after it has been typed in. So 'Economy' alone leaves
 * the list of levels on screen.
 */
async function chooseFee(page: Page, level?: string, rate = ''): Promise<void> {
  await page.locator('page-confirm').evaluate((element) => {
    const names = ['urgent', 'priority', 'normal', 'economy', 'superEconomy'] as const;
    // The rates fall in even steps: 30,000, 24,000, 18,000, 12,000 and 6,000 per kB, for 1, 2, 3,
    // 6 and 24 blocks.
    const levels = names.map((level, i) => ({
      level,
      feePerKb: 30_000 - 6_000 * i,
      nbBlocks: [1, 2, 3, 6, 24][i],
    }));
    // Names in brackets let TypeScript reach private members; renaming one of them in the app
    // breaks this.
    const feeProvider = ng.getComponent<ConfirmPage>(element)['fees']['feeProvider'];
    const data = { livenet: levels, testnet: levels };
    // Filled before the dialog is opened and stamped with the present time, so that these levels
    // count as fresh.
    feeProvider['cache'] = { coin: 'btc', updateTs: Date.now(), data };
  });
  await page.getByText('Miner fee').click();
  const select = page.locator('page-choose-fee-level ion-select');
  await select.waitFor();
  if (!level) return;
  await select.click();
  await page.getByRole('radio', { name: level, exact: true }).click();
  if (!rate) return;
  await page.getByRole('button', { name: 'Ok' }).click();
  await page.getByLabel('Enter custom fee').fill(rate);
}

async function openConfirm(
  page: Page,
  { coin = 'btc', ...params }: Params,
  { wallet = {}, dryRun = { fee: 4512, feeRatePerStr: '0.52%' }, ...facts }: Facts = {},
): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  // The other parameters come last, so a toAddress among them would replace the one of the coin.
  await pushPage(page, 'ConfirmPage', { coin, toAddress: ADDRESS[coin], ...params });
  await page.locator('page-confirm ion-list').waitFor();
  // Null stays null here, while an object is laid over the defaults and can replace each of them.
  const payer = wallet && {
    id: 'w',
    name: 'Savings',
    coin,
    network: 'livenet',
    credentials: { m: 1 },
    cachedStatus: { totalBalanceStr: `1,234.50 ${coin.toUpperCase()}` },
    ...wallet,
  };
  await setRates(page, { [coin]: RATES[coin] });
  await page.locator('page-confirm').evaluate(
    (element, { payer, dryRun, tx, toBalance, merchantFeeLabel, address }) => {
      const page = ng.getComponent<ConfirmPage>(element);
      // Changes the payment that the page already holds instead of putting in a new one. It comes
      // before the check for a payer, so these fields are set without a wallet too.
      const payment = Object.assign(page.tx()!, tx);
      if (!payer) return;
      // The clock is added here, inside the browser, because functions can't be passed through
      // evaluate.
      page.wallet = { ...payer, serviceTime: () => Date.now() } as object as Wallet;
      page.fromAddress.set(address);
      // Only payments with a merchant's request have an end, so the others start no countdown.
      const expires = payment.paypro && page.paypro()?.expires;
      if (expires) page['countDown'].paymentTimeControl(expires);
      page.merchantFeeLabel.set(merchantFeeLabel ?? '');
      if (toBalance)
        page['toWallet'].set({ cachedStatus: { totalBalanceStr: toBalance } } as Wallet);
      // The key is the id of the payer, 'w' above; under another key the result would not belong
      // to the chosen wallet. Without a dry run nothing is set and the fee remains open.
      if (dryRun) payment.txp = { w: dryRun as DryRun };
    },
    { payer, dryRun, ...facts, address: OWN_ADDRESS[coin] },
  );
}
