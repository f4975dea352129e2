/*
 * Shows the recovery phrase of one old wallet, and asks for a password first if there is no plain
 * phrase. `ngOnInit` copies a plain phrase from the `credential` input into `mnemonicPhrase`; else
 * the template shows a form, whose submit decrypts the phrase into the same signal.
 * `mnemonicEncrypted` picks which of the two views is rendered.
 */
import { Component, OnInit, computed, inject, input, signal } from '@angular/core';
import { IonButton, IonInput } from '@ionic/angular';
import type { OldCredentials } from 'wallet-client';
import { LabelTip } from '../../../../../components/label-tip/label-tip.component';
import { NothingLearns } from '../../../../../directives/nothing-learns/nothing-learns';
import { ErrorSheetProvider } from '../../../../../providers/error-sheet/error-sheet.provider';
import { Logger } from '../../../../../providers/logger/logger';
import { forbidPictures } from '../../../../../providers/privacy/forbid-pictures';
import { TwcProvider } from '../../../../../providers/twc/twc.provider';
import { PAGE_FRAME } from '../../../../page-frame';

/** Shows a recovery phrase that an earlier version left on the device. */
@Component({
  selector: 'wallet-mnemonic-recover-page',
  imports: [IonButton, IonInput, LabelTip, NothingLearns, PAGE_FRAME],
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
          your wallet can be recovered in case your device is lost or stolen.
        </div>
      </label-tip>
      @if (mnemonicEncrypted()) {
        <form (submit)="$event.preventDefault(); decryptMnemonic()">
          <div class="block">
            <ion-input
              nothing-learns
              label="Password"
              type="password"
              label-placement="stacked"
              [value]="encryptPassword()"
              (ionInput)="encryptPassword.set($event.detail.value ?? '')"
            />
          </div>
          <div class="actions"><ion-button type="submit">Enter</ion-button></div>
        </form>
      } @else {
        <div class="block phrase" [attr.lang]="phraseLanguage()">{{ mnemonicPhrase() }}</div>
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
  /**
   * Read by the template in the branch without the form. As a computed value is lazy, no language
   * is looked up while the password is still being asked for.
   */
  protected readonly phraseLanguage = computed(() =>
    this.twc.languageOfPhrase(this.mnemonicPhrase()),
  );
  protected readonly encryptPassword = signal('');

  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly logger = inject(Logger);
  private readonly twc = inject(TwcProvider);

  constructor() {
    // Runs in the constructor, thus before the template has rendered a phrase.
    forbidPictures();
  }

  /**
   * The inputs are set by now. In the constructor, reading a required input would throw.
   */
  ngOnInit(): void {
    const { mnemonic } = this.credential();
    // A plain phrase wins even if an encrypted one is there too. An empty one counts as missing
    // and leads to the form.
    this.mnemonicEncrypted.set(!mnemonic);
    this.mnemonicPhrase.set(mnemonic ?? '');
  }

  protected decryptMnemonic(): void {
    const { mnemonicEncrypted, xPrivKeyEncrypted } = this.credential();
    if (!xPrivKeyEncrypted) {
      this.logger.warn('Private key is not encrypted');
      return;
    }
    // Narrows the type for `decrypt`. A wallet that `walletsWithPhrase` let through without a
    // plain phrase has an encrypted one.
    if (!mnemonicEncrypted) return;
    try {
      const crypto = this.twc.getCryptoHelper();
      // If `decrypt` throws, neither signal changes, so the form stays open for another try.
      this.mnemonicPhrase.set(crypto.decrypt(this.encryptPassword(), mnemonicEncrypted));
      this.mnemonicEncrypted.set(false);
    } catch {
      // The caught error is not bound, so log and sheet get this fixed text and no details.
      const msg = 'Could Not Decrypt';
      this.logger.error('Could not get keys:', msg);
      void this.errorSheet.tell(msg);
    }
  }
}
