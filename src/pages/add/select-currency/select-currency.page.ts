import { Component, ElementRef, computed, inject, input, signal } from '@angular/core';
import { IonButton, IonItem, IonLabel, IonList, IonListHeader, IonToggle } from '@ionic/angular';
import type { CoinCode } from 'wallet-client';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import type { Wallet } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { EventsProvider } from '../../../providers/events/events.provider';
import { Logger } from '../../../providers/logger/logger';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { getCoinLabel, UTXO_COINS } from '../../../providers/wallet/coins';
import { PAGE_FRAME } from '../../page-frame';
import { KeyOnboarding } from '../key-onboarding';
import { NewWallets } from '../new-wallets';

/** In the order in which their wallets are made. */
const COINS = (['nvx', 'btc', 'eth'] as const).map((coin) => ({
  coin,
  name: getCoinLabel(coin),
}));

/** Asks for the coin of a new wallet, or makes a new key with wallets of several coins at once. */
@Component({
  selector: 'page-select-currency',
  imports: [
    IonButton,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonToggle,
    PAGE_FRAME,
    TranslatePipe,
  ],
  templateUrl: './select-currency.page.html',
})
export class SelectCurrencyPage {
  readonly isShared = input<boolean>();
  /** The wallet is added to this key. */
  readonly keyId = input<string>();
  /** A new key gets a wallet of each chosen coin. */
  readonly isZeroState = input<boolean>();
  /** Offers to import a wallet instead. */
  readonly isOnboardingFlow = input<boolean>();

  protected readonly coins = computed(() =>
    COINS.filter(({ coin }) => !this.isShared() || coin !== 'eth'),
  );
  protected readonly coinsSelected = signal<readonly CoinCode[]>(COINS.map(({ coin }) => coin));

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly events = inject(EventsProvider);
  private readonly keyOnboarding = inject(KeyOnboarding);
  private readonly newWallets = inject(NewWallets);
  private readonly profiles = inject(ProfileProvider);
  private readonly stack = inject(PageStack);
  /** Read from the device, which may take longer than the first tap. */
  private readonly showKeyOnboarding: Promise<boolean>;
  protected readonly isCreating = signal(false);

  constructor() {
    const logger = inject(Logger);
    logger.info('Loaded: SelectCurrencyPage');
    this.showKeyOnboarding = this.keyOnboarding.shouldShowKeyOnboarding().catch((error) => {
      logger.error(error);
      return false;
    });
  }

  protected select(coin: CoinCode, selected: boolean): void {
    this.coinsSelected.update((coins) =>
      COINS.map((row) => row.coin).filter((other) =>
        other === coin ? selected : coins.includes(other),
      ),
    );
  }

  protected async goToCreateWallet(coin: CoinCode): Promise<void> {
    const showKeyOnboarding = await this.showKeyOnboarding;
    const isShared = this.isShared();
    const keyId = this.keyId();
    await this.stack.push('CreateWalletPage', { isShared, coin, keyId, showKeyOnboarding });
  }

  protected goToImportWallet(): void {
    void this.stack.push('ImportWalletPage');
  }

  /** The slides may take a while to open, and a second tap would make a second key. */
  protected async createWallet(): Promise<void> {
    this.isCreating.set(true);
    try {
      if (await this.showKeyOnboarding) await this.keyOnboarding.showKeyOnboardingSlides();
      const wallets = await this.newWallets.make('creatingWallet', () => this.createWallets());
      if (!wallets.length) return;
      await this.stack.drop(this.element);
      this.events.publish('Local/WalletListChange');
    } finally {
      this.isCreating.set(false);
    }
  }

  /**
   * Makes a wallet for each chosen coin. The first one makes the key, and asks for its password.
   */
  private async createWallets(): Promise<Wallet[]> {
    const [coin, ...others] = this.coinsSelected();
    const first = await this.createDefaultWallet(false, coin);
    const { keyId } = first.credentials;
    const further = others.map((coin) => this.createDefaultWallet(true, coin, keyId));
    const wallets = [first, ...(await Promise.all(further))];
    // The service's answers come in any order.
    await Promise.all(wallets.map(({ id }, place) => this.profiles.setWalletOrder(id, place)));
    return wallets;
  }

  private createDefaultWallet(
    addingNewWallet: boolean,
    coin: CoinCode,
    keyId?: string,
  ): Promise<Wallet> {
    const singleAddress = !UTXO_COINS[coin.toUpperCase()];
    return this.profiles.createDefaultWallet(addingNewWallet, { keyId, coin, singleAddress });
  }
}
