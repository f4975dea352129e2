/*
 * Turns an amount and its coin into one text through coinText, adding the upper-cased coin code
 * only if that text isn't empty.
 */
import { Pipe, PipeTransform } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { coinText } from '../models/amounts';

/** Shows base units as coins, in short: "0.0012 BTC". */
@Pipe({ name: 'satToUnit' })
export class SatToUnitPipe implements PipeTransform {
  transform(amount: number | string | undefined, coin: CoinCode): string {
    const text = coinText(amount, coin, 2, 6);
    return text ? `${text} ${coin.toUpperCase()}` : '';
  }
}
