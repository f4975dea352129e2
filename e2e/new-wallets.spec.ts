import { Page, expect } from '@playwright/test';
import { picture } from './picture';
import { collectErrors, control, test } from './test';
import { openWalletTab, pushPage } from './wallets';

test('makes a key with wallets of several coins', async ({ page }) => {
  await openWalletTab(page);
  await pushPage(page, 'SelectCurrencyPage', { isZeroState: true });
  const create = page.getByRole('button', { name: 'Create' });
  await create.waitFor();
  await picture(page, 'add-first-wallets');
  for (const coin of await page.getByRole('switch').all()) await coin.click();
  await expect(create).toBeDisabled();
  await page.getByRole('switch', { name: 'Bitcoin' }).click();
  await page.getByRole('switch', { name: 'Ethereum' }).click();
  await create.click();
  await expect(page.getByText('Your funds, on your device')).toBeInViewport({ ratio: 1 });
  await picture(page, 'add-key-slides');
  await learnWhatAKeyIs(page);
  await goWithoutPassword(page);
  await expect(page.locator('page-select-currency')).toHaveCount(0);
  await pushPage(page, 'AddWalletPage');
  await expect(page.locator('page-add-wallet ion-item')).toHaveText(/GROUP 1\s*2 Wallets/);
  await picture(page, 'add-keys');
});

test('wallets of a new key stand in the order of their coins, also when one comes late', async ({
  page,
  services,
}) => {
  await openWalletTab(page);
  await pushPage(page, 'SelectCurrencyPage', { isZeroState: true });
  await page.getByRole('button', { name: 'Create' }).click();
  await learnWhatAKeyIs(page);
  // The first wallet is there by now.
  await expect(page.getByRole('button', { name: 'No' })).toBeVisible();
  await control(services, '/faults', [{ path: '/createWallet', times: 1, delay: 2000 }]);
  await goWithoutPassword(page);
  const lines = page.locator('page-home wallet-item-content');
  await expect(lines).toHaveText([/NVX/, /BTC/, /ETH/]);
});

for (const [kind, open] of [
  ['a wallet', openForm],
  ['first wallets', openChoice],
] as const)
  test(`making ${kind} leaves the payment open that a link has opened meanwhile`, async ({
    page,
  }) => {
    await openWalletTab(page);
    await open(page);
    await expect(page.getByRole('button', { name: 'No' })).toBeVisible();
    const toAddress = '1BoatSLRHtKNngkdXEeobR76b53LETtpyT';
    await pushPage(page, 'AmountPage', { coin: 'btc', toAddress });
    await goWithoutPassword(page);
    await expect(page.locator('page-create-wallet, page-select-currency')).toHaveCount(0);
    await expect(page.locator('page-amount')).toBeVisible();
  });

async function openForm(page: Page): Promise<void> {
  await pushPage(page, 'CreateWalletPage', { coin: 'btc' });
  await page.getByLabel('Wallet name').fill('Savings');
  await page.getByRole('button', { name: 'Create' }).click();
}

async function openChoice(page: Page): Promise<void> {
  await pushPage(page, 'SelectCurrencyPage', { isZeroState: true });
  await page.getByRole('button', { name: 'Create' }).click();
  await learnWhatAKeyIs(page);
}

test('three people make a wallet together', async ({ browser, errors, page: ann }) => {
  test.slow(); // News of others come every 15 seconds.
  const [ben, cleo] = await Promise.all([browser.newPage(), browser.newPage()]);
  const othersErrors = [ben, cleo].map((page) => collectErrors(page));

  await openMenu(ann);
  const shared = ann.getByText('Shared Wallet', { exact: true });
  await shared.waitFor();
  await picture(ann, 'add-menu');
  await shared.click();
  const bitcoin = ann.getByText('Bitcoin (BTC)');
  await bitcoin.waitFor();
  await picture(ann, 'add-coins');
  await bitcoin.click();
  await ann.getByLabel('Wallet name').fill('Family');
  await expect(ann.getByRole('button', { name: 'Create' })).toBeDisabled();
  await ann.getByLabel('Your name').fill('Ann');
  await expect(ann.getByRole('button', { name: 'Create' })).toBeEnabled();
  await ann.keyboard.press('Enter');
  await learnWhatAKeyIs(ann);
  await goWithoutPassword(ann);
  await expect(ann.getByText('Family [2-of-3]')).toBeVisible();
  await picture(ann, 'add-waiting');
  await ann.getByRole('button', { name: 'Wallet Invitation' }).click();
  const invitation = (await ann.locator('info-sheet .code').innerText()).trim();
  await ann.getByRole('button', { name: 'OK' }).click();

  await join(ben, 'Ben', invitation);
  await expect(ben.locator('page-velkers ion-item')).toHaveText(['Ann', 'Me', 'Waiting']);
  await expect(ann.locator('page-velkers ion-item')).toHaveText(['Me', 'Ben', 'Waiting'], {
    timeout: 30_000,
  });

  await join(cleo, 'Cleo', invitation);
  for (const page of [cleo, ann, ben]) {
    await expect(page.locator('page-wallet-tabs')).toBeVisible({ timeout: 30_000 });
  }
  expect([errors, ...othersErrors]).toEqual([[], [], []]);
});

test('makes a wallet on the second try, and gives it up again', async ({
  errors,
  page,
  services,
}) => {
  await openMenu(page);
  await page.getByText('Shared Wallet', { exact: true }).click();
  await page.getByText('Norvane (NVX)').click();
  await expect(page.getByLabel('Wallet name')).toBeFocused();
  await page.keyboard.type('Boat');
  await page.getByLabel('Your name').fill('Ann');
  await control(services, '/faults', [{ path: '/createWallet', times: 1, status: 500 }]);
  await page.getByRole('button', { name: 'Create' }).click();
  await learnWhatAKeyIs(page);
  await page.getByRole('alertdialog', { name: 'Error' }).getByRole('button').click();
  expect(errors.splice(0)).toContainEqual(expect.stringContaining('could not create wallet'));

  await page.getByRole('button', { name: 'Create' }).click();
  await goWithoutPassword(page);
  await expect(page.getByText('Boat [2-of-3]')).toBeVisible();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect(page.locator('page-velkers')).toBeHidden();
  await openWalletTab(page);
  await pushPage(page, 'AddWalletPage');
  await expect(page.getByText('Create New Key')).toBeVisible();
  await expect(page.locator('page-add-wallet ion-item')).toHaveCount(0);
});

async function openMenu(page: Page): Promise<void> {
  await openWalletTab(page);
  await pushPage(page, 'AddPage');
}

async function join(page: Page, name: string, invitation: string): Promise<void> {
  await openMenu(page);
  await page.getByText('Join Shared Wallet').click();
  await page.getByLabel('Your name').fill(name);
  await page.getByLabel('Wallet invitation').fill(`velk:${invitation}`);
  await page.getByLabel('Your name').focus();
  await expect(page.getByText('Bad wallet invitation')).toBeVisible();
  await page.getByLabel('Wallet invitation').fill(`\u2068${invitation}\u2069`);
  await page.getByRole('button', { name: 'Join', exact: true }).click();
  await goWithoutPassword(page);
}

async function learnWhatAKeyIs(page: Page): Promise<void> {
  for (const title of ['Your funds, on your device', 'The "Key" to your funds']) {
    await expect(page.getByText(title)).toBeInViewport({ ratio: 1 });
    await page.getByRole('button', { name: 'Next' }).click();
  }
  await page.getByRole('button', { name: 'I understand' }).click();
}

/** Protects a new key by nothing but the browser. */
async function goWithoutPassword(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'No' }).click();
  await page.getByRole('button', { name: "I'm sure" }).click();
}
