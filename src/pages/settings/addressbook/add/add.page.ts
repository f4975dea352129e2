import { Component, OnDestroy, OnInit, inject, input, signal } from '@angular/core';
import { FormField, FormRoot, email, form, required, validate } from '@angular/forms/signals';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonInput,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { checkmark, close, qrCodeOutline } from 'ionicons/icons';
import { LabelTip } from '../../../../components/label-tip/label-tip.component';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { fieldClasses } from '../../../../models/field-classes';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { AddressBookProvider } from '../../../../providers/address-book/address-book.provider';
import { CONTACT_PHOTO, PREFIXES } from '../../../../providers/address-book/contacts';
import { AddressProvider } from '../../../../providers/address/address.provider';
import { AppProvider } from '../../../../providers/app/app.provider';
import { EventsProvider } from '../../../../providers/events/events.provider';
import { Logger } from '../../../../providers/logger/logger';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { AddressValidator } from '../../../../validators/address/address';

/** Makes a contact. */
@Component({
  selector: 'page-addressbook-add',
  imports: [
    FormField,
    FormRoot,
    IonBackButton,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonInput,
    IonTitle,
    IonToolbar,
    LabelTip,
    TranslatePipe,
  ],
  templateUrl: './add.page.html',
  providers: [fieldClasses],
})
export class AddressbookAddPage implements OnInit, OnDestroy {
  /** An address that was scanned elsewhere. */
  readonly addressbookEntry = input<string>();

  private readonly addressBook = inject(AddressBookProvider);
  private readonly addresses = inject(AddressProvider);
  private readonly addressValidator = new AddressValidator(this.addresses);
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly popup = inject(PopupProvider);
  private readonly stack = inject(PageStack);

  protected readonly appName = inject(AppProvider).info.nameCase;
  protected readonly icons = { checkmark, close, qrCodeOutline };
  protected readonly coins = ['nvx', 'btc', 'eth'] as const;
  /** The scheme of the chosen coin, which the address is stored with. */
  protected readonly coinSelector = signal('');
  protected readonly showWallet = signal(false);

  private readonly values = signal({ name: '', email: '', address: '', photo: CONTACT_PHOTO });
  protected readonly addressBookAdd = form(
    this.values,
    (path) => {
      required(path.name);
      email(path.email);
      required(path.address);
      validate(path.address, ({ value }) => {
        // A save that failed leaves the scheme in the field.
        const text = value().trim();
        const texts = [text, text.replace(this.coinSelector(), '')];
        const isValid = texts.some((value) => !this.addressValidator.isValid({ value }));
        return isValid ? undefined : { kind: 'Invalid Address' };
      });
    },
    { submission: { action: () => this.save() } },
  );

  constructor() {
    this.logger.info('Loaded: AddressbookAddPage');
    this.events.subscribe('Local/AddressScan', this.updateAddressHandler);
  }

  ngOnInit(): void {
    const address = this.addressbookEntry();
    if (address) this.values.update((values) => ({ ...values, address }));
  }

  ngOnDestroy(): void {
    this.events.unsubscribe('Local/AddressScan', this.updateAddressHandler);
  }

  protected prefixOf(coin: (typeof this.coins)[number]): string {
    return PREFIXES[coin];
  }

  protected coinSelcet(coin: (typeof this.coins)[number]): void {
    this.coinSelector.set(PREFIXES[coin]);
    this.showWallet.set(true);
  }

  protected openScanner(): void {
    // A wallet that was open meanwhile has dropped all who listen.
    this.events.subscribe('Local/AddressScan', this.updateAddressHandler);
    void this.stack.push('ScanPage', { fromAddressbook: true });
  }

  private readonly updateAddressHandler = ({ value }: { value: string }): void => {
    const address = this.addresses.extractAddress(value);
    this.values.update((values) => ({ ...values, address }));
  };

  private async save(): Promise<void> {
    const bare = this.addresses.extractAddress(this.values().address.trim());
    // No button stands for Bitcoin Cash, but its addresses look like no others.
    const isCash = this.addresses.getCoinAndNetwork(bare)?.coin === 'bch';
    const address = (isCash ? PREFIXES.bch : this.coinSelector()) + bare;
    this.values.update((values) => ({ ...values, address }));
    try {
      await this.addressBook.add(this.values());
    } catch (error) {
      await this.popup.showAlert('Error', (error as Error).message);
      return;
    }
    await this.stack.pop();
  }
}
