/*
 * Pictures the payment card from the home page to a top-up that is ready to be sent, with the
 * payment service played by a table of answers. The app is started with the card switched on in
 * its configuration, and the card is then linked through the intro page where a picture needs it.
 * Single answers can be replaced or withheld for each picture. The ready top-up is written
 * straight into the component, so no invoice or proposal is made.
 */
import type { Page } from '@playwright/test';
import type { Txp } from 'wallet-client';
import appConfig from '../../src/assets/appConfig.json' with { type: 'json' };
import { pushPage } from '../../e2e/wallets';
import type { QuenroCardTopUpPage } from '../../src/pages/integrations/quenro-card/quenro-card-top-up/quenro-card-top-up.page';
import { showWallets } from './home';
import { setRates } from './rates';
import type { Screen } from './screens';

const EMAIL = 'maximiliane.featherstonehaugh@post.example.com';

/**
 * The service lists this card and the top-up page is opened with its id, so both have to use the
 * same object.
 */
const CARD = { eid: 'e', id: 'c', lastFourDigits: '4821', token: 't', currency: 'USD' };

const WALLET = {
  name: 'Savings of the whole family for the house by the lake',
  amount: '0.25',
  value: '24,210.38',
};

/** What the payment service answers to each method. */
type Answers = Record<string, unknown>;
/**
 * Keyed by the method named in the body of a request. A method without an entry gets no answer,
 * and its request stays open.
 */
const ANSWERS: Answers = {
  createToken: 't',
  getBasicInfo: { givenName: 'Maximiliane', familyName: 'Featherstonehaugh' },
  getDebitCards: [CARD],
  getInvoiceHistory: [],
  getTransactionHistory: { transactionList: [], currentCardBalance: '0' },
};

/** Begins on the home page, with cards, which the build leaves out. */
async function start(page: Page, answers: Answers = {}): Promise<void> {
  // A copy with one more extension turned on; the imported configuration itself is not changed.
  const _enabledExtensions = { ...appConfig._enabledExtensions, debitcard: true };
  await page.route('**/appConfig.json', (route) =>
    route.fulfill({ json: { ...appConfig, _enabledExtensions } }),
  );
  await page.route('http://localhost:3234/**', (route) => {
    // A request without a body becomes an empty object, so its method is undefined and it stays
    // unanswered instead of failing here.
    const { method } = (route.request().postDataJSON() ?? {}) as { method: string };
    // A key given as undefined still replaces the default: { getTransactionHistory: undefined }
    // hides the usual answer, and the next line then leaves the request open.
    const data = { ...ANSWERS, ...answers }[method];
    return data === undefined ? undefined : route.fulfill({ json: { data } });
  });
  // Comes after both routes, since the app asks for its configuration while it starts.
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'Wallet' }).click();
}

async function link(page: Page, answers?: Answers): Promise<void> {
  await start(page, answers);
  await pushPage(page, 'QuenroCardIntroPage', { secret: 's', email: EMAIL });
  await page.getByRole('button', { name: 'Add account' }).click();
  await page.locator('page-quenro-card').waitFor();
}

const card = (name: string, answers?: Answers): Screen => ({
  name: `payment-card-${name}`,
  open: async (page) => {
    await link(page, answers);
    // A fixed pause, as the two pictures share no sign to wait for: one gets its history, the
    // other never does.
    await page.waitForTimeout(300);
  },
});

const topUp = (name: 'choose' | 'ready'): Screen => ({
  name: `payment-card-top-up-${name}`,
  open: async (page) => {
    await link(page);
    // The wallets have to be there before the top-up page opens and offers them for choice.
    await showWallets(page, [WALLET]);
    const params = { id: CARD.id, amount: 50, currency: 'USD', useSendMax: false };
    await pushPage(page, 'QuenroCardTopUpPage', params);
    await page.locator('wallet-selector.open').waitFor();
    // The choice of wallets is still open here, and that is the picture.
    if (name === 'choose') return;
    await page.keyboard.press('Escape');
    // The closed selector must be gone before the component is filled, or it could still cover the
    // page.
    await page.locator('wallet-selector').waitFor({ state: 'detached' });
    await setRates(page, { btc: 96_841.5 });
    await page.locator('page-quenro-card-top-up').evaluate((element) => {
      const page = ng.getComponent<QuenroCardTopUpPage>(element);
      page['payer'].wallet.set(page['payer'].wallets()[0]);
      page['rate'].set({ coin: 'btc', value: 96_841.5 });
      page.amountUnitStr.set('50.00 USD');
      // Counts from the moment of the call, so 14:07 are left whenever the picture is taken.
      page['countDown'].paymentTimeControl(Date.now() + 847_000);
      const txp = { coin: 'btc', amount: 52_371, fee: 1_130 } as Txp;
      // The sums fit together: 50 USD at 96,841.5 are 51,631 satoshis, and with the invoice fee of
      // 740 they make the 52,371 of the proposal. The miner fee of 1,130 is kept apart.
      page['payment'].set({ txp, invoiceId: 'i', amount: 51_631, invoiceFee: 740 });
    });
  },
});

export const PAYMENT_CARDS: Screen[] = [
  {
    name: 'payment-card-home',
    height: 1400,
    open: async (page) => {
      // The card isn't linked here, so the home page shows its entry for cards as it is before
      // that.
      await start(page);
      await showWallets(page, [WALLET]);
      await page.locator('quenro-card-home').waitFor();
    },
  },
  card('loading', { getTransactionHistory: undefined }),
  card('new'),
  topUp('choose'),
  topUp('ready'),
  {
    name: 'payment-card-settings-home',
    open: async (page) => {
      await start(page);
      await pushPage(page, 'QuenroSettingsPage');
      await page.getByText('Show in Home').waitFor();
    },
  },
];
