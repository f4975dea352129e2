import { type JSHandle, type Page, expect } from '@playwright/test';
import type { Providers } from '../src/main.development';
import type { CreateWalletOpts } from '../src/models/create-wallet-opts';
import type { PageName, PageParams } from '../src/pages/registry';
import { control } from './test';

/** The providers of the running app. Ends with the page, also by a reload. */
export function appOf(page: Page): Promise<JSHandle<Providers>> {
  return page.evaluateHandle<Providers>('providers');
}

/** Starts the app, and goes to its Wallet tab. */
export async function openWalletTab(page: Page): Promise<void> {
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'Wallet' }).click();
}

/** Makes a wallet with a key of its own, which no password protects. */
export async function createWallet(
  page: Page,
  { name = 'Savings', coin = 'btc', m = 1, n = 1, ...opts }: Partial<CreateWalletOpts> = {},
): Promise<{ keyId: string; walletId: string }> {
  const app = await appOf(page);
  return app.evaluate(
    async ({ profile }, opts) => {
      const { id, keyId } = await profile.createWallet(true, opts);
      return { keyId, walletId: id };
    },
    { singleAddress: coin === 'eth', ...opts, name, coin, m, n },
  );
}

/** For tests that aren't about the backup, without which a wallet gets no address. */
export async function skipBackup(page: Page, keyId: string): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(async ({ profile }, keyId) => {
    await profile.setBackupGroupFlag(keyId);
    for (const { id } of profile.getWalletsFromGroup({ keyId })) profile.setWalletBackup(id);
  }, keyId);
}

/** Has the app keep the wallets of a key, but no longer the key that signs for them. */
export async function forgetKey(page: Page, keyId: string): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(async ({ profile }, keyId) => {
    const wallets = profile.getWalletsFromGroup({ keyId });
    await profile.deleteWalletGroup(keyId, wallets);
    for (const wallet of wallets) {
      const credentials = JSON.parse(wallet.toString()) as object;
      await profile.importFile(JSON.stringify({ credentials }));
    }
  }, keyId);
}

/** Opens a wallet on one of its tabs: 0 Receive, 1 Activity, 2 Send. */
export async function openWallet(
  page: Page,
  walletId: string,
  selectedTabIndex: number,
): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(
    ({ events, profile }, [walletId, selectedTabIndex]) =>
      events.publish('OpenWallet', profile.getWallet(walletId)!, { selectedTabIndex }),
    [walletId, selectedTabIndex] as const,
  );
}

/** Opens a page on the selected tab, as the app's own pages do. */
export async function pushPage<N extends PageName>(
  page: Page,
  name: N,
  params?: PageParams<N>,
): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(
    ({ navigation, walletTabs }, [name, params]) =>
      (walletTabs.getTabNav() ?? navigation.tabs)!.selected.push(name as 'AboutPage', params),
    [name as string, params as Record<string, never> | undefined] as const,
  );
}

/** Pays some base units into a wallet, and has them confirmed. */
export async function fund(
  page: Page,
  services: Record<string, string>,
  walletId: string,
  amount: string,
): Promise<void> {
  const app = await appOf(page);
  const block = await app.evaluate(
    ({ profile }, [walletId, amount]) => {
      const wallet = profile.getWallet(walletId)!;
      const { coin, network } = wallet;
      return new Promise<object>((resolve) =>
        wallet.createAddress({}, (_, answer) =>
          resolve({ coin, network, payments: [{ address: answer?.address, amount }] }),
        ),
      );
    },
    [walletId, amount] as const,
  );
  await control(services, '/mine', block);
}

/** Opens a new wallet in which 0.25 BTC have arrived, and gives its id. */
export async function openFunded(
  page: Page,
  services: Record<string, string>,
  name = 'Savings',
): Promise<string> {
  const { keyId, walletId } = await createWallet(page, { name });
  await skipBackup(page, keyId);
  await fund(page, services, walletId, '25000000');
  await openWallet(page, walletId, 1);
  const details = page.locator('page-wallet-details');
  await expect(details).toContainText(name);
  await expect(details.locator('.total')).toHaveText('0.25 BTC');
  return walletId;
}
