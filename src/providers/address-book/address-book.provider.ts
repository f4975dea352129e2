import { Injectable, inject } from '@angular/core';
import type { NetworkName } from 'wallet-client';
import { isRecord, merge } from '../../models/merge';
import { Turns } from '../../models/turns';
import { AddressProvider, type CoinAndNetwork } from '../address/address.provider';
import { Logger } from '../logger/logger';
import { Keys } from '../persistence/keys';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { type AddressBook, type Contact, findInAnyCase } from './contacts';

/**
 * The people whom the user pays: one book for each network. Fails with texts for the user. Who wants
 * the name of an address, takes `list` and `findContactName`.
 */
@Injectable({ providedIn: 'root' })
export class AddressBookProvider {
  private readonly addresses = inject(AddressProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly translate = inject(TranslateProvider);
  /** One change at a time: each would else write back what it read before the other's. */
  private readonly changes = new Turns();
  private isRepairing = false;

  constructor() {
    this.logger.debug('AddressBookProvider initialized');
  }

  /** The contact stored under exactly this text, scheme included. */
  async get(address: string): Promise<Contact | string | undefined> {
    const testnet = await this.read('testnet');
    return testnet[address] || (await this.read('livenet'))[address] || undefined;
  }

  /** Both books in one. Where they name an address differently, that of livenet holds. */
  async list(): Promise<AddressBook> {
    const testnet = await this.read('testnet').catch((cause) => {
      throw new Error(this.translate.instant('Could not get the Addressbook'), { cause });
    });
    const livenet = await this.read('livenet');
    return { ...livenet, ...testnet, ...livenet };
  }

  /** One of the books, whichever version of the app has stored it, without damaged entries. */
  async read(network: NetworkName): Promise<AddressBook> {
    const stored = await this.persistence.getAddressBook<object>(network);
    // Early versions left lists, which hold nothing.
    if (!stored || Array.isArray(stored)) return {};
    const book = contactsOf(stored);
    if (Object.keys(book).length < Object.keys(stored).length) this.repair(network);
    return book;
  }

  /** Tells of the damaged entries, which are then put aside: the next start finds none. */
  private repair(network: NetworkName): void {
    if (this.isRepairing) return;
    this.isRepairing = true;
    this.persistence.noteDamage(Keys.ADDRESS_BOOK(network));
    this.changes
      .take(async () => this.write(network, await this.read(network)))
      .catch((error) => this.logger.error('Could not repair the address book:', error))
      .finally(() => (this.isRepairing = false));
  }

  /** Gives both books as they are then, like `remove`. */
  add(contact: Contact): Promise<AddressBook> {
    return this.changes.take(async () => {
      const { address } = contact;
      const { coin, network } = this.placeOf(address);
      const book = await this.read(network);
      const isKnown = book[address] || findInAnyCase(book, coin, address);
      if (isKnown) throw new Error(this.translate.instant('Entry already exist'));
      await this.write(network, { ...book, [address]: contact }).catch((cause) => {
        throw new Error(this.translate.instant('Error adding new entry'), { cause });
      });
      return this.list();
    });
  }

  remove(address: string): Promise<AddressBook> {
    return this.changes.take(async () => {
      const { network } = this.placeOf(address);
      const { [address]: contact, ...others } = await this.read(network);
      if (!contact) {
        const isEmpty = contact === undefined && !Object.keys(others).length;
        throw new Error(
          this.translate.instant(isEmpty ? 'Addressbook is empty' : 'Entry does not exist'),
        );
      }
      await this.write(network, others).catch((cause) => {
        throw new Error(this.translate.instant('Error deleting entry'), { cause });
      });
      return this.list();
    });
  }

  /** Adds the contacts of a backup. Those that are here already keep what stands here. */
  restore(network: NetworkName, contacts: AddressBook): Promise<void> {
    return this.changes.take(async () => {
      const merged = merge(merge({}, contactsOf(contacts)), await this.read(network));
      await this.write(network, merged as AddressBook);
    });
  }

  private placeOf(address: string): CoinAndNetwork {
    // Where several coins fit, all are on one network.
    const [found] = this.addresses.getCoinsAndNetworks(address);
    if (!found) throw new Error(this.translate.instant('Not valid bitcoin address'));
    return found;
  }

  private write(network: NetworkName, book: AddressBook): Promise<void> {
    return this.persistence.setAddressBook(network, JSON.stringify(book));
  }
}

/** What can be read of a book. */
function contactsOf(book: object): AddressBook {
  const isContact = (entry: unknown) =>
    typeof (isRecord(entry) ? (entry as Contact).name : entry) === 'string';
  return Object.fromEntries(Object.entries(book).filter(([, entry]) => isContact(entry)));
}
