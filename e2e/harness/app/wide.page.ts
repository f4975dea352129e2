/*
 * Puts twenty rows under the wide header, with a button at its right, and takes the header's
 * colour from outside.
 */
import { Component, input } from '@angular/core';
import { IonButton, IonButtons, IonItem, IonList } from '@ionic/angular';
import { WideHeaderPage } from 'src/pages/templates/wide-header-page/wide-header-page';

@Component({
  selector: 'page-wide',
  imports: [IonButton, IonButtons, IonItem, IonList, WideHeaderPage],
  template: `
    <wide-header-page title="Purchased Cards" [headerColor]="color()">
      <ion-buttons right slot="end"><ion-button>Archive</ion-button></ion-buttons>
      <ion-list page-content>
        @for (amount of amounts; track amount) {
          <ion-item>{{ amount }} USD</ion-item>
        }
      </ion-list>
    </wide-header-page>
  `,
})
export class WidePage {
  readonly color = input<string>();
  /**
   * Runs from 10 at i = 0 to 200 at i = 19. The values are distinct, as tracking by amount needs.
   */
  protected readonly amounts = Array.from({ length: 20 }, (_, i) => 10 * (i + 1));
}
