/*
 * Asks for one of three faces and then leads to the feedback page with the score. The card stays
 * hidden until its parent shows it. Tapping a face sets the score, which dims the other faces and
 * brings up the button labelled with the chosen answer. Closing the card and going on both hide it
 * and mark the stored feedback as sent.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton, IonCard } from '@ionic/angular';
import { CloseButton } from '../../../components/close-button/close-button.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { translatable } from '../../../models/translatable';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AppProvider } from '../../../providers/app/app.provider';
import { Logger } from '../../../providers/logger/logger';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';
import { ReplaceParametersProvider } from '../../../providers/replace-parameters/replace-parameters.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';

type Score = 1 | 2 | 3;

const FACES: { score: Score; image: string; text: string }[] = [
  { score: 1, image: 'disappointed', text: translatable("I'm disappointed") },
  { score: 2, image: 'satisfied', text: translatable("I'm satisfied") },
  { score: 3, image: 'happy', text: translatable("I'm very happy") },
];

/** Asks how people like the app. Nothing shows it yet. */
@Component({
  selector: 'page-feedback-card',
  imports: [CloseButton, IonButton, IonCard, TranslatePipe],
  template: `
    @if (isShowRateCard()) {
      <ion-card>
        <close-button (click)="hideCard()" />
        <h2>{{ 'Give us feedback' | translate }}</h2>
        <p>{{ feedbackCardTitle() }}</p>
        <div class="faces">
          @for (face of faces; track face.score) {
            <button
              [class.dimmed]="score() && score() !== face.score"
              [attr.aria-pressed]="score() === face.score"
              [attr.aria-label]="face.text | translate"
              (click)="setScore(face.score)"
            >
              <img src="assets/img/faces/{{ face.image }}.svg" alt="" />
            </button>
          }
        </div>
        @if (button_title(); as title) {
          <ion-button (click)="goFeedbackFlow()">{{ title }}</ion-button>
        }
      </ion-card>
    }
  `,
})
export class FeedbackCardPage {
  private readonly app = inject(AppProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);

  protected readonly faces = FACES;
  protected readonly isShowRateCard = signal(false);
  protected readonly feedbackCardTitle = computed(() => {
    const question = this.translate.instant('How satisfied are you with {{appName}} wallet?');
    return this.replaceParameters.replace(question, { appName: this.app.info.nameCase });
  });
  /**
   * 0 means that no face has been chosen. Being falsy, it leaves all faces undimmed.
   */
  protected readonly score = signal<Score | 0>(0);
  /**
   * Without a score this yields 0, which keeps the button out of the template. That also keeps
   * index -1 from being read.
   */
  protected readonly button_title = computed(() => {
    const score = this.score();
    return score && this.translate.instant(FACES[score - 1].text);
  });

  setShowRateCard(value: boolean): void {
    this.isShowRateCard.set(value);
  }

  /**
   * Can be called again with another face until the card is hidden; the last one counts.
   */
  setScore(score: Score): void {
    this.score.set(score);
  }

  hideCard(): void {
    this.isShowRateCard.set(false);
    this.logger.debug('Feedback card dismissed.');
    void this.noteAnswer();
  }

  goFeedbackFlow(): void {
    // Hiding leaves the score untouched, so it can still be passed on below.
    this.hideCard();
    void this.stack.push('SendFeedbackPage', { score: this.score(), fromCard: true });
  }

  private async noteAnswer(): Promise<void> {
    const info = await this.persistence.getFeedbackInfo();
    // Without stored info nothing is written. Otherwise its other fields are kept, and `sent`
    // becomes true even if the card was closed without an answer.
    if (info) await this.persistence.setFeedbackInfo({ ...info, sent: true });
  }
}
