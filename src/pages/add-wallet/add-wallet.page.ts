/*
 * Lists the keys that can take one more wallet and hands the chosen one to the page that creates
 * or joins it. The constructor groups the profile's wallets by key once, so the rows stay as they
 * were when the page was made. A choice leads to goToAddPage, where the inputs pick the next page.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonButton, IonIcon, IonItem, IonLabel, IonList, IonNote } from '@ionic/angular';
import { keyOutline } from 'ionicons/icons';
import { LabelTip } from '../../components/label-tip/label-tip.component';
import { PageStack } from '../../components/page-stack/page-stack.directive';
import { translatable } from '../../models/translatable';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { Logger } from '../../providers/logger/logger';
import { ProfileProvider } from '../../providers/profile/profile.provider';
import { WideHeaderPage } from '../templates/wide-header-page/wide-header-page';

interface KeyRow {
  keyId: string;
  name?: string;
  /** How many wallets of the key can have another beside them. */
  count: number;
}

/** Asks which key takes the new or joined wallet. */
@Component({
  selector: 'page-add-wallet',
  imports: [
    IonButton,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonNote,
    LabelTip,
    TranslatePipe,
    WideHeaderPage,
  ],
  templateUrl: './add-wallet.page.html',
})
export class AddWalletPage {
  /**
   * Creating goes before joining if both are set, and with neither a choice does nothing.
   */
  readonly isCreate = input<boolean>();
  readonly isJoin = input<boolean>();
  readonly isShared = input<boolean>();
  /** The wallet is to be one of Ethereum. */
  readonly fromEthCard = input<boolean>();
  /** An invitation to a shared wallet. */
  readonly url = input<string>();

  protected readonly title = computed(() =>
    this.fromEthCard()
      ? translatable('Select Key to add ETH Wallet to')
      : translatable('Select Key'),
  );
  protected readonly icon = keyOutline;
  protected readonly keys: KeyRow[];

  private readonly profiles = inject(ProfileProvider);
  private readonly stack = inject(PageStack);

  constructor() {
    inject(Logger).info('Loaded: AddWalletPage');
    const counts = new Map<string, number>();
    // Wallets of the keys a, b, a give a 2 and b 1, in the order the keys first turn up. Hidden
    // wallets count too.
    for (const { keyId } of this.profiles.getWallets({
      canAddNewAccount: true,
      showHidden: true,
    })) {
      counts.set(keyId, (counts.get(keyId) ?? 0) + 1);
    }
    this.keys = [...counts].map(([keyId, count]) => {
      // A key whose group isn't found has a row without a name.
      return { keyId, name: this.profiles.getWalletGroup(keyId)?.name, count };
    });
  }

  /** Without a key, the next page makes a new one. */
  protected goToAddPage(keyId?: string): void {
    // This has to come before the plain isCreate, which would ask for a coin although ETH is
    // settled.
    if (this.isCreate() && this.fromEthCard()) {
      void this.stack.push('CreateWalletPage', { isShared: false, coin: 'eth', keyId });
    } else if (this.isCreate()) {
      void this.stack.push('SelectCurrencyPage', { isShared: this.isShared(), keyId });
    } else if (this.isJoin()) {
      void this.stack.push('JoinWalletPage', { keyId, url: this.url() });
    }
  }
}
