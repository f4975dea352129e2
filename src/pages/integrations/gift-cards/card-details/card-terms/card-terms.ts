/*
 * Looks up the brand's config by name and shows its terms as markdown. Until they arrive, and for
 * a brand without terms, the text is empty and the template renders nothing.
 */
import { Component, OnInit, inject, input, signal } from '@angular/core';
import { MarkdownComponent } from '../../../../../components/markdown/markdown.component';
import { GiftCardProvider } from '../../../../../providers/gift-card/gift-card.provider';
import { toMarkdown } from './terms';

/** The terms and conditions of a brand. */
@Component({
  selector: 'card-terms',
  imports: [MarkdownComponent],
  template: `
    @if (cardTerms()) {
      <markdown-text [text]="cardTerms()" />
    }
  `,
})
export class CardTermsComponent implements OnInit {
  readonly cardName = input.required<string>();
  readonly cardTerms = signal('');

  private readonly giftCards = inject(GiftCardProvider);

  /**
   * Runs once, so a cardName that changes later loads no other terms.
   */
  ngOnInit(): void {
    void this.readTerms();
  }

  private async readTerms(): Promise<void> {
    const cardConfig = await this.giftCards.getCardConfig(this.cardName());
    this.cardTerms.set(toMarkdown(cardConfig?.terms ?? ''));
  }
}
