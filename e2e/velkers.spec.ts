/*
 * Tests wallets of two members where a device knows less than the service: the last member joins
 * while a question is open, news or an answer fails to come, or the members can't be vouched for
 * after a restore. The other member is a Person, who acts through a client and needs no page. Each
 * test starts on the wallet tab, and the first two share `askToDelete`, which leaves its question
 * open for them to go on from.
 */
import { type Page, expect } from '@playwright/test';
import { ask, Person } from '../services/testing';
import { picture } from './picture';
import { control, test } from './test';
import { appOf, createWallet, openWallet, openWalletTab, skipBackup } from './wallets';

test.beforeEach(async ({ page }) => {
  await openWalletTab(page);
});

/** A wallet of two in its waiting room, with the question whether to delete it. */
async function askToDelete(page: Page): Promise<string> {
  // Two members are needed and one is there, so opening the wallet leads to the waiting room,
  // where Cancel asks about deletion.
  const { walletId } = await createWallet(page, { m: 2, n: 2 });
  await openWallet(page, walletId, 1);
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect(page.getByRole('alertdialog', { name: 'Confirm' })).toBeVisible();
  const app = await appOf(page);
  // The secret is what the second member needs to join, read from the status that the app keeps.
  return app.evaluate(
    ({ profile }, walletId) => profile.getWallet(walletId)!.cachedStatus!.wallet!.secret!,
    walletId,
  );
}

test('a question about an incomplete wallet closes when the last member joins', async ({
  page,
  services,
}) => {
  test.slow(); // News of others come every 15 seconds.
  const secret = await askToDelete(page);
  await new Person({ addresses: services }, 'btc', 2).join(secret, 'Ben');
  // Leaves room for two rounds of news.
  await expect(page.locator('page-wallet-tabs')).toBeVisible({ timeout: 30_000 });
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('a wallet that is complete opens in place of being deleted', async ({ page, services }) => {
  // No news: the device believes that the wallet is incomplete.
  await page.route('**/getNotifications', () => undefined);
  const secret = await askToDelete(page);
  await new Person({ addresses: services }, 'btc', 2).join(secret, 'Ben');
  // Ok agrees to the deletion, but by now Ben has joined, and the wallet opens instead.
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect(page.locator('page-wallet-tabs')).toBeVisible();
  const app = await appOf(page);
  const keys = await app.evaluate(({ keys, profile }) =>
    profile.getWallets().map(({ keyId }) => !!keys.getKey(keyId)),
  );
  // One entry means that the wallet is still there, and true that its key wasn't deleted either.
  expect(keys).toEqual([true]);
});

test('a wallet that was joined without an answer is there after the next start', async ({
  errors,
  page,
  services,
}) => {
  const ann = new Person({ addresses: services }, 'btc', 2);
  await ann.create(2, 2);
  const { secret } = (await ann.status()).wallet;
  // The service does the work and then answers 502, once. So Ann's wallet has its second member,
  // while the device is told that joining failed.
  const fault = { path: '/joinWallet', times: 1, status: 502, afterWork: true };
  await control(services, '/faults', [fault]);
  const app = await appOf(page);
  const joining = app.evaluate(
    ({ profile }, secret) => profile.joinWallet(true, { secret }),
    secret!,
  );
  await expect(joining).rejects.toThrow('Could not join wallet');
  // Empties the list in place, as the fixture checks this same array at the end.
  errors.length = 0;

  // Loads the app again, which must now find the wallet that it couldn't confirm before.
  await openWalletTab(page);
  await expect(page.locator('page-home wallet-item-content')).toContainText('Savings');
});

test('a restored wallet gives no address before its members are compared', async ({
  page,
  services,
}) => {
  const [ann, ben] = [1, 2].map(() => new Person({ addresses: services }, 'btc', 2));
  await ann.create(2, 2);
  // As when Ann recreates a wallet: Ben has left no proof there himself.
  const { walletId, walletPrivKey } = ann.client.credentials;
  const [{ xPubKey, requestPubKey }] = ben.client.credentials.publicKeyRing;
  // Ann's client enters Ben with his public keys, but signs with the wallet's private key that she
  // holds. Ben's device will find a member list that he never confirmed.
  await ask((done) =>
    ann.client._doJoinWallet(walletId!, walletPrivKey!, xPubKey, requestPubKey, 'Ben', {}, done),
  );
  const app = await appOf(page);
  // Not awaited yet: the import goes on only when the questions below are answered, so waiting
  // here would block the test.
  const importing = app.evaluate(async ({ profile }, mnemonic) => {
    const [{ id, keyId }] = await profile.importMnemonic(mnemonic);
    return { id, keyId };
  }, ben.key.get().mnemonic!);
  await page.getByRole('button', { name: 'No' }).click();
  await page.getByRole('button', { name: "I'm sure" }).click();
  const { id, keyId } = await importing;
  await skipBackup(page, keyId);

  const compare = page.getByRole('button', { name: 'Compare public keys' });
  await openWallet(page, id, 1);
  await compare.waitFor();
  await picture(page, 'wallet-unknown-members');
  await openWallet(page, id, 0);
  // Until the members are compared, a general title stands in place of the wallet's name, which
  // the last line expects.
  await expect(page.locator('page-receive ion-title')).toHaveText('Shared Wallet');
  await picture(page, 'receive-unknown-members');
  await compare.click();
  const information = page.locator('page-wallet-information');
  // The keys that Ann's client knows must be on the page, as they are what the user is asked to
  // compare.
  for (const { xPubKey } of ann.client.credentials.publicKeyRing) {
    await expect(information).toContainText(xPubKey);
  }
  await picture(page, 'wallet-settings-information-unknown-members', 1600);
  await information.getByRole('button', { name: 'Everything is the same' }).click();
  const address = page.locator('page-receive .address button').first();
  // Waits until an address is shown, since `innerText` below reads the button once and doesn't try
  // again.
  await expect(address).toHaveText(/3/);
  const addresses = await ask<{ address: string }[]>((done) =>
    ann.client.getMainAddresses({}, done),
  );
  // Ann's client must list the same address, which shows that both devices derive it from the same
  // keys.
  expect(addresses.map((own) => own.address)).toContain((await address.innerText()).trim());
  await expect(page.locator('page-receive ion-title')).toHaveText('Savings');
});
