/*
 * Checks in the browser what can be done with a key: giving it a password, exporting it, ordering
 * its wallets, deleting it and bringing it back. Each test starts on the wallet tab with the home
 * page visible and makes its own key. Pages are pushed directly by name, and prompts and sheets go
 * through two helpers that also wait until the dialog is gone, so that the next step can't hit the
 * old one. Some steps replace methods of the running app to make storage fail, and reloads show
 * what was really written down.
 */
import { type Page, expect } from '@playwright/test';
import { readExportCode } from '../src/models/export-code';
import { picture } from './picture';
import { readQr } from './read-qr';
import { test } from './test';
import { appOf, createWallet, openWalletTab, pushPage, skipBackup } from './wallets';

const XPRIV =
  'xprv9s21ZrQH143K3GJpoapnV8SFfukcVBSfeCficPSGfubmSFDxo1kuHnLisriDvSnRRuL2Qrg5ggqHKNVpxR86QEC8w35uxmGoggxtQTPvfUu';

const settings = (page: Page) => page.locator('page-wallet-group-settings');
const toggle = (page: Page) =>
  settings(page).getByRole('switch', { name: 'Request Encrypt Password' });

test.beforeEach(async ({ page }) => {
  await openWalletTab(page);
  await expect(page.locator('page-home')).toBeVisible();
});

/**
 * The dialog is picked by its question, which keeps two prompts in a row apart. An empty password
 * leaves the text field alone, and this also serves dialogs that have no field. The final wait
 * matters because the next dialog may look the same.
 */
async function answer(page: Page, question: string, password = '', button = 'Ok'): Promise<void> {
  const dialog = page.getByRole('alertdialog').filter({ hasText: question });
  if (password) await dialog.getByRole('textbox').fill(password);
  await dialog.getByRole('button', { name: button }).click();
  await expect(dialog).toHaveCount(0);
}

async function expectSheet(page: Page, title: string, text: string): Promise<void> {
  const sheet = page.locator('info-sheet');
  await expect(sheet).toContainText(title);
  await expect(sheet).toContainText(text);
  await sheet.getByRole('button', { name: 'GOT IT' }).click();
  await expect(sheet).toHaveCount(0);
}

/** The names of all that is stored. */
function storedNames(page: Page): Promise<string[]> {
  return page.evaluate(async () => {
    const request = indexedDB.open('fernwick');
    // The handler can be set after the request was made, since IndexedDB reports success in a
    // later task, never during the call itself.
    await new Promise((resolve) => (request.onsuccess = resolve));
    const names = request.result.transaction('values').objectStore('values').getAllKeys();
    await new Promise((resolve) => (names.onsuccess = resolve));
    // The connection is closed again so that it can't hold up the app if that wants to upgrade or
    // delete the database.
    request.result.close();
    // Names are gathered from both stores, the database and localStorage, so a leftover in either
    // one is found.
    return [...(names.result as string[]), ...Object.keys(localStorage)];
  });
}

test('a key gets a password, and gives it up for the right one only', async ({ errors, page }) => {
  const { keyId } = await createWallet(page);
  await pushPage(page, 'WalletGroupSettingsPage', { keyId });
  // Until the backup is dealt with, the key can neither get a password nor be exported. Skipping
  // the backup below unlocks the switch on the page that is already open.
  await expect(toggle(page)).toBeDisabled();
  await expect(settings(page)).not.toContainText('Export Key');
  await skipBackup(page, keyId);
  await expect(toggle(page)).toBeEnabled();

  await test.step('it is typed twice', async () => {
    await toggle(page).click();
    await answer(page, 'Enter a new encrypt password', 'secret');
    // The second entry differs on purpose: a typing error must leave the key without a password
    // and the switch off.
    await answer(page, 'Confirm your new encrypt password', 'secert');
    await expectSheet(page, 'Could not encrypt wallet', 'Password mismatch');
    await expect(toggle(page)).not.toBeChecked();
    await toggle(page).click();
    // Cancelling is reported as well, as "No password", and the switch has to return to off.
    await answer(page, 'Enter a new encrypt password', '', 'Cancel');
    await expectSheet(page, 'Could not encrypt wallet', 'No password');
    await toggle(page).click();
    await answer(page, 'Enter a new encrypt password', 'secret');
    await answer(page, 'Confirm your new encrypt password', 'secret');
    await expect(toggle(page)).toBeChecked();
    await picture(page, 'key-settings-password', 1500);
  });

  await test.step('the switch stays as the key is, however soon a change is refused', async () => {
    const app = await appOf(page);
    await app.evaluate(({ profile }) => {
      // The replacement lies on the object itself and covers the method of its class. On its first
      // call it deletes itself, so exactly one attempt fails and later ones run the real code. The
      // cast to Partial is there because TypeScript lets delete act on optional members only.
      profile.removeProfileLegacy = () => {
        delete (profile as Partial<typeof profile>).removeProfileLegacy;
        return Promise.reject(new Error('The disk is full'));
      };
    });
    // The refusal is reported without a password having been typed, so it can come very soon after
    // the click. The switch must still show the key as protected.
    await toggle(page).click();
    await expectSheet(page, 'Could not decrypt wallet', 'The disk is full');
    await expect(toggle(page)).toBeChecked();
  });

  await test.step('secrets ask for it from then on, also after a restart', async () => {
    // A reload throws away what the app held in memory, so the password prompts below must follow
    // from what was stored.
    await page.reload();
    await page.getByRole('tab', { name: 'Wallet' }).click();
    await expect(page.getByText('Savings')).toBeVisible();
    await pushPage(page, 'WalletGroupSettingsPage', { keyId });
    await settings(page).getByText('Extended Private Key').click();
    await answer(page, 'Enter encrypt password', 'guess');
    await expectSheet(page, 'Could not decrypt wallet', 'Wrong password');
    // A wrong password must not merely show a sheet: the page with the secret mustn't open either.
    // The failure is also logged, and is taken out of the list here.
    await expect(page.locator('page-wallet-group-extended-private-key')).toHaveCount(0);
    expect(errors.splice(0)).toEqual(['[error] Could not get keys: Wrong password']);
    await settings(page).getByText('Export Key').click();
    // Cancelling the prompt leaves the export page closed, just as a wrong password does for the
    // other page.
    await answer(page, 'Enter encrypt password', '', 'Cancel');
    await expect(page.locator('page-wallet-group-qr-export')).toHaveCount(0);
  });

  // Taking the password away needs the password. A wrong guess leaves the switch on, and the right
  // one turns it off.
  await toggle(page).click();
  await answer(page, 'Enter encrypt password', 'guess');
  await expectSheet(page, 'Could not decrypt wallet', 'Wrong password');
  await expect(toggle(page)).toBeChecked();
  await toggle(page).click();
  await answer(page, 'Enter encrypt password', 'secret');
  await expect(toggle(page)).not.toBeChecked();
});

test('the extended private key is copied, but never shown', async ({ context, page }) => {
  // Reading the clipboard back from within the page needs this permission, otherwise the browser
  // would refuse or ask.
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const { keyId } = await createWallet(page);
  await pushPage(page, 'WalletGroupExtendedPrivateKeyPage', { keyId });
  const copy = page.getByRole('button', { name: 'Copy to clipboard' });
  await copy.waitFor();
  await picture(page, 'key-extended');
  await copy.click();
  await expect(page.getByText('Copied to Clipboard')).toBeVisible();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(/^xprv/);
  // The markup of the whole document is searched, so the key would also be found in an element
  // that is merely hidden.
  expect(await page.content()).not.toContain('xprv');
  await page.getByRole('button', { name: 'GOT IT' }).click();

  await test.step('it is all that a key made from one can hand on', async () => {
    // Recovery words can't be worked out from an extended private key. Such a key can therefore
    // hand on the extended key, but has no export to offer.
    const { keyId } = await createWallet(page, { extendedPrivateKey: XPRIV });
    await pushPage(page, 'WalletGroupSettingsPage', { keyId });
    await expect(settings(page)).toContainText('Extended Private Key');
    await expect(settings(page)).not.toContainText('Export Key');
  });
});

test('wallets keep the order that the user gave them', async ({ page }) => {
  const { keyId } = await createWallet(page, { name: 'One' });
  // Passing the keyId puts the wallet under the existing key. Without it there would be no common
  // list to reorder.
  await createWallet(page, { name: 'Two', coin: 'nvx', keyId });
  await createWallet(page, { name: 'Three', coin: 'eth', keyId });
  const names = async (lines: string) =>
    (await settings(page).locator(lines).allInnerTexts()).map((text) => text.trim());
  await pushPage(page, 'WalletGroupSettingsPage', { keyId });
  await expect(settings(page)).toContainText('This key contains 3 wallets.');
  await picture(page, 'key-settings', 1500);

  await settings(page).getByRole('button', { name: 'Help' }).click();
  await expect(page.getByText('Your funds, on your device')).toBeVisible();
  await expect(page.getByText('The "Key" to your funds')).toBeAttached();
  await page.keyboard.press('Escape');
  await expect(page.locator('page-wallet-group-onboarding')).toHaveCount(0);

  await settings(page).getByRole('button', { name: 'Reorder' }).click();
  // Row 2 is "Three", the last one, and row 0 is the top. Both boxes are measured before the drag
  // begins, because rows shift once it is under way.
  const [handle, target] = await Promise.all(
    [2, 0].map((line) => settings(page).locator('ion-reorder').nth(line).boundingBox()),
  );
  await page.mouse.move(handle!.x + 10, handle!.y + 10);
  await page.mouse.down();
  // A first short pull of 30 pixels in small steps lets the drag be recognised before the pointer
  // travels on to the top row. A single jump might not count as a drag.
  await page.mouse.move(handle!.x + 10, handle!.y - 20, { steps: 5 });
  await page.mouse.move(target!.x + 10, target!.y, { steps: 5 });
  await page.mouse.up();
  await expect.poll(() => names('ion-reorder-group ion-label')).toEqual(['Three', 'One', 'Two']);
  // The handle also works by keyboard. From Three, One, Two, one press moves "Two" above "One".
  await settings(page).getByRole('slider', { name: 'Two' }).press('ArrowUp');
  await expect.poll(() => names('ion-reorder-group ion-label')).toEqual(['Three', 'Two', 'One']);
  // No element is named this time: the key goes to whatever has the focus. The row can move up
  // again only if its handle kept the focus through the first move, which gives Two, Three, One.
  await page.keyboard.press('ArrowUp');
  await expect.poll(() => names('ion-reorder-group ion-label')).toEqual(['Two', 'Three', 'One']);
  await picture(page, 'key-settings-reorder');
  await settings(page).getByRole('button', { name: 'Done' }).click();

  await page.reload();
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await expect(page.getByText('Three')).toBeVisible();
  await pushPage(page, 'WalletGroupSettingsPage', { keyId });
  // Outside the reorder mode the names stand in another list, hence the other selector. The order
  // has to be the one saved before the reload.
  await expect.poll(() => names('img + ion-label')).toEqual(['Two', 'Three', 'One']);
});

test('a key goes with all its wallets, and comes back by its code', async ({ errors, page }) => {
  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  const hidden = await createWallet(page, { name: 'Hidden', coin: 'nvx', keyId });
  const app = await appOf(page);
  // The second wallet is hidden so that the test can tell whether deletion and import also reach
  // wallets that the user doesn't see.
  await app.evaluate(({ profile }, id) => profile.toggleHideWalletFlag(id), hidden.walletId);

  await pushPage(page, 'WalletGroupQrExportPage', { keyId });
  // The code is read from the picture of the QR code and parsed by the app's own reader. Its data
  // is used at the end to bring the key back.
  const code = readExportCode(await readQr(page.locator('page-wallet-group-qr-export qr-code')));
  expect(code).toMatchObject({ type: '1', hasPassphrase: false });
  await picture(page, 'key-export');

  await pushPage(page, 'WalletGroupDeletePage', { keyId });
  const button = page.locator('page-wallet-group-delete').getByRole('button', { name: 'Delete' });
  await button.waitFor();
  await picture(page, 'key-delete');
  const remove = async () => {
    await button.click();
    await answer(page, 'Are you sure you want to delete');
  };
  await test.step('a full disk is told, and the next try goes through', async () => {
    /** Before the profile is written, or only before the keys are. */
    const fillDisk = (before?: 'profile' | 'keys') =>
      app.evaluate(({ keys, persistence, profile }, before) => {
        const full = () => Promise.reject(new Error('The disk is full'));
        delete (profile as Partial<typeof profile>).deleteWalletGroup;
        delete (keys as Partial<typeof keys>).storeKeysIfDirty;
        if (before === 'keys') keys.storeKeysIfDirty = full;
        if (before !== 'profile') return;
        // The method is bound before it gets replaced. Looked up later, the name would lead to the
        // wrapper, which would then call itself without end.
        const deleteWalletGroup = profile.deleteWalletGroup.bind(profile);
        profile.deleteWalletGroup = async (...args) => {
          // Only for the deletion: new wallets are still being checked, which is written down, too.
          persistence.storeProfile = full;
          try {
            await deleteWalletGroup(...args);
          } finally {
            // Lifted even though the deletion fails, or every later save of the profile would fail
            // too.
            delete (persistence as Partial<typeof persistence>).storeProfile;
          }
        };
      }, before);
    // The first round fails before anything is written, the second after the profile but before
    // the keys. The try after the loop has to cope with a deletion that was left halfway.
    for (const step of ['profile', 'keys'] as const) {
      await fillDisk(step);
      await remove();
      await answer(page, 'The disk is full');
    }
    await fillDisk();
    await remove();
    // Three tries leave a single entry: the failed save of the profile is logged, while the failed
    // save of the keys is told in the dialog alone.
    expect(errors.splice(0)).toEqual(['[error] Could not save the profile: The disk is full']);
  });
  await expect(page.locator('ion-loading')).toHaveCount(0);
  // The page stays for a moment, with nothing left to delete.
  await page
    .locator('page-wallet-group-delete ion-content ion-button')
    .evaluateAll((buttons: HTMLElement[]) => buttons.forEach((button) => button.click()));
  await expect(page.locator('page-wallet-group-delete')).toHaveCount(0);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await page.reload();
  await page.getByRole('tab', { name: 'Wallet' }).click();
  // The reload has ended the page that the earlier handle belonged to, so a new one is needed.
  const restarted = await appOf(page);
  const left = () =>
    restarted.evaluate(({ keys, profile }) => [keys.keys.length, profile.wallet.size]);
  await expect.poll(left).toEqual([0, 0]);
  const ids = [keyId, walletId, hidden.walletId];
  // Entries that belong to a key or wallet are recognised by the id at the end of their names.
  const names = (await storedNames(page)).filter((name) => ids.some((id) => name.endsWith(id)));
  // How it was hidden and what it held, should it come back.
  expect(names.filter((name) => !/^(balanceCache|hideWallet)-/.test(name))).toEqual([]);

  // Not awaited yet: the import stops at the two questions below, and waiting for it here would
  // keep them from ever being answered.
  const importing = restarted.evaluate(
    async ({ profile }, words) => (await profile.importMnemonic(words)).map(({ id }) => id).sort(),
    code!.data,
  );
  await answer(page, 'protect this wallet with a password', '', 'No');
  await answer(page, 'Are you sure?', '', "I'm sure");
  // The ids are compared in sorted order, as the import may return the wallets in any. Both come
  // back with the ids they had, the hidden one included.
  expect(await importing).toEqual([walletId, hidden.walletId].sort());
});
