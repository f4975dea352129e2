/*
 * Draws one line in three ways: a bought card with its amount and age, a catalog brand with what
 * it sells, or just a brand's name. The brand's configuration is taken from the input or looked up
 * by the card's name when the line starts. Brand texts appear only once it is there, while a
 * bought card's amount and date need just the card itself. A caller must give a card or a
 * configuration.
 */
import { Component, OnInit, computed, inject, input, signal } from '@angular/core';
import { IonItem, IonLabel } from '@ionic/angular';
import { FormatCurrencyPipe } from '../../../../../pipes/format-currency.pipe';
import { DateFormat } from '../../../../../platform/date-format/date-format';
import type { CardConfig, GiftCard } from '../../../../../providers/gift-card/gift-card';
import { GiftCardProvider } from '../../../../../providers/gift-card/gift-card.provider';
import { BrandIcon } from '../../brand-icon';

/** A line for a purchased card, or for a brand, with or without what it sells. */
@Component({
  selector: 'card-list-item',
  imports: [BrandIcon, FormatCurrencyPipe, IonItem, IonLabel],
  template: `
    <ion-item button detail="false">
      <img
        slot="start"
        alt=""
        [brand-icon]="cardConfig()?.icon"
        [class.archived]="type() === 'purchased' && card()?.archived"
      />
      @if (type() === 'purchased') {
        @let bought = card()!;
        <ion-label>
          <h3>{{ bought.amount | formatCurrency: bought.currency }}</h3>
          <p>{{ dates.timeAgo(bought.date) }}</p>
        </ion-label>
      } @else if (cardConfig()) {
        <ion-label>
          <h3 class="ellipsis">{{ cardConfig()!.displayName }}</h3>
          @if (type() === 'catalog') {
            <p>{{ amounts() }}</p>
          }
        </ion-label>
      }
      <ng-content />
    </ion-item>
  `,
})
export class CardListItemComponent implements OnInit {
  /** For a brand, any card of it will do. */
  readonly card = input<GiftCard>();
  readonly type = input<'catalog' | 'purchased' | 'settings'>('catalog');
  /** Of the card's brand, if that is known already. */
  readonly config = input<CardConfig>();

  protected readonly dates = inject(DateFormat);
  /**
   * Used from code and not just in the template, so it has to be provided by an injector; listing
   * it in imports doesn't do that.
   */
  private readonly formatCurrency = inject(FormatCurrencyPipe);
  private readonly giftCards = inject(GiftCardProvider);

  readonly cardConfig = signal<CardConfig | undefined>(undefined);
  /**
   * The card's own currency goes first. Without one the configuration is needed, so this must not
   * be read before it is there.
   */
  readonly currency = computed(() => this.card()?.currency || this.cardConfig()!.currency);

  /** What the brand sells: "$10, $12.50", or any amount of "$1 — $500". */
  protected readonly amounts = computed(() => {
    // Fails without a configuration. The template reads it only in the branch where there is one.
    const { supportedAmounts, minAmount, maxAmount } = this.cardConfig()!;
    // Leaves out missing limits: with a minimum of 1 and no maximum the result is a single amount
    // without a dash.
    const write = (amounts: (number | undefined)[], precision: 0 | 'minimal') =>
      amounts
        .filter((amount) => amount !== undefined)
        .map((amount) => this.formatCurrency.transform(amount, this.currency(), precision));
    // A list of fixed amounts wins over the limits, even if it is empty.
    return supportedAmounts
      ? write(supportedAmounts, 'minimal').join(', ')
      : write([minAmount, maxAmount], 0).join(' — ');
  });

  ngOnInit(): void {
    void this.readCardConfig();
  }

  private async readCardConfig(): Promise<void> {
    // A given configuration saves the lookup, and only without it must there be a card. Both
    // inputs are read once, so later changes to them have no effect on cardConfig.
    this.cardConfig.set(this.config() ?? (await this.giftCards.getCardConfig(this.card()!.name)));
  }
}
