/*
 * Turns markdown into markup with `marked`, which is loaded on first use, and hands it to
 * `outside-markup`. The plain text shows until then, and also when that fails.
 */
import { Component, input, resource } from '@angular/core';
import { MarkupComponent } from '../markup/markup.component';

/** Shows a markdown text from outside. */
@Component({
  selector: 'markdown-text',
  imports: [MarkupComponent],
  template: `
    @if (markup.hasValue()) {
      <outside-markup [markup]="markup.value()" />
    } @else {
      {{ text() }}
    }
  `,
})
export class MarkdownComponent {
  readonly text = input.required<string>();

  protected readonly markup = resource({
    params: this.text,
    loader: async ({ params: text }) => (await import('marked')).parse(text),
  });
}
