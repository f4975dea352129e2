import { Component, ElementRef, computed, effect, inject, input, signal } from '@angular/core';
import { IonItem, IonLabel, IonList, IonListHeader, IonNote } from '@ionic/angular';
import type { CoinCode } from 'wallet-client';
import { GravatarPage } from '../../../components/gravatar/gravatar';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { WalletCoin } from '../../../directives/wallet-coin/wallet-coin';
import { translatable } from '../../../models/translatable';
import type { Wallet } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AddressBookProvider } from '../../../providers/address-book/address-book.provider';
import type { Contact } from '../../../providers/address-book/contacts';
import { AddressProvider, type CoinAndNetwork } from '../../../providers/address/address.provider';
import { EventsProvider } from '../../../providers/events/events.provider';
import { isInFront } from '../../../providers/layers/in-front';
import { Logger } from '../../../providers/logger/logger';
import { Overlay } from '../../../providers/overlay/overlay';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../../providers/twc-error/twc-error.provider';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import type { TypedPayment } from '../payment';

/** Someone who can be paid without an address being typed. */
interface Recipient extends CoinAndNetwork {
  recipientType: 'contact' | 'wallet';
  name: string;
  email?: string;
  getAddress(): Promise<string>;
}

interface WalletRecipient extends Recipient {
  m: number;
  n: number;
  isComplete: boolean;
  needsBackup: boolean;
  greyed: boolean;
}

const CONTACTS_SHOW_LIMIT = 10;

const WALLETS_TITLES: Record<CoinCode, string> = {
  nvx: translatable('Transfer to Norvane Wallet'),
  btc: translatable('Transfer to Bitcoin Wallet'),
  eth: translatable('Transfer to Ethereum Wallet'),
  bch: translatable('Transfer to Bitcoin Cash Wallet'),
};

/** Coins whose wallets are greyed out as long as they lack a backup or velkers. */
const GREYED: CoinCode[] = ['btc', 'eth'];

/** Lists whom a wallet can pay without an address: other wallets of the user's, and contacts. */
@Component({
  selector: 'page-transfer-to',
  imports: [
    GravatarPage,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonNote,
    TranslatePipe,
    WalletCoin,
  ],
  templateUrl: './transfer-to.page.html',
})
export class TransferToPage {
  /** The one that pays. */
  readonly wallet = input.required<Wallet>();
  /** Part of a name. */
  readonly searchInput = input('');
  /** The amount is typed in a modal over this one. Both close with it. */
  readonly useAsModal = input(false);
  /** Whether the amount page shows what the wallet has. */
  readonly showB = input(true);

  private readonly addressBook = inject(AddressBookProvider);
  private readonly addresses = inject(AddressProvider);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly overlay = inject(Overlay, { optional: true });
  private readonly overlays = inject(OverlayProvider);
  private readonly popup = inject(PopupProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly stack = inject(PageStack, { optional: true });
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly walletProvider = inject(WalletProvider);

  private readonly search = computed(() => this.searchInput().toLowerCase());
  private readonly isSearching = computed(() => !!this.search().trim());

  private readonly contacts = signal<Recipient[]>([]);
  private readonly contactsList = computed(() => this.contacts().filter(this.canBePaid));
  private readonly currentContactsPage = signal(0);
  protected readonly filteredContactsList = computed(() =>
    this.isSearching()
      ? this.contactsList().filter(this.isFound)
      : this.contactsList().slice(0, (this.currentContactsPage() + 1) * CONTACTS_SHOW_LIMIT),
  );
  protected readonly contactsShowMore = computed(
    () => !this.isSearching() && this.filteredContactsList().length < this.contactsList().length,
  );

  private readonly walletsList = computed(() =>
    this.profile
      .getWallets({ coin: this.wallet().coin, network: this.wallet().network })
      // Another wallet of the same name could not be told from the one that pays.
      .filter(({ name }) => name !== this.wallet().name)
      .map((wallet) => this.flattenWallet(wallet)),
  );
  private readonly filteredWallets = computed(() =>
    this.isSearching() ? this.walletsList().filter(this.isFound) : [],
  );
  /** A search that finds no wallet leaves them all in sight. */
  protected readonly shownWallets = computed(() =>
    this.filteredWallets().length ? this.filteredWallets() : this.walletsList(),
  );
  protected readonly walletsTitle = computed(() => WALLETS_TITLES[this.wallet().coin]);

  /** Whether what is searched for is part of a name that is listed here. */
  readonly hasContactsOrWallets = computed(
    () =>
      this.isSearching() &&
      (this.filteredContactsList().length > 0 || this.filteredWallets().length > 0),
  );

  /** True until the next page stands over this one: a second tap must not open it again. */
  private isOpening = false;

  constructor() {
    effect(() => {
      if (!this.isSearching()) void this.updateContactsList();
    });
  }

  protected showMore(): void {
    this.currentContactsPage.update((page) => page + 1);
  }

  /** Leads to the page that asks for the amount. */
  protected async close(recipient: Recipient): Promise<void> {
    if (this.isOpening) return;
    this.isOpening = true;
    try {
      const toAddress = await recipient.getAddress();
      this.logger.debug(`Got address: ${toAddress} | ${recipient.name}`);
      // The user may be paying someone else by now, and would type the amount for them.
      if (!isInFront(this.element)) return;
      if (toAddress) await this.openAmount(recipient, toAddress);
      else await this.popup.showAlert('Error - no address');
    } catch (error) {
      this.logger.error('Send: could not getAddress', error);
      if (!isInFront(this.element)) return;
      await this.popup.showAlert(this.translate.instant('Error'), this.twcError.msg(error));
    } finally {
      this.isOpening = false;
    }
  }

  private async openAmount(recipient: Recipient, toAddress: string): Promise<void> {
    const { recipientType, name, email, coin, network } = recipient;
    const params = {
      ...{ recipientType, toAddress, name, email, coin, network },
      useAsModal: this.useAsModal(),
      showBalance: this.showB(),
    };
    if (!this.useAsModal()) {
      await this.stack!.push('AmountPage', params);
      return;
    }
    const modal = this.overlays.openModal('AmountPage', params);
    // This list closes as the amount page does, or it would be seen once more.
    const leaving = modal.opened.then(
      (overlay) => overlay?.onWillDismiss<TypedPayment>() ?? modal.closed,
    );
    const { data } = await Promise.race([leaving, modal.closed]);
    if (!data) return;
    this.events.publish('addRecipient', data);
    await this.overlay!.dismiss();
  }

  private async updateContactsList(): Promise<void> {
    try {
      const book = await this.addressBook.list();
      const contacts = Object.entries(book).flatMap(([address, contact]) =>
        this.toRecipients(address, contact),
      );
      this.contacts.set(contacts.sort((a, b) => (a.name < b.name ? -1 : Number(a.name > b.name))));
    } catch (error) {
      this.logger.warn(error);
    }
  }

  /** One for each coin that fits. None for an address of no known coin, as a backup may hold. */
  private toRecipients(address: string, contact: Contact | string): Recipient[] {
    const { name, email } = typeof contact === 'string' ? { name: contact } : contact;
    const getAddress = () => Promise.resolve(address);
    return this.addresses
      .getCoinsAndNetworks(address)
      .map((fit) => ({ ...fit, recipientType: 'contact', name, email, getAddress }));
  }

  private flattenWallet(wallet: Wallet): WalletRecipient {
    const { name, coin, network, m, n, needsBackup } = wallet;
    const isComplete = wallet.isComplete();
    return {
      recipientType: 'wallet',
      name,
      coin,
      network,
      m,
      n,
      isComplete,
      needsBackup,
      greyed: GREYED.includes(coin) && (!isComplete || needsBackup),
      getAddress: () => this.walletProvider.getAddress(wallet, false),
    };
  }

  private readonly canBePaid = ({ coin, network }: CoinAndNetwork) =>
    coin === this.wallet().coin && network === this.wallet().network;

  private readonly isFound = ({ name }: Recipient) => name.toLowerCase().includes(this.search());
}
