/*
 * Keeps one record for each interval and merges two streams into it: `onProcessResistance` brings
 * price levels, `processMarketTick` brings trades with touches, scores, swings and positions. The
 * records live in `resistanceData`; `currentData` points at that of the selected interval, and `d`
 * publishes it. Levels must come first, as trades are dropped until there are records. The last
 * trade is kept, because new levels replace the level objects and are completed from it.
 * `cleanupPrevData` has to run before another pair is followed.
 */
import { signal } from '@angular/core';
import { isNumber, isRecordOf, isText, validRecords } from '../../../platform/http/valid-records';
import type {
  CustomInterval,
  MarketTick,
  Resistance,
  Touches,
} from '../../../providers/trader/signals';
import { FormatUtils } from '../topcoins/formatutils';
import { type Interval, defaultKnownIntervals } from './intervals';
import { type Attempts, NO_PRICE, type ResistanceRecord } from './records';

type Tick = NonNullable<MarketTick['ResistanceTick']>;

/**
 * Ordered from the price outwards, as `updateResistanceLevel` takes the first match for the
 * current level.
 */
const LEVELS = [1, 2, 3, 4, 5, 6, 7, 8, 9];
/** From this level on, a level counts wherever the price is. */
const OUTER_LEVEL = 7;

const areRatios = isRecordOf<ResistanceRecord['AvgIntData']>({ Current: isNumber, Prev: isNumber });

/** Turns what the feed says into one record for each interval. */
export class SignalProcessing {
  readonly topRowIntervals = signal<readonly Interval[]>([]);
  readonly buttomRowIntervals = signal<readonly Interval[]>([]);
  readonly selectedInterval = signal<Interval | undefined>(undefined);
  /** All of the lower row are shown. */
  readonly showmmmoretimeblock = signal(false);
  readonly priceTick = signal(NO_PRICE);
  /** The record on screen. It is changed in place, so each `set` counts as a change. */
  readonly d = signal<ResistanceRecord | null>(null, { equal: () => false });

  /** Of prices. */
  decimals = 2;

  /**
   * Copies of the defaults, made once. Records and the selection are matched to them by identity,
   * so these objects may be changed but not replaced.
   */
  private knownIntervals: readonly Interval[] = [];
  /** In the order of the intervals, those that only the service knows last. */
  private resistanceData: ResistanceRecord[] = [];
  /** Of the selected interval. */
  private currentData?: ResistanceRecord;
  private lastTickData?: MarketTick;

  constructor() {
    this.initKnownIntervals();
    this.selectedInterval.set(this.knownIntervals.find(({ Caption }) => Caption === '-2'));
  }

  onProcessResistance(payload: Resistance): void {
    this.processResistance(payload);
    // New levels don't wait for the next trade.
    this.populateFromTickData(this.lastTickData);
    // Comes after the tick, since the marks depend on the position that it brings.
    this.updateResistanceLevels();
    this.d.set(this.currentData ?? null);
  }

  processMarketTick(payload: MarketTick): void {
    const price = payload.LastTradePrice;
    if (!this.resistanceData.length || !isNumber(price)) return;
    const formatted = FormatUtils.formatPrice(price, this.decimals);
    // The previous price moves on only when the formatted text changes, while the exact price is
    // replaced each time: with 2 decimals, 1.234, 1.2341 and 1.29 leave 1.2341 as the previous
    // one.
    this.priceTick.update((last) => ({
      ...last,
      ...(formatted !== last.lastTradePriceFormatted && {
        prevLastTradePrice: last.lastTradePrice,
        prevLastTradePriceFormatted: last.lastTradePriceFormatted,
      }),
      lastTradePrice: price,
      lastTradePriceFormatted: formatted,
    }));
    this.lastTickData = payload;
    this.populateFromTickData(payload);
    this.updateResistanceLevels();
    this.d.update((shown) => shown);
  }

  selectInterval(interval: Interval): void {
    this.selectedInterval.set(interval);
    const record = this.resistanceData.find(({ Interval }) => Interval === interval);
    // Before the first levels there is no record; `recordAt` picks up the selection once it
    // creates one.
    if (!record) return;
    this.currentData = record;
    // Only the record on screen has its marks kept up to date, so those of the one chosen now may
    // be stale.
    this.updateResistanceLevels();
    this.d.set(record);
  }

  showMoreTime(): void {
    this.showmmmoretimeblock.update((shown) => !shown);
    // The new array makes the signal change, while the interval objects stay the same for
    // comparisons by identity.
    this.buttomRowIntervals.update((intervals) =>
      intervals.map((interval) => {
        const known = defaultKnownIntervals.find(({ TimeSpan }) => TimeSpan === interval.TimeSpan);
        interval.isVisible =
          this.showmmmoretimeblock() ||
          interval === this.selectedInterval() ||
          (known?.isVisible ?? true);
        return interval;
      }),
    );
  }

  /** Forgets the pair before. */
  cleanupPrevData(): void {
    // Records are reused by index, so without this the next pair would inherit previous scores,
    // positions and breakouts. The selected interval and the unfolded row stay as they are.
    this.resistanceData = [];
    this.currentData = undefined;
    this.lastTickData = undefined;
    this.priceTick.set(NO_PRICE);
    this.d.set(null);
  }

  private initKnownIntervals(): void {
    this.knownIntervals = defaultKnownIntervals.map((interval) => ({ ...interval }));
    this.topRowIntervals.set(this.knownIntervals.filter(({ isTopRow }) => isTopRow));
    this.buttomRowIntervals.set(this.knownIntervals.filter(({ isTopRow }) => !isTopRow));
  }

  private processResistance(payload: Resistance): void {
    const { Values: values, Hits: hits } = payload;
    for (const [index, interval] of this.knownIntervals.entries()) {
      const record = this.recordAt(index, interval);
      for (const level of LEVELS.flatMap((level) => [level, -level])) {
        const key = `${interval.Caption}@${level}`;
        // The new object drops age, count and marks; `onProcessResistance` restores them from the
        // last trade afterwards.
        record.Data[level] = {
          Value: this.formatLevel(values?.[key]),
          FullValue: values?.[key],
          Hits: Math.abs(level) === 1 ? 0 : hits?.[key],
        };
      }
    }
    this.processCustomIntervals(payload);
  }

  /**
   * Reads the intervals that only the service knows. They have but the outermost levels of the
   * intervals on screen.
   */
  private processCustomIntervals({ CustomIntervals: intervals, Values: values }: Resistance): void {
    const known = validRecords<CustomInterval>(intervals ?? [], { Name: isText, TimeSpan: isText });
    for (const [index, interval] of known.entries()) {
      const record = this.recordAt(this.knownIntervals.length + index, interval);
      for (const level of LEVELS.slice(0, OUTER_LEVEL).flatMap((level) => [level, -level])) {
        const isOuter = Math.abs(level) === OUTER_LEVEL;
        // Keys count down from -1: the first of these intervals reads `-1@7` and `-1@-7`. Inner
        // levels get a price of 0, which never counts as ahead.
        const price = isOuter ? values?.[`${-(index + 1)}@${level}`] : 0;
        record.Data[level] = {
          Value: isOuter ? this.formatLevel(price) : '0.00',
          FullValue: price,
          IsPriceInRange: isOuter,
        };
      }
    }
  }

  private recordAt(index: number, interval: Interval | CustomInterval): ResistanceRecord {
    // An existing record is kept, so that what trades have brought survives new levels.
    const record = (this.resistanceData[index] ??= {
      Idx: index,
      Interval: interval,
      IntervalName: interval.Name,
      Data: {},
      AvgIntData: { Current: 0, Prev: 0 },
    });
    if (record.Interval === this.selectedInterval()) this.currentData = record;
    return record;
  }

  private formatLevel(price: number | undefined): string {
    return price === undefined ? '' : FormatUtils.formatPrice(price, this.decimals);
  }

  private populateFromTickData(tick: MarketTick | undefined): void {
    const news = tick?.ResistanceTick;
    if (!news) return;
    for (const record of this.resistanceData) {
      const { Caption: caption = '', ReplacementCaption: replacement } = record.Interval;
      this.processLevelTouchDates(record, news.LevelTouchTimes);
      this.processSpeedometers(record, news.Speedometers);
      // Swings are keyed by caption, unlike touches and positions, which go by time span. A
      // replacement caption lets an interval show the swing of another.
      const ratios = news.AvgIntData?.[replacement ?? caption];
      if (areRatios(ratios)) record.AvgIntData = ratios!;
      this.processPositionPercents(record, news.PositionPercents);
    }
  }

  private processLevelTouchDates(
    record: ResistanceRecord,
    touchTimes: Tick['LevelTouchTimes'],
  ): void {
    const touches = touchTimes?.[record.Interval.TimeSpan];
    if (!touches) return;
    for (const [key, level] of Object.entries(record.Data)) {
      const last = attemptsOf(touches[key]);
      // Touches without a known age are left out, so they don't overwrite what the level has.
      if (level && last?.Age) Object.assign(level, { Count: last.Count, Age: last.Age });
    }
    // These are taken even without an age, and the last ones stay when a trade brings none.
    record.Breakout = attemptsOf(touches['100']) ?? record.Breakout;
    record.Breakdown = attemptsOf(touches['-100']) ?? record.Breakdown;
  }

  private processSpeedometers(record: ResistanceRecord, news: Tick['Speedometers']): void {
    if (!news) return;
    const { Interval: interval } = record;
    const key = ('SpeedometerKey' in interval && interval.SpeedometerKey) || interval.TimeSpan;
    record.Speedometer ??= { PrevData: { Score: 0 }, FutureScore: 0 };
    const scores = news.Speedometers?.[key];
    if (!scores) return;
    const { Score: score, FutureScore: future } = scores;
    const { Speedometer: shown } = record;
    shown.Score = score;
    // Rounds the size and puts the sign back, because `Math.round` alone would turn -12.5 into
    // -12. A result of -0 becomes the text 0.
    shown.FutureScore = String(Math.sign(future) * Math.round(Math.abs(future)));
    const previous = news.PrevPeriodSpeedometers ?? {};
    if (Object.keys(previous).length) {
      shown.PrevData.Score = previous[key]?.Score ?? shown.PrevData.Score;
    } else {
      // Without scores of the period before, the first score that isn't 0 is kept in their place.
      shown.PrevData.Score ||= score;
    }
  }

  private processPositionPercents(
    record: ResistanceRecord,
    positions: Tick['PositionPercents'],
  ): void {
    const position = positions?.[record.Interval.TimeSpan];
    if (!position || !isNumber(position)) return;
    const percent = position * 100;
    // After 25 and then 30 the previous one is 25. A repeated 30 leaves it alone, so replaying the
    // last trade doesn't overwrite it.
    if (record.PositionPercent && record.PositionPercent !== percent) {
      record.PrevPositionPercent = record.PositionPercent;
    }
    record.PositionPercent = percent;
    record.PrevPositionPercent ||= percent;
  }

  private updateResistanceLevels(): void {
    if (!this.currentData) return;
    this.updateResistanceLevel(this.currentData, 1);
    this.updateResistanceLevel(this.currentData, -1);
  }

  /** Marks the levels ahead of the price: resistances for 1, supports for -1. */
  private updateResistanceLevel({ Data, PositionPercent }: ResistanceRecord, sign: 1 | -1): void {
    const price = this.priceTick().lastTradePrice;
    // Exactly 50 belongs to the resistances, so at most one side can hold the current level.
    const isCloser = sign === 1 ? PositionPercent! >= 50 : PositionPercent! < 50;
    // With no position the search counts as done from the start, and no level becomes current.
    let levelFound = !PositionPercent;
    for (const k of LEVELS) {
      const level = Data[k * sign];
      if (!level) continue;
      const value = level.FullValue ?? 0;
      // The sign turns the comparison round for supports: at 125, support 90 gives -1 * (90 - 125)
      // = 35 and is ahead, while resistance 120 gives -5 and isn't.
      level.IsPriceInRange = value > 0 && (k >= OUTER_LEVEL || sign * (value - price) >= 0);
      // Has to read `levelFound` before the next line updates it. Level 7 ends the search even
      // without a price, and is then the current one.
      level.IsCurrent = !levelFound && (level.IsPriceInRange || k === OUTER_LEVEL) && isCloser;
      levelFound ||= level.IsPriceInRange || k === OUTER_LEVEL;
    }
  }
}

function attemptsOf(touches: Touches | undefined): Attempts | undefined {
  if (!touches) return undefined;
  const seconds = secondsSince(touches.Date);
  const age = seconds === Infinity ? '' : FormatUtils.formatTimeSpan(seconds);
  return { Count: touches.Count, Age: age, Sec: seconds };
}

/** Endless for a date before 1970, which stands for none. */
function secondsSince(date: string): number {
  const time = Date.parse(date);
  // An unreadable date parses to NaN, fails the comparison and so is endless too.
  return time > -10_000 ? (Date.now() - time) / 1000 : Infinity;
}
