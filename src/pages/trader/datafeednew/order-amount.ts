import { signal } from '@angular/core';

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

  /** Takes what is typed, or the most there is and gives false. */
  enterMoney(text: string): boolean {
    const money = Number(text);
    this.setMoney(Math.min(money, this.maximumUSD));
    return money <= this.maximumUSD;
  }

  /** The same in coins. A text that is no number changes nothing. */
  enterCoin(text: string): boolean {
    const coins = Number(text.replaceAll(',', ''));
    if (Number.isNaN(coins)) return true;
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
