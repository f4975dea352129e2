/*
 * Turns fiat money into the smallest units of a coin by the current rate, and writes these as
 * coins. Being impure, it runs at each change detection.
 */
import { Pipe, PipeTransform, inject } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { coinText } from '../models/amounts';
import { toNumber } from '../models/decimals';
import { ConfigProvider } from '../providers/config/config.provider';
import { RateProvider } from '../providers/rate/rate.provider';

/** Shows what an amount of fiat money buys: "0.0005 BTC". */
@Pipe({
  name: 'fiatToUnit',
  // A pure one would not follow the rates.
  pure: false,
})
export class FiatToUnitPipe implements PipeTransform {
  private readonly rate = inject(RateProvider);
  private readonly config = inject(ConfigProvider);
  /**
   * Read once per pipe, so the config must be loaded before.
   */
  private readonly isoCode = this.config.get().wallet.settings.alternativeIsoCode;

  transform(amount: number | string | undefined, coin: CoinCode, isoCode = this.isoCode): string {
    // Without a rate the text is that of zero, "0.00 BTC".
    const units = this.rate.fromFiat(toNumber(amount), isoCode, coin);
    return `${coinText(units || 0, coin)} ${coin.toUpperCase()}`;
  }
}
