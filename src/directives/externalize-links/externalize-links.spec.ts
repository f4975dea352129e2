/*
 * Puts a link into the element when the directive is already at work, taps inside and checks which
 * addresses were handed on. The listener must therefore sit on the outer element.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ExternalLinkProvider } from '../../providers/external-link/external-link.provider';
import { ExternalizeLinks } from './externalize-links';

@Component({
  imports: [ExternalizeLinks],
  template: `<div externalize-links [innerHTML]="markup()"></div>`,
})
class SampleComponent {
  readonly markup = signal('');
}

it('opens a link at once, also one that has just come', async () => {
  const open = vi.fn();
  const provider = { provide: ExternalLinkProvider, useValue: { open } };
  TestBed.configureTestingModule({ providers: [provider] });
  const fixture = TestBed.createComponent(SampleComponent);
  await fixture.whenStable();
  fixture.componentInstance.markup.set(
    '<a href="https://example.org/"><b>Terms</b></a><i>of use</i>',
  );
  await fixture.whenStable();
  const element = fixture.nativeElement as HTMLElement;
  // The `b` lies inside the link, which has to be found from there. The `i` lies outside and must
  // open nothing.
  for (const text of element.querySelectorAll<HTMLElement>('b, i')) text.click();
  expect(open.mock.calls).toEqual([['https://example.org/']]);
});
