import { Component, computed, input, signal } from '@angular/core';
import { env } from '../../environments/environment';

/** The round picture of a coin, or nothing where there is none. */
@Component({
  selector: 'coin-logo',
  template: `
    @if (symbol() && symbol() !== missing()) {
      <img [src]="url()" alt="" loading="lazy" (error)="missing.set(symbol())" />
    }
  `,
})
export class CoinLogoComponent {
  readonly symbol = input<string>();
  protected readonly missing = signal<string | undefined>(undefined);
  protected readonly url = computed(
    () => `${env.coinLogos}${encodeURIComponent(this.symbol() ?? '')}.png`,
  );
}
