/*
 * Reads the address book into a signal and shows the contacts whose names hold the search text.
 * The list and the empty state are computed from that signal, so a new read or a new search text
 * updates them without further calls. The book is read each time the page is entered and when the
 * search is cleared. Adding and viewing a contact happen on pages of their own.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton, IonItem, IonLabel, IonList, IonSearchbar } from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { ShortAddress } from '../../../components/short-address/short-address.component';
import { SearchName } from '../../../directives/search-name/search-name';
import { OrderByPipe } from '../../../pipes/order-by.pipe';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AddressBookProvider } from '../../../providers/address-book/address-book.provider';
import { CONTACT_PHOTO, type Contact } from '../../../providers/address-book/contacts';
import { Logger } from '../../../providers/logger/logger';
import { PAGE_FRAME } from '../../page-frame';

/** All contacts. */
@Component({
  selector: 'page-addressbook',
  imports: [
    IonButton,
    IonItem,
    IonLabel,
    IonList,
    IonSearchbar,
    OrderByPipe,
    PAGE_FRAME,
    SearchName,
    ShortAddress,
    TranslatePipe,
  ],
  templateUrl: './addressbook.page.html',
})
export class AddressbookPage {
  private readonly addressBook = inject(AddressBookProvider);
  private readonly logger = inject(Logger);
  private readonly stack = inject(PageStack);

  /** Undefined until the book is read. */
  private readonly contacts = signal<readonly Contact[] | undefined>(undefined);
  /**
   * False as well while contacts is undefined, so the book isn't called empty before it has been
   * read.
   */
  protected readonly isEmptyList = computed(() => this.contacts()?.length === 0);
  /** Part of a name. */
  protected readonly search = signal('');
  /**
   * Spaces count unless there is nothing else: "AN" finds Hanna, but "an " needs a name with a
   * space after the "an". A blank text gives a copy of the whole list.
   */
  protected readonly filteredAddressbook = computed(() => {
    const contacts = this.contacts() ?? [];
    if (!this.search().trim()) return [...contacts];
    const wanted = this.search().toLowerCase();
    // Backups may hold contacts without a name.
    return contacts.filter(({ name }) => name?.toLowerCase().includes(wanted));
  });

  /** Another page may have changed the book, of which all is shown again. */
  ionViewWillEnter(): Promise<void> {
    this.search.set('');
    return this.initAddressbook();
  }

  protected addEntry(): void {
    void this.stack.push('AddressbookAddPage');
  }

  protected viewEntry(contact: Contact): void {
    void this.stack.push('AddressbookViewPage', { contact });
  }

  /** Finds contacts by name. Who asks for all gets them as they are now. */
  protected getItems(text: string): void {
    this.search.set(text);
    // Other texts filter what is already in memory, so typing doesn't read the book again.
    if (!text.trim()) void this.initAddressbook();
  }

  private async initAddressbook(): Promise<void> {
    try {
      // The keys of the book are the addresses, so each address occurs once.
      const book = Object.entries(await this.addressBook.list());
      this.contacts.set(
        book.map(([address, entry]) => {
          // An entry may be just a name: a key A with the value 'Ann' becomes a contact with the
          // name Ann, the address A and the default photo.
          if (typeof entry === 'string') return { name: entry, address, photo: CONTACT_PHOTO };
          // The default photo replaces a missing one, but not null or an empty string.
          const { name, email, photo = CONTACT_PHOTO } = entry;
          return { name, address, email, photo };
        }),
      );
    } catch (error) {
      // The contacts of the last successful read stay on screen. If there was none, contacts
      // remains undefined and the list is not reported as empty.
      this.logger.error(error);
    }
  }
}
