import { Component, OnDestroy, OnInit, inject, input, signal } from '@angular/core';
import { FormField, FormRoot, email, form, required, validate } from '@angular/forms/signals';
import { IonButton, IonIcon, IonInput } from '@ionic/angular';
import { checkmark, close, qrCodeOutline } from 'ionicons/icons';
import { LabelTip } from '../../../../components/label-tip/label-tip.component';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { NothingLearns } from '../../../../directives/nothing-learns/nothing-learns';
import { fieldClasses } from '../../../../models/field-classes';
import { readCode } from '../../../../models/pasted-text';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { AddressBookProvider } from '../../../../providers/address-book/address-book.provider';
import {
  CONTACT_PHOTO,
  PREFIXES,
  withoutCapitals,
} from '../../../../providers/address-book/contacts';
import { AddressProvider } from '../../../../providers/address/address.provider';
import { AppProvider } from '../../../../providers/app/app.provider';
import { ErrorSheetProvider } from '../../../../providers/error-sheet/error-sheet.provider';
import { EventsProvider } from '../../../../providers/events/events.provider';
import { Logger } from '../../../../providers/logger/logger';
import { AddressValidator } from '../../../../validators/address/address';
import { PAGE_FRAME } from '../../../page-frame';

/** Makes a contact. */
@Component({
  selector: 'page-addressbook-add',
  imports: [
    FormField,
    FormRoot,
    IonButton,
    IonIcon,
    IonInput,
    LabelTip,
    NothingLearns,
    PAGE_FRAME,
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
  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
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
        const text = readCode(value());
        const texts = [text, text.replace(this.coinSelector(), '')];
        const isValid = texts.some((value) => !this.addressValidator.isValid({ value }));
        return isValid && this.fitsChosenCoin(text) ? undefined : { kind: 'Invalid Address' };
      });
    },
    { submission: { action: () => this.save() } },
  );

  constructor() {
    this.logger.info('Loaded: AddressbookAddPage');
  }

  ngOnInit(): void {
    const address = this.addressbookEntry();
    if (address) this.values.update((values) => ({ ...values, address }));
  }

  /** Not as it will: a swipe back from the scanner may be given up. */
  ionViewDidEnter(): void {
    this.stopListening();
  }

  ngOnDestroy(): void {
    this.stopListening();
  }

  protected prefixOf(coin: (typeof this.coins)[number]): string {
    return PREFIXES[coin];
  }

  /**
   * Whether the text fits the chosen coin. Links name theirs, but no button stands for Bitcoin
   * Cash.
   */
  private fitsChosenCoin(text: string): boolean {
    const coin = this.addresses.getCoinOfLink(text);
    return !coin || coin === 'bch' || [PREFIXES[coin], ''].includes(this.coinSelector());
  }

  protected coinSelcet(coin: (typeof this.coins)[number]): void {
    this.coinSelector.set(PREFIXES[coin]);
    this.showWallet.set(true);
  }

  protected openScanner(): void {
    // Only until the way back: wallets scan whom they pay, too.
    this.events.subscribe('Local/AddressScan', this.updateAddressHandler);
    void this.stack.push('ScanPage', { fromAddressbook: true });
  }

  private stopListening(): void {
    this.events.unsubscribe('Local/AddressScan', this.updateAddressHandler);
  }

  private readonly updateAddressHandler = ({ value }: { value: string }): void => {
    const text = readCode(value);
    this.coinSelector.set(this.prefixFor(text));
    // The code of another coin stays whole, and is refused: its address may look like one of this coin.
    // What else a payment link asks for doesn't matter.
    const isValid = this.addresses.isValid(text.split('?')[0]);
    const address = isValid ? this.addresses.extractAddress(text) : text;
    this.values.update((values) => ({ ...values, address }));
  };

  /**
   * The scheme to store an address with: that of the chosen coin, unless the text fits one coin
   * alone.
   */
  private prefixFor(text: string): string {
    const [fit, ...others] = this.addresses.getCoinsAndNetworks(text);
    return fit && !others.length ? PREFIXES[fit.coin] : this.coinSelector();
  }

  private async save(): Promise<void> {
    const text = readCode(this.values().address);
    const address = this.prefixFor(text) + withoutCapitals(this.addresses.extractAddress(text));
    this.values.update((values) => ({ ...values, address }));
    try {
      await this.addressBook.add(this.values());
    } catch (error) {
      await this.errorSheet.tell(error);
      return;
    }
    await this.stack.pop();
  }
}
