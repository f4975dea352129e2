import { endOfMarket } from '../market-time';

const HOUR = 3_600_000;

/**
 * How much room in blocks costs: up to three times a quiet hour's, in the afternoon (UTC). It changes
 * by the hour only, as people see the fee of a payment some time before they make it.
 */
export function demandAt(time: number): number {
  if (endOfMarket() !== Infinity) return 2;
  const hour = Math.floor(time / HOUR) % 24;
  return 2 - Math.cos(((hour - 3) / 24) * 2 * Math.PI);
}
