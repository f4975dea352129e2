/*
 * Turns the mnemonic of a key into a QR code for import on another device. The base class reads
 * the secrets when the view has entered; the code is computed from them and vanishes when they are
 * emptied on leaving. A key without a mnemonic gets an error sheet instead of a code.
 */
import { Component, computed, inject } from '@angular/core';
import { IonCard } from '@ionic/angular';
import { QrCodeComponent } from '../../../../components/qr-code/qr-code.component';
import { writeExportCode } from '../../../../models/export-code';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { AppProvider } from '../../../../providers/app/app.provider';
import { PAGE_FRAME } from '../../../page-frame';
import { KeySecretsPage } from '../key-secrets.page';

/** Shows a code that another device scans to take the key over. */
@Component({
  selector: 'page-wallet-group-qr-export',
  imports: [IonCard, PAGE_FRAME, QrCodeComponent, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ 'Export key' | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <div class="block">
        <h2 class="bad">{{ 'Warning!' | translate }}</h2>
        <p>
          {{
            'Your Key is all that is needed to access your funds. Be sure to protect your key and store it only on secure devices. {appName} does not have access to your keys, so you alone are responsible for your keys. If you share key access with external services, you take responsibility for the risk of theft or breach.'
              | translate: { appName }
          }}
        </p>
        <p>
          {{
            'You can import this Key into other devices through the {appName} scanner'
              | translate: { appName }
          }}
        </p>
      </div>
      @if (code(); as code) {
        <ion-card class="address-code">
          <qr-code role="img" [attr.aria-label]="'Export key' | translate" [value]="code" />
          <div class="name">{{ walletsGroup()?.name }}</div>
        </ion-card>
      }
    </ion-content>
  `,
})
export class WalletGroupQrExportPage extends KeySecretsPage {
  protected readonly appName = inject(AppProvider).info.nameCase;
  /**
   * Undefined while there are no secrets, and falsy if they hold no mnemonic, so the template
   * leaves out the card in both cases. Otherwise the code also carries whether the mnemonic has a
   * passphrase.
   */
  protected readonly code = computed(() => {
    const { mnemonic } = this.secrets() ?? {};
    return mnemonic && writeExportCode(mnemonic, this.keys.mnemonicHasPassphrase(this.keyId()));
  });

  constructor() {
    super();
    this.logger.info('Loaded: WalletQrExportPage');
  }

  /**
   * Waits for the base class first, since the secrets are set only there.
   */
  override async ionViewDidEnter(): Promise<void> {
    await super.ionViewDidEnter();
    // Without secrets the base class has already dealt with the failure, or the page was left, so
    // a second message would be wrong.
    if (!this.secrets()) return;
    if (this.code()) {
      // Only this flag goes to the log, not the code or the mnemonic.
      const hasPassphrase = this.keys.mnemonicHasPassphrase(this.keyId());
      this.logger.debug('QR code generated. mnemonicHasPassphrase:', hasPassphrase);
    } else {
      // Reached when the secrets were read but hold no mnemonic. The page stays open, with its
      // warning but no card.
      const msg = this.translate.instant('Exporting via QR not supported for this wallet');
      this.showErrorInfoSheet(msg, this.translate.instant('Error'));
    }
  }
}
