import type { CoinCode } from 'wallet-client';
import { coins } from 'wallet-client/coins';

export interface Contact {
  name: string;
  email?: string;
  /** As it is stored under, with the scheme if it has one. */
  address: string;
  /** Address of a picture. */
  photo?: string | null;
}

export const CONTACT_PHOTO = 'assets/img/contact-placeholder.svg';

/** By address. Early versions stored bare names. */
export type AddressBook = Readonly<Record<string, Contact | string>>;

/** Contacts made in the app are stored with it, those of backups also without. */
export const PREFIXES: Record<CoinCode, string> = {
  nvx: `${coins.nvx.livenet.scheme}:`,
  btc: `${coins.btc.livenet.scheme}:`,
  bch: `${coins.bch.livenet.scheme}:`,
  eth: 'eth:',
};

/** The name of whom an address belongs to. All screens find it here. */
export function findContactName(
  addressBook: AddressBook,
  coin: CoinCode,
  address?: string,
): string | undefined {
  if (!address) return undefined;
  const contact =
    addressBook[address] ||
    addressBook[PREFIXES[coin] + address] ||
    (coin === 'eth' && findInAnyCase(addressBook, address));
  return typeof contact === 'object' ? contact.name : contact || undefined;
}

/** The case of the letters is no more than a checksum of Ethereum's addresses. */
export function findInAnyCase(
  addressBook: AddressBook,
  address: string,
): Contact | string | undefined {
  const bare = (key: string) => key.toLowerCase().replace(PREFIXES.eth, '');
  return Object.entries(addressBook).find(([key]) => bare(key) === bare(address))?.[1];
}
