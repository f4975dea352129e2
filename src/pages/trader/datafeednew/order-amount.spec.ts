/*
 * Checks that dollars and coins follow each other, that the maximum holds and that unreadable text
 * counts as 0.
 */
import { OrderAmount } from './order-amount';

type Change = (amount: OrderAmount) => void;

it.each<[string, Change, number, number]>([
  ['300 dollars', (amount) => amount.enterMoney('300'), 300, 120],
  ['more than there is', (amount) => amount.enterMoney('300.01'), 300, 120],
  ['nothing', (amount) => amount.enterMoney(''), 0, 0],
  ['200 coins, which are too many', (amount) => amount.enterCoin('200'), 300, 120],
  ['coins with a comma', (amount) => amount.enterCoin('100,5'), 251.25, 100.5],
  ['what may be thousands', (amount) => amount.enterMoney('1,500'), 0, 0],
  ['a word', (amount) => amount.enterCoin('all'), 0, 0],
  ['a quarter', (amount) => amount.changeBuyProc(25), 75, 30],
])('takes %s', (_, change, dollars, coins) => {
  // At this price the maximum of 300 dollars is 120 coins, the figure expected wherever the cap
  // applies.
  const amount = new OrderAmount(() => 2.5, 300);
  // Starts from an amount other than 0, so that an expected 0 proves that the change did
  // something.
  amount.setMoney(45);
  change(amount);
  expect([amount.buyMoney(), amount.coinPrice()]).toEqual([dollars, coins]);
});

it('knows no amount of coins without a price', () => {
  const amount = new OrderAmount(() => 0, 300);
  amount.enterMoney('45');
  expect([amount.buyMoney(), amount.coinPrice()]).toEqual([45, 0]);
});
