/*
 * Shows a fixed explanation of scanning, then an optional line of text and whatever the parent
 * puts between the tags, such as a retry button.
 */
import { Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { scanOutline } from 'ionicons/icons';
import { TranslatePipe } from '../../pipes/translate.pipe';

/** Stands in place of the camera's picture: what a scanner is for, and what it lacks. */
@Component({
  selector: 'scanner-problem',
  imports: [IonIcon, TranslatePipe],
  template: `
    <div>
      <ion-icon [icon]="scanOutline" aria-hidden="true" />
      <h2>{{ 'Scan QR Codes' | translate }}</h2>
      <p>
        {{
          'You can scan bitcoin addresses, payment requests, paper wallets, and more.' | translate
        }}
      </p>
    </div>
    <div>
      @if (text(); as text) {
        <p>{{ text }}</p>
      }
      <ng-content />
    </div>
  `,
})
export class ScannerProblemComponent {
  /**
   * Shown as it comes, so the parent translates it. An empty string leaves the paragraph out.
   */
  readonly text = input<string>();

  /**
   * A template reaches only members of its class, not imports.
   */
  protected readonly scanOutline = scanOutline;
}
