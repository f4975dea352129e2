/*
 * Lets people change the name under which a wallet is shown on this device. The wallet is looked
 * up by `walletId`; its present name goes into the form, and the name from its credentials into
 * the text above. When the form emits `save`, the new name is stored and the page closes.
 */
import { Component, computed, inject, input } from '@angular/core';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { Logger } from '../../../../providers/logger/logger';
import { ProfileProvider } from '../../../../providers/profile/profile.provider';
import { ReplaceParametersProvider } from '../../../../providers/replace-parameters/replace-parameters.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';
import { PAGE_FRAME } from '../../../page-frame';
import { NameFormComponent } from '../../name-form/name-form.component';

/** Names a wallet on this device. */
@Component({
  selector: 'page-wallet-name',
  imports: [NameFormComponent, PAGE_FRAME, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ 'Wallet Name' | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <name-form
        [question]="'What do you call this wallet?' | translate"
        [description]="description()"
        [name]="wallet().name"
        (save)="save($event)"
      />
    </ion-content>
  `,
})
export class WalletNamePage {
  readonly walletId = input.required<string>();

  private readonly profile = inject(ProfileProvider);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);

  protected readonly wallet = computed(() => this.profile.getWallet(this.walletId())!);
  protected readonly description = computed(() => {
    const text = this.translate.instant(
      'When this wallet was created, it was called "{{walletName}}". You can change the name displayed on this device below.',
    );
    // The default only stands in for an undefined name, which would leave an empty pair of quotes.
    // The translated text still holds its placeholder at this point, so that translators can place
    // it freely; with "Savings" it becomes: it was called "Savings".
    const { walletName = '' } = this.wallet().credentials;
    return this.replaceParameters.replace(text, { walletName });
  });

  constructor() {
    inject(Logger).info('Loaded: WalletNamePage');
  }

  /**
   * The page closes only once the name is stored. If storing fails, the `pop` isn't reached and
   * the form stays open.
   */
  protected async save(name: string): Promise<void> {
    await this.profile.setWalletName(this.walletId(), name);
    await this.stack.pop();
  }
}
