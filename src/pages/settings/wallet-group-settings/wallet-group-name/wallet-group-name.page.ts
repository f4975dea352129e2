/*
 * Lets the user rename a key through the shared name form. The form starts with the name that the
 * profile holds, and its save event hands the new one to save, which stores it and goes back.
 */
import { Component, inject, input } from '@angular/core';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { Logger } from '../../../../providers/logger/logger';
import { ProfileProvider } from '../../../../providers/profile/profile.provider';
import { PAGE_FRAME } from '../../../page-frame';
import { NameFormComponent } from '../../name-form/name-form.component';

/** Names a key on this device. Its wallets keep their own names. */
@Component({
  selector: 'page-wallet-group-name',
  imports: [NameFormComponent, PAGE_FRAME, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ 'Key Name' | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <name-form
        [question]="'What do you call this key?' | translate"
        [description]="'You can change the name displayed on this device below.' | translate"
        [name]="profile.getWalletGroup(keyId())?.name ?? ''"
        (save)="save($event)"
      />
    </ion-content>
  `,
})
export class WalletGroupNamePage {
  /**
   * A required input cannot be read in the constructor; it is first read when the template
   * renders.
   */
  readonly keyId = input.required<string>();

  protected readonly profile = inject(ProfileProvider);
  private readonly stack = inject(PageStack);

  constructor() {
    inject(Logger).info('Loaded: WalletGroupNamePage');
  }

  /**
   * Goes back only once the name is stored. If storing fails, the page stays open with the form.
   */
  protected async save(name: string): Promise<void> {
    await this.profile.setWalletGroupName(this.keyId(), name);
    await this.stack.pop();
  }
}
