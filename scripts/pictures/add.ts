import type { Page } from '@playwright/test';
import { openWallet } from '../../e2e/app';
import { appOf, pushPage } from '../../e2e/wallets';
import type { Wallet, WalletGroup } from '../../src/models/wallet';
import type { PageName, PageParams } from '../../src/pages/registry';
import type { Screen } from './screens';

const LONG_NAME = 'Savings of the whole family for the house by the lake';

/** The ways to a new wallet. */
export const ADD: Screen[] = [
  { name: 'add-menu', open: (page) => openPage(page, 'AddPage') },
  { name: 'add-coins', open: (page) => openPage(page, 'SelectCurrencyPage') },
  {
    name: 'add-first-wallets',
    open: (page) =>
      openPage(page, 'SelectCurrencyPage', { isZeroState: true, isOnboardingFlow: true }),
  },
  { name: 'add-key-slides', open: (page) => openSlides(page) },
  {
    name: 'add-create',
    open: (page) => openPage(page, 'CreateWalletPage', { coin: 'btc' }),
  },
  {
    name: 'add-create-shared',
    open: async (page) => {
      await openPage(page, 'CreateWalletPage', { coin: 'btc', isShared: true });
      await page.getByText('Show advanced options').click();
      await page.getByText('Testnet').click();
      await page.getByText('Single address').click();
    },
    height: 1400,
  },
  {
    name: 'add-create-phrase',
    open: async (page) => {
      await openPage(page, 'CreateWalletPage', { coin: 'eth' });
      await page.getByText('Show advanced options').click();
      await page.locator('page-create-wallet ion-select').click();
      await page.getByRole('radio', { name: 'Specify Recovery Phrase' }).click();
      await page.getByRole('button', { name: 'Ok' }).click();
    },
  },
  {
    name: 'add-join',
    open: async (page) => {
      await openPage(page, 'JoinWalletPage');
      await page.getByLabel('Wallet invitation').fill('velk:1');
      await page.getByLabel('Your name').fill('Ann');
    },
  },
  {
    name: 'add-keys',
    open: async (page) => {
      const app = await appOf(page);
      await app.evaluate(({ profile }) => {
        const names = ['Key 1', 'Key 1', 'The key of the first years, kept in the safe'];
        profile.getWallets = () => names.map((keyId) => ({ keyId }) as Wallet);
        profile.getWalletGroup = (name) => ({ name }) as WalletGroup;
      });
      await openPage(page, 'AddWalletPage');
    },
  },
  { name: 'add-waiting-loading', open: (page) => openWaitingRoom(page) },
  { name: 'add-waiting', open: (page) => openWaitingRoom(page, {}) },
  {
    name: 'add-waiting-failed',
    open: (page) => openWaitingRoom(page, { cachedStatus: undefined }),
  },
  {
    name: 'add-waiting-broken',
    open: (page) => openWaitingRoom(page, { notAuthorized: true, name: LONG_NAME }),
  },
  {
    name: 'add-waiting-ended',
    open: (page) =>
      openWaitingRoom(page, { cachedStatus: { wallet: { velkers: [], status: 'ended' } } }),
  },
];

async function openPage<N extends PageName>(
  page: Page,
  name: N,
  params?: PageParams<N>,
): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await pushPage(page, name, params);
}

async function openSlides(page: Page): Promise<void> {
  await openPage(page, 'SelectCurrencyPage', { isZeroState: true });
  await page.getByRole('button', { name: 'Create' }).click();
  await page.getByRole('button', { name: 'Next' }).waitFor();
}

/** @param answer of the wallet service. Without it, the screen waits for the first one. */
async function openWaitingRoom(page: Page, answer?: object): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(({ profile }, answer) => {
    const velkers = ['Ann', 'Ben'].map((name) => ({ id: name, name }));
    const wallet = {
      ...{ id: 'w', name: 'Family', m: 2, n: 3, velkerId: 'Ann', credentials: { walletId: 'w' } },
      isComplete: () => false,
      getStatus: () => undefined,
      cachedStatus: { wallet: { velkers, secret: 'LbtcVw2uSorqPhhLxDy1'.repeat(4) } },
      ...answer,
    };
    profile.getWallet = () => wallet as object as Wallet;
  }, answer);
  await openWallet(page, 'w', false);
  await page.locator('page-velkers').waitFor();
  if (!answer) return;
  await app.evaluate(({ events }) => {
    const update = { walletId: 'w', finished: true, error: 'Network error' };
    events.publish('Local/WalletUpdate', update);
  });
}
