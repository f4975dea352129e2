/** Prices that are too long to be written whole, in billions and millions. */
const SHORTENED = [
  // From here on it would read 1,000.00M.
  { holds: (value: number) => value >= 999_995_000, divisor: 1e9, suffix: 'B' },
  { holds: (value: number) => value > 1e6, divisor: 1e6, suffix: 'M' },
];

/** How the screens of the market write numbers, the same in every language. */
export class FormatUtils {
  static round(value: number, places: number): number {
    return Math.round(value * 10 ** places) / 10 ** places;
  }

  /** With a comma between thousands. */
  static formatMoney(value: number | string, decimals: number): string {
    const [whole, ...fraction] = Number(value).toFixed(decimals).split('.');
    return [whole.replace(/\d(?=(\d{3})+$)/g, '$&,'), ...fraction].join('.');
  }

  static formatPrice(value: number, decimals = 2): string {
    const short = SHORTENED.find(({ holds }) => holds(value));
    if (!short) return FormatUtils.formatMoney(value, decimals);
    return FormatUtils.formatMoney(value / short.divisor, 2) + short.suffix;
  }

  /** An age in its greatest unit, rounded down: "59m". */
  static formatTimeSpan(seconds: number): string {
    if (seconds < 1) return 'now';
    if (seconds < 60) return `${Math.floor(seconds)}s`;
    if (seconds < 3600) return `${Math.floor(seconds / 60)}m`;
    if (seconds < 86_400) return `${Math.floor(seconds / 3600)}h`;
    return `${Math.floor(seconds / 86_400)}d`;
  }
}
