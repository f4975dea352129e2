/*
 * Offers a single button that leads to the choice of a currency for a first wallet. The button is
 * solid when the profile has no lost keys, and merely outlined when it has some, so that it
 * doesn't compete with finding those wallets again.
 */
import { Component, computed, inject } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { ActionCardComponent } from '../../../components/action-card/action-card.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ProfileProvider } from '../../../providers/profile/profile.provider';

/** What the home screen shows while there is no wallet. */
@Component({
  selector: 'create-new-wallet',
  imports: [ActionCardComponent, IonButton, TranslatePipe],
  template: `
    <action-card>
      <img action-card-header class="picture" src="assets/img/tabs/wallet.svg" alt="" />
      <ion-button
        action-card-button
        expand="block"
        [fill]="isNextStep() ? 'solid' : 'outline'"
        (click)="goToAddWalletPage()"
      >
        {{ 'Get Started' | translate }}
      </ion-button>
    </action-card>
  `,
})
export class CreateNewWalletPage {
  private readonly profiles = inject(ProfileProvider);
  private readonly stack = inject(PageStack);

  /** Wallets that can be found again come first: `LostWalletsCard`. */
  protected readonly isNextStep = computed(() => !this.profiles.profile.lostKeys.length);

  /**
   * Both flags travel with the page as its parameters; this component keeps no state of its own
   * about the flow.
   */
  protected goToAddWalletPage(): void {
    void this.stack.push('SelectCurrencyPage', { isOnboardingFlow: true, isZeroState: true });
  }
}
