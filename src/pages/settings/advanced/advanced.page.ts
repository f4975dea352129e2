/*
 * Offers the switch for spending unconfirmed funds and, if there are any, the way to old wallets
 * with a recovery phrase. The switch mirrors the config: it is read on entering and written back
 * at each change. The search for old wallets runs on its own from the constructor and does no more
 * than reveal a row once it has found something.
 */
import { Component, inject, signal } from '@angular/core';
import { IonItem, IonLabel, IonList, IonToggle } from '@ionic/angular';
import { LabelTip } from '../../../components/label-tip/label-tip.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { Logger } from '../../../providers/logger/logger';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { PAGE_FRAME } from '../../page-frame';
import { walletsWithPhrase } from './wallet-recover-page/legacy-wallets';

/** Lets wallets spend unconfirmed funds, and leads to the recovery phrases of old ones. */
@Component({
  selector: 'page-advanced',
  imports: [IonItem, IonLabel, IonList, IonToggle, LabelTip, PAGE_FRAME, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ 'Advanced' | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <ion-list>
        <ion-item>
          <ion-toggle
            [checked]="spendUnconfirmed()"
            (ionChange)="spendUnconfirmedChange($event.detail.checked)"
          >
            {{ 'Use Unconfirmed Funds' | translate }}
          </ion-toggle>
        </ion-item>
      </ion-list>
      <label-tip type="info" header="no-header">
        <div label-tip-body>
          {{ 'If enabled, wallets will also try to spend unconfirmed funds.' | translate }}
        </div>
      </label-tip>
      @if (hasOldWallets()) {
        <ion-list>
          <ion-item button (click)="openWalletRecoveryPage()">
            <ion-label>{{ 'Recover old wallets' | translate }}</ion-label>
          </ion-item>
        </ion-list>
      }
    </ion-content>
  `,
})
export class AdvancedPage {
  private readonly config = inject(ConfigProvider);
  private readonly logger = inject(Logger);
  private readonly profile = inject(ProfileProvider);
  private readonly stack = inject(PageStack);

  /**
   * Shows as off until ionViewWillEnter has read the config.
   */
  protected readonly spendUnconfirmed = signal(false);
  /** Whether the profile of an earlier version has recovery phrases. */
  protected readonly hasOldWallets = signal(false);

  constructor() {
    this.logger.info('Loaded: AdvancedPage');
    // Not awaited, so the page opens without the row and gains it when the old profile has been
    // read. The method catches its own errors, so nothing is left unhandled. It runs once for each
    // page made, not each time the page is entered.
    void this.findOldWallets();
  }

  /**
   * Reads again at each entry, since the page stays alive beneath the one it opens.
   */
  ionViewWillEnter(): void {
    this.spendUnconfirmed.set(this.config.get().wallet.spendUnconfirmed);
  }

  protected spendUnconfirmedChange(spendUnconfirmed: boolean): void {
    // The signal follows the toggle, so that the bound value and the control agree after a change
    // by the user.
    this.spendUnconfirmed.set(spendUnconfirmed);
    this.config.set({ wallet: { spendUnconfirmed } });
  }

  protected openWalletRecoveryPage(): void {
    void this.stack.push('WalletRecoverPage');
  }

  private async findOldWallets(): Promise<void> {
    try {
      // Both steps are inside the try, so a profile that can't be read and one that
      // walletsWithPhrase fails on end the same way. Two wallets found show the row, an empty list
      // keeps it hidden.
      const wallets = walletsWithPhrase(await this.profile.getProfileLegacy());
      this.hasOldWallets.set(wallets.length > 0);
    } catch (error) {
      // The signal stays false, so the row is simply not offered and the rest of the page works as
      // usual. The user isn't told.
      this.logger.info('Error retrieving old profile,', error);
    }
  }
}
