import { signal } from '@angular/core';
import { readNumber } from '../../../models/typed-number';

/** An amount to trade, in dollars and in coins: what is given for one gives the other. */
export class OrderAmount {
  readonly buyMoney = signal(0);
  /** Coins, not a price. */
  readonly coinPrice = signal(0);

  /**
   * @param price is read at each change; 0 while there is none.
   * @param maximumUSD caps what is typed.
   */
  constructor(
    private readonly price: () => number,
    readonly maximumUSD: number,
  ) {}

  /**
   * Takes what is typed, or the most there is and gives false. What can't be read counts as 0: its
   * beginning could, and was taken.
   */
  enterMoney(text: string): boolean {
    const money = toAmount(text, true);
    this.setMoney(Math.min(money, this.maximumUSD));
    return money <= this.maximumUSD;
  }

  /** The same in coins. */
  enterCoin(text: string): boolean {
    const coins = toAmount(text, false);
    const money = coins * this.price();
    if (money > this.maximumUSD) {
      this.setMoney(this.maximumUSD);
      return false;
    }
    this.buyMoney.set(money);
    this.coinPrice.set(coins);
    return true;
  }

  changeBuyProc(percent: number): void {
    this.setMoney((this.maximumUSD / 100) * percent);
  }

  setMoney(money: number): void {
    const price = this.price();
    this.buyMoney.set(money);
    this.coinPrice.set(price ? money / price : 0);
  }
}

function toAmount(text: string, mayBeGrouped: boolean): number {
  return Number(readNumber(text, mayBeGrouped) ?? 0);
}
