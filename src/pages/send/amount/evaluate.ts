import { readNumber } from '../../../models/typed-number';

/**
 * Works out a typed calculation: "2+3*4" is 14. Nothing if one of its numbers is none.
 * @param mayBeGrouped as in `readNumber`.
 */
export function evaluate(text: string, mayBeGrouped: boolean): number | undefined {
  const parts = text
    .split(/([-+*/])/)
    .map((part, i) => (i % 2 ? part : readNumber(part, mayBeGrouped)));
  if (parts.includes(undefined)) return undefined;

  let sum = 0;
  // Waits for the next sign, as products come before sums.
  let term = Number(parts[0]);
  for (let i = 1; i < parts.length; i += 2) {
    const number = Number(parts[i + 1]);
    if (parts[i] === '*') term *= number;
    else if (parts[i] === '/') term /= number;
    else {
      sum += term;
      term = parts[i] === '+' ? number : -number;
    }
  }
  const result = sum + term;
  return Number.isFinite(result) ? result : 0; // Something was divided by 0.
}
