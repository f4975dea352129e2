import { Component, OnInit, inject, input, signal } from '@angular/core';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonInput,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import type { OldCredentials } from 'wallet-client';
import { LabelTip } from '../../../../../components/label-tip/label-tip.component';
import { ActionSheetProvider } from '../../../../../providers/action-sheet/action-sheet.provider';
import { Logger } from '../../../../../providers/logger/logger';
import { forbidPictures } from '../../../../../providers/privacy/forbid-pictures';
import { TwcProvider } from '../../../../../providers/twc/twc.provider';

/** Shows a recovery phrase that an earlier version left on the device. */
@Component({
  selector: 'wallet-mnemonic-recover-page',
  imports: [
    IonBackButton,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonInput,
    IonTitle,
    IonToolbar,
    LabelTip,
  ],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ name() }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <label-tip type="warn" class="no-arrowhead">
        <div label-tip-title>Mnemonic Recovery Warning</div>
        <div label-tip-body>
          It's recommended that you write down your recovery phrase and store it securely so that
          your wallet can be recovered in the case your device was lost or stolen.
        </div>
      </label-tip>
      @if (mnemonicEncrypted()) {
        <form (submit)="$event.preventDefault(); decryptMnemonic()">
          <div class="block">
            <ion-input
              label="Password"
              type="password"
              label-placement="stacked"
              autocomplete="off"
              [value]="encryptPassword()"
              (ionInput)="encryptPassword.set($event.detail.value ?? '')"
            />
          </div>
          <div class="actions"><ion-button type="submit">Enter</ion-button></div>
        </form>
      } @else {
        <div class="block phrase">{{ mnemonicPhrase() }}</div>
      }
    </ion-content>
  `,
})
export class WalletMnemonicRecoverPage implements OnInit {
  /** Of the wallet. */
  readonly name = input.required<string>();
  readonly credential = input.required<OldCredentials>();

  protected readonly mnemonicEncrypted = signal(false);
  protected readonly mnemonicPhrase = signal('');
  protected readonly encryptPassword = signal('');

  private readonly logger = inject(Logger);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly twc = inject(TwcProvider);

  constructor() {
    forbidPictures();
  }

  ngOnInit(): void {
    const { mnemonic } = this.credential();
    this.mnemonicEncrypted.set(!mnemonic);
    this.mnemonicPhrase.set(mnemonic ?? '');
  }

  protected decryptMnemonic(): void {
    const { mnemonicEncrypted, xPrivKeyEncrypted } = this.credential();
    if (!xPrivKeyEncrypted) {
      this.logger.warn('Private key is not encrypted');
      return;
    }
    if (!mnemonicEncrypted) return;
    try {
      const crypto = this.twc.getCryptoHelper();
      this.mnemonicPhrase.set(crypto.decrypt(this.encryptPassword(), mnemonicEncrypted));
      this.mnemonicEncrypted.set(false);
    } catch {
      const msg = 'Could Not Decrypt';
      this.logger.error('Could not get keys:', msg);
      void this.sheets.createInfoSheet('default-error', { title: 'Error', msg }).present();
    }
  }
}
