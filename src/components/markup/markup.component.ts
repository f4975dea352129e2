import { Component, computed, input } from '@angular/core';
import { ExternalizeLinks } from '../../directives/externalize-links/externalize-links';

/** Shows markup from outside, harmless: Angular takes out what could run or be sent. */
@Component({
  selector: 'outside-markup',
  imports: [ExternalizeLinks],
  template: `<div externalize-links [innerHTML]="safeMarkup()"></div>`,
})
export class MarkupComponent {
  readonly markup = input.required<string>();
  /** Where the markup stood, as its addresses may begin there: "/page". */
  readonly base = input<string>();

  /** Links lead to web pages and mail addresses only, and never in the place of the app. */
  protected readonly safeMarkup = computed(() => {
    const { body } = new DOMParser().parseFromString(this.markup(), 'text/html');
    for (const element of body.querySelectorAll('*')) {
      // The app's styles must not apply: an element could then cover the screen, say, and pass for
      // a part of the app.
      element.removeAttribute('class');
      element.removeAttribute('id');
    }
    for (const picture of body.querySelectorAll('[src]')) {
      picture.setAttribute('src', this.resolve(picture.getAttribute('src')!));
    }
    for (const link of body.querySelectorAll('[href]')) {
      const address = this.resolve(link.getAttribute('href')!);
      if (/^(https?|mailto):/i.test(address)) link.setAttribute('href', address);
      else link.removeAttribute('href');
      link.setAttribute('target', '_blank');
    }
    return body.innerHTML;
  });

  private resolve(address: string): string {
    try {
      return new URL(address, this.base()).href;
    } catch {
      return address;
    }
  }
}
