import type { Page } from '@playwright/test';
import { tapWords } from '../../e2e/recovery-phrase';
import { appOf, openWallet, pushPage } from '../../e2e/wallets';
import type { Screen } from './screens';

const ADDRESSES = {
  btc: '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8',
  nvx: '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8',
  eth: '0x32ed5be73f5c395621287f5cbe1da96caf3c5dec',
};

const PHRASE = 'legal winner thank year wave sausage worth useful legal winner thank yellow'.split(
  ' ',
);

interface Facts {
  coin?: keyof typeof ADDRESSES;
  /** Fields of the wallet, over those of an everyday one. */
  wallet?: object;
  /** What the service does when it is asked for an address. */
  service?: 'answers' | 'waits' | 'fails';
}

export const RECEIVE: Screen[] = [
  { name: 'receive-address', open: (page) => openReceive(page) },
  {
    name: 'receive-amount',
    open: async (page) => {
      await openReceive(page, { coin: 'btc' });
      await page.getByPlaceholder('Enter Amount').fill('0.0125');
    },
  },
  {
    name: 'receive-masked',
    open: (page) => openReceive(page, { coin: 'eth', wallet: { balanceHidden: true } }),
  },
  { name: 'receive-waiting', open: (page) => openReceive(page, { service: 'waits' }) },
  {
    name: 'receive-failed',
    open: async (page) => {
      await openReceive(page, { service: 'fails' });
      await page.getByRole('button', { name: 'GOT IT' }).click();
    },
  },
  {
    name: 'receive-needs-backup',
    open: (page) => openReceive(page, { wallet: { needsBackup: true } }),
  },
  {
    name: 'receive-request',
    open: async (page) => {
      await openReceive(page);
      await pushPage(page, 'CustomAmountPage', { id: 'w', amount: 250, currency: 'NVX' });
      await page.locator('page-custom-amount qr-code').waitFor();
    },
  },
  {
    name: 'receive-popover',
    open: async (page) => {
      await openReceive(page);
      await page.getByRole('button', { name: 'Close' }).click();
      const app = await appOf(page);
      await app.evaluate(({ popup, profile }) => {
        const wallet = profile.getWallet('w')!;
        popup.overlays.openPopover('WalletShowQrPage', { wallet }, { cssClass: 'qrPop' });
      });
      await page.locator('page-wallet-show-qr qr-code').waitFor();
    },
  },
  { name: 'backup-word', open: (page) => openPhrase(page) },
  { name: 'backup-order', open: (page) => openGame(page, 4) },
  { name: 'backup-confirm', open: (page) => openGame(page, 12) },
  { name: 'backup-passphrase', open: (page) => openGame(page, 12, true) },
];

/** Opens a wallet that no service knows. */
async function openReceive(
  page: Page,
  { coin = 'nvx', service = 'answers', ...facts }: Facts = {},
): Promise<void> {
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
        if (service === 'answers') done(null, { address });
        if (service === 'fails') done(new Error('The service is out of order'));
      };
      const shown = { ...wallet, isComplete: () => true, createAddress };
      (profile.wallet as Map<string, unknown>).set('w', shown);
    },
    [wallet, service, ADDRESSES[coin]] as const,
  );
  await openWallet(page, 'w', 0);
  await page.locator('page-receive').waitFor();
  if (service === 'answers' && !('needsBackup' in wallet)) {
    await page.locator('page-receive qr-code').waitFor();
  }
}

async function openPhrase(page: Page, mnemonicHasPassphrase = false): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  const app = await appOf(page);
  const key = { id: 'k', mnemonic: PHRASE.join(' '), xPrivKey: 'none', mnemonicHasPassphrase };
  await app.evaluate(async ({ keys, profile }, key) => {
    await keys.addKey(key);
    (profile.walletsGroups as Map<string, object>).set('k', { canSign: true });
  }, key);
  await pushPage(page, 'BackupKeyPage', { keyId: 'k' });
  await page.getByRole('button', { name: 'GOT IT' }).click();
}

async function openGame(page: Page, count: number, hasPassphrase?: boolean): Promise<void> {
  await openPhrase(page, hasPassphrase);
  for (let i = 1; i < PHRASE.length; i++) await page.getByRole('button', { name: 'Next' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await tapWords(page, PHRASE.slice(0, count));
  await page.waitForTimeout(600); // Until the slots have moved.
}
