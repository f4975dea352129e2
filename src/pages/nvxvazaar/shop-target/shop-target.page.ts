import { Component, computed, inject, input } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import { IonContent } from '@ionic/angular';

/** The web site of a shop, within the app. */
@Component({
  selector: 'page-shop-target',
  imports: [IonContent],
  template: `
    <ion-content>
      <!-- Without the right to put itself in the place of the app. -->
      <iframe
        sandbox="allow-forms allow-popups allow-same-origin allow-scripts"
        name="framenvxbazaar"
        title="Shop"
        [height]="height"
        [src]="address()"
      ></iframe>
    </ion-content>
  `,
})
export class ShopTargetPage {
  readonly shop = input.required<string>();
  readonly logo = input.required<string>();

  private readonly sanitizer = inject(DomSanitizer);
  protected readonly height = innerHeight - 60;
  protected readonly address = computed(() =>
    this.sanitizer.bypassSecurityTrustResourceUrl(
      /^https?:/i.test(this.shop()) ? this.shop() : 'about:blank',
    ),
  );
}
