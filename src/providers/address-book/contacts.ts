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

/** Of Bitcoin Cash, or to a witness program: QR codes hold them in capitals. None in Base58 begins so. */
const MAY_BE_CAPITALS = /^(bc1|tb1|[pq]).*/i;

/** As payments name the address, and other wallets read it behind the scheme. */
export function withoutCapitals(address: string): string {
  return address.replace(MAY_BE_CAPITALS, (text) => text.toLowerCase());
}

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
    findInAnyCase(addressBook, coin, address);
  return typeof contact === 'object' ? contact.name : contact || undefined;
}

/**
 * The case of the letters is no more than a checksum of Ethereum's addresses, and nothing in those that
 * may be capitals. Others differ by it.
 */
export function findInAnyCase(
  addressBook: AddressBook,
  coin: CoinCode,
  address: string,
): Contact | string | undefined {
  const bare = (key: string) => key.toLowerCase().replace(PREFIXES[coin], '');
  if (coin !== 'eth' && !MAY_BE_CAPITALS.test(bare(address))) return undefined;
  return Object.entries(addressBook).find(([key]) => bare(key) === bare(address))?.[1];
}
