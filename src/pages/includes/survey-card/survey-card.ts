/*
 * Shows a card that asks for a survey, and remembers once the user has dealt with it. Closing the
 * card and taking the survey both pass through `hideCard`, which takes the card away and sets the
 * survey flag in the persistence. The flag is only written here, not read, so whoever calls
 * `setShowSurveyCard` decides whether the card is due.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { ActionCardComponent } from '../../../components/action-card/action-card.component';
import { env } from '../../../environments/environment';
import { CloseButton } from '../../../components/close-button/close-button.component';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { Logger } from '../../../providers/logger/logger';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';

/** Leads to a survey. Nothing shows it yet. */
@Component({
  selector: 'page-survey-card',
  imports: [ActionCardComponent, CloseButton, IonButton],
  template: `
    @if (showSurveyCard()) {
      <action-card>
        <close-button action-card-header (click)="hideCard()" />
        <div action-card-title>Got a minute?</div>
        <div action-card-body>
          Anonymously take a brief 2-minute survey in order to help us improve the experience.
        </div>
        <ion-button action-card-button fill="clear" expand="block" (click)="openSurveyInBrowser()">
          Take Survey
        </ion-button>
      </action-card>
    }
  `,
})
export class SurveyCardPage {
  private readonly externalLink = inject(ExternalLinkProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);

  protected readonly showSurveyCard = signal(false);

  /**
   * Passing false hides the card without setting the flag, unlike `hideCard`.
   */
  setShowSurveyCard(value: boolean): void {
    this.showSurveyCard.set(value);
  }

  hideCard(): void {
    this.showSurveyCard.set(false);
    this.logger.debug('Survey card dismissed.');
    // Not awaited: the card is gone at once, however long the write takes.
    void this.persistence.setSurveyFlag();
  }

  openSurveyInBrowser(): void {
    // Taking the survey counts as dismissing it, so the flag is requested before the link is
    // opened.
    this.hideCard();
    void this.externalLink.open(env.survey);
  }
}
