import { Component } from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { close } from 'ionicons/icons';
import { TranslatePipe } from '../../pipes/translate.pipe';

/** Stands in the bar of a page that closes rather than goes back. */
@Component({
  selector: 'bar-close-button',
  imports: [IonButton, IonIcon, TranslatePipe],
  template: `
    <ion-button [attr.aria-label]="'Close' | translate">
      <ion-icon slot="icon-only" [icon]="closeIcon" aria-hidden="true" />
    </ion-button>
  `,
})
export class BarCloseButton {
  protected readonly closeIcon = close;
}
