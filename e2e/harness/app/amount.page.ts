/*
 * Shows an amount and the address it goes to, and leads on to the confirmation through the page
 * stack. Both values come in as inputs from whoever opens the page.
 */
import { Component, inject, input } from '@angular/core';
import { IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';
import { BackButtonComponent } from 'src/components/back-button/back-button.component';
import { PageStack } from 'src/components/page-stack/page-stack.directive';

@Component({
  selector: 'page-amount',
  imports: [
    BackButtonComponent,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonTitle,
    IonToolbar,
  ],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>Amount</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <p>{{ amount() ?? 'Nothing' }} to {{ toAddress() }}</p>
      <ion-button (click)="confirm()">Next</ion-button>
    </ion-content>
  `,
})
export class AmountPage {
  readonly toAddress = input.required<string>();
  /**
   * May be left out, and the page then says 'Nothing'. Zero is still shown as 0, since `??`
   * replaces only null and undefined.
   */
  readonly amount = input<number>();
  private readonly stack = inject(PageStack);

  protected confirm(): void {
    void this.stack.push('ConfirmPage', { toAddress: this.toAddress(), amount: 500 });
  }
}
