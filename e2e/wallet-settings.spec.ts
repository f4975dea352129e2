/*
 * Drives the settings pages of a wallet in a browser, from export and renaming to deletion and
 * duplication. A test loads the app with openWalletTab, usually makes its wallet through the app's
 * own providers with createWallet, and then opens the page it is about directly instead of
 * clicking its way there. Results are read from the screen, from the app through the handle of
 * appOf, or from the phone and service fixtures. A handle ends with a reload, so it has to be
 * fetched again after one. Logged errors gather in one array, which tests empty with splice(0)
 * once they have accounted for them.
 */
import { type Page, expect } from '@playwright/test';
import { readFile } from 'node:fs/promises';
import type { Credentials, KeyRecord, Status } from 'wallet-client';
import { decrypt } from 'wallet-client/crypto-helper';
import { Person } from '../services/testing';
import { openModal } from './app';
import { PROFILE, test } from './phone';
import { picture } from './picture';
import { control, holdAnswer } from './test';
import {
  appOf,
  createWallet,
  forgetKey,
  fund,
  openWalletTab,
  pushPage,
  skipBackup,
} from './wallets';

/**
 * Encrypts the key inside the running app, since createWallet leaves it without a password.
 * Whoever calls this has to give 'secret' to later password dialogs; the id must belong to a key
 * the app holds, or the call throws.
 */
async function lockKey(page: Page, keyId: string): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(({ keys }, id) => keys.getKey(id)!.encrypt('secret'), keyId);
}

/**
 * Expects one open dialog with one text field. The button name is matched exactly because
 * Playwright otherwise accepts any name that contains the letters, in either case.
 */
async function answer(page: Page, password: string): Promise<void> {
  await page.getByRole('alertdialog').getByRole('textbox').fill(password);
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
}

/**
 * Undoes the export with 'sealed', the password typed on the export page, not with 'secret', which
 * locks the key itself. A text sealed otherwise makes the test fail here. The key is optional
 * because an export can leave it out.
 */
function open(backup: string) {
  return JSON.parse(decrypt('sealed', backup)) as {
    credentials: Credentials;
    key?: KeyRecord;
  };
}

// Two passwords are in play: 'sealed' protects the file, and 'secret' unlocks the key so that it
// can be put into the file. The wallet is then deleted and brought back from that file alone.
test('a wallet is saved as a file, sealed with a password', async ({ page, errors }) => {
  await openWalletTab(page);
  const { keyId, walletId } = await createWallet(page);
  await lockKey(page, keyId);
  await pushPage(page, 'WalletExportPage', { walletId });

  const save = page.getByRole('button', { name: 'Download' });
  const password = page.getByLabel('Set up a password');
  const repeated = page.getByLabel('Repeat the password');
  await password.fill('sealed');
  // The trailing space is the only difference, so the mismatch shows that the two entries are
  // compared without trimming.
  await repeated.fill('sealed ');
  await password.focus();
  await expect(page.getByText('Passwords do not match')).toBeVisible();
  await expect(save).toBeDisabled();
  await picture(page, 'wallet-settings-export');
  await repeated.fill('sealed');
  await expect(page.getByText('Passwords do not match')).toBeHidden();

  await save.click();
  // Dismissing the password dialog must leave the page usable, which the next click on the same
  // button relies on.
  await page.getByRole('button', { name: 'Cancel' }).click();
  await save.click();
  await answer(page, 'guess');
  await page.getByText('Wrong password').waitFor();
  await page.getByRole('button', { name: 'GOT IT' }).click();
  // splice(0) returns the errors and empties the array in one go, so this both proves that the
  // cancelled attempt logged nothing and leaves a clean start for the next one.
  expect(errors.splice(0)).toEqual(['[error] Could not export the wallet: Wrong password']);

  await save.click();
  // The wait is set up before the password is given, as the download could otherwise start
  // unnoticed. It is not awaited yet, because nothing is downloaded until the dialog is answered.
  const download = page.waitForEvent('download');
  await answer(page, 'secret');
  const file = await download;
  expect(file.suggestedFilename()).toBe('Savings-Fernwickbackup.aes.json');
  await expect(page.locator('page-wallet-export')).toHaveCount(0);

  const app = await appOf(page);
  // Without this the wallet would still be in the app, and its presence after the import would
  // prove nothing. Passing all wallets is right here because the test has made just one.
  await app.evaluate(
    ({ profile }, keyId) => profile.deleteWalletGroup(keyId, profile.getWallets()),
    keyId,
  );
  await pushPage(page, 'ImportWalletPage');
  await page.getByText('File/Text').click();
  // path() waits until the download is complete, so the import gets the whole file.
  await page.locator('input[type=file]').setInputFiles(await file.path());
  await page.getByLabel('Password').fill('sealed');
  await page.getByRole('button', { name: 'Import' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'No' }).click();
  await page.getByRole('button', { name: "I'm sure" }).click();
  await expect(page.locator('page-import-wallet')).toHaveCount(0);
  await expect(page.locator('page-home wallet-item-content')).toHaveText(/Savings/);
  // The wallet is looked up by its old id, so the import has restored the same wallet, and canSign
  // shows that the private key came along with the credentials.
  expect(await app.evaluate(({ profile }, id) => profile.getWallet(id)?.canSign, walletId)).toBe(
    true,
  );
});

test('the key of an early wallet is backed up by a file', async ({ page }) => {
  await openWalletTab(page);
  const mnemonic = 'legal winner thank year wave sausage worth useful legal winner thank yellow';
  const { walletId } = await createWallet(page, { mnemonic, derivationStrategy: 'BIP45' });
  const app = await appOf(page);
  // A function and not a value, because the flag has to be read from the app again on each pass
  // and once more after the loop.
  const needsBackup = () =>
    app.evaluate(({ profile }, id) => profile.getWallet(id)?.needsBackup, walletId);
  // Both passes export the file, but only the answer in the last dialog counts. After 'No' the
  // flag must still be true, which the check at the top of the second pass proves; after 'Yes' it
  // must be false, which is checked below the loop. Inside the loop, answer is this word and hides
  // the helper of that name.
  for (const answer of ['No', 'Yes']) {
    expect(await needsBackup()).toBe(true);
    await page.getByRole('button', { name: 'NEED BACKUP' }).click();
    await page.getByLabel('Set up a password').fill('sealed');
    await page.getByLabel('Repeat the password').fill('sealed');
    await page.getByRole('button', { name: 'Download' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: answer, exact: true }).click();
    await expect(page.locator('page-wallet-export')).toHaveCount(0);
  }
  expect(await needsBackup()).toBe(false);
});

test('a phone copies and mails the sealed text', async ({ errors, page, phone }) => {
  // Put in place before openWalletTab loads the app, so that the file is there from the first
  // start on.
  phone.files.set('profile', PROFILE);
  await openWalletTab(page);
  const { keyId, walletId } = await createWallet(page);
  await lockKey(page, keyId);
  await pushPage(page, 'WalletExportPage', { walletId });
  await page.getByLabel('Set up a password').fill('sealed');
  await page.getByLabel('Repeat the password').fill('sealed');

  await page.getByRole('button', { name: 'Copy to clipboard' }).click();
  await answer(page, 'secret');
  await page.getByText('Copied to clipboard').waitFor();
  // Polled, as the clipboard belongs to the fixture and is no locator that would wait by itself.
  // The brace is how the sealed JSON text begins.
  await expect.poll(() => phone.clipboard).toMatch(/^{/);
  expect(open(phone.clipboard).key?.id).toBe(keyId);

  await test.step('unless its clipboard takes no more', async () => {
    phone.clipboardIsFull = true;
    await page.getByRole('button', { name: 'Copy to clipboard' }).click();
    await page.getByText('Failed to export').waitFor();
    await page.getByRole('button', { name: 'GOT IT' }).click();
    // toContain allows other errors beside this one, unlike the exact comparison in the download
    // test. The splice removes them all.
    expect(errors.splice(0)).toContain('[error] Could not export the wallet: Failed to export');
  });

  // The page has kept the password of the key.
  const send = page.getByRole('button', { name: 'Send by email' });
  await send.click();
  await expect.poll(() => phone.mail?.['subject']).toBe('Fernwick Wallet Backup: Savings');
  // A dot does not match a line break, so the match runs from a brace to the last brace on the
  // same line. The lookahead asks for a line break right after it but keeps it out of the text
  // given to open.
  const text = /\{.*\}(?=\n)/.exec(phone.mail!['body'])![0];
  expect(open(text).key?.id).toBe(keyId);

  // From here on the same button is expected to fill phone.shared instead of phone.mail. The title
  // also tells that the key was left out, with no space before the bracket.
  phone.mail = null;
  await page.getByRole('button', { name: 'Show advanced options' }).click();
  await page.getByRole('checkbox', { name: 'Do not include private key' }).click();
  await picture(page, 'wallet-settings-export-options');
  await send.click();
  await expect
    .poll(() => phone.shared['title'])
    .toBe('Fernwick Wallet Backup: Savings(No Private Key)');
});

test('a wallet is renamed and hidden on the home screen, and stays so', async ({ page }) => {
  await openWalletTab(page);
  const { walletId } = await createWallet(page);
  const lines = page.locator('page-home wallet-item-content');
  const settings = page.locator('page-wallet-settings');
  // A locator is resolved anew at each use, so this one serves for every settings page opened
  // below. Taking the last match picks the button of the page opened most recently when pages
  // beneath it have one too.
  const back = page.getByRole('button', { name: 'back' }).last();

  await pushPage(page, 'WalletSettingsPage', { walletId });
  await settings.getByText('Name').click();
  await expect(page.getByText('it was called "Savings"')).toBeVisible();
  await picture(page, 'wallet-settings-name');
  await page.getByLabel('Name').fill('');
  await expect(page.getByRole('button', { name: 'Save' })).toBeDisabled();
  // The tags must come out as plain characters wherever the name is shown. Were the name rendered
  // as markup, the text looked for below would lack them.
  await page.getByLabel('Name').fill('<b>Daily</b>');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(settings.getByText('<b>Daily</b>')).toBeVisible();
  await picture(page, 'wallet-settings', 1000);
  await settings.getByText('Hide Balance').click();
  await back.click();
  // The s flag lets the dot cross line breaks between the name and the asterisks that stand in for
  // the balance.
  await expect(lines).toHaveText(/<b>Daily<\/b>.*\*\*\*/s);

  await pushPage(page, 'WalletSettingsPage', { walletId });
  await settings.getByText('Hide Wallet').click();
  await back.click();
  await expect(lines).toHaveCount(0);

  // Loads the app again, so what follows reads stored settings and not those in memory. With its
  // only wallet hidden, the home page offers to create one.
  await openWalletTab(page);
  await expect(page.locator('page-home create-new-wallet')).toBeVisible();
  // A hidden wallet has no line to click, but its settings still open by id, and the same entry
  // brings it back. Its name and the hidden balance must have outlived the restart as well.
  await pushPage(page, 'WalletSettingsPage', { walletId });
  await settings.getByText('Hide Wallet').click();
  await back.click();
  await expect(lines).toHaveText(/<b>Daily<\/b>.*\*\*\*/s);
});

test('a phone asks for a finger before it shows secrets or goes without', async ({
  page,
  phone,
  errors,
}) => {
  phone.files.set('profile', PROFILE);
  await openWalletTab(page);
  const { keyId, walletId } = await createWallet(page);
  await pushPage(page, 'WalletSettingsPage', { walletId });
  const toggle = page.getByRole('switch', { name: 'Request Biometric Authentication' });
  await toggle.click();
  await expect(toggle).toBeChecked();
  await picture(page, 'wallet-settings-biometrics', 1000);
  // Switching the protection on needs no finger; only switching it off or showing a secret does.
  expect(phone.calls).not.toContain('BiometricAuthNative.internalAuthenticate');

  phone.finger = 'userCancel';
  await toggle.click();
  const refused = ['[error] Error with fingerprint: FINGERPRINT_CANCELLED'];
  // Polling sees new entries because the fixture's array stays the same object. The exact
  // comparison also rules out further errors, and only then is the array emptied.
  await expect.poll(() => errors).toEqual(refused);
  errors.splice(0);
  await expect(toggle).toBeChecked();

  // phone.finger is still 'userCancel', so the request made for the private key page is refused
  // too.
  phone.isSensorOpen = false;
  await pushPage(page, 'WalletSettingsPage', { walletId });
  await expect(toggle).toBeChecked();
  await pushPage(page, 'WalletGroupExtendedPrivateKeyPage', { keyId });
  const checks = () =>
    phone.calls.filter((call) => call === 'BiometricAuthNative.internalAuthenticate').length;
  // One call comes from the refused attempt to switch off and one from opening the private key
  // page. That page must not appear, as its check failed.
  await expect.poll(checks).toBe(2);
  await expect(page.locator('page-wallet-group-extended-private-key')).toHaveCount(0);

  // With no refusal set the check passes, and only now may the switch go off.
  phone.finger = undefined;
  await toggle.click();
  await expect(toggle).not.toBeChecked();
});

test('the addresses of a wallet are listed, and searched for funds', async ({ page, services }) => {
  await openWalletTab(page);
  const { keyId, walletId } = await createWallet(page, { coin: 'bch' });
  await skipBackup(page, keyId);
  // Each call of fund creates an address of its own, which gives two addresses with a balance,
  // 0.02 and 0.01 BCH, hence the total of 0.03 BCH expected below.
  for (const amount of ['2000000', '1000000']) await fund(page, services, walletId, amount);
  const app = await appOf(page);
  await app.evaluate(async ({ profile }, id) => {
    const wallet = profile.getWallet(id)!;
    // Each address is awaited before the next is asked for. The two funded ones come first, so
    // these six take the indexes 2 to 7, and xpub/0/7 is the newest.
    for (let i = 0; i < 6; i++) {
      await new Promise<void>((done) => wallet.createAddress({}, () => done()));
    }
  }, walletId);

  await pushPage(page, 'WalletAddressesPage', { walletId });
  const addresses = page.locator('page-wallet-addresses');
  // Both funded addresses are listed, but only five of the six unused ones. The page with all
  // addresses shows the sixth as well, which makes eight.
  await expect(addresses.getByText(/^bitcoincash:/)).toHaveCount(2 + 5);
  await expect(addresses.getByText('2 [0.03 BCH]')).toBeVisible();
  // The day on which the test runs is not known, so only the shape is matched: a month, a day with
  // its ordinal ending, a year and a comma.
  await expect(addresses.getByText(/^xpub\/0\/7 \w+ \d+(st|nd|rd|th) \d{4}, /)).toBeVisible();
  await picture(page, 'wallet-settings-addresses', 1700);

  await page.getByText('View all addresses').click();
  const all = page.locator('page-all-addresses');
  await expect(all.getByText(/^bitcoincash:/)).toHaveCount(2 + 6);
  await picture(page, 'wallet-settings-addresses-all');
  await all.getByRole('button', { name: 'Close' }).click();

  await page.getByRole('button', { name: 'Scan addresses for funds' }).click();
  await expect(page.locator('page-wallet-details')).toBeVisible();
  await expect(addresses).toHaveCount(0);
});

test('a long list of addresses grows as it is scrolled', async ({ page }) => {
  await openWalletTab(page);
  // The list is made up and handed straight to the modal, so no 230 addresses have to be created
  // at a service.
  const noBalance = Array.from({ length: 230 }, (_, i) => ({
    address: `address${i}`,
    path: `xpub/0/${i}`,
    createdOn: 1_551_794_820,
  }));
  const params = { noBalance, withBalance: [], coin: 'btc', walletName: 'Savings' } as const;
  await openModal(page, 'AllAddressesPage', params);
  const lines = page.locator('page-all-addresses .code');
  // Lines come in steps of 100, and scrolling to the last one brings the next step. The third step
  // has only 30 left, so the count ends at 230.
  for (const count of [100, 200, 230]) {
    await expect(lines).toHaveCount(count);
    await lines.last().scrollIntoViewIfNeeded();
  }
});

test('a phone mails the addresses of a wallet', async ({ page, phone }) => {
  phone.files.set('profile', PROFILE);
  await openWalletTab(page);
  // createdOn is in seconds since the Unix epoch, while the mail gives it as an ISO time in UTC.
  // The second address has none, so its line ends with the space after the path.
  await openModal(page, 'AllAddressesPage', {
    noBalance: [{ address: 'A', path: 'xpub/0/5', createdOn: 1_551_794_820 }],
    withBalance: [{ address: 'B', path: 'xpub/0/4', amount: 1 }],
    coin: 'btc',
    walletName: 'Savings',
  });
  await page.getByRole('button', { name: 'Send addresses by email' }).click();
  await expect
    .poll(() => phone.mail)
    .toEqual({
      subject: 'Fernwick Addresses',
      body: [
        'Fernwick Wallet "Savings" Addresses',
        '  Only Main Addresses are  shown.',
        '',
        '',
        '* A xpub/0/5 2019-03-05T14:07:00.000Z',
        '* B xpub/0/4 ',
      ].join('\n'),
    });
});

test('a history is saved as it is shown, and read anew', async ({ page, services, errors }) => {
  await openWalletTab(page);
  const empty = await createWallet(page);
  const fault = { path: '/getTxHistory', status: 400, body: { code: 'UPGRADE_NEEDED' } };
  // Makes the service refuse requests for the history until an empty list is sent. Without that
  // reset the page would fail again on its second opening.
  await control(services, '/faults', [fault]);
  await pushPage(page, 'WalletTransactionHistoryPage', { walletId: empty.walletId });
  await expect(page.getByRole('button', { name: 'Please upgrade the app' })).toBeDisabled();
  await picture(page, 'wallet-settings-history-failed');
  await page.getByRole('button', { name: 'back' }).last().click();
  await control(services, '/faults', []);
  errors.splice(0); // Of the browser, about the answers.
  await pushPage(page, 'WalletTransactionHistoryPage', { walletId: empty.walletId });
  await expect(page.getByRole('button', { name: 'No transactions' })).toBeDisabled();
  await picture(page, 'wallet-settings-history-none');
  await page.getByRole('button', { name: 'back' }).last().click();

  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  for (const amount of ['2000000', '1000000']) await fund(page, services, walletId, amount);
  await pushPage(page, 'WalletTransactionHistoryPage', { walletId });
  const save = page.getByRole('button', { name: 'Export to file' });
  await expect(save).toBeEnabled();
  await picture(page, 'wallet-settings-history');
  const download = page.waitForEvent('download');
  await save.click();
  const file = await download;
  expect(file.suggestedFilename()).toBe('Fernwick-Savings.csv');
  const lines = (await readFile(await file.path(), 'utf8')).split('\r\n');
  // The first piece is the header and the last is the empty string after the final line break, so
  // both are cut off. Of four pieces, for instance, the two in the middle remain. The fourth
  // column holds the amount.
  const amounts = lines.slice(1, -1).map((line) => Number(line.split(',')[3]));
  // toSorted works on a copy, so amounts keeps the order of the file, which the rows are compared
  // with further down.
  expect(amounts.toSorted()).toEqual([0.01, 0.02]);

  await page.getByRole('button', { name: 'Clear cache' }).click();
  const rows = page.locator('page-wallet-details history-row');
  // An array demands exactly as many rows, in the same order as in the file. The word boundary
  // keeps 0.01 from matching inside 10.01.
  await expect(rows).toHaveText(amounts.map((amount) => new RegExp(`\\b${amount}`)));
});

test('a wallet without a key is deleted for good', async ({ page }) => {
  // An init script runs at every load of the page, so the old entry is there before the app
  // starts.
  await page.addInitScript(() => localStorage.setItem('profileOld', '{"credentials":[]}'));
  await openWalletTab(page);
  const { keyId, walletId } = await createWallet(page);
  // The wallet is imported again from its credentials alone, and its id still serves to open the
  // settings.
  await forgetKey(page, keyId);
  const lines = page.locator('page-home wallet-item-content');
  await expect(lines).toHaveCount(1);

  await pushPage(page, 'WalletSettingsPage', { walletId });
  const toDeletion = page.locator('page-wallet-settings').getByText('Delete');
  await toDeletion.waitFor();
  await picture(page, 'wallet-settings-without-key', 1000);
  await toDeletion.click();
  const remove = page.locator('page-wallet-delete').getByRole('button', { name: 'Delete' });
  await remove.waitFor();
  await picture(page, 'wallet-settings-delete');
  await remove.click();
  // Cancelling must keep both the wallet and the page, or the button could not be clicked again.
  await page.getByRole('button', { name: 'Cancel' }).click();
  await remove.click();
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
  await expect(page.locator('page-wallet-settings')).toHaveCount(0);
  await expect(lines).toHaveCount(0);
  const app = await appOf(page);
  // Has to be asked before the next openWalletTab, because the init script would write the old
  // entry again at that load.
  expect(await app.evaluate(({ profile }) => profile.getProfileLegacy())).toBeUndefined();

  await openWalletTab(page);
  await expect(page.locator('page-home create-new-wallet')).toBeVisible();
});

test('a deletion leaves the payment open that a link has opened meanwhile', async ({ page }) => {
  await openWalletTab(page);
  const { keyId, walletId } = await createWallet(page);
  await pushPage(page, 'WalletDeletePage', { keyId, walletId });
  const deletion = page.locator('page-wallet-delete');
  await deletion.getByRole('button', { name: 'Delete' }).click();
  // The end of the deletion is deliberately not awaited, so that the payment page is pushed while
  // it may still be running. When the deletion page then goes, it must not take the page above it
  // along.
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
  const toAddress = '1BoatSLRHtKNngkdXEeobR76b53LETtpyT';
  await pushPage(page, 'AmountPage', { coin: 'btc', toAddress });
  await expect(deletion).toHaveCount(0);
  await expect(page.locator('page-amount')).toBeVisible();
});

test('a wallet service that does not answer is left again', async ({ page, errors }) => {
  await openWalletTab(page);
  const { walletId } = await createWallet(page);
  const setService = async (url: string) => {
    await pushPage(page, 'WalletServiceUrlPage', { walletId });
    await page.getByLabel('Wallet Service URL').fill(url);
    await picture(page, 'wallet-settings-service');
    // Saving reloads the app, so the wait has to stand before the click. The reload also ends
    // earlier handles, which is why askService calls appOf each time.
    const restart = page.waitForEvent('domcontentloaded');
    await page.getByRole('button', { name: 'Save' }).click();
    await restart;
    await page.getByRole('tab', { name: 'Wallet' }).click();
    await expect(page.locator('page-home wallet-item-content')).toHaveText(/Savings/);
  };
  // Gives the error message, or undefined if the service has answered, so one function serves for
  // both outcomes.
  const askService = async () =>
    (await appOf(page)).evaluate(
      ({ profile }, id) =>
        new Promise((resolve) =>
          profile.getWallet(id)!.getStatus({}, (error) => resolve(error?.message)),
        ),
      walletId,
    );
  // Neither value leads to a service, yet the app must start and list the wallet, or the setting
  // could not be changed back. The wording of the error is left open.
  for (const url of [' ', 'http://127.0.0.1:9/tws/api']) {
    await setService(url);
    expect(await askService()).toBeTruthy();
  }
  await setService('prod');
  errors.splice(0); // Of the browser, which could not reach the service.
  expect(await askService()).toBeUndefined();
  const app = await appOf(page);
  const searched = await app.evaluate(({ profile }) =>
    profile.getWalletsToSearch().map(({ id }) => id),
  );
  expect(searched).toEqual([walletId]);
});

test('a wallet is duplicated with its keys and their password', async ({ page, errors }) => {
  await openWalletTab(page);
  // An account other than the first makes the comparison of root paths below meaningful, as a copy
  // made with the default account would differ.
  const { keyId, walletId } = await createWallet(page, { account: 1 });
  await skipBackup(page, keyId);
  await lockKey(page, keyId);
  const duplicate = page.getByRole('button', { name: 'Duplicate to BCH' });

  await pushPage(page, 'WalletDuplicatePage', { walletId });
  await duplicate.waitFor();
  await picture(page, 'wallet-settings-duplicate');
  await duplicate.click();
  await answer(page, 'guess');
  await page.getByText('Could not duplicate: Wrong password').waitFor();
  await page.getByRole('button', { name: 'OK' }).click();
  // Also while the wallet is being refreshed.
  const app = await appOf(page);
  // Set up before the event that triggers the refresh, so the answer is held while the duplication
  // runs. It is let through only after the page has closed.
  const letStatusCome = await holdAnswer(page, /getStatus/);
  await app.evaluate(
    ({ events }, walletId) => events.publish('Local/WalletFocus', { walletId, force: true }),
    walletId,
  );
  await duplicate.click();
  await answer(page, 'secret');
  await expect(duplicate).toHaveCount(0);
  await letStatusCome();
  // The browser reports that the service had no such wallet.
  expect(errors.splice(0)).toEqual([expect.stringContaining('401')]);

  const [source, copy] = await app.evaluate(({ keys, profile }) =>
    profile.getWallets().map(({ coin, name, credentials, keyId }) => {
      const { xPubKey, rootPath } = credentials;
      // Reading the key with 'secret' works only if that password fits, so this covers the copy's
      // password too. Plain fields are returned, as the result has to leave the browser.
      return { coin, name, keys: { xPubKey, rootPath, ...keys.get(keyId, 'secret') }, keyId };
    }),
  );
  expect(copy).toMatchObject({ coin: 'bch', name: 'Savings [BCH duplicate]' });
  // Every field of the copy's keys must be found in the source with the same value, the extended
  // public key and root path included.
  expect(source.keys).toMatchObject(copy.keys);
  const locked = (id: string) => app.evaluate(({ keys }, id) => keys.isPrivKeyEncrypted(id), id);
  expect(await locked(copy.keyId)).toBe(true);
  expect(await locked(source.keyId)).toBe(true);

  await pushPage(page, 'WalletDuplicatePage', { walletId });
  await page.getByText('Already duplicated').waitFor();
  await expect(duplicate).toBeDisabled();
});

test('a shared wallet is duplicated with its members', async ({ page, services, errors }) => {
  await openWalletTab(page);
  // No other test may have the phrase, as they share the wallet service.
  const mnemonic =
    'letter advice cage absurd amount doctor acoustic avoid letter advice cage above';
  const ours = await createWallet(page, { mnemonic, useLegacyPurpose: true, n: 2 });
  await skipBackup(page, ours.keyId);
  const app = await appOf(page);
  // Asks the service for each wallet anew, and keeps the order in which the app lists them, so
  // that source and copy can be told apart by position.
  const fetchWallets = () =>
    app.evaluate(({ profile }) =>
      Promise.all(
        profile
          .getWallets()
          .map(
            (wallet) =>
              new Promise<Status['wallet']>((resolve) =>
                wallet.getStatus({}, (_, status) => resolve(status.wallet)),
              ),
          ),
      ),
    );
  const [{ secret }] = await fetchWallets();
  await new Person({ addresses: services }, 'btc', 2).join(secret!, 'Bob');
  // The answer is not used; the app just asks for the wallet once more now that Bob has taken the
  // second of its two places.
  await fetchWallets();

  await pushPage(page, 'WalletDuplicatePage', { walletId: ours.walletId });
  await page.getByRole('button', { name: 'Duplicate to BCH' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'No' }).click();
  await page.getByRole('button', { name: "I'm sure" }).click();
  await expect(page.locator('page-wallet-duplicate')).toHaveCount(0);
  errors.splice(0); // Of the browser: the service had no such wallet.
  const [source, copy] = await fetchWallets();
  expect(copy.status).toBe('complete');
  // Names are compared in order, so the copy must list the same members in the same places. The
  // status 'complete' shows that no one has to join again.
  expect(copy.velkers.map(({ name }) => name)).toEqual(source.velkers.map(({ name }) => name));
});
