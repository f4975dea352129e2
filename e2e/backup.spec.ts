/*
 * Leads keys through their backup: the words are shown, have to be tapped in their order, and only
 * then does the key count as backed up. `writeDown` walks through the words and returns them,
 * `tapWords` answers with them, and `finish` confirms. The page shows one side of this; the other,
 * whether a backup is still needed, is read from the profile inside the running app.
 */
import { expect } from '@playwright/test';
import { picture } from './picture';
import { finish, tapWords, writeDown } from './recovery-phrase';
import { test } from './test';
import { appOf, createWallet, openWalletTab, pushPage } from './wallets';

/** Three of its words come twice. */
const PHRASE = 'legal winner thank year wave sausage worth useful legal winner thank yellow'.split(
  ' ',
);

test.beforeEach(async ({ page }) => {
  await openWalletTab(page);
});

test('a recovery phrase is written down, and proven by tapping its words', async ({ page }) => {
  const { keyId, walletId } = await createWallet(page, { mnemonic: PHRASE.join(' ') });
  // Gets hold of the app anew at each call, because a handle from before the reload at the end of
  // the test would no longer work.
  const needsBackup = async () =>
    (await appOf(page)).evaluate(({ profile }, id) => profile.getWallet(id)?.needsBackup, walletId);
  expect(await needsBackup()).toBe(true);

  await pushPage(page, 'BackupKeyPage', { keyId });
  expect(await writeDown(page)).toEqual(PHRASE);

  await test.step('the wrong order starts over, where a screen reader goes on', async () => {
    const task = page.getByText('Tap each word');
    // Sorted, the phrase starts with "legal legal" instead of "legal winner", so the order is
    // wrong from the second word on. `toSorted` gives a copy and leaves PHRASE as it is for the
    // later steps.
    await tapWords(page, PHRASE.toSorted());
    await page.getByRole('button', { name: 'Clear' }).click();
    await expect(task).toBeFocused();
    await tapWords(page, PHRASE.toSorted());
    await page.getByRole('button', { name: 'Confirm' }).click();
    await page.getByRole('button', { name: 'START OVER' }).click();
    await expect(task).toBeFocused();
    expect(await needsBackup()).toBe(true);
  });

  await test.step('back takes the words back first, and then leaves', async () => {
    const back = page.locator('page-backup-game').getByRole('button', { name: 'Back' });
    // With two words tapped, the first Back gives both free again, so no button is disabled, and
    // stays on the page. The second one leaves it, which is why the words have to be walked
    // through again afterwards.
    await tapWords(page, PHRASE.slice(0, 2));
    const focused = page.locator('.words').getByRole('button').and(page.locator(':focus'));
    // A tapped word is disabled and would lose the focus, so the focus has to be on a word that
    // can still be tapped.
    await expect(focused).toBeEnabled();
    await picture(page, 'backup-order');
    await back.click();
    await expect(page.locator('page-backup-game ion-button[disabled]')).toHaveCount(0);
    await back.click();
    await writeDown(page);
  });

  await tapWords(page, PHRASE);
  await finish(page);
  await expect(page.locator('page-backup-game, page-backup-key')).toHaveCount(0);
  expect(await needsBackup()).toBe(false);
  // Once the pages are closed, no word of the phrase may linger in the document.
  expect(await page.content()).not.toContain('sausage');

  await page.reload();
  await page.getByRole('tab', { name: 'Wallet' }).click();
  // Polled, as the profile may still be loading after the reload. Until then the answer is
  // undefined, which does not pass for false.
  await expect.poll(needsBackup).toBe(false);
});

test('a phrase with a passphrase needs that too, and the password of its key', async ({ page }) => {
  const opts = { mnemonic: PHRASE.join(' '), passphrase: 'TREZOR' };
  const { keyId } = await createWallet(page, opts);
  const app = await appOf(page);
  // Encrypted before the page is opened, so that the page has to ask for the password before it
  // can show any words.
  await app.evaluate(({ keys }, id) => keys.getKey(id)!.encrypt('secret'), keyId);

  await pushPage(page, 'BackupKeyPage', { keyId });
  const answer = async (password: string) => {
    await page.getByRole('alertdialog').getByRole('textbox').fill(password);
    await page.getByRole('button', { name: 'Ok', exact: true }).click();
  };
  await answer('guess');
  await expect(page.getByText('Wrong password')).toBeVisible();
  await page.getByRole('button', { name: 'GOT IT' }).click();
  await expect(page.locator('page-backup-key')).toHaveCount(0);

  await pushPage(page, 'BackupKeyPage', { keyId });
  await answer('secret');
  await writeDown(page);
  const passphrase = page.getByRole('textbox', { name: 'Password' });
  const confirm = page.getByRole('button', { name: 'Confirm' });
  await tapWords(page, PHRASE);
  await expect(page.getByText('please type your password')).toBeFocused();
  await expect(confirm).toBeDisabled();
  await picture(page, 'backup-passphrase');
  // Differs from the real passphrase in its capitals only, and that must be enough to start over.
  await passphrase.fill('trezor');
  await confirm.click();
  await page.getByRole('button', { name: 'START OVER' }).click();

  // Starting over drops the tapped words too, so they are needed again before the right passphrase
  // counts.
  await tapWords(page, PHRASE);
  await passphrase.fill('TREZOR');
  await finish(page);
});

test('a shared wallet that needs a file as well is named before its key counts as backed up', async ({
  page,
}) => {
  const { keyId } = await createWallet(page);
  // Built on the key that was just made, so one recovery phrase stands for both wallets, and the
  // state of the group covers both.
  const { walletId } = await createWallet(page, { name: 'Family', m: 2, n: 2, keyId });
  const app = await appOf(page);
  await app.evaluate(({ profile }, id) => {
    // Its request key is another one then, as that of some early wallets is.
    profile.getWallet(id)!.credentials.rootPath = "m/48'/0'/9'";
  }, walletId);
  const needsBackup = () =>
    app.evaluate(({ profile }, id) => profile.getWalletGroup(id)?.needsBackup, keyId);

  await pushPage(page, 'BackupKeyPage', { keyId });
  await tapWords(page, await writeDown(page));
  await page.getByRole('button', { name: 'Confirm' }).click();
  await expect(page.getByText('does not bring the shared wallet "Family" back')).toBeVisible();
  // Right words alone do not settle it: the key stays marked until the notice about the shared
  // wallet has been dismissed.
  expect(await needsBackup()).toBe(true);
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
  await expect(page.getByText('Your recovery phrase is verified')).toBeVisible();
  expect(await needsBackup()).toBe(false);
});

test('a key without a recovery phrase is told to be exported', async ({ page }) => {
  const extendedPrivateKey =
    'xprv9s21ZrQH143K3h3fDYiay8mocZ3afhfULfb5GX8kCBdno77K4HiA15Tg23wpbeF1pLfs1c5SPmYHrEpTuuRhxMwvKDwqdKiGJS9XFKzUsAF';
  // A key made from an extended private key has no words to show, so the page gives way to a
  // message.
  const { keyId } = await createWallet(page, { extendedPrivateKey });
  await pushPage(page, 'BackupKeyPage', { keyId });
  await expect(page.getByText('Wallet recovery phrase not available')).toBeVisible();
  await expect(page.locator('page-backup-key')).toHaveCount(0);
});
