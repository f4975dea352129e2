/** A span of time for which the price of a pair has levels. */
export interface Interval {
  /** The service's key for its levels. A text throughout: "0.1" and "0.12" are two. */
  readonly Caption: string;
  /** The service's key for most of what comes with a trade. */
  readonly TimeSpan: string;
  readonly Name: string;
  isVisible: boolean;
  /** Of an interval made of several: the single one whose swing ratio it shows. */
  readonly ReplacementCaption?: string;
  readonly isTopRow?: true;
}

const single = (Caption: string, TimeSpan: string, Name: string, isVisible = false): Interval => ({
  Caption,
  TimeSpan,
  Name,
  isVisible,
});

const composite = (
  Caption: string,
  TimeSpan: string,
  Name: string,
  ReplacementCaption: string,
): Interval => ({ Caption, TimeSpan, Name, isVisible: true, ReplacementCaption, isTopRow: true });

/** In the order of the records made from them. */
export const defaultKnownIntervals: readonly Readonly<Interval>[] = [
  single('0.001', '00:01:00', '1 m'),
  single('0.003', '00:03:00', '3 m'),
  single('0.005', '00:05:00', '5 m'),
  single('0.01', '00:15:00', '15 m'),
  single('0.03', '00:30:00', '30 m'),
  single('0.04', '00:45:00', '45 m'),
  single('0.1', '01:00:00', '1 h', true),
  single('0.4', '04:00:00', '4 h', true),
  composite('-1', '04:00:00', '15 m - 4 h', '0.4'),
  single('0.6', '06:00:00', '6 h'),
  single('0.9', '09:00:00', '9 h'),
  single('0.12', '12:00:00', '12 h'),
  single('1', '1.00:00:00', '1 d', true),
  composite('-2', '1.00:00:00', '4 h - 1 d', '1'),
  single('2', '2.00:00:00', '2 d'),
  single('3', '3.00:00:00', '3 d', true),
  single('7', '7.00:00:00', '7 d', true),
  composite('-3', '7.00:00:00', '9 h - 7 d', '7'),
  single('14', '14.00:00:00', '14 d'),
  single('30', '30.00:00:00', '30 d', true),
  single('45', '45.00:00:00', '45 d'),
  single('60', '60.00:00:00', '60 d'),
  single('90', '90.00:00:00', '90 d'),
];
