import { Component, computed, input } from '@angular/core';
import { ExternalizeLinks } from '../../directives/externalize-links/externalize-links';

/** Shows markup from outside, harmless: Angular takes out what could run or be sent. */
@Component({
  selector: 'outside-markup',
  imports: [ExternalizeLinks],
  template: `<div externalize-links [innerHTML]="markupWithSafeLinks()"></div>`,
})
export class MarkupComponent {
  readonly markup = input.required<string>();

  /** Links lead to web pages and mail addresses only, and never in the place of the app. */
  protected readonly markupWithSafeLinks = computed(() => {
    const { body } = new DOMParser().parseFromString(this.markup(), 'text/html');
    for (const link of body.querySelectorAll('[href]')) {
      if (!/^(https?|mailto):/i.test(link.getAttribute('href')!)) link.removeAttribute('href');
      link.setAttribute('target', '_blank');
    }
    return body.innerHTML;
  });
}
