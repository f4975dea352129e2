/*
 * Renders the service address and, unless a `keyId` is given, the choice between a random key and
 * a typed recovery phrase. The inputs are bound straight to the parent's form fields, so this
 * component holds no values of its own. Phrase and derivation path appear only while the choice is
 * 'set'. A change of the choice is also emitted, which lets the parent reset what depends on it.
 */
import { Component, input, output } from '@angular/core';
import { FieldTree, FormField } from '@angular/forms/signals';
import { IonInput, IonSelect, IonSelectOption } from '@ionic/angular';
import { NothingLearns } from '../../../directives/nothing-learns/nothing-learns';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import type { KeySource, SeedSource } from './key-source';

/** The advanced options that new wallets and joined ones have in common. */
@Component({
  selector: 'key-source-fields',
  host: { class: 'fields' },
  imports: [FormField, IonInput, IonSelect, IonSelectOption, NothingLearns, TranslatePipe],
  template: `
    <ion-input
      label="Wallet Service URL"
      label-placement="stacked"
      type="url"
      inputmode="url"
      autocapitalize="off"
      [formField]="fields().twsURL"
    />
    @if (!keyId()) {
      <ion-select
        label-placement="stacked"
        [label]="'Wallet key' | translate"
        [okText]="'Ok' | translate"
        [cancelText]="'Cancel' | translate"
        [formField]="fields().selectedSeed"
        (ionChange)="seedOptionsChange.emit($event.detail.value)"
      >
        <ion-select-option value="new">{{ 'Random' | translate }}</ion-select-option>
        <ion-select-option value="set">
          {{ 'Specify Recovery Phrase' | translate }}
        </ion-select-option>
      </ion-select>
      @if (fields().selectedSeed().value() === 'set') {
        <!-- Nothing may learn these words: no dictionary, no password store. -->
        <ion-input
          nothing-learns
          label-placement="stacked"
          [label]="'Wallet recovery phrase' | translate"
          [formField]="fields().recoveryPhrase"
        />
        <ion-input
          nothing-learns
          label-placement="stacked"
          [label]="'Derivation path' | translate"
          [formField]="fields().derivationPath"
        />
      }
    }
  `,
})
export class KeySourceFieldsComponent {
  /**
   * Asks just for the fields of `KeySource`, so a form with more in it fits too, such as the one
   * for joining with its name and invitation code.
   */
  readonly fields = input.required<Pick<FieldTree<KeySource>, keyof KeySource>>();
  /** The wallet is added to this key. */
  readonly keyId = input<string>();
  /**
   * Emits the newly picked option. `JoinWalletPage` answers by emptying the phrase and restoring
   * the default path.
   */
  readonly seedOptionsChange = output<SeedSource>();
}
