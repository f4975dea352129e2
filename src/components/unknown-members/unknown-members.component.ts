/*
 * Warns that the members of a wallet are unconfirmed and offers one button, which pushes the page
 * with the wallet's details onto the surrounding page stack. It checks nothing itself: whoever
 * places it decides when the warning is due.
 */
import { Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { PageStack } from '../page-stack/page-stack.directive';

/** Stands in place of the address of a wallet whose velkers nobody vouches for yet. */
@Component({
  selector: 'unknown-members',
  imports: [IonButton, TranslatePipe],
  template: `
    <div class="notice warn" role="alert">
      <p>
        {{
          'We could not check who shares this wallet. Before you receive money, compare the public keys with another velker: otherwise, it could go to a thief.'
            | translate
        }}
      </p>
      <ion-button size="small" (click)="compare()">
        {{ 'Compare public keys' | translate }}
      </ion-button>
    </div>
  `,
})
export class UnknownMembersComponent {
  readonly walletId = input.required<string>();

  private readonly stack = inject(PageStack);

  protected compare(): void {
    // Only the id travels to the page. Nothing here waits for the push to end.
    void this.stack.push('WalletInformationPage', { walletId: this.walletId() });
  }
}
