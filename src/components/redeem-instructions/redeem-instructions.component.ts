/*
 * Shows a gift card's own instructions as markdown, or a translated default text if it has none.
 */
import { Component, input } from '@angular/core';
import { translatable } from '../../models/translatable';
import { TranslatePipe } from '../../pipes/translate.pipe';
import type { TextParams } from '../../providers/translate/interpolated-translate-parser';
import { MarkdownComponent } from '../markdown/markdown.component';

/** Tells how to use the code of a gift card. */
@Component({
  selector: 'redeem-instructions',
  imports: [MarkdownComponent, TranslatePipe],
  template: `
    @if (cardConfig().redeemInstructions; as instructions) {
      <markdown-text [text]="instructions" />
    } @else {
      <p>{{ defaultText | translate: params() }}</p>
    }
  `,
})
export class RedeemInstructionsComponent {
  /**
   * Missing and empty `redeemInstructions` both lead to the default text.
   */
  readonly cardConfig = input.required<{ redeemInstructions?: string }>();
  /** Hold the brand's website, as `cardConfig.website`. */
  readonly params = input.required<TextParams>();

  /**
   * The placeholder is filled from `params`, not from the `cardConfig` input, so `params` must
   * hold the website under this very name.
   */
  protected readonly defaultText = translatable(
    'Paste this code on {cardConfig.website}. This gift card cannot be recovered if your claim code is lost.',
  );
}
