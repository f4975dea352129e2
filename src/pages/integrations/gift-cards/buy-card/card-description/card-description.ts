/*
 * Shows either fixed, translated paragraphs or the description from the brand's config, not both.
 * The brand's name is looked up in the map; a miss gives an empty list, and the template's empty
 * branch then renders the config's text as markdown.
 */
import { Component, computed, input } from '@angular/core';
import { MarkdownComponent } from '../../../../../components/markdown/markdown.component';
import { translatable } from '../../../../../models/translatable';
import { TranslatePipe } from '../../../../../pipes/translate.pipe';
import type { CardConfig } from '../../../../../providers/gift-card/gift-card';

/** The oldest brands, which the catalogue says too little about. */
const DESCRIPTIONS = new Map<string, readonly string[]>([
  [
    'Amazon.com',
    translatable([
      'Only redeemable on www.amazon.com (USA website)',
      'Amazon.com Gift Cards never expire and can be redeemed towards millions of items at www.amazon.com.',
    ]),
  ],
  [
    'Amazon.co.jp',
    translatable([
      'Only redeemable on www.amazon.co.jp (Japan website)',
      'Amazon.co.jp Gift Cards never expire and can be redeemed towards millions of items at www.amazon.co.jp.',
    ]),
  ],
  [
    'Mercado Livre',
    translatable([
      'Only redeemable on Mercado Livre (Brazil)',
      'You can use your Mercado Livre gift cards on your Mercado Pago account for everyday expenses like utilities and metro rides.',
    ]),
  ],
]);

/** What a brand is about. */
@Component({
  selector: 'card-description',
  imports: [MarkdownComponent, TranslatePipe],
  template: `
    @for (text of fixedTexts(); track text) {
      <p>{{ text | translate }}</p>
    } @empty {
      <markdown-text [text]="prepForMarkdown(cardConfig().description)" />
    }
  `,
})
export class CardDescriptionComponent {
  readonly cardConfig = input.required<CardConfig>();
  /**
   * The key is name, not displayName, and must match to the letter.
   */
  protected readonly fixedTexts = computed(() => DESCRIPTIONS.get(this.cardConfig().name) ?? []);

  /** Lines that begin with a bullet become a list. */
  protected prepForMarkdown(markdown = ''): string {
    // Markdown takes a hyphen as a list marker but not the bullet sign: "• One" becomes "- One".
    // Bullets in the middle of a line are replaced as well. A missing description becomes an empty
    // text.
    return markdown.replaceAll('•', '-');
  }
}
