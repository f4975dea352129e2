import { Directive, ElementRef, afterNextRender, inject } from '@angular/core';

/**
 * A field for what belongs to nobody else, such as a recovery phrase: no keyboard, browser or spelling
 * service corrects, completes or remembers what is typed.
 */
@Directive({ selector: '[nothing-learns]' })
export class NothingLearns {
  constructor() {
    const { nativeElement } =
      inject<ElementRef<HTMLIonInputElement | HTMLIonTextareaElement>>(ElementRef);
    // Set on the native field: the framework's own switches differ between its two kinds of fields,
    // and take "off" for on.
    afterNextRender(() => void nativeElement.getInputElement().then(forgetWhatIsTyped));
  }
}

function forgetWhatIsTyped(field: HTMLInputElement | HTMLTextAreaElement): void {
  for (const name of ['autocapitalize', 'autocomplete', 'autocorrect'])
    field.setAttribute(name, 'off');
  field.spellcheck = false;
}
