import { Injectable, inject } from '@angular/core';
import type { NetworkName } from 'wallet-client';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { TranslateProvider } from '../translate/translate.provider';
import type { AddressBook } from './contacts';

/** The people whom the user pays: one book for each network. */
@Injectable({ providedIn: 'root' })
export class AddressBookProvider {
  private readonly persistence = inject(PersistenceProvider);
  private readonly translate = inject(TranslateProvider);

  /** Both books in one. Where they name an address differently, that of livenet holds. */
  async list(): Promise<AddressBook> {
    const testnet = await this.read('testnet').catch((cause) => {
      throw new Error(this.translate.instant('Could not get the Addressbook'), { cause });
    });
    const livenet = await this.read('livenet');
    return { ...livenet, ...testnet, ...livenet };
  }

  private async read(network: NetworkName): Promise<AddressBook> {
    const book = await this.persistence.getAddressBook<AddressBook | string>(network);
    return typeof book === 'string' ? (JSON.parse(book) as AddressBook) : (book ?? {});
  }
}
