import { Component, computed, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular';

const ICONS = {
  success: 'green-check-circled',
  info: 'icon-info-blue',
  warning: 'icon-warning-circled',
  danger: 'icon-danger',
  love: 'icon-heart',
  clipboard: 'clipboard',
  notice: 'icon-info-blue',
};

export type AlertType = keyof typeof ICONS;

/** The frame around every message. Its parts are marked by attributes. */
@Component({
  selector: 'info-sheet-template',
  imports: [IonButton],
  host: { '[attr.type]': 'type()' },
  template: `
    <img src="assets/img/infosheet/{{ icons[type()] }}.svg" alt="" />
    <h2><ng-content select="[sheet-title-text]" /></h2>
    <ng-content select="[sheet-text]" />
    <div class="actions">
      <ion-button [fill]="isEven() ? 'outline' : 'solid'" (click)="onDismiss.emit(true)">
        <ng-content select="[sheet-button-text]" />
      </ion-button>
      <ion-button [fill]="isEven() ? 'outline' : 'clear'" (click)="onDismiss.emit(false)">
        <ng-content select="[sheet-second-button-text]" />
      </ion-button>
    </div>
  `,
})
export class InfoSheetTemplate {
  readonly type = input<AlertType>('info');
  /** True by the first button, false by the second. */
  readonly onDismiss = output<boolean>();

  protected readonly icons = ICONS;
  /** Whether both buttons look alike, as neither choice is better. */
  protected readonly isEven = computed(() => this.type() === 'notice');
}
