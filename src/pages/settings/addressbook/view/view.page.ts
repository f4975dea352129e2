import { Component, OnInit, inject, input, signal } from '@angular/core';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonItem,
  IonLabel,
  IonList,
  IonNote,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import type { CoinCode, NetworkName } from 'wallet-client';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { CopyToClipboard } from '../../../../directives/copy-to-clipboard/copy-to-clipboard';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { AddressBookProvider } from '../../../../providers/address-book/address-book.provider';
import { type Contact, PREFIXES } from '../../../../providers/address-book/contacts';
import { AddressProvider } from '../../../../providers/address/address.provider';
import { Logger } from '../../../../providers/logger/logger';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';

/** One contact, who can be paid from here. */
@Component({
  selector: 'page-addressbook-view',
  imports: [
    CopyToClipboard,
    IonBackButton,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonItem,
    IonLabel,
    IonList,
    IonNote,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './view.page.html',
})
export class AddressbookViewPage implements OnInit {
  readonly contact = input.required<Contact>();

  /** Both unknown for an address that no wallet can pay to, as backups may hold. */
  protected readonly coin = signal<CoinCode | undefined>(undefined);
  protected readonly network = signal<NetworkName | undefined>(undefined);

  private readonly addressBook = inject(AddressBookProvider);
  private readonly addresses = inject(AddressProvider);
  private readonly logger = inject(Logger);
  private readonly popup = inject(PopupProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);

  ngOnInit(): void {
    const { address } = this.contact();
    try {
      const found = this.addresses.getCoinAndNetwork(address);
      if (!found) return;
      const coins = Object.keys(PREFIXES) as CoinCode[];
      // Where addresses of two coins look alike, the scheme tells.
      this.coin.set(coins.find((coin) => address.startsWith(PREFIXES[coin])) ?? found.coin);
      this.network.set(found.network);
    } catch (error) {
      this.logger.warn('The address of a contact is of no known coin:', error);
    }
  }

  protected sendTo(): void {
    const { address, name, email } = this.contact();
    void this.stack.push('AmountPage', {
      toAddress: this.addresses.extractAddress(address),
      name,
      email,
      coin: this.coin(),
      recipientType: 'contact',
      network: this.network(),
      showBalance: false,
    });
  }

  protected async remove(address: string): Promise<void> {
    const title = this.translate.instant('Warning!');
    const question = this.translate.instant('Are you sure you want to delete this contact?');
    if (!(await this.popup.showConfirm(title, question))) return;
    try {
      await this.addressBook.remove(address);
    } catch (error) {
      await this.popup.showAlert(this.translate.instant('Error'), (error as Error).message);
      return;
    }
    await this.stack.pop();
  }
}
