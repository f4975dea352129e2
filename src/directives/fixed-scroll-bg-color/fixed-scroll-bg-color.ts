import { Directive, computed, input } from '@angular/core';

/**
 * Paints what shows behind a page's content when it is pulled past its ends: the colour of its
 * header above, the colour of the page below.
 */
@Directive({
  selector: 'ion-content[fixed-scroll-bg-color]',
  host: {
    '[style.background-image]': 'gradient()',
    // The framework's own ground would cover it.
    '[style.--background]': "gradient() && 'transparent'",
  },
})
export class FixedScrollBgColor {
  readonly color = input<string>(undefined, { alias: 'fixed-scroll-bg-color' });
  readonly bottomColor = input('#f8f8f9');

  protected readonly gradient = computed(() => {
    const color = this.color();
    return color && `linear-gradient(to bottom, ${color} 50%, ${this.bottomColor()} 50%)`;
  });
}
