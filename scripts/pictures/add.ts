/*
 * Lists the screens on the way to a new wallet, each with a function that brings a fresh page into
 * the state to be shown. The forms are opened by openPage and then filled in as a user would. The
 * waiting rooms differ in the fields given to the wallet and in how its status requests are
 * answered, and waitingRoom builds them all by the same steps.
 */
import type { Page, Route } from '@playwright/test';
import { appOf, createWallet, pushPage } from '../../e2e/wallets';
import type { PageName, PageParams } from '../../src/pages/registry';
import type { Screen } from './screens';
import { LONG_NAME, openAs } from './wallets';

/** The ways to a new wallet. */
export const ADD: Screen[] = [
  { name: 'add-create', open: (page) => openPage(page, 'CreateWalletPage', { coin: 'btc' }) },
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
      // The select opens a dialog of radio buttons, and the choice is taken over only with Ok.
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
  waitingRoom('loading', 'Share this address', {}),
  waitingRoom('failed', 'Try again', {}, (route) => route.abort()),
  waitingRoom('broken', 'incomplete and broken', { notAuthorized: true }),
  waitingRoom('ended', 'has canceled this wallet', {
    cachedStatus: { wallet: { velkers: [], status: 'ended' } },
  }),
];

/**
 * Where those who share a wallet wait for each other.
 * @param fields that the app takes for true of the wallet
 * @param answer of the wallet service when it is asked for news. Without it, there is none.
 */
function waitingRoom(
  name: string,
  text: string,
  fields: object,
  answer: (route: Route) => unknown = () => undefined,
): Screen {
  return {
    name: `add-waiting-${name}`,
    open: async (page) => {
      // Set before the wallet exists, so that no request for its status slips past. The default
      // answer neither fulfils nor aborts the request, which therefore stays open and keeps the
      // room loading.
      await page.route('**/getStatus', answer);
      const { walletId } = await createWallet(page, { name: LONG_NAME, m: 2, n: 3 });
      await openAs(page, walletId, fields);
      await page.locator('page-velkers').waitFor();
      // Only the ended wallet brings a cached status. The event tells the app of a change to this
      // wallet. The id goes in as an argument, since the function runs in the browser and can't
      // see the variables here.
      if ('cachedStatus' in fields) {
        const app = await appOf(page);
        await app.evaluate(
          ({ events }, id) =>
            events.publish('Local/WalletUpdate', { walletId: id, finished: true }),
          walletId,
        );
      }
      // The text belongs to the state wanted, so the picture isn't taken in an earlier one.
      await page.getByText(text).waitFor();
    },
  };
}

/**
 * N ties the params to the page: those of another page don't compile.
 */
async function openPage<N extends PageName>(
  page: Page,
  name: N,
  params?: PageParams<N>,
): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await pushPage(page, name, params);
}
