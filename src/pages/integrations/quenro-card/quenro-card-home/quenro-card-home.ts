/*
 * Draws a card with a picture, a short text and a button, and the button opens the page that
 * introduces the payment card.
 */
import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { ActionCardComponent } from '../../../../components/action-card/action-card.component';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../../../pipes/translate.pipe';

/** Invites to a payment card on the home screen. */
@Component({
  selector: 'quenro-card-home',
  imports: [ActionCardComponent, IonButton, TranslatePipe],
  template: `
    <action-card>
      <img
        action-card-header
        class="picture"
        src="assets/img/quenro-card/quenro-card.png"
        width="200"
        height="126"
        alt=""
      />
      <div action-card-title>{{ 'Get a Quenro Card' | translate }}</div>
      <div action-card-body>
        {{
          'Load dollars onto your Quenro Card using your bitcoin wallet. Shop anywhere that accepts Visa®'
            | translate
        }}
      </div>
      <ion-button
        action-card-button
        fill="clear"
        expand="block"
        (click)="goToQuenroCardIntroPage()"
      >
        {{ 'Get Started' | translate }}
      </ion-button>
    </action-card>
  `,
})
export class QuenroCardHome {
  private readonly stack = inject(PageStack);

  goToQuenroCardIntroPage(): void {
    // Pushed on top instead of replacing what is shown: the intro page pops itself once the cards
    // of a chosen account are synced, and the user then comes back to what lies below. The promise
    // is dropped on purpose, as nothing here depends on when the page has opened.
    void this.stack.push('QuenroCardIntroPage');
  }
}
