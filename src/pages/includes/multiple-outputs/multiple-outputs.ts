import { Component, computed, inject, input, signal } from '@angular/core';
import { IonIcon, IonItem, IonLabel } from '@ionic/angular';
import { chevronDown, chevronUp } from 'ionicons/icons';
import type { CoinCode, NetworkName } from 'wallet-client';
import { ShortAddress } from '../../../components/short-address/short-address.component';
import { CopyToClipboard } from '../../../directives/copy-to-clipboard/copy-to-clipboard';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AddressBookProvider } from '../../../providers/address-book/address-book.provider';
import { type AddressBook, findContactName } from '../../../providers/address-book/contacts';
import { Logger } from '../../../providers/logger/logger';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';

interface Output {
  toAddress?: string;
  address?: string;
  message?: string;
  amountStr?: string;
  alternativeAmountStr?: string | null;
}

/** A proposal, or a history entry with the coin and the network of its wallet. */
interface Payment {
  coin: CoinCode;
  network: NetworkName;
  toAddress?: string;
  outputs: Output[];
  hasMultiplesOutputs?: boolean;
  recipientCount?: number;
  customData?: unknown;
}

/** Whom a payment goes to: lines of the list that it stands in. */
@Component({
  selector: 'page-multiple-outputs',
  imports: [CopyToClipboard, IonIcon, IonItem, IonLabel, ShortAddress, TranslatePipe],
  templateUrl: './multiple-outputs.html',
})
export class MultipleOutputsPage {
  /** With its texts, as `TxFormatProvider` writes them. */
  readonly tx = input.required<Payment>();

  protected readonly showMultiplesOutputs = signal(false);
  /**
   * The recipient whose address is shown in full: who approves a payment may want to compare it.
   */
  protected readonly whole = signal<number | undefined>(undefined);
  protected readonly icons = { chevronDown, chevronUp };

  private readonly addressBook = signal<AddressBook>({});
  private readonly wallet = inject(WalletProvider);

  protected readonly contactName = computed(() =>
    findContactName(this.addressBook(), this.tx().coin, this.tx().toAddress),
  );

  protected readonly icon = computed(() => {
    const { coin, customData, hasMultiplesOutputs } = this.tx();
    const { service } = (customData ?? {}) as { service?: string };
    return service === 'debitcard' && !hasMultiplesOutputs
      ? 'assets/img/quenro-card/icon-quenro.svg'
      : `assets/img/icon-${coin}-small.svg`;
  });

  protected readonly outputs = computed(() => {
    const { coin, network, outputs } = this.tx();
    return outputs.map((output) => {
      const address = output.toAddress || output.address;
      // The service writes this for an output that pays no address.
      if (address === 'false') {
        return { ...output, address: undefined, addressToShow: 'Unparsed address' };
      }
      const addressToShow = address && this.wallet.getAddressView(coin, network, address);
      return { ...output, address, addressToShow };
    });
  });

  constructor() {
    const logger = inject(Logger);
    inject(AddressBookProvider)
      .list()
      .then((book) => this.addressBook.set(book))
      .catch((error) => logger.warn(error));
  }

  protected toggleAddress(index: number): void {
    this.whole.update((whole) => (whole === index ? undefined : index));
  }
}
