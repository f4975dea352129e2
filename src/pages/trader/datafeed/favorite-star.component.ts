/*
 * Draws a full or an outlined star for a coin and changes the list of favourites on a click.
 * FavoriteCoins holds that list, and the template asks it which star to draw. A click changes the
 * list first and shows a toast last; a removal stores a flag in between.
 */
import { Component, inject, input } from '@angular/core';
import { IonButton, IonIcon, ToastController } from '@ionic/angular';
import { star, starOutline } from 'ionicons/icons';
import { ViewStore } from '../../../platform/view-store/view-store';
import { Logger } from '../../../providers/logger/logger';
import { FavoriteCoins } from '../topcoins/favorite-coins';

/** Makes a coin a favourite, or no longer. */
@Component({
  selector: 'favorite-star',
  imports: [IonButton, IonIcon],
  template: `
    @let id = coinId();
    @if (id !== undefined) {
      @if (favorites.isFav(id)) {
        <ion-button aria-label="Remove from favorites" (click)="removeFavorite(id)">
          <ion-icon slot="icon-only" [icon]="icons.star" aria-hidden="true" />
        </ion-button>
      } @else {
        <ion-button aria-label="Add to favorites" (click)="addToFavorite(id)">
          <ion-icon slot="icon-only" [icon]="icons.starOutline" aria-hidden="true" />
        </ion-button>
      }
    }
  `,
})
export class FavoriteStarComponent {
  /**
   * Must be bound, but may be undefined, and then nothing is drawn. An id of 0 would still get its
   * star.
   */
  readonly coinId = input.required<number | undefined>();

  protected readonly icons = { star, starOutline };
  protected readonly favorites = inject(FavoriteCoins);
  private readonly logger = inject(Logger);
  private readonly toasts = inject(ToastController);
  private readonly viewStore = inject(ViewStore);

  /** Whether Norvane's coin, a favourite of everyone at first, has been removed here. */
  private favorite = false;

  protected async addToFavorite(coinId: number): Promise<void> {
    await this.favorites.add(coinId);
    await this.showToast('Coin was added to favorites');
  }

  protected async removeFavorite(coinId: number): Promise<void> {
    // Once true it stays true: after coin 76, removing coin 5 stores true again.
    this.favorite ||= coinId === 76;
    await this.favorites.remove(coinId);
    // A failed write is only logged. The coin has left the list by then, so the toast still
    // follows.
    await this.viewStore
      .set('nvxremove', this.favorite)
      .catch((error) => this.logger.warn('Could not store what was removed:', error));
    await this.showToast('Coin was removed from favorites');
  }

  private async showToast(message: string): Promise<void> {
    const toast = await this.toasts.create({ message, duration: 3000 });
    await toast.present();
  }
}
