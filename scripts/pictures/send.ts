import type { Page } from '@playwright/test';
import { appOf, openWallet } from '../../e2e/wallets';
import type { Screen } from './screens';

const LONG_NAME = 'Savings of the whole family for the house by the lake';

const WALLETS = [
  { name: 'Everyday' },
  { name: 'Holidays' },
  { name: LONG_NAME, m: 2, n: 3 },
  { name: 'Club', m: 2, n: 3, incomplete: true },
  { name: 'New', needsBackup: true },
];

const CONTACTS = ['Ann', 'Bob', `${LONG_NAME}, run by Cid`, ...'DEFGHIJKLMNOP'];

interface Facts {
  wallets?: object[];
  /** Fields of the wallet that pays. */
  wallet?: object;
  contacts?: string[];
}

export const SEND: Screen[] = [
  { name: 'send', open: (page) => openSend(page) },
  { name: 'send-all', open: (page) => openSend(page), height: 1700 },
  {
    name: 'send-found',
    open: async (page) => {
      await openSend(page);
      await page.getByPlaceholder('Enter Address').fill('hol');
    },
  },
  {
    name: 'send-refused',
    open: async (page) => {
      await openSend(page);
      await page.getByPlaceholder('Enter Address').fill('0x32ed5be73f5c395621287f5cbe1da96');
      await page.getByRole('button', { name: 'Clear' }).waitFor();
    },
  },
  {
    name: 'send-mismatch',
    open: async (page) => {
      await openSend(page);
      const address = '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8';
      await page.getByPlaceholder('Enter Address').fill(address);
      await page.getByText('does not match').waitFor();
    },
  },
  {
    name: 'send-alone',
    open: (page) =>
      openSend(page, { wallets: [], contacts: [], wallet: { name: LONG_NAME, coin: 'nvx' } }),
  },
  {
    name: 'send-nothing',
    open: (page) =>
      openSend(page, {
        wallet: { cachedStatus: { totalBalanceSat: 0, totalBalanceStr: '0.00 ETH' } },
      }),
  },
  {
    name: 'send-recipients',
    open: async (page) => {
      await openSend(page);
      const app = await appOf(page);
      await app.evaluate(({ popup, profile }) => {
        popup.overlays.openModal('TransferToModalPage', { wallet: profile.getWallet('w')! });
      });
      await page.locator('page-transfer-to-modal ion-item').first().waitFor();
    },
  },
];

/** Opens a wallet among others, none of which a service knows. */
async function openSend(
  page: Page,
  { wallets = WALLETS, wallet, contacts = CONTACTS }: Facts = {},
): Promise<void> {
  const status = { totalBalanceSat: 1, totalBalanceStr: '12.3456 ETH' };
  const all = [{ name: 'Savings', cachedStatus: status, ...wallet }, ...wallets].map(
    (facts, i) => ({
      ...{ id: i ? `w${i}` : 'w', keyId: 'k', coin: 'eth', network: 'livenet', m: 1, n: 1 },
      ...{ credentials: { walletId: i ? `w${i}` : 'w' }, ...facts },
    }),
  );
  const book: Record<string, object> = {};
  for (const [i, name] of contacts.entries()) {
    const address = `eth:0x${String(i).padStart(40, '0')}`;
    book[address] = { name, address };
  }
  const app = await appOf(page);
  await app.evaluate(
    async ({ profile }, [all, book]) => {
      const { persistence } = profile as unknown as {
        persistence: { setAddressBook(network: string, book: object): Promise<void> };
      };
      await persistence.setAddressBook('livenet', book);
      (profile.walletsGroups as Map<string, object>).set('k', { canSign: true });
      for (const wallet of all) {
        const isComplete = () => !('incomplete' in wallet);
        (profile.wallet as Map<string, unknown>).set(wallet.id, { ...wallet, isComplete });
      }
    },
    [all, book] as const,
  );
  await openWallet(page, 'w', 2);
  await page.locator('page-send').waitFor();
}
