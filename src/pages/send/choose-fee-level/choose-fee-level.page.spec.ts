/*
 * Checks the choice between the fee levels of a service and a rate typed by hand, reading the
 * page's state directly and watching what it passes to `dismiss`. The fee service is mocked to
 * answer from `rates`, which a test may replace before it calls `open`. Typed rates are per byte
 * and answers per 1000 bytes, so 12.5 is answered as 12500.
 */
import { TestBed } from '@angular/core/testing';
import type { CoinCode } from 'wallet-client';
import { UNCLEAR_AMOUNT } from '../../../models/typed-number';
import { ErrorSheetProvider } from '../../../providers/error-sheet/error-sheet.provider';
import { FeeProvider } from '../../../providers/fee/fee.provider';
import { Overlay } from '../../../providers/overlay/overlay';
import { ChooseFeeLevelPage } from './choose-fee-level.page';

const level = (level: string, feePerKb: number, nbBlocks = 1) => ({ level, feePerKb, nbBlocks });
/**
 * The normal BTC level lies below `superEconomy` on purpose: 500 per KB is more than 400 and still
 * has to count as low, so the limit is `superEconomy`.
 */
const RATES = {
  btc: [level('urgent', 150_000), level('normal', 400, 3), level('superEconomy', 1000)],
  eth: [level('urgent', 20e9), level('normal', 2.5e9, 2), level('superEconomy', 1e9)],
};

describe('the choice of a fee', () => {
  const dismiss = vi.fn();
  const tell = vi.fn();
  let rates: Partial<Record<CoinCode, object[]>>;

  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    dismiss.mockReset();
    tell.mockReset();
    rates = RATES;
    TestBed.configureTestingModule({ providers: [{ provide: Overlay, useValue: { dismiss } }] });
    vi.spyOn(TestBed.inject(ErrorSheetProvider), 'tell').mockImplementation(tell);
    // Looks up `rates` when the page asks, so a value assigned after this hook still counts.
    vi.spyOn(TestBed.inject(FeeProvider), 'getFeeLevels').mockImplementation((coin) =>
      Promise.resolve({ levels: { livenet: rates[coin!], testnet: [] } } as never),
    );
  });

  async function open(params: { coin: 'btc' | 'eth'; feeLevel?: string; customFeePerKB?: number }) {
    const fixture = TestBed.createComponent(ChooseFeeLevelPage);
    fixture.componentRef.setInput('network', 'livenet');
    for (const [name, value] of Object.entries(params)) fixture.componentRef.setInput(name, value);
    await fixture.whenStable();
    const page = fixture.componentInstance;
    return {
      page,
      text: () => (fixture.nativeElement as HTMLElement).textContent.replace(/\s+/g, ' '),
      apply: () => page['ok'](),
    };
  }

  const LOW = 'Your fee is lower than recommended.';
  const HIGH = 'You should not set a fee higher than 150 sat/byte.';
  // The urgent level of 150000 per KB gives the 150 sat/byte of the warning. Above that a rate can
  // still be applied, up to ten times as much: 1499 passes and 1500 doesn't. 0.0001 sat/byte comes
  // to 0.1 per KB, which counts as no fee. The last column is undefined where nothing can be
  // applied.
  it.each([
    ['btc', '0.5', LOW, '500'],
    ['btc', '12.5', undefined, '12500'],
    ['btc', '150', undefined, '150000'],
    ['btc', '200', HIGH, '200000'],
    ['btc', '1499', HIGH, '1499000'],
    ['btc', '1500', undefined, undefined],
    ['btc', '', 'Transactions without fee are not supported.', undefined],
    ['btc', '-1', UNCLEAR_AMOUNT, undefined],
    ['btc', '12,5', undefined, '12500'],
    ['btc', '1,500', UNCLEAR_AMOUNT, undefined],
    ['btc', '0.0001', 'Transactions without fee are not supported.', undefined],
    ['eth', '1.1', undefined, '1100000000'],
  ] as const)('takes a typed rate: %s %s', async (coin, typed, hint, customFeePerKB) => {
    const { page, apply } = await open({ coin, feeLevel: 'normal' });
    page['changeSelectedFee']('custom');
    page['customSatPerByte'].set(typed);
    expect(page['hint']()).toBe(hint);
    expect(page['canApply']()).toBe(!!customFeePerKB);
    if (!customFeePerKB) return;
    apply();
    expect(dismiss).toHaveBeenCalledWith({ newFeeLevel: 'custom', customFeePerKB });
  });

  // The promise never settles, so the page stays without levels, and even a rate that was chosen
  // earlier can't be applied.
  it('takes no typed rate before it knows which ones are too high', async () => {
    const fees = TestBed.inject(FeeProvider);
    vi.spyOn(fees, 'getFeeLevels').mockReturnValue(new Promise(() => undefined));
    const { page } = await open({ coin: 'btc', feeLevel: 'custom', customFeePerKB: 20_500 });
    expect(page['canApply']()).toBe(false);
  });

  // Two blocks make 24 seconds, and 2.5 Gwei is shown rounded to 3. The unreadable `1e6` left in
  // the custom field must not block a level that is chosen afterwards, and the answer then has
  // null as its custom rate.
  it('shows what a level costs, and answers it', async () => {
    const { page, text, apply } = await open({ coin: 'eth', feeLevel: 'normal' });
    expect(text()).toContain('24 seconds');
    expect(text()).toContain('3 Gwei');
    page['changeSelectedFee']('custom');
    page['customSatPerByte'].set('1e6');
    page['changeSelectedFee']('urgent');
    expect(page['canApply']()).toBe(true);
    apply();
    expect(dismiss).toHaveBeenCalledWith({ newFeeLevel: 'urgent', customFeePerKB: null });
  });

  // The stored rate is divided by 1000 for the field and has to survive the way back: 20525 opens
  // as 20.5250 and is answered as 20525. An unknown level opens the custom field empty, with
  // nothing to apply.
  it.each([
    [{ feeLevel: 'custom', customFeePerKB: 20_500 }, '20.5', '20500'],
    [{ feeLevel: 'custom', customFeePerKB: 20_525 }, '20.5250', '20525'],
    // The service has no such level.
    [{ feeLevel: 'economy' }, '', undefined],
  ])('opens with a rate that was typed: %j', async (params, typed, customFeePerKB) => {
    const { page, apply } = await open({ coin: 'btc', ...params });
    expect(page['isCustom']()).toBe(true);
    expect(page['customSatPerByte']()).toBe(typed);
    if (!customFeePerKB) return;
    apply();
    expect(dismiss).toHaveBeenCalledWith({ newFeeLevel: 'custom', customFeePerKB });
  });

  // The page closes without an answer both when no level was passed in and when the service lacks
  // some of the levels, here all but `normal`.
  it.each([
    [{}, RATES, 'Fee level is not defined'],
    [{ feeLevel: 'normal' }, { btc: [level('normal', 1000)] }, 'Could not get dynamic fee'],
  ])('says what is missing, and closes: %j', async (params, levels, message) => {
    rates = levels;
    await open({ coin: 'btc', ...params });
    // `lastCall` is the list of arguments, so turning it into a string finds the message whichever
    // argument holds it.
    expect(String(tell.mock.lastCall)).toContain(message);
    expect(dismiss).toHaveBeenCalledWith();
  });
});
