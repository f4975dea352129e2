import { Pipe, PipeTransform, inject } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { decimalText, toNumber } from '../models/decimals';
import { ConfigProvider } from '../providers/config/config.provider';

/** Shows base units as coins, in short: "0.0012 BTC". */
@Pipe({ name: 'satToUnit' })
export class SatToUnitPipe implements PipeTransform {
  private readonly coinOpts = inject(ConfigProvider).getCoinOpts();

  transform(amount: number | string | undefined, coin: CoinCode): string {
    const text = decimalText(toNumber(amount) / this.coinOpts[coin].unitToSatoshi, 2, 6);
    return text ? `${text} ${coin.toUpperCase()}` : '';
  }
}
