import { errors } from '../../wallet-client/errors';
import type { CoinCode, OpenOperations, WireFeeLevel } from '../../wallet-client/wire';
import type { Service } from './service';

const HOUR = 3_600_000;

/** Rate of the normal level at a quiet hour: base units per 1000 bytes, wei per gas for eth. */
const QUIET_RATES: Record<CoinCode, number> = { btc: 8_000, bch: 2_000, nvx: 4_000, eth: 8e9 };

const LEVELS: readonly { level: WireFeeLevel['level']; share: number; nbBlocks: number }[] = [
  { level: 'urgent', share: 2, nbBlocks: 1 },
  { level: 'priority', share: 1.5, nbBlocks: 2 },
  { level: 'normal', share: 1, nbBlocks: 3 },
  { level: 'economy', share: 0.75, nbBlocks: 6 },
  { level: 'superEconomy', share: 0.6, nbBlocks: 24 },
];

export function getFeeLevels(
  service: Service,
  { coin, network }: OpenOperations['getFeeLevels']['request'],
): WireFeeLevel[] {
  const rate = QUIET_RATES[coin] * (network === 'livenet' ? demandAt(service.now()) : 1);
  return LEVELS.map(({ level, share, nbBlocks }) => ({
    level,
    feePerKb: String(Math.round((rate * share) / 100) * 100),
    nbBlocks,
  }));
}

/**
 * Up to three times a quiet hour's, in the afternoon (UTC). It changes by the hour only, as people
 * see the fee of a payment some time before they make it.
 */
function demandAt(time: number): number {
  const hour = Math.floor(time / HOUR) % 24;
  return 2 - Math.cos(((hour - 3) / 24) * 2 * Math.PI);
}

/** A rate stands in the request itself, or behind the name of a level. */
export function feeRateOf(
  service: Service,
  wallet: OpenOperations['getFeeLevels']['request'],
  { feePerKb, feeLevel = 'normal' }: { feePerKb?: string; feeLevel?: string },
): bigint {
  if (feePerKb !== undefined) return BigInt(feePerKb);
  const found = getFeeLevels(service, wallet).find(({ level }) => level === feeLevel);
  if (!found) throw new errors.BAD_RESPONSE_CODE('feeLevel: expected the name of a level');
  return BigInt(found.feePerKb);
}
