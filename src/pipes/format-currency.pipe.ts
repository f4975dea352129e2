import { Injectable, Pipe, PipeTransform } from '@angular/core';
import { decimalText } from '../models/decimals';

const SYMBOLS: Readonly<Record<string, string>> = { USD: '$', GBP: '£', EUR: '€', JPY: '¥' };

/** Writes an amount of money: "$1,234.50", "1,234.50 CAD". Code may inject it, too. */
@Injectable({ providedIn: 'root' })
@Pipe({ name: 'formatCurrency' })
export class FormatCurrencyPipe implements PipeTransform {
  /** @param precision how many decimals, where "minimal" leaves those of whole amounts out. */
  transform(amount: number, currencyCode: string, precision?: number | 'minimal'): string {
    const code = currencyCode.toUpperCase();
    const usual = code === 'JPY' ? 0 : 2;
    const minimal = Number.isInteger(amount) ? 0 : usual;
    const decimals = precision === 'minimal' ? minimal : (precision ?? usual);
    const text = decimalText(amount, decimals, decimals) ?? '';
    return SYMBOLS[code] ? SYMBOLS[code] + text : `${text} ${currencyCode}`;
  }
}
