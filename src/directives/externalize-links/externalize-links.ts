import { AfterViewInit, Directive, ElementRef, inject } from '@angular/core';
import { ExternalLinkProvider } from '../../providers/external-link/external-link.provider';

/** Opens the links inside its element outside of the app. */
@Directive({ selector: '[externalize-links]' })
export class ExternalizeLinks implements AfterViewInit {
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  ngAfterViewInit(): void {
    // By then the content is in place, such as rendered markdown.
    setTimeout(() => {
      for (const link of this.element.querySelectorAll('a')) {
        link.addEventListener('click', (event) => {
          event.preventDefault();
          void this.externalLinks.open(link.href);
        });
      }
    }, 500);
  }
}
