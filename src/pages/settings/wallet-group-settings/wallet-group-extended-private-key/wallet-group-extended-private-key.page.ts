/*
 * Offers a button that copies the extended private key, below a warning about what it gives access
 * to. The base class reads the secrets when the view has entered, and the button takes xPrivKey
 * from them. It is hidden as long as an encrypted key has not been opened. After a copy the page
 * confirms it with an information sheet.
 */
import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { CopyToClipboard } from '../../../../directives/copy-to-clipboard/copy-to-clipboard';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { AppProvider } from '../../../../providers/app/app.provider';
import { PAGE_FRAME } from '../../../page-frame';
import { KeySecretsPage } from '../key-secrets.page';

/** Copies the extended private key, which no screen ever shows. */
@Component({
  selector: 'page-wallet-group-extended-private-key',
  imports: [CopyToClipboard, IonButton, PAGE_FRAME, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ 'Extended Private Key' | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <div class="block">
        <h2 class="bad">{{ 'Warning!' | translate }}</h2>
        <p>
          {{
            'Your extended private keys are all that is needed to access your funds. Be sure to protect your private keys and store them only on secure devices. {appName} does not have access to your private keys, so you alone are responsible for your keys. If you share key access with external services, you take responsibility for the risk of theft or breach. Only advanced users should handle extended private keys directly.'
              | translate: { appName }
          }}
        </p>
      </div>
      @if (!keysEncrypted()) {
        <div class="actions">
          <ion-button
            hide-toast="true"
            [copy-to-clipboard]="secrets()?.xPrivKey"
            (copied)="confirmCopy()"
          >
            {{ 'Copy to clipboard' | translate }}
          </ion-button>
        </div>
      }
    </ion-content>
  `,
})
export class WalletGroupExtendedPrivateKeyPage extends KeySecretsPage {
  /**
   * Fills the {appName} placeholder in the warning.
   */
  protected readonly appName = inject(AppProvider).info.userVisibleName;

  /**
   * The base constructor has to come first: it forbids pictures and sets up the logger used here.
   */
  constructor() {
    super();
    this.logger.info('Loaded: WalletExtendedPrivateKeyPage');
  }

  /** The usual sheet would show what was copied. */
  protected confirmCopy(): void {
    // Replaces the toast that hide-toast turns off in the template. The sheet is given only its
    // name, never the copied key.
    void this.sheets.createInfoSheet('copy-to-clipboard').present();
  }
}
