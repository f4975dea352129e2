/*
 * Shows the address book empty, filled, with one contact open and with the form for a new one.
 * openBook stores a book in the app and only then opens the page, so that the page finds the
 * entries when it reads them.
 */
import type { Page } from '@playwright/test';
import { appOf, pushPage } from '../../e2e/wallets';
import type { Screen } from './screens';

const photo = 'assets/img/contact-placeholder.svg';
/**
 * The same address stands under two prefixes, so only the whole key tells these contacts apart.
 * Values come in two forms: an object with details, or just the name as a string, as with Ben.
 */
const BOOK = {
  'bitcoin:1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA': { name: 'Ann', email: 'ann@example.org', photo },
  'eth:0x9858EfFD232B4033E47d90003D41EC34EcaEda94': {
    name: 'The family of the bakery around the corner, for bread and rolls',
    email: 'orders.and.questions@bakery-around-the-corner.example.org',
    photo: null,
  },
  'norvane:1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA': 'Ben',
};

/** The address book. */
export const CONTACTS: Screen[] = [
  { name: 'contacts-none', open: (page) => openBook(page, {}) },
  { name: 'contacts', open: (page) => openBook(page) },
  {
    name: 'contacts-one',
    open: async (page) => {
      await openBook(page);
      await page.getByText('The family of').click();
      await page.locator('page-addressbook-view').waitFor();
    },
  },
  {
    name: 'contacts-new',
    open: async (page) => {
      await openBook(page, {});
      await page.getByRole('button', { name: 'Add Contact' }).click();
      await page.getByLabel('Name').fill('Ann');
    },
  },
  {
    name: 'contacts-new-wrong',
    open: async (page) => {
      await openBook(page, {});
      await page.getByRole('button', { name: 'Add Contact' }).click();
      await page.getByRole('button', { name: 'BTC' }).click();
      // Ann's address with another last character, so its checksum doesn't match.
      await page.getByLabel('Wallet Address').fill('1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabB');
      await page.getByLabel('Email').fill('ann');
      // Filled last, which also takes the focus out of the email field.
      await page.getByLabel('Name').fill('Ann');
    },
  },
];

/**
 * Without a book, BOOK is stored; an empty object stores a book without contacts.
 */
async function openBook(page: Page, book: object = BOOK): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  const app = await appOf(page);
  await app.evaluate(({ persistence }, book) => persistence.setAddressBook('livenet', book), book);
  await pushPage(page, 'AddressbookPage');
  await page.locator('page-addressbook').waitFor();
}
