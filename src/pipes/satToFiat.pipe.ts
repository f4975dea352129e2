import { Pipe, PipeTransform, inject } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { decimalText, toNumber } from '../models/decimals';
import { ConfigProvider } from '../providers/config/config.provider';
import { RateProvider } from '../providers/rate/rate.provider';

/** Shows base units in the currency that the user has chosen: "12.34 USD". Empty without a rate. */
@Pipe({
  name: 'satToFiat',
  // A pure one would not follow the rates.
  pure: false,
})
export class SatToFiatPipe implements PipeTransform {
  private readonly rate = inject(RateProvider);
  private readonly isoCode = inject(ConfigProvider).get().wallet.settings.alternativeIsoCode;

  transform(amount: number | string | undefined, coin: string): string {
    const units = toNumber(amount);
    // Nothing is worth nothing, whatever the rate.
    const value = units && this.rate.toFiat(units, this.isoCode, coin.toLowerCase() as CoinCode);
    const text = decimalText(value, 2, 2);
    return text ? `${text} ${this.isoCode}` : '';
  }
}
