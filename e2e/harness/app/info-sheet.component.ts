/*
 * Asks a question in a bottom sheet and dismisses it with true on Yes. The title comes from the
 * params of ActionSheetParent, and the select opens a popover of its own, which gives a layer
 * above the sheet.
 */
import { Component } from '@angular/core';
import { IonButton, IonSelect, IonSelectOption } from '@ionic/angular';
import { ActionSheetParent } from 'src/components/action-sheet/action-sheet-parent';
import { ActionSheetComponent } from 'src/components/action-sheet/action-sheet.component';

@Component({
  selector: 'info-sheet',
  imports: [ActionSheetComponent, IonButton, IonSelect, IonSelectOption],
  template: `
    <action-sheet>
      <h2>{{ params.title }}</h2>
      <ion-select label="Reason" interface="popover">
        <ion-select-option>Thieves</ion-select-option>
      </ion-select>
      <ion-button expand="block" (click)="dismiss(true)">Yes</ion-button>
    </action-sheet>
  `,
})
export class InfoSheetComponent extends ActionSheetParent<boolean, { title: string }> {}
