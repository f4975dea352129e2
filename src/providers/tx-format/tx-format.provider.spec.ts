/*
 * Checks how amounts are written, read and valued, and how transactions are completed for display,
 * with the real wallet library. Each test starts with config and library loaded but with a fetch
 * that fails, so there are no rates until it calls loadRates(). The expected values then rest on
 * 40,000 USD and 36,000 EUR for a BTC and 3,000 USD for an ETH. The processTx tests run some
 * entries twice, because the method changes the object it is given and has to bear its own results
 * as input.
 */
import { TestBed } from '@angular/core/testing';
import type { HistoryEntry, Txp } from 'wallet-client';
import { ConfigProvider } from '../config/config.provider';
import { RateProvider } from '../rate/rate.provider';
import { RateSources } from '../rate/testing';
import { TwcProvider } from '../twc/twc.provider';
import { TxFormatProvider } from './tx-format.provider';

/**
 * The same address as LEGACY in its other form, here without the `bitcoincash:` prefix.
 */
const CASH = 'qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a';
const LEGACY = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu';

let format: TxFormatProvider;

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.stubGlobal('fetch', () => Promise.reject(new Error('There is no connection')));
  await TestBed.inject(ConfigProvider).load();
  await TestBed.inject(TwcProvider).load();
  format = TestBed.inject(TxFormatProvider);
});

afterEach(() => {
  vi.unstubAllGlobals();
});

async function loadRates(): Promise<void> {
  vi.stubGlobal('fetch', new RateSources().fetch);
  const rates = TestBed.inject(RateProvider);
  await Promise.all([rates.whenRatesAvailable('nvx'), rates.whenRatesAvailable('eth')]);
}

// An ETH has 18 decimals, so its amount is given as text: as a number it would lose its last
// digits. Text that is no number, empty text and undefined give undefined, while 0 is a proper
// amount.
it.each([
  ['nvx', 15_000_000, '1.50 NVX'],
  ['btc', 15_000_000, '0.15 BTC'],
  ['btc', '15000000', '0.15 BTC'],
  ['eth', '1234567890123456789012', '1,234.56789012 ETH'],
  ['btc', 0, '0.00 BTC'],
  ['btc', 'none', undefined],
  ['btc', '', undefined],
  ['btc', undefined, undefined],
] as const)('writes %s %s as %s', (coin, amount, text) => {
  expect(format.formatAmountStr(coin, amount)).toBe(text);
});

it('gives amounts for `sat` back', () => {
  expect(format.formatAmount('sat', 1234)).toBe(1234);
  expect(format.formatAmount('btc', 1234, true)).toBe('0.00001234');
});

it.each([
  ['nvx', 1.5, 'NVX', 15_000_000, '1.50000000', '1.50 NVX'],
  ['bch', 1, 'BTC', 100_000_000, '1.00000000', '1.00 BCH'],
  ['btc', 1234, 'sat', 1234, '0.00001234', '0.00001234 BTC'],
  ['btc', '1234.56789012', 'BTC', 123_456_789_012, '1234.56789012', '1,234.56789012 BTC'],
  ['btc', 1.005, 'BTC', 100_500_000, '1.00500000', '1.005 BTC'],
  ['eth', '0.07', 'ETH', 7e16, '0.070000000000000000', '0.07 ETH'],
  ['eth', 0.57, 'ETH', 5.7e17, '0.570000000000000000', '0.57 ETH'],
  [
    'eth',
    '2.345678901234567891',
    'ETH',
    2345678901234567891n,
    '2.345678901234567891',
    '2.3456789 ETH',
  ],
  ['eth', '4321', 'ETH', 4.321e21, '4321.000000000000000000', '4,321.00 ETH'],
] as const)('reads for %s: %s %s', (coin, given, currency, amountSat, amount, amountUnitStr) => {
  expect(format.parseAmount(coin, given, currency)).toEqual({
    amount,
    currency: coin.toUpperCase(),
    alternativeIsoCode: 'USD',
    amountSat: Number(amountSat),
    amountUnitStr,
  });
});

// At 40,000 USD for a BTC, 20 USD are 0.0005 BTC or 50,000 units. Whole numbers concern the text
// alone: 19.6 is shown as 20.00 USD but still counts 49,000 units, not 50,000.
it.each([
  [20, false, 50_000, '20.00 USD'],
  [19.6, true, 49_000, '20.00 USD'],
  ['1234.5', false, 3_086_250, '1,234.50 USD'],
])('reads %s USD, as whole ones: %s', async (amount, onlyIntegers, amountSat, amountUnitStr) => {
  await loadRates();
  expect(format.parseAmount('btc', amount, 'USD', onlyIntegers)).toEqual({
    amount,
    currency: 'USD',
    alternativeIsoCode: 'USD',
    amountSat,
    amountUnitStr,
  });
});

it('tells what it cannot read or convert', async () => {
  expect(format.parseAmount('btc', '1,5', 'BTC').amountSat).toBeNaN();
  expect(() => format.parseAmount('btc', 1, 'USD')).toThrow('not loaded');
  expect(format.formatAlternativeStr('btc', 1)).toBeNull();
  expect(await format.toFiat('btc', 1, 'USD')).toBeNull();

  await loadRates();
  expect(format.parseAmount('btc', 1, 'XYZ').amountSat).toBeNaN();
  expect(format.formatAlternativeStr('btc', 'none')).toBeUndefined();
  expect(format.formatAlternativeStr('btc', -1e8)).toBeNull();
  // toFiat gives null for a value of 0 just as for a missing rate, whereas formatAlternativeStr
  // writes 0.00 USD for it, as the next test shows.
  expect(await format.toFiat('btc', 0, 'USD')).toBeNull();
  expect(await format.toFiat('btc', 'none', 'USD')).toBeUndefined();
});

// 3,086,250 units are 0.0308625 BTC, which makes 1,234.50 USD or 1,111.05 EUR. 0.07 ETH make 210
// USD.
it('values amounts', async () => {
  await loadRates();
  expect(format.formatAlternativeStr('btc', 3_086_250)).toBe('1,234.50 USD');
  expect(format.formatAlternativeStr('btc', 0)).toBe('0.00 USD');
  expect(await format.toFiat('btc', 3_086_250, 'EUR')).toBe('1111.05');
  expect(await format.formatToUSD('eth', '70000000000000000')).toBe('210.00');
});

it.each([
  ['btc', 123_456_789, 1.23456789],
  ['nvx', 15_000_000, 1.5],
  ['eth', 7e16, 0.07],
] as const)('gives %s %i in coins', (coin, amount, coins) => {
  expect(format.satToUnit(amount, coin)).toBe(coins);
});

it('writes both forms of Bitcoin Cash addresses', () => {
  expect(format.toCashAddress(LEGACY)).toBe(CASH);
  expect(format.toCashAddress(CASH, true)).toBe(`bitcoincash:${CASH}`);
  expect(format.toLegacyAddress(CASH)).toBe(LEGACY);
});

describe('processTx', () => {
  // An entry has the amount 9 unless told otherwise, which no sum of the outputs below gives by
  // chance, so it shows whether the amount was kept or summed up.
  const output = (amount: number, toAddress = CASH) => ({ toAddress, address: toAddress, amount });
  const entry = (fields: Partial<HistoryEntry>) =>
    ({ amount: 9, fees: 0, ...fields }) as HistoryEntry;

  // The amount of 1 gives way to the sum of the outputs, 6,000,000. It is summed from 0 each time,
  // so the second round doesn't double it. The fee rate is 4520 / 374 = 12.09, rounded to 12.
  it('completes a proposal, however often', async () => {
    await loadRates();
    const txp = { amount: 1, fee: 4520, size: 374, outputs: [1e6, 2e6, 3e6].map((a) => output(a)) };
    for (let times = 0; times < 2; times++) {
      expect(format.processTx('btc', txp as unknown as Txp)).toBe(txp);
      expect(txp).toMatchObject({
        amount: 6e6,
        recipientCount: 3,
        hasMultiplesOutputs: true,
        toAddress: CASH,
        amountStr: '0.06 BTC',
        amountValueStr: '0.06',
        amountUnitStr: 'BTC',
        alternativeAmountStr: '2,400 USD',
        feeStr: '0.0000452 BTC',
        feeRate: '12 sat/byte',
      });
      expect(txp.outputs[1]).toMatchObject({
        amountStr: '0.02 BTC',
        alternativeAmountStr: '800.00 USD',
      });
    }
  });

  // Outputs are summed only if the action isn't `received`: here they make 11, and the amount
  // stays 9. A fee of 0 is written as N/A and gives no rate.
  it('keeps the amount of a received payment', () => {
    const outputs = [output(5, `bitcoincash:${CASH}`), output(6)];
    const tx = format.processTx('bch', entry({ action: 'received', outputs, addressTo: LEGACY }));
    expect(tx).toMatchObject({ amount: 9, toAddress: CASH, addressTo: CASH, feeStr: 'N/A' });
    expect(tx).not.toHaveProperty('recipientCount');
    expect(tx).not.toHaveProperty('feeRate');
  });

  // The first round makes an output with `address` but no `toAddress`. The second round finds it
  // and must not overwrite the address of the transaction with undefined.
  it('makes up for missing outputs', () => {
    const tx = entry({ action: 'sent', outputs: undefined });
    for (let times = 0; times < 2; times++) {
      expect(format.processTx('btc', Object.assign(tx, { toAddress: CASH }))).toMatchObject({
        amount: 9,
        toAddress: CASH,
        outputs: [{ address: CASH, amount: 9 }],
      });
    }
  });

  it('leaves alone what it cannot show', () => {
    expect(format.processTx('btc', undefined)).toBeUndefined();
    // `false` is no address in either form, so the conversion throws and the text is kept as it
    // came.
    const unreadable = entry({ action: 'sent', outputs: [output(1, 'false')] });
    expect(format.processTx('bch', unreadable)).toMatchObject({ toAddress: 'false' });
    const ether = entry({ action: 'sent', fees: 42e13, size: 109 });
    expect(format.processTx('eth', ether)).not.toHaveProperty('feeRate');
  });
});
