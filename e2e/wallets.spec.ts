/*
 * Creates, joins and imports wallets by calling the profile provider inside the running app, and
 * answers the dialogs from outside as a user would. A call that raises dialogs is therefore
 * started without await, then answered, and awaited only afterwards. describeWallets turns the
 * outcome into one line per wallet, so that whole lists can be compared. Calling start again
 * restarts the app and gives a new handle, since the old one ends with the page.
 */
import { JSHandle, Page, expect } from '@playwright/test';
import { Person } from '../services/testing';
import type { Providers } from '../src/main.development';
import { test } from './test';
import { appOf } from './wallets';

const OFFER = 'Would you like to protect this wallet with a password?';

/**
 * The tab is awaited first, so that the app is up before appOf looks for its global providers.
 */
async function start(page: Page): Promise<JSHandle<Providers>> {
  await page.goto('/');
  await expect(page.getByRole('tab', { name: 'Wallet' })).toBeVisible();
  return appOf(page);
}

/**
 * Finding the dialog by its question keeps successive dialogs apart, so an answer cannot land in
 * the wrong one. Without a text the field is left alone.
 */
async function answer(page: Page, question: string, button: string, text?: string): Promise<void> {
  const dialog = page.getByRole('alertdialog', { name: question });
  if (text) await dialog.getByRole('textbox').fill(text);
  await dialog.getByRole('button', { name: button, exact: true }).click();
}

/**
 * The refusal has to be confirmed in a second dialog, and only after both does the pending call go
 * on.
 */
async function goWithoutPassword(page: Page): Promise<void> {
  await answer(page, OFFER, 'No');
  await answer(page, 'Are you sure?', "I'm sure");
}

/** The wallets as the app lists them, each with what the service says of it. */
function describeWallets(app: JSHandle<Providers>): Promise<string[]> {
  return app.evaluate(({ profile }) =>
    Promise.all(
      profile.getWallets().map(async (wallet) => {
        // An error becomes part of the line instead of a rejection, so one failing wallet does not
        // hide the others.
        const status = await new Promise<string>((resolve) =>
          wallet.getStatus({}, (error, answer) => resolve(error?.message ?? answer.wallet.status)),
        );
        return `${wallet.walletGroupName}: ${wallet.name}, ${wallet.getRootPath()}, ${status}`;
      }),
    ),
  );
}

test('creates wallets side by side on one key, and has them all after a restart', async ({
  page,
}) => {
  const app = await start(page);
  // Awaiting this here would block forever, as the call waits for the dialogs answered next.
  const creating = app.evaluate(({ profile }) =>
    profile.createDefaultWallet(false, { coin: 'btc' }).then(({ keyId }) => keyId),
  );
  await goWithoutPassword(page);
  const keyId = await creating;
  await app.evaluate(async ({ profile }, keyId) => {
    // All six are requested at once on the key of the first wallet. Each must still get an account
    // of its own: with the first one, BTC ends up with accounts 0 to 2, and ETH with 0 and 1.
    const coins = ['bch', 'eth', 'nvx', 'btc', 'btc', 'eth'] as const;
    const options = coins.map((coin) => ({ coin, keyId, singleAddress: coin === 'eth' }));
    await Promise.all(options.map((opts) => profile.createDefaultWallet(true, opts)));
  }, keyId);

  const created = await describeWallets(app);
  // Sorted because wallets made side by side may be listed in any order. After the restart the
  // unsorted lists are compared, so that order must be kept.
  expect(created.toSorted()).toEqual([
    "GROUP 1: Personal Wallet [BTC], m/44'/0'/0', complete",
    "GROUP 1: Personal Wallet [BTC], m/44'/0'/1', complete",
    "GROUP 1: Personal Wallet [BTC], m/44'/0'/2', complete",
    "GROUP 1: Personal Wallet [BTH], m/44'/145'/0', complete",
    "GROUP 1: Personal Wallet [ETH], m/44'/60'/0', complete",
    "GROUP 1: Personal Wallet [ETH], m/44'/60'/1', complete",
    "GROUP 1: Personal Wallet [NVX], m/44'/0'/0', complete",
  ]);
  expect(await describeWallets(await start(page))).toEqual(created);
});

test('keeps a shared wallet that was joined, though the app is closed in the middle', async ({
  page,
  services,
}) => {
  const [founder, friend] = [1, 2].map(() => new Person({ addresses: services }, 'btc', 2));
  // Two of three must sign. The founder takes the first place, the app the second and the friend
  // the last, which completes the wallet.
  await founder.create(2, 3);
  const secret = (await founder.status()).wallet.secret!;

  const app = await start(page);
  const joining = app.evaluate(
    ({ profile }, secret) => profile.joinWallet(false, { secret }),
    secret,
  );
  // The reload below cuts this call off. Without a handler its rejection would count as unhandled
  // and fail the run.
  joining.catch(() => 'It ends with the page.');
  // The restart comes while this question is still unanswered, and the joined wallet must survive
  // that.
  await expect(page.getByRole('alertdialog', { name: OFFER })).toBeVisible();

  const restarted = await start(page);
  await friend.join(secret, 'Cid');
  const joined = ["GROUP 1: Savings, m/48'/0'/0', complete"];
  expect(await describeWallets(restarted)).toEqual(joined);
  // One more start shows that completeness and the key were stored. The phrase is readable without
  // a password, as none was ever set.
  const last = await start(page);
  expect(
    await last.evaluate(({ profile, keys }) =>
      profile
        .getWallets()
        .map((wallet) => [
          wallet.isComplete(),
          wallet.m,
          wallet.n,
          keys.get(wallet.keyId).mnemonic?.split(' ').length,
        ]),
    ),
  ).toEqual([[true, 2, 3, 12]]);
});

test('imports wallets from a phrase, a key, a path and a backup', async ({
  page,
  services,
  errors,
}) => {
  const btc = new Person({ addresses: services }, 'btc');
  // Uses the key of the first person, so one phrase leads to both wallets. The shared one stays
  // pending, with one of two places taken.
  const shared = new Person({ addresses: services }, 'nvx', 2, btc.key);
  await btc.create();
  await shared.create(2, 2);
  const { mnemonic = '', xPrivKey } = btc.key.get();
  const btcWallet = "GROUP 1: Savings, m/44'/0'/0', complete";
  const sharedWallet = "GROUP 1: Savings, m/48'/0'/0', pending";
  const backup = {
    credentials: btc.client.credentials,
    key: btc.key.toObj(),
    addressBook: { [btc.client.credentials.walletId!]: { name: 'Ann' } },
  };

  const app = await start(page);
  // The phrase is given in capitals, with stray spaces, a tab after the first word and a line
  // break at the end, and must still be understood. The file holds the credentials of one wallet
  // only, so it brings back just that one.
  const sources = [
    [
      'importMnemonic',
      `  ${mnemonic.toUpperCase().replace(' ', '\t ')}\n`,
      [btcWallet, sharedWallet],
    ],
    ['importExtendedPrivateKey', xPrivKey, [btcWallet, sharedWallet]],
    ['importFile', JSON.stringify(backup), [btcWallet]],
  ] as const;
  for (const [operation, text, wallets] of sources) {
    // The result is dropped with void, as it need not leave the browser; only the end of the
    // import matters.
    const importing = app.evaluate(
      async ({ profile }, [operation, text]) => void (await profile[operation](text)),
      [operation, text] as const,
    );
    await answer(page, OFFER, 'Yes');
    await answer(page, 'Enter a password to encrypt your wallet', 'Ok', 'secret');
    await answer(page, 'Enter your encrypt password again to confirm', 'Ok', 'secret');
    await importing;
    expect(await describeWallets(app)).toEqual(wallets);
    // Each pass has to start without wallets, or those of the previous source would be taken for
    // imported ones.
    await app.evaluate(async ({ profile }) => {
      const wallets = profile.getWallets();
      const [{ keyId }] = wallets;
      await profile.deleteWalletGroup(keyId, wallets);
    });
  }

  await app.evaluate(async ({ profile }, mnemonic) => {
    const opts = { mnemonic, coin: 'btc', networkName: 'livenet', account: 0, n: 1 } as const;
    await profile.importWithDerivationPath(opts);
    const missing = profile.importWithDerivationPath({ ...opts, account: 1 });
    // An unexpected success becomes a string as well, so it fails the comparison just like a wrong
    // error.
    const message = await missing.then(String, (error: Error) => error.message);
    if (message !== 'WALLET_DOES_NOT_EXIST') throw new Error(message);
  }, mnemonic);
  // The service is asked for the account as today's version derives it, and as early ones did.
  const refused: unknown = expect.stringContaining('401 (Unauthorized)');
  expect(errors.splice(0)).toEqual([refused, refused]);
  const restarted = await start(page);
  expect(await describeWallets(restarted)).toEqual([btcWallet]);
  expect(
    await restarted.evaluate(({ profile, keys }) =>
      profile.getWallets().map((wallet) => keys.get(wallet.keyId).mnemonic),
    ),
  ).toEqual([mnemonic]);
});
