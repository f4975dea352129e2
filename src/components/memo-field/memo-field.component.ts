/*
 * Ties a text area to the `text` model in both directions: the model gives the shown value, and
 * each input event writes back what was typed.
 */
import { Component, model } from '@angular/core';
import { IonTextarea } from '@ionic/angular';
import { NothingLearns } from '../../directives/nothing-learns/nothing-learns';
import { MEMO_LIMIT } from '../../models/text-limits';
import { TranslatePipe } from '../../pipes/translate.pipe';

/** Takes what people note on a payment, as the only content of an `ion-item`. */
@Component({
  selector: 'memo-field',
  imports: [IonTextarea, NothingLearns, TranslatePipe],
  template: `
    <ion-textarea
      nothing-learns
      label-placement="stacked"
      [autoGrow]="true"
      [label]="'Memo' | translate"
      [maxlength]="limit"
      [placeholder]="'Enter a transaction memo' | translate"
      [value]="text()"
      (ionInput)="text.set($event.detail.value ?? '')"
    />
  `,
})
export class MemoField {
  /**
   * Starts undefined unless a parent binds it. An event without a value sets '' here.
   */
  readonly text = model<string>();

  protected readonly limit = MEMO_LIMIT;
}
