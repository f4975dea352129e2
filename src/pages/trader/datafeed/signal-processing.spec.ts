/*
 * Drives `SignalProcessing` as a page would: levels go in through `onProcessResistance`, trades
 * through `processMarketTick`, and results are read from `d` and `priceTick`. Trades only count
 * once levels have come, so most tests send levels first. Each test gets a fresh instance, in
 * which the interval with caption -2 is selected until a test chooses another. The helpers derive
 * prices from level numbers, so expected values can be worked out by hand.
 */
import type { MarketTick, Resistance } from '../../../providers/trader/signals';
import type { Interval } from './intervals';
import { SignalProcessing } from './signal-processing';

const DAY = '1.00:00:00';
let processing: SignalProcessing;

beforeEach(() => {
  // Only `Date` is replaced, and it stands still, so ages counted from it are the same on every
  // run.
  vi.useFakeTimers({ now: Date.UTC(2026, 4, 10, 12), toFake: ['Date'] });
  processing = new SignalProcessing();
});
afterEach(() => vi.useRealTimers());

/** Levels of an interval, with 100 + 10 for each resistance and 100 - 10 for each support. */
function ladder(caption: string, levels: readonly number[]): Resistance {
  // Level 3 gives 130 and level -3 gives 70, under keys such as `-2@3`.
  const entries = levels.map((level) => [`${caption}@${level}`, 100 + 10 * level]);
  return { Values: Object.fromEntries(entries) as Record<string, number> };
}

function trade(LastTradePrice: number, news?: MarketTick['ResistanceTick']): MarketTick {
  return { LastTradePrice, ResistanceTick: news };
}

/**
 * A share, not a percentage: 0.5 becomes a `PositionPercent` of 50.
 */
function at(position: number): MarketTick['ResistanceTick'] {
  return { PositionPercents: { [DAY]: position } };
}

/**
 * Highest first, so `slice(9)` gives the supports and `slice(0, 9)` the resistances.
 */
const ALL = [9, 8, 7, 6, 5, 4, 3, 2, 1, -1, -2, -3, -4, -5, -6, -7, -8, -9];

// The columns after the name are the levels with a price, the trade, the position, the levels
// expected ahead and the current one. At 125, resistance 2 (120) is passed and 3 (130) is next. At
// 5 all supports are passed, yet 7 to 9 still count. With outer levels alone, 7 is current
// although it has no price. A position of 0 counts as unknown, so nothing is current.
it.each([
  ['between 2 and 3, in the middle', ALL, 125, 0.5, [9, 8, 7, 6, 5, 4, 3, ...ALL.slice(9)], 3],
  ['just under the middle', ALL, 125, 0.499, [9, 8, 7, 6, 5, 4, 3, ...ALL.slice(9)], -1],
  ['on a level', ALL, 120, 0.72, [9, 8, 7, 6, 5, 4, 3, 2, ...ALL.slice(9)], 2],
  ['below all supports', ALL, 5, -1.2, [...ALL.slice(0, 9), -7, -8, -9], -7],
  ['with outer levels alone', [8, 9, -8, -9], 100, 0.6, [9, 8, -8, -9], 7],
  ['nowhere known', ALL, 100, 0, ALL, undefined],
])('marks the levels ahead of a price %s', (_, levels, price, position, ahead, current) => {
  processing.onProcessResistance(ladder('-2', levels));
  processing.processMarketTick(trade(price, at(position)));
  const { Data: data } = processing.d()!;
  expect(ALL.filter((level) => data[level]!.IsPriceInRange)).toEqual(ahead);
  expect(ALL.filter((level) => data[level]!.IsCurrent)).toEqual(current ? [current] : []);
});

it('shows all resistances and the outermost supports before the first trade', () => {
  // This trade is dropped, so the price is still 0 when the levels come: every resistance lies
  // above it, and of the supports only the outer ones count.
  processing.processMarketTick(trade(100));
  expect(processing.priceTick().lastTradePriceFormatted).toBe('-');
  processing.onProcessResistance(ladder('-2', ALL));
  const { Data: data } = processing.d()!;
  expect(ALL.filter((level) => data[level]!.IsPriceInRange)).toEqual([
    ...ALL.slice(0, 9),
    ...[-7, -8, -9],
  ]);
});

it('takes null for something missing', () => {
  processing.onProcessResistance({ Values: null, Hits: null, CustomIntervals: null });
  const speedometers = { Speedometers: null, PrevPeriodSpeedometers: null };
  for (const Speedometers of [null, speedometers]) {
    const news = { LevelTouchTimes: null, AvgIntData: null, PositionPercents: null, Speedometers };
    processing.processMarketTick(trade(100, news));
  }
  processing.processMarketTick(trade(101, null));
  expect(processing.priceTick().lastTradePriceFormatted).toBe('101.00');
  expect(processing.d()).toMatchObject({ AvgIntData: { Current: 0, Prev: 0 } });
});

it('remembers the last price that read differently', () => {
  processing.onProcessResistance({});
  // The first two both read 1.23, so the second replaces the first without moving it to the
  // previous price. When 1.29 arrives, 1.2341 moves there.
  for (const price of [1.234, 1.2341, 1.29]) processing.processMarketTick(trade(price));
  expect(processing.priceTick()).toEqual({
    lastTradePrice: 1.29,
    lastTradePriceFormatted: '1.29',
    prevLastTradePrice: 1.2341,
    prevLastTradePriceFormatted: '1.23',
  });
});

it.each([
  ['2026-05-10T11:58:30Z', '1m'],
  ['2026-05-10T09:00:00Z', '3h'],
  ['2026-05-08T12:00:00Z', '2d'],
  ['0001-01-01T00:00:00', undefined],
  ['soon', undefined],
])('tells the age of a touch at %s: %s', (date, age) => {
  const touch = { Date: date, Count: 4 };
  processing.onProcessResistance(ladder('-2', ALL));
  const news = { LevelTouchTimes: { [DAY]: { '-3': touch, '100': touch } } };
  processing.processMarketTick(trade(100, news));
  const record = processing.d()!;
  // Without a usable date a level gets neither age nor count, while `Breakout` keeps its count
  // with an empty age.
  expect(record.Data['-3']).toMatchObject(age ? { Age: age, Count: 4 } : { FullValue: 70 });
  expect(record.Data['-3']!.Age).toBe(age);
  expect(record.Breakout).toMatchObject({ Count: 4, Age: age ?? '' });
  expect(record.Breakdown).toBeUndefined();

  // New levels are completed by the last trade.
  processing.onProcessResistance(ladder('-2', ALL));
  expect(processing.d()!.Data['-3']!.Age).toBe(age);
});

// Halves go away from zero on both sides, and -0.4 must not read as -0.
it.each([
  [7.5, '8'],
  [-12.5, '-13'],
  [-0.4, '0'],
])('rounds an expected score of %s to %s', (score, text) => {
  processing.onProcessResistance({});
  const scores = { [DAY]: { Score: 12, FutureScore: score } };
  processing.processMarketTick(trade(1, { Speedometers: { Speedometers: scores } }));
  // The first score stands for that of the period before, until that is known.
  expect(processing.d()!.Speedometer).toEqual({
    Score: 12,
    FutureScore: text,
    PrevData: { Score: 12 },
  });
  const before = { PrevPeriodSpeedometers: { [DAY]: { Score: -3 } } };
  processing.processMarketTick(trade(1, { Speedometers: { Speedometers: scores, ...before } }));
  expect(processing.d()!.Speedometer!.PrevData.Score).toBe(-3);
});

it('shows a composite interval with the swing and position of its longest, and its own levels', () => {
  const find = (caption: string): Interval =>
    [...processing.topRowIntervals(), ...processing.buttomRowIntervals()].find(
      ({ Caption }) => Caption === caption,
    )!;
  processing.selectInterval(find('0.12'));
  // No levels have come yet, so the choice has no record to show until they do.
  expect(processing.d()).toBeNull();
  const values = { '0.1@5': 1, '0.12@5': 2, '1@5': 3, '-2@5': 4, '-2@7': 5 };
  const custom = ['5 h', '5 d'].map((Name) => ({ Name, TimeSpan: DAY, Caption: '1' }));
  processing.onProcessResistance({ Values: values, CustomIntervals: custom });
  expect(processing.d()!.Data['5']!.Value).toBe('2.00');

  const swing = { Current: 1.5, Prev: -2 };
  // The swing is sent under caption 1 alone, yet the interval with caption -2 has to show it too.
  processing.processMarketTick(trade(1, { ...at(0.25), AvgIntData: { '1': swing } }));
  for (const [caption, level] of [
    ['1', '3.00'],
    ['-2', '4.00'],
  ]) {
    processing.selectInterval(find(caption));
    expect(processing.d()).toMatchObject({
      AvgIntData: swing,
      PositionPercent: 25,
      Data: { '5': { Value: level } },
    });
  }
});
