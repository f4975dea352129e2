type Decimal = number | string | null | undefined;

/** The most decimals that a coin has: those of Ethereum. */
const FINEST = 18;

const formats = new Map<string, Intl.NumberFormat>();

/**
 * Writes a number in English form, whatever the app's language: "1,234.5". Halves are rounded up.
 * What isn't a number has no text.
 */
export function decimalText(value: Decimal, minDecimals = 0, maxDecimals = 3): string | undefined {
  const number = toNumber(value);
  return Number.isFinite(number) ? formatOf(minDecimals, maxDecimals).format(number) : undefined;
}

/** Reads a number, or a text that is one from end to end. */
export function toNumber(value: Decimal): number {
  if (typeof value === 'number') return value;
  // Services don't always keep to what they should answer.
  return typeof value === 'string' && value.trim() ? Number(value) : NaN;
}

/**
 * The whole number nearest to `value` × 10^places. The point moves in its text, as floats make
 * 70000000000000008 wei of 0.07 ETH. Halves are rounded up. What isn't a number gives nothing.
 */
export function movePoint(value: Decimal, places: number): bigint | undefined {
  if (!Number.isFinite(toNumber(value))) return undefined;
  const parts = /^([+-]?)(\d*)\.?(\d*)(?:e([+-]?\d+))?$/i.exec(String(value).trim());
  if (!parts) return undefined;

  const [, sign, whole, decimals, exponent = 0] = parts;
  const digits = whole + decimals;
  const point = Math.max(whole.length + Number(exponent) + places, -1);
  const units = BigInt(digits.slice(0, Math.max(point, 0)).padEnd(point, '0'));
  const rounded = digits.charAt(point) >= '5' ? units + 1n : units;
  return sign === '-' ? -rounded : rounded;
}

/** Writes a typed amount in plain digits: "1.50" as "1.5", "1e-7" as "0.0000001". */
export function plainAmount(text: string): string | undefined {
  const units = movePoint(text, FINEST) ?? 0n;
  if (units <= 0n) return undefined;
  const digits = String(units).padStart(FINEST + 1, '0');
  return `${digits.slice(0, -FINEST)}.${digits.slice(-FINEST)}`.replace(/\.?0+$/, '');
}

/** Kept, as making one takes a hundred times as long as using it. */
function formatOf(minimumFractionDigits: number, maximumFractionDigits: number): Intl.NumberFormat {
  const rule = `${minimumFractionDigits}-${maximumFractionDigits}`;
  let format = formats.get(rule);
  if (!format) {
    const signDisplay = 'negative'; // Not that of "-0".
    const options = { minimumFractionDigits, maximumFractionDigits, signDisplay } as const;
    format = new Intl.NumberFormat('en-US', options);
    formats.set(rule, format);
  }
  return format;
}
