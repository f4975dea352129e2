/*
 * Runs the app against its services and checks what the home page shows of wallets, balances,
 * backups and messages. Each test opens the wallet tab, then gets its wallets either by tapping
 * through the introduction with `createFirstWallets`, which leaves three, or straight from
 * `createWallet`. Money, blocks and messages come from the services through `control`, and the
 * page has to pick them up by itself. Opening the wallet tab a second time within a test shows
 * what the app has kept.
 */
import { Page, expect } from '@playwright/test';
import { drag } from './finger';
import { picture } from './picture';
import { control, test } from './test';
import { appOf, createWallet, openWalletTab, skipBackup } from './wallets';

test('a new user makes a first key, and sees a payment arrive without doing anything', async ({
  page,
  services,
}) => {
  test.slow(); // News come every 15 seconds.
  await openWalletTab(page);
  await page.getByRole('button', { name: 'Get Started' }).waitFor();
  await picture(page, 'home-first');
  await createFirstWallets(page);
  const home = page.locator('page-home');
  const lines = home.locator('wallet-item-content');
  // The list also fixes the number and the order of the lines, which is why `nth(1)` below is the
  // bitcoin wallet.
  await expect(lines).toHaveText([/0 NVX\s*0 USD/, /0 BTC\s*0 USD/, /0 ETH\s*0 USD/]);
  await expect(home.locator('.total')).toHaveText('$0.00');
  await expect(home.getByText('NEED BACKUP')).toBeVisible();
  await picture(page, 'home-new');

  const app = await appOf(page);
  const address = await app.evaluate(({ profile, wallets }) => {
    const wallet = profile.getWallets({ coin: 'btc' })[0];
    profile.setWalletBackup(wallet.id);
    return wallets.getAddress(wallet);
  });
  // The amount is in the smallest unit, so 50000000 is the 0.50 BTC expected below.
  await control(services, '/faucet', { ...livenet('btc'), address, amount: '50000000' });
  // It counts once it is confirmed, and news of other wallets must not make it wait.
  for (const coin of ['btc', 'eth']) await control(services, '/mine', livenet(coin));
  // The worth has to begin with a digit other than 0, so a line with the new balance but no rate
  // yet does not pass.
  await expect(lines.nth(1)).toHaveText(/0\.50BTC\s*[1-9][\d,.]* USD/, { timeout: 40_000 });
  // At some rates there are no cents, which only the total shows.
  const [, worth, cents = '.00'] = /BTC\s*([\d,]+)(\.\d\d)? USD/.exec(
    await lines.nth(1).innerText(),
  )!;
  await expect(home.locator('.total')).toHaveText(`$${worth}${cents}`);

  await openWalletTab(page);
  await expect(lines.nth(1)).toHaveText(/0\.50BTC/);
  await picture(page, 'home-wallets');
});

test('a key that begins with test coins is backed up for the others', async ({ page }) => {
  await openWalletTab(page);
  const { keyId } = await createWallet(page, { coin: 'eth', networkName: 'testnet' });
  const home = page.locator('page-home');
  await expect(home.locator('wallet-item-content')).toHaveCount(1);
  // The pattern spans the whole header, so a request for a backup next to the total would fail it.
  // A key with nothing but test coins must not ask for one.
  await expect(home.locator('.group-header')).toHaveText(/^\s*Wallets\s*\$0\.00\s*$/);
  // With only the key given, this adds a wallet that is not on the testnet, and from then on the
  // header asks for a backup.
  await createWallet(page, { keyId });
  await home.getByRole('button', { name: 'NEED BACKUP' }).click();
  await expect(page.locator('page-backup-key')).toBeVisible();
});

test('the QR code of an address is offered where there is one', async ({ page }) => {
  await openWalletTab(page);
  const { keyId } = await createWallet(page);
  // A wallet for two members whom only one has joined is incomplete, so it has no address to show
  // as a code.
  await createWallet(page, { keyId, m: 2, n: 2 });
  await skipBackup(page, keyId);
  const lines = page.locator('page-home ion-item-sliding');
  await expect(lines).toContainText(['QR', 'Incomplete']);
  await expect(lines.last()).not.toContainText('QR');
});

test('balances are hidden until they are shown again', async ({ page }) => {
  await openWalletTab(page);
  await createFirstWallets(page);
  const home = page.locator('page-home');
  await home.getByRole('button', { name: 'Hide balances' }).click();
  await expect(home.locator('.total')).toHaveText('***');

  await openWalletTab(page);
  // The choice has to outlast the reopening, and it hides every line as well as the total.
  await expect(home.locator('wallet-item-content .balance')).toHaveText(['***', '***', '***']);
  await picture(page, 'home-hidden');
  await home.getByRole('button', { name: 'Show balances' }).click();
  await expect(home.locator('.total')).toHaveText('$0.00');
});

test('a message of the wallet service stays until it is closed', async ({ page, services }) => {
  // The first message is meant for another app and must never show. Of the other two, the one with
  // priority 2 comes before the one with priority 3, and only the former can be closed. They are
  // set before the app opens, so that its first request already finds them.
  await control(services, '/server-messages', [
    { id: 'other', priority: 0, app: 'another', title: 'For others' },
    { id: 'rest', priority: 2, title: 'A day of rest', body: '<b>Sunday</b>', dismissible: true },
    { id: 'news', priority: 3, category: 'critical', title: 'Update the app now' },
  ]);
  await openWalletTab(page);
  await createFirstWallets(page);
  const card = page.locator('server-message-card');
  // The tags are expected as plain text, because a message must not be able to bring markup into
  // the page.
  await expect(card).toHaveText(/A day of rest\s*<b>Sunday<\/b>/);
  await picture(page, 'home-message');
  await card.getByRole('button', { name: 'Close' }).click();
  // A refresh that is under way brings the next one.
  await expect(page.getByText('A day of rest')).toHaveCount(0);

  await openWalletTab(page);
  await expect(card).toHaveText('Update the app now');
  await picture(page, 'home-message-critical');
  // Takes the messages off the service again, so that none is left behind there.
  await control(services, '/server-messages', []);
});

test.describe('with a finger', () => {
  test.use({ hasTouch: true });

  test('a line drawn aside leads to the settings of its wallet', async ({ page }) => {
    await openWalletTab(page);
    await createFirstWallets(page);
    await page.reload();
    // Built before the tab is shown.
    await expect(page.locator('page-home ion-item-sliding')).toHaveCount(3);
    await page.getByRole('tab', { name: 'Wallet' }).click();
    const line = page.locator('page-home ion-item-sliding').last();
    await expect(line).toBeVisible();
    const { y, height } = (await line.boundingBox())!;
    // The finger moves to the right, from 100 to 280, halfway up the line.
    await drag(page, y + height / 2, 100, 120, 200, 280);
    await line.getByText('Settings').click({ trial: true }); // Waits until it stands still.
    await picture(page, 'home-slid');
    await line.getByText('Settings').click();
    await page.locator('page-wallet-settings ion-back-button').click();
    // On the way back from the settings the line has to be closed again.
    await expect(line.getByText('Settings')).toBeHidden();
  });
});

/**
 * Works only for a user without wallets, since it starts at the introduction. It declines the
 * password, confirms that, and returns once all three wallets are listed.
 */
async function createFirstWallets(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Get Started' }).click();
  await page.getByRole('button', { name: 'Create' }).click();
  // Two quick taps lead two slides on.
  await expect(page.getByText('Your funds, on your device')).toBeInViewport({ ratio: 1 });
  await page.getByRole('button', { name: 'Next' }).dblclick();
  await page.getByRole('button', { name: 'I understand' }).click();
  // Without `exact`, Playwright would accept any button whose name merely contains "no".
  await page.getByRole('button', { name: 'No', exact: true }).click();
  await page.getByRole('button', { name: "I'm sure" }).click();
  await expect(page.locator('page-home wallet-item-content')).toHaveCount(3);
}

const livenet = (coin: string) => ({ coin, network: 'livenet' });
