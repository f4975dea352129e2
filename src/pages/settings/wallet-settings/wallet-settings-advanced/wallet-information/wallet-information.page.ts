import { Component, computed, inject, input, signal } from '@angular/core';
import {
  IonBackButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonNote,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { CopyToClipboard } from '../../../../../directives/copy-to-clipboard/copy-to-clipboard';
import type { Wallet } from '../../../../../models/wallet';
import { TranslatePipe } from '../../../../../pipes/translate.pipe';
import { ConfigProvider } from '../../../../../providers/config/config.provider';
import { Logger } from '../../../../../providers/logger/logger';
import { ProfileProvider } from '../../../../../providers/profile/profile.provider';
import { UTXO_COINS } from '../../../../../providers/wallet/coins';

/** The facts of a wallet that this device holds. */
@Component({
  selector: 'page-wallet-information',
  imports: [
    CopyToClipboard,
    IonBackButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonNote,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './wallet-information.page.html',
})
export class WalletInformationPage {
  readonly walletId = input.required<string>();

  private readonly profile = inject(ProfileProvider);
  private readonly coinOpts = inject(ConfigProvider).getCoinOpts();

  protected readonly wallet = computed(() => this.profile.getWallet(this.walletId())!);
  protected readonly coin = computed(() => this.wallet().coin.toUpperCase());
  /** As it was when the page opened, so that no line moves under a finger. */
  protected readonly status = signal<Wallet['cachedStatus']>(undefined);

  constructor() {
    inject(Logger).info('Loaded:  WalletInformationPage');
  }

  ionViewWillEnter(): void {
    this.status.set({ ...this.wallet().cachedStatus });
  }

  protected checkIfUtxoCoin(): boolean {
    return this.coin() in UTXO_COINS;
  }

  protected format(amount: number): string {
    const { unitToSatoshi } = this.coinOpts[this.wallet().coin];
    return `${(amount / unitToSatoshi).toFixed(8)} ${this.coin()}`;
  }
}
