import { translatable } from './translatable';

/** Told of a typed text that is no number, or could be two. */
export const UNCLEAR_AMOUNT = translatable(
  'Unclear amount: type 1500 for thousands, or 1.50 for decimals.',
);

/**
 * Reads a number as people type it, with a comma or a point before the decimals, and gives plain
 * digits: "12,50" is "12.50". Nothing is guessed: one with a second mark or a gap is none.
 * @param mayBeGrouped "1,500" could mean thousands, and is none either.
 */
export function readNumber(text: string, mayBeGrouped: boolean): string | undefined {
  const typed = text.trim().replace(/[！-～]/g, toNarrow);
  if (!/^(\d+[.,]?|[.,])\d*$/.test(typed)) return undefined;
  if (mayBeGrouped && /^0*[1-9]\d*[.,]\d{3}$/.test(typed)) return undefined;
  const [whole, decimals] = typed.split(/[.,]/);
  return decimals ? `${whole || '0'}.${decimals}` : whole || '0';
}

/** Writes plain digits so that they can't mean thousands: "1.125" as "1.1250". */
export function toClearText(digits: string): string {
  return digits.replace(/^[1-9]\d*\.\d{3}$/, '$&0');
}

/** East Asian keyboards also have wide digits and marks. */
function toNarrow(character: string): string {
  return String.fromCharCode(character.charCodeAt(0) - 0xfee0);
}
