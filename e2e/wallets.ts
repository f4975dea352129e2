import type { JSHandle, Page } from '@playwright/test';
import type { CreateWalletOpts } from '../src/models/create-wallet-opts';
import type { Wallet } from '../src/models/wallet';
import type { PageName, PageParams } from '../src/pages/registry';
import type { EventsProvider } from '../src/providers/events/events.provider';
import type { KeyProvider } from '../src/providers/key/key.provider';
import type { OverlayProvider } from '../src/providers/overlay/overlay.provider';
import type { ProfileProvider } from '../src/providers/profile/profile.provider';
import type { WalletModalProvider } from '../src/providers/wallet-tabs/wallet-modal.provider';
import type { WalletTabsProvider } from '../src/providers/wallet-tabs/wallet-tabs.provider';
import type {} from './test';

/** What tests use of the root component. */
export interface App {
  keys: KeyProvider;
  navigationEvents: {
    events: EventsProvider;
    walletModal: WalletModalProvider;
    walletTabs: WalletTabsProvider;
    getSelectedTabNav(): { push(name: string, params?: object): Promise<void> };
    openWallet(wallet: Wallet, params: { selectedTabIndex: number }): void;
  };
  popup: { overlays: OverlayProvider };
  profile: ProfileProvider;
}

/** The running app, for what no screen shows or offers. Ends with the page, also by a reload. */
export function appOf(page: Page): Promise<JSHandle<App>> {
  return page.evaluateHandle(() => ng.getComponent<App>(document.querySelector('app-root')));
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
  await app.evaluate(({ profile }, keyId) => {
    profile.setBackupGroupFlag(keyId);
    for (const { id } of profile.getWalletsFromGroup({ keyId })) profile.setWalletBackup(id);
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
    ({ navigationEvents, profile }, [walletId, selectedTabIndex]) =>
      navigationEvents.openWallet(profile.getWallet(walletId)!, { selectedTabIndex }),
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
    ({ navigationEvents }, [name, params]) =>
      navigationEvents.getSelectedTabNav().push(name, params),
    [name as string, params as object | undefined] as const,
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
  const payment = await app.evaluate(
    ({ profile }, [walletId, amount]) => {
      const wallet = profile.getWallet(walletId)!;
      const { coin, network } = wallet;
      return new Promise<object>((resolve) =>
        wallet.createAddress({}, (_, answer) =>
          resolve({ coin, network, address: answer?.address, amount }),
        ),
      );
    },
    [walletId, amount] as const,
  );
  for (const path of ['/faucet', '/mine']) {
    const response = await fetch(services['control'] + path, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(payment),
    });
    if (!response.ok) throw new Error(`${path} answered ${response.status}`);
  }
}
