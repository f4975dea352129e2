/*
 * Brings the app to each swap screen that is to be pictured. Each entry goes through start, which
 * answers the app's requests with fixed data, may store swaps, loads the app anew and puts two
 * made-up wallets in its profile; a page or modal is then opened and, where needed, its component
 * is set by hand. The order counts: routes and storage have to be there before the load, the
 * wallets after it, as a load drops all that was held in memory.
 */
import type { Page } from '@playwright/test';
import type { Txp } from 'wallet-client';
import { openModal } from '../../e2e/app';
import { Phone } from '../../e2e/phone';
import { appOf, pushPage } from '../../e2e/wallets';
import appInfo from '../../src/assets/appConfig.json' with { type: 'json' };
import type { ShapeshiftConfirmPage } from '../../src/pages/integrations/shapeshift/shapeshift-confirm/shapeshift-confirm.page';
import type { ShapeshiftPage } from '../../src/pages/integrations/shapeshift/shapeshift.page';
import type { ShiftOffer, ShiftRecord } from '../../src/providers/shapeshift/shapeshift.provider';
import type { Screen } from './screens';

const LONG = 'Savings of the whole family for the house by the lake';
const HOUR = 3_600_000;

/**
 * Also the base of the other records. HOUR / 4 puts it 15 minutes before this module was loaded,
 * not before the picture is taken.
 */
const SHIFT: ShiftRecord = {
  address: '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu',
  withdrawal: '3CWFddi6m4ndiGyKqzYvsFYagqDLPVMTzC',
  date: Date.now() - HOUR / 4,
  amount: '0.015 BTC',
  rate: '41.20318 BCH per BTC',
  title: 'BTC to BCH',
  status: 'no_deposits',
  transaction: null,
  incomingCoin: null,
  incomingType: null,
  outgoingCoin: null,
  outgoingType: null,
};
/**
 * The figures fit together: 1234.56789012 BCH at 0.02427 is about 29.963 BTC.
 */
const DONE: ShiftRecord = {
  ...SHIFT,
  address: '1BoatSLRHtKNngkdXEeobR76b53LETtpyT',
  date: Date.now() - 30 * HOUR,
  amount: '1,234.56789012 BCH',
  rate: '0.02427 BTC per BCH',
  title: 'BCH to BTC',
  status: 'complete',
  transaction: 'f'.repeat(64),
  incomingCoin: 1234.56789012,
  incomingType: 'BCH',
  outgoingCoin: 29.96297,
  outgoingType: 'BTC',
};
/**
 * Each needs an address of its own, as start stores them in a map by address, where a later record
 * would replace an earlier one. The map doesn't keep this order either: JavaScript puts keys like
 * '2' and '3' before the others.
 */
const SHIFTS = [
  SHIFT,
  { ...SHIFT, address: '2', date: Date.now() - 2 * HOUR, status: 'received' },
  DONE,
  { ...SHIFT, address: '3', date: Date.now() - 900 * HOUR, status: 'failed' },
];

const MARKET = { rate: 41.20318, minimum: 0.0001, limit: 0.26, maxLimit: 0.26, minerFee: 0.00001 };
const ACCOUNT = {
  data: { id: '7f3c9a51-e2b8-4d06-a1c5-f0817f3c9a51', username: 'Ann', email: 'ann@example.com' },
};

/**
 * Plain data, as it is sent into the browser; start adds the methods there. The ids are the ones
 * that openConfirm names as source and target.
 */
const WALLETS = [
  { id: 'btc', coin: 'btc', name: 'Everyday', amount: '0.12 BTC' },
  { id: 'bch', coin: 'bch', name: LONG, amount: '3.00 BCH' },
].map(({ id, coin, name, amount }) => ({
  id,
  coin,
  name,
  network: 'livenet',
  credentials: { m: 1, n: 1 },
  cachedStatus: { totalBalanceStr: amount, availableBalanceSat: 1 },
}));

export const SWAP: Screen[] = [
  {
    name: 'swap-home',
    open: async (page) => {
      await start(page);
      // Waits for the button as well, so the picture isn't taken before it is there.
      await page.getByRole('button', { name: 'ShapeShift' }).scrollIntoViewIfNeeded();
    },
  },
  { name: 'swap-unlinked', open: (page) => openSwaps(page) },
  {
    name: 'swap-code',
    open: async (page) => {
      await openSwaps(page);
      // The form and its error are set on the component itself through Angular's debugging global,
      // so no login has to fail first.
      await page.locator('page-shapeshift').evaluate((element) => {
        const page = ng.getComponent<ShapeshiftPage>(element);
        page.showOauthForm.set(true);
        page.error.set('This code is wrong or was used already');
      });
    },
  },
  { name: 'swap-list', open: (page) => openSwaps(page, SHIFTS) },
  { name: 'swap-list-empty', open: (page) => openSwaps(page, []) },
  { name: 'swap-pair', open: (page) => openPair(page), height: 900 },
  { name: 'swap-confirm', open: (page) => openConfirm(page, 420_000), height: 900 },
  { name: 'swap-confirm-expired', open: (page) => openConfirm(page, -1000) },
  { name: 'swap-confirm-loading', open: (page) => openConfirm(page) },
  {
    name: 'swap-confirm-phone',
    open: async (page) => {
      await new Phone(page).connect();
      await openConfirm(page, 420_000);
    },
  },
  { name: 'swap-details', open: (page) => openDetails(page, SHIFT) },
  { name: 'swap-details-done', open: (page) => openDetails(page, DONE), height: 900 },
  { name: 'swap-settings', open: (page) => openSettings(page, 'VERIFIED') },
  { name: 'swap-settings-unverified', open: (page) => openSettings(page, 'NONE') },
];

/** As a build that offers swaps, with an account if there are swaps. */
async function start(page: Page, shifts?: ShiftRecord[], verificationStatus = ''): Promise<void> {
  const enabled = { ...appInfo._enabledExtensions, shapeshift: true };
  const production = { host: 'http://localhost:3236', client_id: 'fernwick' };
  const answers = {
    'appConfig.json': { ...appInfo, _enabledExtensions: enabled },
    'externalServices.json': { shapeshift: { production } },
    'oauth/token/details': { user: { verificationStatus } },
    'api/v1/users/me': ACCOUNT,
    'marketinfo/*': MARKET,
    'txStat/*': {},
  };
  for (const [path, json] of Object.entries(answers)) {
    // The requests go to other origins, so the browser wants these headers. Authorization is named
    // by itself because the star doesn't cover it.
    const headers = {
      'access-control-allow-origin': '*',
      'access-control-allow-headers': '*, authorization',
    };
    await page.route(`**/${path}`, (route) => route.fulfill({ json, headers }));
  }
  // Runs in the page that is already open, whose storage outlasts the load below. No list leaves
  // the account unlinked; an empty one still stores the token, with no swaps.
  await page.evaluate((shifts) => {
    if (!shifts) return;
    localStorage.setItem('shapeshiftToken-livenet', 'token');
    const map = Object.fromEntries(shifts.map((shift) => [shift.address, shift]));
    localStorage.setItem('shapeShift-livenet', JSON.stringify(map));
  }, shifts);
  // A full load, even if the address is the same, so that the app starts with the answers and the
  // storage from above.
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'Wallet' }).click();
  const app = await appOf(page);
  // Functions can't be sent into the browser, so the wallets get theirs here. The profile's two
  // getters are then replaced by ones that know just these wallets.
  await app.evaluate(({ events, profile }, facts) => {
    const client = { isComplete: () => true, serviceTime: () => Date.now() };
    const wallets = facts.map((wallet) => ({ ...wallet, ...client }));
    Object.assign(profile, {
      // Without a coin the text is empty, which each coin includes, so all wallets are returned.
      getWallets: ({ coin = '' } = {}) => wallets.filter((wallet) => wallet.coin.includes(coin)),
      getWallet: (id: string) => wallets.find((wallet) => wallet.id === id),
    });
    // The Wallet tab was built before.
    events.publish('Local/WalletListChange');
  }, WALLETS);
}

async function openSwaps(page: Page, shifts?: ShiftRecord[]): Promise<void> {
  await start(page, shifts);
  await pushPage(page, 'ShapeshiftPage');
  // Also passes at once if there is no spinner.
  await page.locator('page-shapeshift ion-spinner').waitFor({ state: 'detached' });
}

async function openPair(page: Page): Promise<void> {
  await start(page);
  await pushPage(page, 'ShapeshiftShiftPage');
  await page.getByText('per BTC').waitFor();
}

/** @param left is the time that the offer still holds. Without it, there is none yet. */
async function openConfirm(page: Page, left?: number): Promise<void> {
  // Has to come before the route below: Playwright asks the newest matching route first, so that
  // one, which never answers, wins over the market given here.
  await start(page);
  // The page waits for the market, and shows what it is given.
  await page.route('**/marketinfo/*', () => undefined);
  const params = { id: 'btc', toWalletId: 'bch', amount: 0.015, useSendMax: false };
  await pushPage(page, 'ShapeshiftConfirmPage', params);
  // Without a time left nothing is set, and the page stays as it is while it waits for the market.
  await page.locator('page-shapeshift-confirm').evaluate((element, left) => {
    if (left === undefined) return;
    const page = ng.getComponent<ShapeshiftConfirmPage>(element);
    // 420_000 leaves seven minutes; -1000 is a second ago, so the offer has expired.
    page['countDown'].paymentTimeControl(Date.now() + left);
    page['withdrawalFee'].set('0.00001');
    const createdTx = { amount: 1_500_000, fee: 1_808 } as Txp;
    // In the smallest units: 0.015 BTC at 41.20318 is 0.6180477 BCH, less the miner's fee of
    // 0.00001 is 0.6180377, or 61,803,770.
    page.prepared.set({ createdTx, shapeInfo: {} as ShiftOffer, withdrawal: 61_803_770 });
    // Amount and fee add up to the total: 1452.62 + 1.75 = 1454.37.
    page['fiat'].set({
      fiatAmount: 1452.62,
      fiatFee: 1.75,
      fiatTotalAmount: 1454.37,
      fiatWithdrawal: 1445.35,
    });
  }, left);
}

async function openDetails(page: Page, ssData: ShiftRecord): Promise<void> {
  await start(page);
  await openModal(page, 'ShapeshiftDetailsPage', { ssData });
  await page.locator('page-shapeshift-details').waitFor();
}

async function openSettings(page: Page, verificationStatus: string): Promise<void> {
  // An empty list rather than none, as start stores the token only if it gets a list.
  await start(page, [], verificationStatus);
  await pushPage(page, 'ShapeshiftSettingsPage');
  await page.getByText('Log out').waitFor();
}
