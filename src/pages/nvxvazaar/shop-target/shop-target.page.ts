/*
 * Fills an Ionic content area with the outside-page component and hands it the address it was
 * given. A new address is passed on through the binding.
 */
import { Component, input } from '@angular/core';
import { IonContent } from '@ionic/angular';
import { OutsidePageComponent } from '../../../components/outside-page/outside-page.component';

/** The web site of a shop, within the app. */
@Component({
  selector: 'page-shop-target',
  imports: [IonContent, OutsidePageComponent],
  template: `
    <ion-content>
      <outside-page name="framenvxbazaar" label="Shop" [address]="shop()" [height]="height" />
    </ion-content>
  `,
})
export class ShopTargetPage {
  readonly shop = input.required<string>();
  readonly logo = input.required<string>();

  /**
   * Worked out once, when the page is made: a window 800 pixels high gives 740px.
   */
  protected readonly height = `${innerHeight - 60}px`;
}
