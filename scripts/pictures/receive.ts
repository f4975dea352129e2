/*
 * Pictures the receive page of a wallet in its various states, a popover with its code, and the
 * words of a key. A made-up wallet is put straight into the app's profile under the id 'w', with
 * functions that stand in for the service, and the page is then opened by that id. The key for the
 * backup screen is planted in the same manner under 'k'.
 */
import type { Page } from '@playwright/test';
import { appOf, openWallet, pushPage } from '../../e2e/wallets';
import type { Screen } from './screens';

const ADDRESSES = {
  nvx: '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8',
  eth: '0x32ed5be73f5c395621287f5cbe1da96caf3c5dec',
};

const PHRASE = 'legal winner thank year wave sausage worth useful legal winner thank yellow';

interface Facts {
  coin?: keyof typeof ADDRESSES;
  /** Fields of the wallet, over those of an everyday one. */
  wallet?: object;
  /** What the service does when it is asked for an address. */
  service?: 'answers' | 'waits';
}

export const RECEIVE: Screen[] = [
  {
    name: 'receive-masked',
    open: (page) => openReceive(page, { coin: 'eth', wallet: { balanceHidden: true } }),
  },
  { name: 'receive-waiting', open: (page) => openReceive(page, { service: 'waits' }) },
  {
    name: 'receive-key-missing',
    open: (page) => openReceive(page, { wallet: { isKeyMissing: true } }),
  },
  {
    name: 'receive-unknown-members',
    open: (page) => openReceive(page, { wallet: { hasUnknownMembers: true } }),
  },
  {
    name: 'receive-popover',
    open: async (page) => {
      await openReceive(page);
      // The receive page has to go first, but the wallet that openReceive stored stays in the
      // profile, where the next step fetches it by its id.
      await page.getByRole('button', { name: 'Close' }).click();
      const app = await appOf(page);
      await app.evaluate(({ overlays, profile }) => {
        const wallet = profile.getWallet('w')!;
        overlays.openPopover('WalletShowQrPage', { wallet }, { cssClass: 'qrPop' });
      });
      await page.locator('page-wallet-show-qr qr-code').waitFor();
    },
  },
  { name: 'backup-word', open: (page) => openPhrase(page) },
];

/** Opens a wallet that no service knows. */
async function openReceive(
  page: Page,
  { coin = 'nvx', service = 'answers', ...facts }: Facts = {},
): Promise<void> {
  // The given fields come last and win over the defaults. They replace whole values: a
  // cachedStatus passed in would drop the balance text, which reads '1,234.50 NVX' by default.
  const wallet = {
    id: 'w',
    name: 'Savings',
    coin,
    network: 'livenet',
    credentials: { walletId: 'w' },
    cachedStatus: { wallet: {}, totalBalanceStr: `1,234.50 ${coin.toUpperCase()}` },
    ...facts.wallet,
  };
  const app = await appOf(page);
  await app.evaluate(
    ({ profile }, [wallet, service, address]) => {
      const createAddress = (_options: object, done: (...answer: unknown[]) => void) => {
        // For 'waits' the callback is never called, which keeps the page waiting for its address.
        if (service === 'answers') done(null, { address });
      };
      // The methods are added here in the browser, because functions cannot be passed along as
      // arguments of evaluate.
      const shown = {
        ...wallet,
        isComplete: () => true,
        areMembersKnown: () => !('hasUnknownMembers' in wallet),
        createAddress,
      };
      (profile.wallet as Map<string, unknown>).set('w', shown);
    },
    [wallet, service, ADDRESSES[coin]] as const,
  );
  await openWallet(page, 'w', 0);
  await page.locator('page-receive').waitFor();
  const obstacles = ['hasUnknownMembers', 'isKeyMissing'];
  // What counts is whether the field is there, not its value: { isKeyMissing: false } would be an
  // obstacle too. With an obstacle, or a service that waits, no code is awaited, as that wait
  // would run into its timeout.
  const hasAddress = !obstacles.some((obstacle) => obstacle in wallet);
  if (service === 'answers' && hasAddress) {
    await page.locator('page-receive qr-code').waitFor();
  }
}

async function openPhrase(page: Page): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  const app = await appOf(page);
  const key = { id: 'k', mnemonic: PHRASE, xPrivKey: 'none', mnemonicHasPassphrase: false };
  // Key and group go in under the same id 'k' before the page is pushed with it.
  await app.evaluate(async ({ keys, profile }, key) => {
    await keys.addKey(key);
    (profile.walletsGroups as Map<string, object>).set('k', { canSign: true });
  }, key);
  await pushPage(page, 'BackupKeyPage', { keyId: 'k' });
  await page.getByRole('button', { name: 'GOT IT' }).click();
}
