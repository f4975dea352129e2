import { Component, inject, input } from '@angular/core';
import { IonItem, IonLabel, IonList } from '@ionic/angular';
import { PageStack } from '../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { Logger } from '../../providers/logger/logger';
import { PAGE_FRAME } from '../page-frame';

/** The ways to another wallet. */
@Component({
  selector: 'page-add',
  imports: [IonItem, IonLabel, IonList, PAGE_FRAME, TranslatePipe],
  templateUrl: './add.page.html',
})
export class AddPage {
  /** The one key that can take a further wallet. Without it, the next page makes a new key. */
  readonly keyId = input<string>();
  /** No key can take a further wallet. */
  readonly isZeroState = input<boolean>();
  /** Several keys can. */
  readonly isMultipleSeed = input<boolean>();
  readonly isOnboardingFlow = input<boolean>();
  /** An invitation to a shared wallet. */
  readonly url = input<string>();

  private readonly stack = inject(PageStack);

  constructor() {
    inject(Logger).info('Loaded: AddPage');
  }

  protected goToAddWalletPage(isShared: boolean, isJoin: boolean, isCreate: boolean): void {
    const keyId = this.keyId();
    const url = this.url();
    if (isCreate && this.isMultipleSeed()) {
      void this.stack.push('AddWalletPage', { isCreate, isShared, url });
    } else if (isCreate) {
      const isZeroState = !!this.isZeroState() && !isShared;
      const isOnboardingFlow = this.isOnboardingFlow();
      void this.stack.push('SelectCurrencyPage', {
        isShared,
        isOnboardingFlow,
        isZeroState,
        keyId,
      });
    } else if (isJoin) {
      void this.stack.push('JoinWalletPage', { keyId, url });
    }
  }

  protected goToImportWallet(): void {
    void this.stack.push('ImportWalletPage');
  }
}
