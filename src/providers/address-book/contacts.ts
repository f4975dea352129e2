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
  const contact = addressBook[address] || addressBook[PREFIXES[coin] + address];
  return typeof contact === 'string' ? contact : contact?.name;
}
