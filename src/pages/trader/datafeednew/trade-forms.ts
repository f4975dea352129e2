import { type Signal, computed, signal } from '@angular/core';
import type { PriceTick } from '../datafeed/records';
import { OrderAmount } from './order-amount';

/** What is chosen and typed in the forms to trade with. It stays while other parts of their page show. */
export class TradeForms {
  readonly connectSegment = signal('predict');
  readonly BuyMarketSegment = signal('market');

  readonly ownCoins = 1;
  readonly maximumUSD = 300;
  readonly fee = 0;

  /** As it is shown, unless that is too short to count with. */
  private readonly price = computed(() => {
    const { lastTradePrice, lastTradePriceFormatted } = this.priceTick();
    return Number(lastTradePriceFormatted.replaceAll(',', '')) || lastTradePrice;
  });
  readonly ownCoinUSD = computed(() => this.ownCoins * this.price());
  readonly marketAmount = new OrderAmount(this.price, this.maximumUSD);
  readonly limitAmount = new OrderAmount(this.price, this.maximumUSD);

  constructor(private readonly priceTick: Signal<PriceTick>) {}
}
