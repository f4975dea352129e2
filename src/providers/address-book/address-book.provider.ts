import { Injectable, inject } from '@angular/core';
import type { NetworkName } from 'wallet-client';
import { merge } from '../../models/merge';
import { Turns } from '../../models/turns';
import { AddressProvider } from '../address/address.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { TranslateProvider } from '../translate/translate.provider';
import type { AddressBook, Contact } from './contacts';

/**
 * The people whom the user pays: one book for each network. Fails with texts for the user. Who wants
 * the name of an address, takes `list` and `findContactName`.
 */
@Injectable({ providedIn: 'root' })
export class AddressBookProvider {
  private readonly addresses = inject(AddressProvider);
  private readonly persistence = inject(PersistenceProvider);
  private readonly translate = inject(TranslateProvider);
  /** One change at a time: each would else write back what it read before the other's. */
  private readonly changes = new Turns();

  constructor() {
    inject(Logger).debug('AddressBookProvider initialized');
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

  /** One of the books, whichever version of the app has stored it. */
  async read(network: NetworkName): Promise<AddressBook> {
    const stored = await this.persistence.getAddressBook<AddressBook | string>(network);
    const book = typeof stored === 'string' ? (JSON.parse(stored) as AddressBook) : stored;
    // Early versions left lists, which hold nothing.
    return !book || Array.isArray(book) ? {} : book;
  }

  /** Gives both books as they are then, like `remove`. */
  add(contact: Contact): Promise<AddressBook> {
    return this.changes.take(async () => {
      const { address } = contact;
      const network = this.networkOf(address);
      const book = await this.read(network);
      if (book[address]) throw new Error(this.translate.instant('Entry already exist'));
      await this.write(network, { ...book, [address]: contact }).catch((cause) => {
        throw new Error(this.translate.instant('Error adding new entry'), { cause });
      });
      return this.list();
    });
  }

  remove(address: string): Promise<AddressBook> {
    return this.changes.take(async () => {
      const network = this.networkOf(address);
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
      const merged = merge(merge({}, contacts), await this.read(network));
      await this.write(network, merged as AddressBook);
    });
  }

  private networkOf(address: string): NetworkName {
    const found = this.addresses.getCoinAndNetwork(address);
    if (!found) throw new Error(this.translate.instant('Not valid bitcoin address'));
    return found.network;
  }

  private write(network: NetworkName, book: AddressBook): Promise<void> {
    return this.persistence.setAddressBook(network, JSON.stringify(book));
  }
}
