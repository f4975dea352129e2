import { errors } from '../../wallet-client/errors';
import type { CoinCode, NetworkName, OpenOperations, WireFeeLevel } from '../../wallet-client/wire';
import { demandAt } from '../chains/demand';
import type { Service } from './service';

/** Rate of the normal level at a quiet hour: base units per 1000 bytes. */
const QUIET_RATES: Record<Exclude<CoinCode, 'eth'>, number> = {
  btc: 8_000,
  bch: 2_000,
  nvx: 4_000,
};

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
  const rate = normalRate(service, coin, network);
  return LEVELS.map(({ level, share, nbBlocks }) => ({
    level,
    feePerKb: String(Math.round((rate * share) / 100) * 100),
    nbBlocks,
  }));
}

/** For eth, the price of gas: with some to spare, as the one that blocks ask for may rise. */
function normalRate(service: Service, coin: CoinCode, network: NetworkName): number {
  if (coin === 'eth') return 2.5 * Number(service.chains.ethereum(network).gasPrice());
  return QUIET_RATES[coin] * (network === 'livenet' ? demandAt(service.now()) : 1);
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
