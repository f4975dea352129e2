/*
 * Pictures the send page of one wallet, with other wallets and a long address book to choose from.
 * All of it is built here, handed over in one call and stored in the app before the page opens.
 */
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

/**
 * Spreading the string gives one contact for each letter, 13 of them, so there are 16 in all.
 */
const CONTACTS = ['Ann', 'Bob', `${LONG_NAME}, run by Cid`, ...'DEFGHIJKLMNOP'];

export const SEND: Screen[] = [{ name: 'send-all', open: (page) => openSend(page), height: 1700 }];

/** Opens a wallet among others, none of which a service knows. */
async function openSend(page: Page): Promise<void> {
  const status = { totalBalanceSat: 1, totalBalanceStr: '12.3456 ETH' };
  // The first wallet gets the id 'w', the one opened below, and the others w1 to w5. The facts are
  // spread last, so 'Club' ends up with m 2 and n 3 instead of 1 and 1.
  const all = [{ name: 'Savings', cachedStatus: status }, ...WALLETS].map((facts, i) => ({
    ...{ id: i ? `w${i}` : 'w', keyId: 'k', coin: 'eth', network: 'livenet', m: 1, n: 1 },
    ...{ credentials: { walletId: i ? `w${i}` : 'w' }, ...facts },
  }));
  const book: Record<string, object> = {};
  for (const [i, name] of CONTACTS.entries()) {
    // The index padded to 40 digits keeps the addresses apart; equal ones would overwrite each
    // other as keys of the book.
    const address = `eth:0x${String(i).padStart(40, '0')}`;
    book[address] = { name, address };
  }
  const app = await appOf(page);
  await app.evaluate(
    async ({ persistence, profile }, [all, book]) => {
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
