/*
 * Shows a question with one text field and hands the entered name to the parent when the form is
 * submitted. The parent supplies the texts and the present name, and does the storing itself.
 */
import { Component, input, linkedSignal, output } from '@angular/core';
import { FormField, FormRoot, form, required } from '@angular/forms/signals';
import { IonButton, IonInput } from '@ionic/angular';
import { fieldClasses } from '../../../models/field-classes';
import { TranslatePipe } from '../../../pipes/translate.pipe';

/** Asks what the user calls something. Any text will do, but not none. */
@Component({
  selector: 'name-form',
  imports: [FormField, FormRoot, IonButton, IonInput, TranslatePipe],
  template: `
    <form [formRoot]="nameForm">
      <div class="block">
        <h2>{{ question() }}</h2>
        <p class="soft">{{ description() }}</p>
        <ion-input
          label-placement="stacked"
          autocapitalize="sentences"
          [label]="'Name' | translate"
          [formField]="nameForm.name"
        />
      </div>
      <div class="actions">
        <ion-button type="submit" [disabled]="nameForm().invalid()">
          {{ 'Save' | translate }}
        </ion-button>
      </div>
    </form>
  `,
  providers: [fieldClasses],
})
export class NameFormComponent {
  readonly question = input.required<string>();
  readonly description = input.required<string>();
  /** What it is called now. */
  readonly name = input.required<string>();
  readonly save = output<string>();

  /**
   * Starts from the present name and takes what is typed without changing the input. If the parent
   * passes another name, the field starts again from that and drops unsaved text.
   */
  private readonly values = linkedSignal(() => ({ name: this.name() }));
  protected readonly nameForm = form(this.values, (path) => required(path.name), {
    submission: {
      action: () => {
        // Reached only with a valid form, so an empty name is never emitted.
        this.save.emit(this.values().name);
        // The form expects a promise; one without a result reports no errors.
        return Promise.resolve();
      },
    },
  });
}
