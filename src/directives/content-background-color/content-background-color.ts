import { Directive, inject, input } from '@angular/core';
import { AppProvider } from '../../providers/app/app.provider';

/** Colours the ground behind a page's content. Without a colour, it takes the app's own. */
@Directive({
  selector: 'ion-content[content-background-color]',
  host: {
    '[style.background-color]': 'color() || appColor',
    // The framework's own ground would cover it.
    '[style.--background]': "'transparent'",
  },
})
export class ContentBackgroundColor {
  readonly color = input<string>(undefined, { alias: 'content-background-color' });

  protected readonly appColor =
    inject(AppProvider).info.nameCase === 'Velk' ? '#192c3a' : '#2a3f90';
}
