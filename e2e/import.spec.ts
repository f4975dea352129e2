/*
 * Imports wallets from recovery phrases, scanned codes and backup files, and checks that names,
 * money and backup state come back with them. The wallet is usually made first in a separate
 * browser page, by `makeWalletElsewhere` or `backUpElsewhere`, which both build on
 * `startElsewhere` and close that page before the import begins. `payElsewhere` instead pays an
 * address derived from the phrase, for a wallet that the service has never heard of. On the
 * importing side, `answer` deals with messages and `goWithoutPassword` with the questions about
 * protecting a key. The phone tests put files in place first and then open the app again to have
 * them read.
 */
import { type Browser, type Page, expect } from '@playwright/test';
import { readFile } from 'node:fs/promises';
import { type Credentials, Key } from 'wallet-client';
import { deriveAddress } from 'wallet-client/addresses/derive';
import { encrypt } from 'wallet-client/crypto-helper';
import { PROFILE, test as onPhone } from './phone';
import { picture } from './picture';
import { control, test } from './test';
import {
  appOf,
  createWallet,
  fund,
  openWallet,
  openWalletTab,
  pushPage,
  skipBackup,
} from './wallets';

/**
 * Shown whenever no wallet is found for a phrase, thus also for a wrong passphrase. It offers to
 * go back or to continue anyway.
 */
const FOUND_NOTHING = "We couldn't find your wallet!";

test.beforeEach(({ page }) => openWalletTab(page));

test('a recovery phrase brings its wallets back, with their money and history', async ({
  browser,
  page,
  services,
}) => {
  const mnemonic = await makeWalletElsewhere(browser, services, { name: 'Savings' });
  const words = page.getByLabel('Type the recovery phrase');
  const importIt = page.getByRole('button', { name: 'Import' });
  await pushPage(page, 'ImportWalletPage');
  await expect(importIt).toBeDisabled();
  await expect(words).toHaveAttribute('autocorrect', 'off');
  await picture(page, 'import-phrase');

  // Dropping the first of twelve words leaves the 11 that the message counts.
  await words.fill(mnemonic.split(' ').slice(1).join(' '));
  await importIt.click();
  await answer(page, 'Wrong number of recovery words: 11', 'Ok');
  // Only a text that begins so is taken for an extended private key.
  await words.fill(' xprv');
  await importIt.click();
  await answer(page, 'Wrong number of recovery words: 1', 'Ok');
  // The count is right again here, but the first word is not a valid one, so the phrase gets past
  // the first check and fails at the next.
  await words.fill(mnemonic.replace(/^\w+/, 'fernwick'));
  await importIt.click();
  await answer(page, 'Could not create: Invalid wallet recovery phrase', 'GOT IT');

  // As a chat or a web page hands it over
  const pasted = mnemonic.toUpperCase().replace(' ', '\u200b\ufeff').replace(' ', '\n\t');
  // The soft hyphen after the first letter is the opposite case: it must vanish without splitting
  // the word. Direction marks and spaces around the phrase, and its capital letters, must not
  // matter either.
  await words.fill(` \u200e ${pasted.replace(/^\w/, '$&\u00ad')} `);
  await importIt.click();
  await goWithoutPassword(page);
  await expect(page.locator('page-import-wallet')).toHaveCount(0);
  const wallet = page.locator('page-home ion-item').filter({ hasText: 'Savings' });
  await expect(wallet).toContainText('0.25');
  await wallet.click();
  await page.getByRole('tab', { name: 'Activity' }).click();
  await expect(page.locator('history-row')).toContainText('0.25 BTC');
  await expect(page.locator('history-row')).toContainText('Received');

  await test.step('it counts as backed up, and is there once', async () => {
    await openWalletTab(page);
    const app = await appOf(page);
    // Gives one entry for each wallet, so `[false]` says both that the wallet is backed up and
    // that there is no second copy of it.
    const needsBackup = () =>
      app.evaluate(({ profile }) => profile.getWallets().map(({ needsBackup }) => needsBackup));
    await expect.poll(needsBackup).toEqual([false]);
    await pushPage(page, 'ImportWalletPage');
    await words.fill(mnemonic);
    await importIt.click();
    // The question about a password comes before the app finds out that it already has the wallet.
    await goWithoutPassword(page);
    await answer(page, 'The wallet is already in the app', 'GOT IT');
    await expect(page.locator('page-import-wallet')).toHaveCount(0);
    expect(await needsBackup()).toEqual([false]);
  });
});

test('a phrase that is scanned over an open wallet leads home once it is imported', async ({
  browser,
  page,
  services,
}) => {
  const mnemonic = await makeWalletElsewhere(browser, services, { name: 'Savings' });
  const { walletId } = await createWallet(page, { name: 'Daily' });
  await openWallet(page, walletId, 1);
  await page.locator('page-wallet-details').waitFor();
  const app = await appOf(page);
  // The code is handed over as an argument because the function runs in the browser, where the
  // variables of the test do not exist. The fifth field of the code tells whether the phrase has a
  // passphrase: false here, while the next test sends true.
  await app.evaluate(
    ({ events }, code) =>
      events.publish('IncomingDataRedir', { name: 'ImportWalletPage', params: { code } }),
    `1|${mnemonic}|null|null|false|null`,
  );
  // Looked up inside the wallet's tabs, which shows that the import page opened on top of the open
  // wallet. Afterwards both have to be gone.
  await page.locator('page-wallet-tabs').getByRole('button', { name: 'Import' }).click();
  await goWithoutPassword(page);
  await expect(page.locator('page-import-wallet, page-wallet-tabs')).toHaveCount(0);
  // The imported key forms a second group next to that of "Daily", and its wallets are looked for
  // once that group is chosen.
  await page.getByRole('button', { name: 'GROUP 2' }).click();
  await expect(page.locator('page-home')).toContainText('Savings');
});

test('a phrase with a passphrase finds nothing without it', async ({ browser, page, services }) => {
  const opts = { name: 'Hidden', passphrase: 'TREZOR' };
  const mnemonic = await makeWalletElsewhere(browser, services, opts);
  // As another device shows it.
  await pushPage(page, 'ImportWalletPage', { code: `1|${mnemonic}|null|null|true|null` });
  await answer(page, 'Password required.', 'Ok');
  // The message about the password must not cost the user the scanned phrase, which stays in the
  // field.
  await expect(page.getByLabel('Type the recovery phrase')).toHaveValue(mnemonic);
  const importIt = page.getByRole('button', { name: 'Import' });
  await importIt.click();
  await answer(page, FOUND_NOTHING, 'Go Back');

  const passphrase = page.getByLabel('Password');
  // Any passphrase leads to a valid key, so a wrong one is no error but simply finds nothing. A
  // difference in capitals is enough: "trezor" fails where "TREZOR" succeeds.
  await passphrase.fill('trezor');
  await importIt.click();
  await answer(page, FOUND_NOTHING, 'Go Back');
  await passphrase.fill('TREZOR');
  await importIt.click();
  await goWithoutPassword(page);
  await expect(page.locator('page-import-wallet')).toHaveCount(0);
  await expect(page.locator('page-home')).toContainText('Hidden');
});

test('a wallet that the service does not know is made anew from its phrase, with its money', async ({
  page,
  services,
}) => {
  const mnemonic = await newMnemonic(page);
  // Only the address is paid, and no wallet is registered with the service. That is why the search
  // finds nothing, even with the right passphrase.
  await payElsewhere(services, mnemonic, 'TREZOR');
  await pushPage(page, 'ImportWalletPage', { code: `1|${mnemonic}|null|null|false|null` });
  const importIt = page.getByRole('button', { name: 'Import' });
  await importIt.click();
  await expect(page.getByText(FOUND_NOTHING)).toBeVisible();
  await picture(page, 'import-unknown');
  await answer(page, FOUND_NOTHING, 'Continue Anyway');
  await page.locator('page-coin-selector').waitFor();
  await picture(page, 'import-coins');
  await page.locator('page-coin-selector').getByRole('button', { name: 'Back' }).click();
  await expect(page.locator('page-coin-selector')).toHaveCount(0);

  // The form behind the coin selector kept the phrase, so the import can be started again without
  // typing it.
  await importIt.click();
  await answer(page, FOUND_NOTHING, 'Continue Anyway');
  await page.locator('page-coin-selector').waitFor();
  await page.keyboard.press('Escape'); // The phone's back button takes the same way.
  await expect(page.locator('page-coin-selector')).toHaveCount(0);

  await page.getByRole('button', { name: 'Show advanced options' }).click();
  await page.getByLabel('Password').fill('TREZOR');
  await importIt.click();
  await answer(page, FOUND_NOTHING, 'Continue Anyway');
  // Has to be the coin that `payElsewhere` used, otherwise the new wallet would look for its money
  // on another chain.
  await page.getByText('Bitcoin Cash (BCH)').click();
  await goWithoutPassword(page);
  await expect(page.locator('page-import-wallet')).toHaveCount(0);
  // The money lies on the sixth address of the wallet, so the balance appears only if the search
  // goes on past five that were never used.
  await expect(page.locator('page-home ion-item').filter({ hasText: 'BCH Wallet' })).toContainText(
    '0.25BCH',
    { timeout: 40_000 },
  );
  const kept = await (
    await appOf(page)
  ).evaluate(({ keys, profile }) => {
    const [{ keyId, needsBackup }] = profile.getWallets();
    const hasPassphrase = keys.mnemonicHasPassphrase(keyId);
    return { mnemonic: keys.get(keyId).mnemonic, hasPassphrase, needsBackup };
  });
  // The passphrase may be mistyped, and would then not be the one on paper.
  expect(kept).toEqual({ mnemonic, hasPassphrase: true, needsBackup: true });
});

test('a derivation path leads to the one wallet that stands there', async ({
  browser,
  page,
  services,
}) => {
  // Account 2 is what the last part of the path `m/44'/145'/2'` refers to further down. `as const`
  // keeps "bch" from widening to an ordinary string.
  const opts = { name: 'Third', account: 2, coin: 'bch' } as const;
  const mnemonic = await makeWalletElsewhere(browser, services, opts);
  // Puts another wallet of the same phrase into this app. It is not the one that the path leads
  // to, and its backup state is checked at the end.
  const { walletId } = await createWallet(page, { name: 'First', mnemonic });
  await pushPage(page, 'ImportWalletPage');
  await page.getByLabel('Type the recovery phrase').fill(mnemonic);
  await page.getByRole('button', { name: 'Show advanced options' }).click();
  await page.getByText('Specify derivation path').click();
  const path = page.getByLabel('Derivation path', { exact: true });
  const importIt = page.getByRole('button', { name: 'Import' });
  const choose = async (coin: string) => {
    await page.locator('page-import-wallet ion-select').click();
    await page.getByRole('radio', { name: coin }).click();
    await page.getByRole('button', { name: 'Ok' }).click();
  };
  await choose('Norvane (NVX)');
  // There is no path to suggest for this coin, and without a path the import stays disabled.
  await expect(path).toHaveValue('');
  await expect(importIt).toBeDisabled();
  await choose('Bitcoin Cash (BCH)');
  await expect(path).toHaveValue("m/44'/145'/0'");
  await picture(page, 'import-phrase-advanced', 1200);
  // The second part of a path stands for the coin. With 60' in place of 145' it does not fit
  // Bitcoin Cash, and is refused before anything is searched.
  await path.fill("m/44'/60'/0'");
  await importIt.click();
  await answer(page, 'Invalid derivation path for selected coin', 'Ok');
  await path.fill("m/44'/145'/2'");
  await importIt.click();
  // No question about a password is answered before this, unlike in the imports above. The key of
  // the phrase is already in the app.
  await expect(page.locator('page-import-wallet')).toHaveCount(0);
  await expect(page.locator('page-home')).toContainText('Third');

  // A phrase that was typed counts as backed up.
  const app = await appOf(page);
  // The wallet that was here before is meant, not the imported one: typing the phrase proves that
  // the user has it on paper. The state is polled because it may change a little after the form
  // closes.
  await expect
    .poll(() => app.evaluate(({ profile }, id) => profile.getWallet(id)?.needsBackup, walletId))
    .toBe(false);
});

test('a service that gives no answer is told, and the form stays', async ({ errors, page }) => {
  const mnemonic = await newMnemonic(page);
  await pushPage(page, 'ImportWalletPage');
  await page.getByLabel('Type the recovery phrase').fill(mnemonic);
  // Blocked only now, so that the app could start and make the phrase with the service still in
  // reach.
  await page.route('**/tws/api/**', (route) => route.abort());
  await page.getByRole('button', { name: 'Import' }).click();
  await answer(page, 'Network error', 'GOT IT');
  await expect(page.getByLabel('Type the recovery phrase')).toHaveValue(mnemonic);
  // `splice(0)` takes out all the errors logged so far and leaves the list empty. None of them may
  // contain the phrase, as a log is no place for a secret.
  expect(errors.splice(0).join()).not.toContain(mnemonic);
});

test('a backup file brings its wallet back', async ({ browser, errors, page, services }) => {
  // The umlaut and the ß in the name show whether text outside ASCII survives the sealing, the
  // file and the import.
  const backup = await backUpElsewhere(browser, services, { name: 'Größe' });
  await pushPage(page, 'ImportWalletPage');
  await page.getByText('File/Text').click();
  const choose = (text: string) =>
    page.locator('input[type=file]').setInputFiles({
      name: 'Größe-Fernwickbackup.aes.json',
      mimeType: 'text/plain',
      buffer: Buffer.from(text),
    });
  const importIt = page.getByRole('button', { name: 'Import' });
  await picture(page, 'import-file');
  await choose(backup);
  // A file alone is not enough, the password is needed too.
  await expect(importIt).toBeDisabled();
  await page.getByLabel('Password').fill('guess');
  await picture(page, 'import-file-chosen');
  await importIt.click();
  await answer(page, 'Could not decrypt file, check your password', 'Ok');
  // The wrong password has to log exactly one error, which is taken off the list here.
  expect(errors.splice(0)).toEqual([expect.stringContaining('could not decrypt file')]);

  await page.getByLabel('Password').fill('secret');
  // This can be opened with the right password but holds no wallet, so it leads to another message
  // than the wrong password did.
  await choose(encrypt('secret', 'notes'));
  await importIt.click();
  await expect(page.getByText('Could not import. Check input file.')).toBeVisible();
  await picture(page, 'import-file-failed');
  await answer(page, 'Could not import. Check input file.', 'Ok');

  await choose(backup);
  await page.getByText('Recovery Phrase', { exact: true }).click();
  await page.getByText('File/Text').click();
  // Going to the phrase and back drops the chosen file, so the button is disabled until the file
  // is chosen again. The password stays, since the import below works without filling it in anew.
  await expect(importIt).toBeDisabled();
  await choose(backup);
  await importIt.click();
  await goWithoutPassword(page);
  await expect(page.locator('page-import-wallet')).toHaveCount(0);
  const wallet = page.locator('page-home ion-item').filter({ hasText: 'Größe' });
  await expect(wallet).toContainText('0.25');
});

onPhone('the text of a backup is pasted on a phone', async ({ browser, page, phone, services }) => {
  const backup = await backUpElsewhere(browser, services, { name: 'Savings' });
  phone.files.set('profile', PROFILE);
  await openWalletTab(page);
  await pushPage(page, 'ImportWalletPage');
  await page.getByText('File/Text').click();
  // The text is wrapped in invisible direction marks and ends with a line break, as copied text
  // can be. They do not belong to the backup and have to be ignored.
  await page.getByLabel('Paste the backup').fill(`\u2068${backup}\u2069\n`);
  await picture(page, 'import-phone');
  await page.getByLabel('Password').fill('secret');
  await page.getByRole('button', { name: 'Import' }).click();
  await goWithoutPassword(page);
  await expect(page.locator('page-import-wallet')).toHaveCount(0);
  await expect(page.locator('page-home')).toContainText('Savings');
});

onPhone('phrases that earlier versions left are read', async ({ errors, page, phone }) => {
  const phrase = 'legal winner thank year wave sausage worth useful legal winner thank yellow';
  // Only entries with a phrase, readable or sealed, can be recovered. So the empty entry and
  // "Watching" are left out, and the list shows "Plain" and "Locked".
  const credentials = [
    null,
    { walletName: 'Watching', coin: 'btc' },
    { walletName: 'Plain', coin: 'btc', network: 'livenet', mnemonic: phrase },
    {
      ...{ walletName: 'Locked', coin: 'bch', network: 'testnet', mnemonic: '' },
      mnemonicEncrypted: encrypt('secret', phrase),
      xPrivKeyEncrypted: encrypt('secret', 'xprv'),
    },
  ];
  // The old wallets are in a file of their own, next to a current profile. Both have to be there
  // before the app is opened again.
  phone.files.set('profile', PROFILE);
  phone.files.set('profileOld', JSON.stringify({ credentials }));
  await openWalletTab(page);
  await pushPage(page, 'WalletRecoverPage');
  await expect(page.locator('wallet-recover-page ion-item')).toHaveText(['Plain', 'Locked']);
  await picture(page, 'recover');
  await page.getByText('Plain').click();
  await expect(page.getByText(phrase)).toBeVisible();
  await picture(page, 'recover-phrase');
  await page.locator('wallet-mnemonic-recover-page ion-back-button').click();

  await page.getByText('Locked').click();
  await page.getByLabel('Password').waitFor();
  await picture(page, 'recover-locked');
  await page.getByLabel('Password').fill('guess');
  await page.getByRole('button', { name: 'Enter' }).click();
  await answer(page, 'Could Not Decrypt', 'GOT IT');
  // One failed attempt logs one error, which is taken off the list before the right password is
  // tried.
  expect(errors.splice(0)).toHaveLength(1);
  await page.getByLabel('Password').fill('secret');
  // The Enter key has to do the same as the button used for the first attempt.
  await page.keyboard.press('Enter');
  await expect(page.getByText(phrase)).toBeVisible();
});

/** Leaves 0.25 coins where another program has put a wallet of the phrase. */
async function payElsewhere(
  services: Record<string, string>,
  mnemonic: string,
  passphrase: string,
): Promise<void> {
  const wallet = { coin: 'bch', network: 'livenet' } as const;
  // The credentials come as JSON text. The number of required signatures is added by hand, for a
  // wallet with a single owner.
  const text = Key.fromMnemonic(mnemonic, { passphrase }).createCredentials(null, wallet);
  const credentials = { ...(JSON.parse(text) as Credentials), m: 1 };
  // The last number of the path counts from 0, so this is the sixth receiving address. The five
  // before it stay unused.
  const { address } = deriveAddress(credentials, 'm/0/5');
  // The payment goes straight into a mined block, so it is confirmed at once. 25000000 of the
  // smallest unit make 0.25 coins.
  await control(services, '/mine', { ...wallet, payments: [{ address, amount: '25000000' }] });
}

/** Makes a wallet on another device, with 0.25 coins, and gives its recovery phrase. */
async function makeWalletElsewhere(
  browser: Browser,
  services: Record<string, string>,
  opts: Parameters<typeof createWallet>[1],
): Promise<string> {
  const { page, mnemonic } = await startElsewhere(browser, services, opts);
  await page.close();
  return mnemonic;
}

/** As `makeWalletElsewhere`, but gives the text of its backup, sealed with "secret". */
async function backUpElsewhere(
  browser: Browser,
  services: Record<string, string>,
  opts: Parameters<typeof createWallet>[1],
): Promise<string> {
  const { page, walletId } = await startElsewhere(browser, services, opts);
  await pushPage(page, 'WalletExportPage', { walletId });
  await page.getByLabel('Set up a password').fill('secret');
  await page.getByLabel('Repeat the password').fill('secret');
  // The wait is set up before the tap, since a download that began earlier would be missed.
  const download = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Download' }).click();
  // Reads each byte as one character. The file test later writes the text again as UTF-8, which
  // gives the same bytes only while the backup is plain ASCII.
  const backup = await readFile(await (await download).path(), 'latin1');
  await page.close();
  return backup;
}

async function startElsewhere(
  browser: Browser,
  services: Record<string, string>,
  opts: Parameters<typeof createWallet>[1],
): Promise<{ page: Page; mnemonic: string; walletId: string }> {
  // A page made straight from the browser has a context of its own, so it shares no storage with
  // the page under test, just as another device would not. Whoever calls this has to close the
  // page.
  const page = await browser.newPage();
  await openWalletTab(page);
  const mnemonic = await newMnemonic(page);
  // The fresh phrase comes after `opts` and so wins over one given there, which keeps the returned
  // phrase and the wallet in step.
  const { keyId, walletId } = await createWallet(page, { ...opts, mnemonic });
  await skipBackup(page, keyId);
  // The 0.25 coins that the tests look for after an import.
  await fund(page, services, walletId, '25000000');
  return { page, mnemonic, walletId };
}

/** The recovery phrase of a key that nobody has. */
async function newMnemonic(page: Page): Promise<string> {
  const app = await appOf(page);
  return app.evaluate(({ twc }) => twc.getKey().create().mnemonic!);
}

/** Reads a message and taps one of its buttons. */
async function answer(page: Page, text: string, button: string): Promise<void> {
  await expect(page.getByText(text)).toBeVisible();
  await page.getByRole('button', { name: button, exact: true }).click();
  // Waiting until the message is gone keeps the next call from reading the old one, as the same
  // text can come up several times in a row.
  await expect(page.getByText(text)).toHaveCount(0);
}

/** Protects a key by nothing but the browser. */
async function goWithoutPassword(page: Page): Promise<void> {
  // Declining the password brings a second question, and only its confirmation lets the import go
  // on.
  await page.getByRole('button', { name: 'No' }).click();
  await page.getByRole('button', { name: "I'm sure" }).click();
}
