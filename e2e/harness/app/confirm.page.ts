/*
 * Shows the amount and address it was given and offers three ways on. Two of them act on the
 * injected PageStack: one pushes AmountPage with both values, the other replaces with SendPage.
 * The third goes through navigation.root, which HarnessApp sets, and so starts again from the tabs
 * whatever stack this page is on.
 */
import { Component, inject, input } from '@angular/core';
import { IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';
import { BackButtonComponent } from 'src/components/back-button/back-button.component';
import { PageStack } from 'src/components/page-stack/page-stack.directive';
import { NavigationProvider } from 'src/providers/navigation/navigation.provider';

@Component({
  selector: 'page-confirm',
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
        <ion-title>Confirm</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <p>{{ amount() }} to {{ toAddress() }}</p>
      <ion-button (click)="changeAmount()">Change amount</ion-button>
      <ion-button (click)="stack.replace('SendPage')">Find recipient</ion-button>
      <ion-button (click)="startOver()">Start over</ion-button>
    </ion-content>
  `,
})
export class ConfirmPage {
  readonly toAddress = input.required<string>();
  readonly amount = input.required<number>();
  protected readonly stack = inject(PageStack);
  private readonly navigation = inject(NavigationProvider);

  protected changeAmount(): void {
    // Both inputs are read at the click, so AmountPage gets the current values.
    void this.stack.push('AmountPage', { toAddress: this.toAddress(), amount: this.amount() });
  }

  protected startOver(): void {
    // Index 1 is HomePage in the tabs of TabsPage; without it, 0 would select MarketPage.
    void this.navigation.root.setRoot('TabsPage', { selectedTabIndex: 1 });
  }
}
