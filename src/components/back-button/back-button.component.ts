import { Component, ElementRef, inject } from '@angular/core';
import { defineCustomElement } from '@ionic/core/components/ion-back-button.js';
import { TranslateProvider } from '../../providers/translate/translate.provider';

/**
 * Goes back on the stack around it. It is Ionic's button without the part for Angular, which would bring
 * the router along.
 */
@Component({ selector: 'ion-back-button', template: '' })
export class BackButtonComponent {
  constructor() {
    const { nativeElement } = inject<ElementRef<HTMLElement>>(ElementRef);
    const translate = inject(TranslateProvider);
    // Ionic takes the name over once, before it first draws the button.
    nativeElement.setAttribute('aria-label', translate.instant('Back'));
    defineCustomElement();
  }
}
