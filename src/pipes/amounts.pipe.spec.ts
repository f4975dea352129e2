/*
 * Draws the three amount pipes in one component and reads its lines twice, before and after the
 * rates arrive. The inputs of the pipes stay the same, so new texts can only come from the rates.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ConfigProvider } from '../providers/config/config.provider';
import { RateProvider } from '../providers/rate/rate.provider';
import { RateSources } from '../providers/rate/testing';
import { FiatToUnitPipe } from './fiatToUnit.pipe';
import { SatToFiatPipe } from './satToFiat.pipe';
import { SatToUnitPipe } from './satToUnit.pipe';

@Component({
  imports: [FiatToUnitPipe, SatToFiatPipe, SatToUnitPipe],
  template: `
    <p>{{ 123456789 | satToUnit: 'btc' }}</p>
    <p>{{ 1234567890000 | satToUnit: 'nvx' }}</p>
    <p>{{ undefined | satToUnit: 'btc' }}</p>
    <p>{{ 0 | satToFiat: 'btc' }}</p>
    <p>{{ 3086250 | satToFiat: 'BTC' }}</p>
    <p>{{ 20 | fiatToUnit: 'btc' }}</p>
    <p>{{ 18 | fiatToUnit: 'btc' : 'EUR' }}</p>
  `,
})
class AmountsComponent {}

afterEach(() => {
  vi.unstubAllGlobals();
});

it('shows amounts, and their values as the rates arrive', async () => {
  vi.stubGlobal('fetch', new RateSources().fetch);
  await TestBed.inject(ConfigProvider).load();
  const fixture = TestBed.createComponent(AmountsComponent);
  const texts = () =>
    [...(fixture.nativeElement as HTMLElement).children].map((line) => line.textContent);
  fixture.detectChanges();
  // These need no rate, so they are expected both times. BTC is rounded to six decimals, and NVX
  // has 1e7 units to a coin.
  const amounts = ['1.234568 BTC', '123,456.789 NVX', '', '0.00 USD'];
  expect(texts()).toEqual([...amounts, '', '0.00 BTC', '0.00 BTC']);

  await TestBed.inject(RateProvider).whenRatesAvailable('btc');
  await fixture.whenStable();
  // 3,086,250 satoshis are 0.0308625 BTC, or 1,234.50 USD at 40,000. 20 USD and 18 EUR buy the
  // same, as a BTC is 36,000 EUR here.
  expect(texts()).toEqual([...amounts, '1,234.50 USD', '0.0005 BTC', '0.0005 BTC']);
});
