/*
 * Serves two views: with an `id` it shows the stored card, which can be unlinked alone or with its
 * account; without one it holds the switch for the home screen. `ionViewWillEnter` picks the view
 * and reads its state afresh on each visit. Both ways of unlinking ask first, remove through a
 * provider, and then either pop the page or report the error.
 */
import { Component, DestroyRef, inject, input, signal } from '@angular/core';
import { IonItem, IonLabel, IonList, IonToggle } from '@ionic/angular';
import { LabelTip } from '../../../../components/label-tip/label-tip.component';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { HomeIntegrationsProvider } from '../../../../providers/home-integrations/home-integrations.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import {
  QuenroCardProvider,
  type StoredCard,
} from '../../../../providers/quenro-card/quenro-card.provider';
import { QuenroAccountProvider } from '../../../../providers/quenro-account/quenro-account.provider';
import { SaveFailureProvider } from '../../../../providers/save-failure/save-failure.provider';
import { PAGE_FRAME } from '../../../page-frame';

/** Unlinks a payment card or its account. Without a card, it says whether the home screen offers one. */
@Component({
  selector: 'page-quenro-settings',
  imports: [IonItem, IonLabel, IonList, IonToggle, LabelTip, PAGE_FRAME, TranslatePipe],
  templateUrl: './quenro-settings.page.html',
})
export class QuenroSettingsPage {
  readonly id = input<string>();

  private readonly accounts = inject(QuenroAccountProvider);
  private readonly cards = inject(QuenroCardProvider);
  private readonly integrations = inject(HomeIntegrationsProvider);
  private readonly page = inject(DestroyRef);
  private readonly popup = inject(PopupProvider);
  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly stack = inject(PageStack);

  private readonly serviceName = 'debitcard';
  /**
   * Runs while the class is being built and reads `integrations` and `serviceName`, so it has to
   * stand below both.
   */
  readonly showAtHome = signal(this.isShownAtHome());
  readonly quenroCard = signal<StoredCard | undefined>(undefined);

  ionViewWillEnter(): void {
    const id = this.id();
    // An id that matches no stored card leaves `quenroCard` undefined.
    if (id) this.cards.getCards((cards) => this.quenroCard.set(cards.find((c) => c.id === id)));
    else this.showAtHome.set(this.isShownAtHome());
  }

  integrationChange(): void {
    // Passes on what the signal holds, so the switch must have written its new state there before
    // this is called.
    this.integrations.showInHome(this.serviceName, this.showAtHome());
  }

  async unlinkCard({ id, lastFourDigits }: StoredCard): Promise<void> {
    const agreed = await this.popup.showConfirm(
      'Unlink Quenro Card?',
      `Are you sure you would like to remove your Quenro Card (${lastFourDigits}) from this device?`,
      null,
      null,
      this.page,
    );
    if (!agreed) return;
    this.cards.remove(id, (error) => {
      // The page closes only after a removal without an error; otherwise the card stays in view
      // and can be tried again.
      if (error) void this.popup.showAlert('Error', 'Could not remove the card');
      else void this.stack.pop();
    });
  }

  async unlinkAccount({ email }: StoredCard): Promise<void> {
    const agreed = await this.popup.showConfirm(
      'Unlink Quenro Account?',
      `Are you sure you would like to remove your Quenro Account (${email}) and all associated cards from this device?`,
      null,
      null,
      this.page,
    );
    if (!agreed) return;
    // Goes by the email and not by the card's id, since all cards of the account are to go.
    this.accounts.removeAccount(email, (error) => {
      if (error) this.saveFailure.tell(error);
      else void this.stack.pop();
    });
  }

  private isShownAtHome(): boolean {
    // A service that is not in the list counts as hidden.
    return !!this.integrations.get().find(({ name }) => name === this.serviceName)?.show;
  }
}
