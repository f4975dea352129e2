import { Component, input } from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { star, starOutline } from 'ionicons/icons';
import type { SignalPage } from './signal-page';

/** Makes the coin of a page a favourite, or no longer. */
@Component({
  selector: 'favorite-star',
  imports: [IonButton, IonIcon],
  template: `
    @let coinId = page().coinId();
    @if (coinId !== undefined) {
      @if (page().isFav()) {
        <ion-button aria-label="Remove from favorites" (click)="page().removeFavorite(coinId)">
          <ion-icon slot="icon-only" [icon]="icons.star" aria-hidden="true" />
        </ion-button>
      } @else {
        <ion-button aria-label="Add to favorites" (click)="page().addToFavorite(coinId)">
          <ion-icon slot="icon-only" [icon]="icons.starOutline" aria-hidden="true" />
        </ion-button>
      }
    }
  `,
})
export class FavoriteStarComponent {
  readonly page = input.required<SignalPage>();
  protected readonly icons = { star, starOutline };
}
