import { Component } from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { closeOutline } from 'ionicons/icons';
import { TranslatePipe } from '../../pipes/translate.pipe';

/** Lies in the corner of a card, which goes once it is tapped. */
@Component({
  selector: 'close-button',
  imports: [IonButton, IonIcon, TranslatePipe],
  template: `
    <ion-button fill="clear" size="small" [attr.aria-label]="'Close' | translate">
      <ion-icon slot="icon-only" [icon]="closeOutline" />
    </ion-button>
  `,
})
export class CloseButton {
  protected readonly closeOutline = closeOutline;
}
