/*
 * Shows the brand's own icon, and the provider's fallback once loading fails. The same fallback is
 * painted as the background until the first load event.
 */
import { Directive, computed, inject, input, signal } from '@angular/core';
import { GiftCardProvider } from '../../../providers/gift-card/gift-card.provider';

/** The icon of a brand. A placeholder stands in while it loads and where there is none. */
@Directive({
  selector: 'img[brand-icon]',
  host: {
    class: 'brand-icon',
    loading: 'lazy',
    '[src]': 'shown()',
    '[style.background-image]': 'isLoaded() ? null : placeholder',
    '(load)': 'isLoaded.set(true)',
    '(error)': 'hasFailed.set(true)',
  },
})
export class BrandIcon {
  readonly icon = input.required<string | undefined>({ alias: 'brand-icon' });

  private readonly fallbackIcon = inject(GiftCardProvider).fallbackIcon;
  protected readonly placeholder = `url(${this.fallbackIcon})`;
  protected readonly isLoaded = signal(false);
  protected readonly hasFailed = signal(false);
  /**
   * An empty address counts as no icon too, since || passes over any falsy value.
   */
  protected readonly shown = computed(() =>
    this.hasFailed() ? this.fallbackIcon : this.icon() || this.fallbackIcon,
  );
}
