import { Directive, ElementRef, afterRenderEffect, inject, input } from '@angular/core';
import { TranslateProvider } from '../../providers/translate/translate.provider';

/**
 * Names a search field by what it looks for, and the button that empties it. The framework calls all
 * of them "search text" and "reset".
 */
@Directive({ selector: 'ion-searchbar' })
export class SearchName {
  readonly placeholder = input('');

  constructor() {
    const translate = inject(TranslateProvider);
    const { nativeElement } = inject<ElementRef<HTMLIonSearchbarElement>>(ElementRef);
    afterRenderEffect(() => {
      const name = this.placeholder();
      const clear = translate.instant('Clear');
      void nativeElement.getInputElement().then((field) => {
        field.setAttribute('aria-label', name);
        const button = nativeElement.querySelector('.searchbar-clear-button');
        button?.setAttribute('aria-label', clear);
      });
    });
  }
}
