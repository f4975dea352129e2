/*
 * Reads the legacy profile each time the page is entered, lists those of its wallets that hold a
 * phrase, and opens the phrase page for the one that is tapped. The profile may come as JSON text
 * or as an object; `parse` and `walletsWithPhrase` turn either into a list. Before a phrase is
 * shown, the user may have to pass the check that guards a wallet of the current profile.
 */
import { Component, inject, signal } from '@angular/core';
import { IonItem, IonLabel, IonList } from '@ionic/angular';
import type { OldCredentials } from 'wallet-client';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { Logger } from '../../../../providers/logger/logger';
import { ProfileProvider } from '../../../../providers/profile/profile.provider';
import { TouchIdProvider } from '../../../../providers/touchid/touchid.provider';
import { PAGE_FRAME } from '../../../page-frame';
import { walletsWithPhrase } from './legacy-wallets';

/** Lists the wallets whose recovery phrases earlier versions left on the device. */
@Component({
  selector: 'wallet-recover-page',
  imports: [IonItem, IonLabel, IonList, PAGE_FRAME],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>Old Wallet Recovery Tool</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <ion-list [hidden]="!wallets().length">
        @for (wallet of wallets(); track $index) {
          <ion-item button (click)="openWalletMnemonicRecoverPage(wallet.walletName, wallet)">
            <img
              slot="start"
              class="coin"
              [class.testnet]="wallet.network === 'testnet'"
              src="assets/img/currencies/{{ wallet.coin ?? 'btc' }}.svg"
              alt=""
            />
            <ion-label class="ellipsis">{{ wallet.walletName }}</ion-label>
          </ion-item>
        }
      </ion-list>
    </ion-content>
  `,
})
export class WalletRecoverPage {
  protected readonly wallets = signal<readonly OldCredentials[]>([]);

  private readonly logger = inject(Logger);
  private readonly profiles = inject(ProfileProvider);
  private readonly stack = inject(PageStack);
  private readonly touchId = inject(TouchIdProvider);

  async ionViewWillEnter(): Promise<void> {
    const profile = await this.profiles.getProfileLegacy();
    // The list then stays as it was, which is empty on the first entry, and the template hides it.
    if (!profile) return;
    this.logger.debug('Legacy profile exist. Typeof: ', typeof profile);
    const wallets = walletsWithPhrase(typeof profile === 'string' ? parse(profile) : profile);
    this.wallets.set(wallets);
    this.logger.debug(`${wallets.length} wallets with mnemonics found in legacy profile`);
  }

  /** The phrases may be those of today's wallets. */
  protected async openWalletMnemonicRecoverPage(
    name = '',
    credential: OldCredentials,
  ): Promise<void> {
    // Hidden wallets count too. `find` stops at the first wallet that needs the check, so the user
    // passes one check at most, and none if no wallet is guarded.
    const guarded = this.profiles
      .getWallets({ showHidden: true })
      .find((wallet) => this.touchId.isNeeded(wallet));
    try {
      // A rejection ends in the `return` below, so the phrase page is not pushed.
      if (guarded) await this.touchId.checkWallet(guarded);
    } catch (error) {
      this.logger.warn('The phrase stays hidden:', error);
      return;
    }
    await this.stack.push('WalletMnemonicRecoverPage', { name, credential });
  }
}

/**
 * Damaged text gives undefined, which `walletsWithPhrase` turns into an empty object and so into
 * an empty list, instead of an error on entering the page.
 */
function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
