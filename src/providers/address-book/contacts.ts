import type { CoinCode } from 'wallet-client';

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
  nvx: 'norvane:',
  btc: 'bitcoin:',
  bch: 'bitcoincash:',
  eth: 'eth:',
};

/** The name of whom an address belongs to. All screens find it here. */
export function findContactName(
  addressBook: AddressBook,
  coin: CoinCode,
  address?: string,
): string | undefined {
  if (!address) return undefined;
  const key = PREFIXES[coin] + address;
  const contact =
    addressBook[address] || addressBook[key] || (coin === 'eth' && findInAnyCase(addressBook, key));
  return typeof contact === 'object' ? contact.name : contact || undefined;
}

/** The case of the letters is no more than a checksum of Ethereum's addresses. */
function findInAnyCase(addressBook: AddressBook, key: string): Contact | string | undefined {
  const entries = Object.entries(addressBook);
  return entries.find(([other]) => other.toLowerCase() === key.toLowerCase())?.[1];
}
