/*
 * Loads the addresses and unspent outputs of a wallet whenever the page is entered, and shows the
 * first few of each kind of address. The full lists stay in two private signals, from which the
 * short lists and the offer to view all are derived; the modal with all addresses gets the full
 * ones. Addresses and outputs load side by side, and a failure of one doesn't stop the other. A
 * scan for funds leaves the page and opens the wallet instead.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton, IonItem, IonLabel, IonList, IonListHeader, IonSpinner } from '@ionic/angular';
import { PageStack } from '../../../../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../../../../pipes/translate.pipe';
import { EventsProvider } from '../../../../../providers/events/events.provider';
import { Logger } from '../../../../../providers/logger/logger';
import { OverlayProvider } from '../../../../../providers/overlay/overlay.provider';
import { PopupProvider } from '../../../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../../../../providers/twc-error/twc-error.provider';
import { TxFormatProvider } from '../../../../../providers/tx-format/tx-format.provider';
import { WalletProvider } from '../../../../../providers/wallet/wallet.provider';
import { PAGE_FRAME } from '../../../../page-frame';
import { AddressListComponent, FundedAddress, UnusedAddress } from './address-list.component';

const UNUSED_ADDRESS_LIMIT = 5;
const BALANCE_ADDRESS_LIMIT = 5;

/** The unspent outputs of a wallet, which a payment takes as its inputs. */
interface InputsSummary {
  /**
   * The fields starting with `all` cover every unspent output, those with `low` only the ones that
   * `getLowUtxos` reports as such. Sums and fee are formatted texts, not numbers to calculate
   * with.
   */
  allUtxosNb: number;
  allUtxosSum?: string;
  lowUtxosNb: number;
  lowUtxosSum?: string;
  minFee?: string;
  minFeePer: string;
}

/** The newest addresses of a wallet, and those with funds. */
@Component({
  selector: 'page-wallet-addresses',
  imports: [
    AddressListComponent,
    IonButton,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonSpinner,
    PAGE_FRAME,
    TranslatePipe,
  ],
  templateUrl: './wallet-addresses.page.html',
})
export class WalletAddressesPage {
  readonly walletId = input.required<string>();

  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly overlays = inject(OverlayProvider);
  private readonly popup = inject(PopupProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly txFormat = inject(TxFormatProvider);
  private readonly walletProvider = inject(WalletProvider);

  protected readonly wallet = computed(() => this.profile.getWallet(this.walletId())!);
  protected readonly loading = signal(true);
  protected readonly showInfo = signal(false);
  /**
   * Undefined until the first load succeeds. A later failure keeps the former summary.
   */
  protected readonly inputs = signal<InputsSummary | undefined>(undefined);

  private readonly withBalance = signal<FundedAddress[]>([]);
  private readonly noBalance = signal<UnusedAddress[]>([]);
  protected readonly latestWithBalance = computed(() =>
    this.withBalance().slice(0, BALANCE_ADDRESS_LIMIT),
  );
  protected readonly latestUnused = computed(() => this.noBalance().slice(0, UNUSED_ADDRESS_LIMIT));
  /**
   * True as soon as one list is cut: five of each fit and give false, while six unused addresses
   * give true even without funded ones.
   */
  protected readonly viewAll = computed(
    () =>
      this.noBalance().length > UNUSED_ADDRESS_LIMIT ||
      this.withBalance().length > BALANCE_ADDRESS_LIMIT,
  );

  /**
   * Read only after a failed load, to decide whether a message still makes sense. It isn't a
   * signal, as nothing drawn depends on it.
   */
  private isShown = false;

  constructor() {
    this.logger.info('Loaded: WalletAddressesPage');
  }

  /**
   * `loadAddresses` reports its own failure to people, so its promise is dropped. A failure of
   * `loadInputs` is merely logged, and the addresses stay usable without the summary.
   */
  ionViewWillEnter(): void {
    this.isShown = true;
    this.loading.set(true);
    void this.loadAddresses();
    this.loadInputs().catch((error) => this.logger.warn('GetLowUtxos', error));
  }

  ionViewWillLeave(): void {
    this.isShown = false;
  }

  /** Finds funds on addresses that the service doesn't watch. The wallet tells of the search. */
  protected async scan(): Promise<void> {
    const wallet = this.wallet();
    // Not awaited, so people leave the page while the scan starts. Its failure is therefore
    // handled here and shown on whatever page is open by then.
    this.walletProvider.startScan(wallet).catch((error) => {
      this.logger.warn(error);
      const title = this.translate.instant('Error scanning funds:');
      return this.popup.showAlert(title, this.twcError.msg(error));
    });
    await this.stack.popToRoot();
    // Published only after the stack is back at its root, with a second's delay. The wallet was
    // taken at the start, so the event doesn't depend on this page any more.
    setTimeout(() => this.events.publish('OpenWallet', wallet), 1000);
  }

  protected viewAllAddresses(): void {
    const { coin, name } = this.wallet();
    this.overlays.openModal('AllAddressesPage', {
      noBalance: this.noBalance(),
      withBalance: this.withBalance(),
      coin,
      walletName: name,
    });
  }

  /**
   * Sets both lists only after both requests have succeeded, so a failure in either leaves the
   * former lists in place. `loading` ends in both cases, before any message is awaited.
   */
  private async loadAddresses(): Promise<void> {
    const wallet = this.wallet();
    try {
      // Only verified addresses are shown, as people copy them to be paid there.
      const addresses = await this.walletProvider.getMainAddresses(wallet);
      const { byAddress } = await this.walletProvider.getBalance(wallet);
      const funded = new Set(byAddress.map(({ address }) => address));
      // Compares the addresses as the service gives them, so it must come before `processList`
      // rewrites them. With A, B and C as main addresses and funds on B, the unused ones are A and
      // C.
      const unused = addresses.filter(({ address }) => !funded.has(address));
      this.noBalance.set(this.processList(unused));
      // Built from the balance and not from the main addresses, so a funded address that isn't
      // among them is shown too.
      this.withBalance.set(this.processList(byAddress));
      this.loading.set(false);
    } catch (error) {
      this.logger.error(error);
      this.loading.set(false);
      // On another page, nobody would know what the message is about.
      if (!this.isShown) return;
      const prefix = this.translate.instant('Could not update wallet');
      await this.popup.showAlert(this.twcError.msg(error, prefix));
    }
  }

  private processList<T extends { address: string; path?: string }>(list: T[]) {
    const { coin, network } = this.wallet();
    // The spread comes first, so that the new path and address replace the old ones while `amount`
    // or `createdOn` are kept. Only a leading m is exchanged: m/0/5 becomes xpub/0/5, and a
    // missing path becomes null.
    return list.map((entry) => ({
      ...entry,
      path: entry.path?.replace(/^m/, 'xpub') ?? null,
      address: this.walletProvider.getAddressView(coin, network, entry.address),
    }));
  }

  private async loadInputs(): Promise<void> {
    const wallet = this.wallet();
    const { allUtxos, lowUtxos, totalLow, minFee } = await this.walletProvider.getLowUtxos(wallet);
    // Summed as numbers in base units; formatting comes last, as the percentage below needs the
    // plain total.
    const total = allUtxos.reduce((sum, { satoshis }) => sum + satoshis, 0);
    const format = (amount: number) => this.txFormat.formatAmountStr(wallet.coin, amount);
    // The fee share refers to all outputs, not only to the low ones: a `minFee` of 500 on a total
    // of 20000 gives 2.50%.
    this.inputs.set({
      allUtxosNb: allUtxos.length,
      allUtxosSum: format(total),
      lowUtxosNb: lowUtxos.length,
      lowUtxosSum: format(totalLow),
      minFee: format(minFee),
      minFeePer: `${((minFee / total) * 100).toFixed(2)}%`,
    });
  }
}
