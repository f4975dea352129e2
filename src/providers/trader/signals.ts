/** An interval that only the service knows. */
export interface CustomInterval {
  Name: string;
  TimeSpan: string;
  SpeedometerKey?: string;
  ReplacementCaption?: string;
  Caption?: string;
}

/**
 * Where the price of a pair is expected to turn. The keys are the caption of an interval and a level
 * of it: "0.4@-3". What is missing or null isn't known, also in what follows.
 */
export interface Resistance {
  Values?: Record<string, number> | null;
  Hits?: Record<string, number> | null;
  CustomIntervals?: CustomInterval[] | null;
}

export interface Touches {
  /** Of the last one. In the year 1 if there was none. */
  Date: string;
  Count: number;
}

export interface Speedometers {
  Speedometers?: Record<string, { Score: number; FutureScore: number }> | null;
  PrevPeriodSpeedometers?: Record<string, { Score: number }> | null;
}

/** A trade, and where the price stands in each interval since. */
export interface MarketTick {
  LastTradePrice: number;
  ResistanceTick?: {
    /** By the length of the interval, then by level: "1.00:00:00", "-3". */
    LevelTouchTimes?: Record<string, Record<string, Touches>> | null;
    Speedometers?: Speedometers | null;
    /** By caption. */
    AvgIntData?: Record<string, { Current: number; Prev: number }> | null;
    /** By the length of the interval. */
    PositionPercents?: Record<string, number> | null;
  } | null;
}
