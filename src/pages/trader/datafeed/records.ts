import type { CustomInterval } from '../../../providers/trader/signals';
import type { Interval } from './intervals';

/** A price at which the trend may turn. */
export interface Level {
  Value: string;
  /** Missing or 0 when there is no such level. */
  FullValue?: number;
  Hits?: number;
  /** Touches, and the time since the last one. Absent while there was none. */
  Count?: number;
  Age?: string;
  /** It lies ahead of the price, on its own side. */
  IsPriceInRange?: boolean;
  /** The next one ahead, on the side that the price is closer to. */
  IsCurrent?: boolean;
}

export interface Attempts {
  Count: number;
  /** The time since the last one. Empty when that isn't known. */
  Age: string;
  /** The same in seconds. Endless when it isn't known. */
  Sec: number;
}

/** What the feed says of one interval. */
export interface ResistanceRecord {
  readonly Idx: number;
  readonly Interval: Interval | CustomInterval;
  readonly IntervalName: string;
  /** From "9", the highest resistance, to "1", and from "-1" to "-9", the lowest support. */
  readonly Data: Partial<Record<string, Level>>;
  /** How much further the price rose than it fell. */
  AvgIntData: { Current: number; Prev: number };
  Speedometer?: {
    Score?: number;
    /** A whole number as text, once there is one. */
    FutureScore: string | 0;
    PrevData: { Score: number };
  };
  /** Where the price stands between the lowest and the highest of the interval. */
  PositionPercent?: number;
  PrevPositionPercent?: number;
  /** Above the highest resistance. */
  Breakout?: Attempts;
  /** Below the lowest support. */
  Breakdown?: Attempts;
}

/** The last price, and the one before that read differently. */
export interface PriceTick {
  lastTradePrice: number;
  prevLastTradePrice: number;
  lastTradePriceFormatted: string;
  prevLastTradePriceFormatted: string;
}

export const NO_PRICE: PriceTick = {
  lastTradePrice: 0,
  prevLastTradePrice: 0,
  lastTradePriceFormatted: '-',
  prevLastTradePriceFormatted: '-',
};
