/*
 * Stores that the hint has been seen and closes the modal with an answer that keeps its opener
 * from showing it again.
 */
import { Component, OnDestroy, inject } from '@angular/core';
import { IonButton, IonContent, IonFooter, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ViewStore } from '../../../platform/view-store/view-store';
import { Overlay } from '../../../providers/overlay/overlay';

/** Shows once how to mark favourite coins, in a modal. */
@Component({
  selector: 'page-instructions',
  imports: [IonButton, IonContent, IonFooter, IonToolbar, TranslatePipe],
  template: `
    <ion-content>
      <div class="state">
        <img src="assets/img/no-fav.gif" alt="" />
        <h2>Add/Remove Favorites</h2>
        <p>{{ 'Swipe to add to favorites' | translate }}</p>
      </div>
    </ion-content>
    <ion-footer>
      <ion-toolbar>
        <ion-button expand="block" fill="outline" (click)="closeModal()">OK</ion-button>
      </ion-toolbar>
    </ion-footer>
  `,
})
export class InstructionsPage implements OnDestroy {
  readonly overlay = inject<Overlay<{ inst: boolean }>>(Overlay);
  private readonly store = inject(ViewStore);

  /** However it was closed, it has been seen. */
  ngOnDestroy(): void {
    // Can't be awaited here. After OK it stores the same value a second time, which changes
    // nothing.
    void this.markSeen();
  }

  protected async closeModal(): Promise<void> {
    // Stored before the modal closes, so that the opener goes on only once the write has ended.
    await this.markSeen();
    await this.overlay.dismiss({ inst: false });
  }

  /**
   * The stored false means "don't show". A failed write is ignored: the hint then merely shows
   * again another time, and closeModal still gets to dismiss.
   */
  private markSeen(): Promise<void> {
    return this.store.set('instruction', false).catch(() => undefined);
  }
}
