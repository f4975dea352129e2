/*
 * Runs the app's wallet providers in a browser page without any screens, for benchmarks that drive
 * it from outside. Loading the page starts an Angular application and hangs an object with the
 * available actions on the window. Each action first waits for that start, so it may be called as
 * soon as the script has run. The compiler is imported before all else because the bundle holds
 * Angular classes that are compiled only in the browser.
 */
import '@angular/compiler';
import { createApplication } from '@angular/platform-browser';
import { provideIonic } from '../../src/app/ionic';
import { AppInfo, AppProvider } from '../../src/providers/app/app.provider';
import { ConfigProvider } from '../../src/providers/config/config.provider';
import { KeyProvider } from '../../src/providers/key/key.provider';
import { PersistenceProvider } from '../../src/providers/persistence/persistence.provider';
import { PopupProvider } from '../../src/providers/popup/popup.provider';
import { ProfileProvider } from '../../src/providers/profile/profile.provider';
import { WalletProvider } from '../../src/providers/wallet/wallet.provider';

/** What `history.ts` and `refresh.ts` ask of the app's wallets in the browser, where they run without screens. */
const bench = {
  /** Makes a wallet and gives its address. */
  async createWallet(): Promise<string> {
    const { profile, wallets } = await started;
    const wallet = await profile.createDefaultWallet(false, { coin: 'btc' });
    profile.setWalletBackup(wallet.id);
    await profile.setBackupGroupFlag(wallet.keyId);
    return wallets.getAddress(wallet);
  },

  /** Twenty to a key. */
  async createWallets(count: number): Promise<void> {
    const { profile } = await started;
    let keyId: string | undefined;
    for (let i = 0; i < count; i++) {
      // Each account holds a pair, one wallet per coin: numbers 0 and 1 get account 0, and 18 and
      // 19 get account 9. Number 20 begins again at account 0, under a new key.
      const account = Math.floor(i / 2) % 10;
      // Without a key id the next call makes a new key, whose id the following nineteen wallets
      // then share.
      if (i % 20 === 0) keyId = undefined;
      const coin = i % 2 ? 'btc' : 'nvx';
      const wallet = await profile.createWallet(!!keyId, { keyId, coin, account, m: 1, n: 1 });
      keyId = wallet.keyId;
    }
  },

  /** Gives milliseconds: all in all, and of the longest pause in which the screen stood still. */
  async synchronise(): Promise<{ entries: number; time: number; pause: number }> {
    const { profile, wallets } = await started;
    // The app checks the keys first.
    await new Promise((resolve) => setTimeout(resolve, 3000));
    // The zero stands for no pause at all, as the maximum of an empty list would be minus
    // infinity.
    const pauses = [0];
    const observer = new PerformanceObserver((list) =>
      pauses.push(...list.getEntries().map(({ duration }) => duration)),
    );
    // The browser reports tasks of more than 50 ms here, so shorter pauses count as none.
    observer.observe({ type: 'longtask' });
    const start = performance.now();
    const history = await wallets.fetchTxHistory(profile.getWallets()[0]);
    const time = performance.now() - start;
    return { entries: history!.length, time, pause: Math.max(...pauses) };
  },
};

export type Bench = typeof bench;

const started = start();
// Set without waiting for the start, so that the other side finds it once the page has loaded.
Object.assign(window, { bench });

async function start() {
  // Wants no password.
  const user = { showConfirm: (title: string) => Promise.resolve(title === 'Are you sure?') };
  const { injector } = await createApplication({
    providers: [provideIonic(), { provide: PopupProvider, useValue: user }],
  });
  // The storage comes first, since the configuration, the keys and the profile are read from it.
  injector.get(PersistenceProvider).load();
  injector.get(AppProvider).info = {} as AppInfo;
  await injector.get(ConfigProvider).load();
  await injector.get(KeyProvider).load();
  const profile = injector.get(ProfileProvider);
  // After a reload the stored profile is found and kept, with its wallets. Only a fresh browser
  // gets a new one.
  if (!(await profile.loadAndBindProfile())) profile.createProfile();
  return { profile, wallets: injector.get(WalletProvider) };
}
