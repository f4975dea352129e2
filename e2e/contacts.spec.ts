/*
 * Runs the address book from the first contact to its removal, and checks which addresses the form
 * lets through. `openBook` leads to the list and `fill` completes and sends the form, after which
 * a test looks at the list or at the message that stopped it. One Bitcoin address serves for two
 * coins here, so it is the coin, shown as a prefix, that tells such entries apart. Scanned codes
 * are handed to the form as events inside the app, since the browser has no camera.
 */
import { type Page, expect } from '@playwright/test';
import type { AmountPage } from '../src/pages/send/amount/amount.page';
import { picture } from './picture';
import { test } from './test';
import { appOf, createWallet, openWalletTab, pushPage } from './wallets';

const btc = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';
const bch = 'qqyx49mu0kkn9ftfj6hje6g2wfer34yfnq5tahq3q6';
const eth = '0x9858EfFD232B4033E47d90003D41EC34EcaEda94';

test('keeps contacts, finds them and pays them', async ({ page }) => {
  await openBook(page);
  await createWallet(page);
  const contacts = page.locator('page-addressbook ion-item h2');
  const first = page.getByRole('button', { name: 'Add Contact' });
  await first.waitFor();
  await picture(page, 'contacts-none');
  await first.click();
  await page.getByLabel('Name').waitFor();
  await picture(page, 'contacts-new');
  await fill(page, 'Natalia', 'ETH', eth);
  await expect(contacts).toHaveText(['Natalia']);
  for (const [name, coin] of [
    ['Bob', 'BTC'],
    ['alice', 'NVX'],
  ]) {
    await page.getByRole('button', { name: 'Add', exact: true }).click();
    await fill(page, name, coin, btc);
  }
  // The order ignores capitals. By plain character codes "Bob" would come before "alice".
  await expect(contacts).toHaveText(['alice', 'Bob', 'Natalia']);
  await picture(page, 'contacts');
  const search = page.getByPlaceholder('Search a contact');
  await search.fill('ALI');
  // Capitals do not matter, and the text may stand inside a name: "ALI" is found in "alice" and in
  // "Natalia".
  await expect(contacts).toHaveText(['alice', 'Natalia']);
  // A blank counts as no search at all, so all three contacts are back.
  await search.fill(' ');
  await expect(contacts).toHaveCount(3);
  await page.getByRole('button', { name: 'Clear' }).click();
  await expect(search).toHaveValue('');
  await search.fill('bob');
  await expect(contacts).toHaveText(['Bob']);

  await contacts.getByText('Bob').click();
  const contact = page.locator('page-addressbook-view');
  await expect(contact.locator('ion-note')).toHaveText(['Bob', 'BTC', 'livenet']);
  await picture(page, 'contacts-one');
  await contact.getByText(`bitcoin:${btc}`).click();
  await page.getByRole('button', { name: 'GOT IT' }).click();
  await contact.getByRole('button', { name: 'Send Money' }).click();
  const amount = page.locator('page-amount');
  await amount.waitFor();
  // Reads the values from the Angular component of the page, as not all of them need be visible.
  // They are signals, so each is called to get its value.
  const params = await amount.evaluate((element) => {
    const { toAddress, coin, network, name } = ng.getComponent<AmountPage>(element);
    return [toAddress(), coin(), network(), name()];
  });
  expect(params).toEqual([btc, 'btc', 'livenet', 'Bob']);
  await amount.locator('ion-back-button').click();

  await contact.getByRole('button', { name: 'Remove' }).click();
  // Cancelling has to keep the contact, or there would be nothing left for the second Remove.
  await page.getByRole('button', { name: 'Cancel' }).click();
  await contact.getByRole('button', { name: 'Remove' }).click();
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect(contacts).toHaveText(['alice', 'Natalia']);
  // Had the search for "bob" been kept, the list would be empty now and look as if all contacts
  // were gone.
  await expect(search).toHaveValue('');
});

test('saves nothing that it could not pay, nor anyone twice', async ({ page }) => {
  await openBook(page);
  await page.getByRole('button', { name: 'Add Contact' }).click();
  await fill(page, 'Ann', 'NVX', btc);
  await page.getByRole('button', { name: 'Add', exact: true }).click();
  // Another name does not make another contact: coin and address are those of Ann, so the form
  // stays open with an error.
  await fill(page, 'Ben', 'NVX', btc);
  await expect(page.getByText('Entry already exists')).toBeVisible();
  await page.getByRole('button', { name: 'GOT IT' }).click();
  const address = page.getByLabel('Wallet Address');
  await expect(address).toHaveValue(`norvane:${btc}`);

  const save = page.getByRole('button', { name: 'Save' });
  // The field still holds the address with the prefix of the other coin, so changing the coin
  // alone makes it wrong.
  await page.getByRole('button', { name: 'BTC' }).click();
  await expect(save).toBeDisabled();
  await expect(page.getByText('This field only accepts addresses')).toBeVisible();
  // A whole payment link is accepted, and what follows the address is dropped, as the saved entry
  // below shows. The same address is no duplicate now, because it is kept under another coin.
  await address.fill(`bitcoin:${btc}?amount=1`);
  // An email may be missing but not malformed: "ben" blocks saving, while an empty field does not.
  await page.getByLabel('Email').fill('ben');
  await expect(save).toBeDisabled();
  await picture(page, 'contacts-new-wrong');
  await page.getByLabel('Email').fill('');
  await save.click();
  const addresses = page.locator('page-addressbook ion-item p');
  await expect(addresses).toHaveText([`norvane:${btc}`, `bitcoin:${btc}`]);

  // No button stands for Bitcoin Cash.
  await page.getByRole('button', { name: 'Add', exact: true }).click();
  // The form of the address decides over the chosen button, so the contact becomes BCH although
  // BTC was picked. Blanks and the invisible direction mark U+200E, which can come along when text
  // is copied, are removed.
  await fill(page, 'Cid', 'BTC', ` \u200e${bch} `);
  await addresses.getByText(`bitcoincash:${bch}`).click();
  await expect(page.locator('page-addressbook-view ion-note')).toHaveText([
    'Cid',
    'BCH',
    'livenet',
  ]);
});

test('takes no scanned address of another coin', async ({ page }) => {
  await openBook(page);
  await page.getByRole('button', { name: 'Add Contact' }).click();
  await page.getByLabel('Name').fill('Dan');
  await page.getByRole('button', { name: 'BTC' }).click();
  const address = page.getByLabel('Wallet Address');
  const save = page.getByRole('button', { name: 'Save' });
  const app = await appOf(page);
  // There is no camera here, and codes are read all the same.
  await app.evaluate(({ navigation }) => {
    // Opening a page in the selected tab now does nothing, so the tap on Scan below leaves the
    // form in view to receive the codes.
    navigation.tabs!.selected.push = () => Promise.resolve();
  });
  await page.getByRole('button', { name: 'Scan' }).click();
  const scan = (value: string) =>
    app.evaluate(({ events }, value) => events.publish('Local/AddressScan', { value }), value);
  // Each row holds the scanned text, what the field shows then, and whether it can be saved. A
  // prefix that fits is removed along with the rest of the link; one that does not fit the address
  // stays visible and blocks saving. The "100%" is a broken escape that would make a strict
  // decoder throw. The rows share one field, so each has to replace the text of the row before.
  for (const [text, shown, isTaken] of [
    [`bitcoin:${btc}?amount=1`, btc, true],
    [`bitcoin:${btc}?label=100%`, btc, true],
    [`bitcoincash:${btc}`, `bitcoincash:${btc}`, false],
    [`litecoin:${btc}`, `litecoin:${btc}`, false],
    [`eth:${eth}`, `eth:${eth}`, true],
  ] as const) {
    await scan(text);
    await expect(address).toHaveValue(shown);
    // With `enabled: false` this waits until the button is disabled.
    await expect(save).toBeEnabled({ enabled: isTaken });
  }

  // As codes hold it.
  await scan(`BITCOINCASH:${bch.toUpperCase()}`);
  // The capitals of the code are turned into small letters before the address is kept.
  await save.click();
  await expect(page.locator('page-addressbook ion-item p')).toHaveText([`bitcoincash:${bch}`]);
});

test.describe('on a small phone', () => {
  // Holds for this group alone. `tap` needs `hasTouch`, and the narrow screen and the user agent
  // make the app behave as on a phone.
  test.use({
    hasTouch: true,
    isMobile: true,
    userAgent: 'Mozilla/5.0 (iPhone; CPU iPhone OS 26_0 like Mac OS X) AppleWebKit/605.1.15',
    viewport: { width: 320, height: 568 },
  });

  test('the first tap on the button in a field opens the scanner', async ({ page, errors }) => {
    await openBook(page);
    await page.getByRole('button', { name: 'Add Contact' }).tap();
    await page.getByRole('button', { name: 'BTC' }).tap();
    await page.getByRole('button', { name: 'Scan' }).tap();
    await expect(page.getByText('Please connect a camera to get started.')).toBeVisible();
    errors.splice(0); // This browser has no camera.
  });
});

async function openBook(page: Page): Promise<void> {
  await openWalletTab(page);
  await pushPage(page, 'AddressbookPage');
}

/**
 * Does not wait for an outcome: after a refusal the form is still open with its values. The
 * address goes in after the coin, so it is judged against the chosen one.
 */
async function fill(page: Page, name: string, coin: string, address: string): Promise<void> {
  await page.getByLabel('Name').fill(name);
  await page.getByRole('button', { name: coin }).click();
  await page.getByLabel('Wallet Address').fill(address);
  await page.getByRole('button', { name: 'Save' }).click();
}
