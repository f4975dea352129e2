import { Component } from '@angular/core';
import { defineCustomElement } from '@ionic/core/components/ion-back-button.js';

/**
 * Goes back on the stack around it. It is Ionic's button without the part for Angular, which would bring
 * the router along.
 */
@Component({ selector: 'ion-back-button', template: '' })
export class BackButtonComponent {
  constructor() {
    defineCustomElement();
  }
}
