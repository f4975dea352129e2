import { Component, inject, signal } from '@angular/core';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonItem,
  IonLabel,
  IonList,
  IonSearchbar,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { OrderByPipe } from '../../../pipes/order-by.pipe';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AddressBookProvider } from '../../../providers/address-book/address-book.provider';
import { CONTACT_PHOTO, type Contact } from '../../../providers/address-book/contacts';
import { Logger } from '../../../providers/logger/logger';

/** All contacts. */
@Component({
  selector: 'page-addressbook',
  imports: [
    IonBackButton,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonItem,
    IonLabel,
    IonList,
    IonSearchbar,
    IonTitle,
    IonToolbar,
    OrderByPipe,
    TranslatePipe,
  ],
  templateUrl: './addressbook.page.html',
})
export class AddressbookPage {
  /** Undefined until the book is read. */
  protected readonly isEmptyList = signal<boolean | undefined>(undefined);
  protected readonly filteredAddressbook = signal<Contact[]>([]);

  private readonly addressBook = inject(AddressBookProvider);
  private readonly logger = inject(Logger);
  private readonly stack = inject(PageStack);
  private addressbook: Contact[] = [];

  /** Another page may have changed the book. */
  ionViewWillEnter(): Promise<void> {
    return this.initAddressbook();
  }

  protected addEntry(): void {
    void this.stack.push('AddressbookAddPage');
  }

  protected viewEntry(contact: Contact): void {
    void this.stack.push('AddressbookViewPage', { contact });
  }

  /** Finds contacts by name. */
  protected getItems(text: string): void {
    if (!text.trim()) {
      void this.initAddressbook();
      return;
    }
    const wanted = text.toLowerCase();
    this.filteredAddressbook.set(
      // Backups may hold contacts without a name.
      this.addressbook.filter(({ name }) => name?.toLowerCase().includes(wanted)),
    );
  }

  private async initAddressbook(): Promise<void> {
    try {
      const book = Object.entries(await this.addressBook.list());
      this.addressbook = book.map(([address, entry]) => {
        if (typeof entry === 'string') return { name: entry, address, photo: CONTACT_PHOTO };
        const { name, email, photo = CONTACT_PHOTO } = entry;
        return { name, address, email, photo };
      });
      this.isEmptyList.set(!book.length);
      this.filteredAddressbook.set([...this.addressbook]);
    } catch (error) {
      this.logger.error(error);
    }
  }
}
