import { chance } from '../rates/rates';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** By the code under which clients look for their levels. */
const SPANS: Readonly<Record<string, number>> = {
  '0.001': MINUTE,
  '0.003': 3 * MINUTE,
  '0.005': 5 * MINUTE,
  '0.01': 15 * MINUTE,
  '0.03': 30 * MINUTE,
  '0.04': 45 * MINUTE,
  '0.1': HOUR,
  '0.4': 4 * HOUR,
  '0.6': 6 * HOUR,
  '0.9': 9 * HOUR,
  '0.12': 12 * HOUR,
  '1': DAY,
  '2': 2 * DAY,
  '3': 3 * DAY,
  '7': 7 * DAY,
  '14': 14 * DAY,
  '30': 30 * DAY,
  '45': 45 * DAY,
  '60': 60 * DAY,
  '90': 90 * DAY,
};

/** Intervals whose levels are chosen from those of several others. */
const COMPOSITES: Readonly<Record<string, readonly string[]>> = {
  '-1': ['0.01', '0.03', '0.04', '0.1', '0.4'],
  '-2': ['0.4', '0.6', '0.9', '0.12', '1'],
  '-3': ['0.9', '0.12', '1', '2', '3', '7'],
};

/** Where the levels 1 to 9 lie in a range of prices: from its middle over its end, 7, and beyond. */
const FIBONACCI = [0.5, 0.618, 0.702, 0.786, 0.854, 0.927, 1, 1.272, 1.618];
const NEVER = '0001-01-01T00:00:00';
const SAMPLES = 60;

interface Range {
  /** The time of the newest price. */
  time: number;
  step: number;
  prices: readonly number[];
  /** Of the same length, up to the first price. */
  earlier: readonly number[];
  low: number;
  high: number;
}

/** Reads the signals of a pair out of the way its price has come. */
export class PairSignals {
  private readonly ranges = new Map<number, Range>();

  constructor(private readonly price: (time: number) => number) {}

  /** The levels of every interval, and how often each was hit. */
  levels(time: number) {
    const values: Record<string, number> = {};
    const hits: Record<string, number> = {};
    const add = (caption: string, sign: 1 | -1, levels: readonly number[], range: Range) => {
      for (const [index, level] of levels.entries()) {
        const key = `${caption}@${sign * (index + 1)}`;
        values[key] = level;
        hits[key] = touches(range.prices, level).length;
      }
    };
    for (const sign of [1, -1] as const) {
      for (const [caption, span] of Object.entries(SPANS)) {
        const range = this.rangeOf(span, time);
        add(caption, sign, levelsOf(range, sign), range);
      }
      for (const [caption, parts] of Object.entries(COMPOSITES)) {
        const ranges = parts.map((part) => this.rangeOf(SPANS[part], time));
        const all = ranges.flatMap((range) => levelsOf(range, sign)).sort((a, b) => sign * (a - b));
        const chosen = FIBONACCI.map((_, index) => all[Math.round((index * (all.length - 1)) / 8)]);
        add(caption, sign, chosen, ranges.at(-1)!);
      }
    }
    return { Values: values, Hits: hits };
  }

  /** The last trade, and where it stands in every interval. */
  tick(time: number) {
    const price = this.priceNow(time);
    const touchTimes: Record<string, object> = {};
    const scores: Record<string, object> = {};
    const earlierScores: Record<string, object> = {};
    const swings: Record<string, object> = {};
    const positions: Record<string, number> = {};
    for (const [caption, span] of Object.entries(SPANS)) {
      const range = this.rangeOf(span, time);
      const name = timeSpan(span);
      const score = scoreOf(range.prices, price);
      const earlier = scoreOf(range.earlier, range.prices[0]);
      touchTimes[name] = touchTimesOf(range);
      scores[name] = { Score: score, FutureScore: within(100, score + (score - earlier) / 4) };
      earlierScores[name] = { Score: earlier };
      swings[caption] = { Current: swingOf(range.prices), Prev: swingOf(range.earlier) };
      positions[name] = within(3, (price - range.low) / (range.high - range.low));
    }
    return {
      LastTradePrice: price,
      ResistanceTick: {
        LevelTouchTimes: touchTimes,
        Speedometers: { Speedometers: scores, PrevPeriodSpeedometers: earlierScores },
        AvgIntData: swings,
        PositionPercents: positions,
      },
    };
  }

  /** Trades go a little above and below what the pair is worth. */
  private priceNow(time: number): number {
    const price = this.price(time) * (1 + 0.00004 * chance('trade', Math.floor(time / 1000)));
    return Number(price.toPrecision(8));
  }

  private rangeOf(span: number, now: number): Range {
    const step = span / SAMPLES;
    const time = Math.floor(now / step) * step;
    const known = this.ranges.get(span);
    if (known?.time === time) return known;
    const all = Array.from({ length: 2 * SAMPLES + 1 }, (_, index) =>
      this.price(time - (2 * SAMPLES - index) * step),
    );
    const prices = all.slice(SAMPLES);
    const range = {
      time,
      step,
      prices,
      earlier: all.slice(0, SAMPLES + 1),
      low: Math.min(...prices),
      high: Math.max(...prices),
    };
    this.ranges.set(span, range);
    return range;
  }
}

/** Resistances for 1, supports for -1, nearest first. */
function levelsOf({ low, high }: Range, sign: 1 | -1): number[] {
  const [from, size] = sign === 1 ? [low, high - low] : [high, low - high];
  return FIBONACCI.map((part) => Number((from + part * size).toPrecision(10)));
}

/** After which of the prices the next one reached or passed a level. */
function touches(prices: readonly number[], level: number): number[] {
  const last = prices.length - 1;
  return [...prices.keys()].filter(
    (index) => index < last && (prices[index] - level) * (prices[index + 1] - level) <= 0,
  );
}

/** By level, with "100" for tries to break out above the range and "-100" for those below it. */
function touchTimesOf(range: Range): Record<string, object> {
  const touchesOf = (level: number) => {
    const found = touches(range.prices, level);
    const age = (SAMPLES - 1 - (found.at(-1) ?? 0)) * range.step;
    return {
      Date: found.length ? new Date(range.time - age).toISOString() : NEVER,
      Count: found.length,
    };
  };
  const border = (range.high - range.low) / 50;
  return {
    ...Object.fromEntries(
      ([1, -1] as const).flatMap((sign) =>
        levelsOf(range, sign).map((level, index) => [sign * (index + 1), touchesOf(level)]),
      ),
    ),
    '100': touchesOf(range.high - border),
    '-100': touchesOf(range.low + border),
  };
}

/** From -100, far below the mean of the prices, to 100. */
function scoreOf(prices: readonly number[], price: number): number {
  const mean = prices.reduce((sum, price) => sum + price, 0) / prices.length;
  const size = Math.max(...prices) - Math.min(...prices);
  return Math.round(within(100, (120 * (price - mean)) / size));
}

/** How much further the price rose than it fell, or the other way round, below 0. */
function swingOf(prices: readonly number[]): number {
  let up = 0;
  let down = 0;
  for (const [index, price] of prices.slice(1).entries()) {
    const change = price - prices[index];
    if (change > 0) up += change;
    else down -= change;
  }
  return within(7, up > down ? up / down : -down / up);
}

function within(limit: number, value: number): number {
  return Number(Math.min(Math.max(value, -limit), limit).toFixed(4));
}

/** Days, hours, minutes and seconds: "1.00:00:00". */
function timeSpan(span: number): string {
  const days = Math.floor(span / DAY);
  const time = new Date(span % DAY).toISOString().slice(11, 19);
  return days ? `${days}.${time}` : time;
}
