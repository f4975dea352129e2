import { Directive, inject } from '@angular/core';
import { ExternalLinkProvider } from '../../providers/external-link/external-link.provider';

/** Opens the links inside its element outside of the app, whenever they got there. */
@Directive({ selector: '[externalize-links]', host: { '(click)': 'openLink($event)' } })
export class ExternalizeLinks {
  private readonly externalLinks = inject(ExternalLinkProvider);

  protected openLink(event: Event): void {
    const link = (event.target as Element).closest<HTMLAnchorElement>('a[href]');
    if (!link) return;
    event.preventDefault();
    void this.externalLinks.open(link.href);
  }
}
