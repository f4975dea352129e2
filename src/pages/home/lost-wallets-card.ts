/*
 * Shows a card while the profile lists lost keys, and searches for their wallets when its button
 * is tapped. `find` keeps the busy state up during the search and speaks up if nothing was found
 * or the search failed. Found wallets need no message.
 */
import { Component, computed, inject } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { ActionCardComponent } from '../../components/action-card/action-card.component';
import { isCancelled } from '../../models/cancelled';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { OnGoingProcessProvider } from '../../providers/on-going-process/on-going-process.provider';
import { PopupProvider } from '../../providers/popup/popup.provider';
import { ProfileProvider } from '../../providers/profile/profile.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../providers/twc-error/twc-error.provider';

/** Offers to find the wallets of keys again whose list was damaged or lost. */
@Component({
  selector: 'lost-wallets-card',
  imports: [ActionCardComponent, IonButton, TranslatePipe],
  template: `
    @if (isShown()) {
      <action-card>
        <div action-card-title>{{ 'Wallets are missing here' | translate }}</div>
        <div action-card-body>
          {{
            'Your keys are on this device, but the list of their wallets is damaged. The wallet service knows them.'
              | translate
          }}
        </div>
        <ion-button action-card-button expand="block" (click)="find()">
          {{ 'Find my wallets' | translate }}
        </ion-button>
      </action-card>
    }
  `,
})
export class LostWalletsCard {
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly popup = inject(PopupProvider);
  private readonly profiles = inject(ProfileProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);

  /**
   * Computed, so the card comes and goes with the signals that the profile reads from, without any
   * call from here.
   */
  protected readonly isShown = computed(() => this.profiles.profile.lostKeys.length > 0);

  protected async find(): Promise<void> {
    this.onGoingProcess.set('importingWallet');
    try {
      const wallets = await this.profiles.findLostWallets();
      // An empty result is no error, but without a word the tap would seem to have done nothing.
      if (!wallets.length) this.tell(this.translate.instant('There are no further wallets.'));
    } catch (error) {
      // Someone who cancels, for instance at the password, knows why nothing happened, so there is
      // no message.
      if (!isCancelled(error)) this.tell(this.twcError.msg(error));
    } finally {
      // In `finally`, so the busy state also ends after a failure or a cancelled search.
      this.onGoingProcess.clear();
    }
  }

  /**
   * Does not wait for the alert, so `find` can clear the busy state while the message is still
   * open.
   */
  private tell(text: string): void {
    void this.popup.showAlert(null, text);
  }
}
