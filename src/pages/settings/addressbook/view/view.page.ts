/*
 * Shows one contact and lets the user pay or delete it. The coins that its address fits are looked
 * up once, at the start, and decide both the coin names and the form in which the address is
 * shown. Paying asks CoinChoiceProvider for the coin and moves on to the amount page; deleting
 * asks for consent and goes back. In both, an error is told on the error sheet and the page stays.
 */
import { Component, DestroyRef, OnInit, computed, inject, input, signal } from '@angular/core';
import { IonButton, IonItem, IonLabel, IonList, IonNote } from '@ionic/angular';
import type { CoinCode } from 'wallet-client';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { ShortAddress } from '../../../../components/short-address/short-address.component';
import { CopyToClipboard } from '../../../../directives/copy-to-clipboard/copy-to-clipboard';
import { isCancelled } from '../../../../models/cancelled';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { AddressBookProvider } from '../../../../providers/address-book/address-book.provider';
import type { Contact } from '../../../../providers/address-book/contacts';
import {
  AddressProvider,
  type CoinAndNetwork,
} from '../../../../providers/address/address.provider';
import { CoinChoiceProvider } from '../../../../providers/coin-choice/coin-choice.provider';
import { ErrorSheetProvider } from '../../../../providers/error-sheet/error-sheet.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';
import { PAGE_FRAME } from '../../../page-frame';

/** One contact, who can be paid from here. */
@Component({
  selector: 'page-addressbook-view',
  imports: [
    CopyToClipboard,
    IonButton,
    IonItem,
    IonLabel,
    IonList,
    IonNote,
    PAGE_FRAME,
    ShortAddress,
    TranslatePipe,
  ],
  templateUrl: './view.page.html',
})
export class AddressbookViewPage implements OnInit {
  readonly contact = input.required<Contact>();

  /** Backups may hold addresses that fit several coins, or none. */
  protected readonly fits = signal<CoinAndNetwork[]>([]);
  /**
   * An address that fits btc and bch gives "BTC / BCH"; one that fits nothing gives an empty text.
   */
  protected readonly coins = computed(() =>
    this.fits()
      .map(({ coin }) => coin.toUpperCase())
      .join(' / '),
  );

  /** As it can be pasted elsewhere: nobody else knows the scheme of an eth contact. */
  protected readonly address = computed(() => {
    // Computed when first read, so it may use addresses, which is set further down. The first fit
    // decides; without any fit the address is shown as it is stored.
    const { address } = this.contact();
    return this.fits()[0]?.coin === 'eth' ? this.addresses.extractAddress(address) : address;
  });

  private readonly addressBook = inject(AddressBookProvider);
  private readonly addresses = inject(AddressProvider);
  private readonly coinChoice = inject(CoinChoiceProvider);
  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly page = inject(DestroyRef);
  private readonly popup = inject(PopupProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);

  ngOnInit(): void {
    // A required input can't be read yet while the fields and the constructor run, so the lookup
    // waits until here.
    this.fits.set(this.addresses.getCoinsAndNetworks(this.contact().address));
  }

  protected async sendTo(): Promise<void> {
    const { address, name, email } = this.contact();
    let coin: CoinCode;
    try {
      // Giving up the choice arrives as a rejection, too. It has to be told from real errors, or
      // backing out would bring up an error sheet.
      coin = await this.coinChoice.choose(address);
    } catch (error) {
      if (isCancelled(error)) return;
      await this.errorSheet.tell(error);
      return;
    }
    // Reached only with a coin, as both ways through the catch return. The address is extracted
    // here for every coin, whereas the page itself shows the extracted form for eth alone.
    await this.stack.push('AmountPage', {
      toAddress: this.addresses.extractAddress(address),
      name,
      email,
      coin,
      recipientType: 'contact',
      network: this.fits()[0].network,
      showBalance: false,
    });
  }

  /**
   * The list page takes each contact's address from its key in the book, so contact().address is
   * that key. The computed address may differ from it for eth.
   */
  protected async remove(address: string): Promise<void> {
    const title = this.translate.instant('Warning!');
    const question = this.translate.instant('Are you sure you want to delete this contact?');
    // The book is untouched until the user agrees, and any falsy answer counts as a no.
    if (!(await this.popup.showConfirm(title, question, null, null, this.page))) return;
    try {
      await this.addressBook.remove(address);
    } catch (error) {
      await this.errorSheet.tell(error);
      return;
    }
    // Goes back after the removal has succeeded. The list reads the book again on entering, so the
    // contact is gone from it.
    await this.stack.pop();
  }
}
