/*
 * Shows the logo and a single button, which pushes the disclaimer page by its name in PAGES.
 * Nothing is stored here.
 */
import { Component, inject } from '@angular/core';
import { IonButton, IonContent } from '@ionic/angular';
import { PageStack } from '../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { Logger } from '../../providers/logger/logger';

/** Welcomes people who have just installed the app. */
@Component({
  selector: 'page-onboarding',
  imports: [IonButton, IonContent, TranslatePipe],
  template: `
    <ion-content>
      <div class="column">
        <div class="logo"><img src="assets/img/app/fernwick-logo.svg" alt="Fernwick" /></div>
        <ion-button (click)="getStarted()">{{ 'Get started' | translate }}</ion-button>
      </div>
    </ion-content>
  `,
  host: { class: 'picture-page' },
})
export class OnboardingPage {
  private readonly stack = inject(PageStack);

  constructor() {
    // Needed just once, so it has no field. A constructor still runs in the injection context,
    // which inject() requires.
    inject(Logger).info('Loaded: OnboardingPage');
  }

  /**
   * Goes straight to the disclaimer, where skip() of CollectEmailPage leads too.
   */
  getStarted(): void {
    void this.stack.push('DisclaimerPage');
  }
}
