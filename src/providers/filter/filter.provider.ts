import { Injectable, inject } from '@angular/core';
import { decimalText } from '../../models/decimals';
import { Logger } from '../logger/logger';

@Injectable({ providedIn: 'root' })
export class FilterProvider {
  readonly DECIMAL_SEP = '.';
  readonly GROUP_SEP = ',';

  constructor() {
    inject(Logger).debug('FilterProvider initialized');
  }

  /**
   * Writes an amount of fiat money in short: "12.30", "1,234.50", but "1,234" without decimals. An
   * amount that is missing or negative gives 0, a number.
   */
  formatFiatAmount(amount: number | string | null | undefined): string | 0 {
    const text = decimalText(amount);
    if (text === undefined || Number(amount) < 0) return 0;

    const isGrouped = text.includes(this.GROUP_SEP);
    if (isGrouped && !text.includes(this.DECIMAL_SEP)) return text;
    const rounded = decimalText(text.replaceAll(this.GROUP_SEP, ''), 2, 2)!;
    // 999.996 becomes 1000.00.
    return isGrouped ? rounded : rounded.replace(this.GROUP_SEP, '');
  }
}
