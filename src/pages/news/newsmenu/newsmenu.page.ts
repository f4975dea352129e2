/*
 * Lists the categories that the shared ApiProvider holds, below an entry for all news, and pushes
 * the news page for the one that is chosen.
 */
import { Component, inject } from '@angular/core';
import { IonItem, IonLabel, IonList } from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { ApiProvider } from '../../../providers/api/api.provider';
import { PAGE_FRAME } from '../../page-frame';

/** Opens the news of one category. */
@Component({
  selector: 'page-newsmenu',
  imports: [IonItem, IonLabel, IonList, PAGE_FRAME],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>All Categories</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <ion-list>
        <ion-item button (click)="openCategory('', 'Daily News')">
          <ion-label><strong>All News</strong></ion-label>
        </ion-item>
      </ion-list>
      <ion-list>
        @for (category of api.Categories; track category.id) {
          <ion-item button (click)="openCategory(category.id, category.name)">
            <ion-label>{{ category.name }}</ion-label>
          </ion-item>
        }
      </ion-list>
    </ion-content>
  `,
})
export class NewsmenuPage {
  /**
   * The template reads the categories straight from here. This page does not ask for them, so
   * while none are held only the entry for all news is listed.
   */
  protected readonly api = inject(ApiProvider);
  private readonly stack = inject(PageStack);

  /**
   * The keys must be the names of the inputs of TabNews. It filters only by a truthy id: 7 adds
   * "&categories=7" to its query, while the entry for all news adds nothing.
   */
  protected openCategory(item: number | string, name: string): Promise<void> {
    return this.stack.push('TabNews', { cat_id: item, cat_name: name });
  }
}
