import { Injectable, inject } from '@angular/core';
import type { CoinCode, FeeLevel, NetworkName } from 'wallet-client';
import { translatable } from '../../models/translatable';
import { ConfigProvider } from '../config/config.provider';
import { Logger } from '../logger/logger';
import { TimeProvider } from '../time/time.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';

export interface FeeLevels {
  levels: Record<NetworkName, FeeLevel[]>;
  /** True if the service was not asked again. */
  fromCache?: boolean;
}

/** In the order in which they are offered. `custom` is a rate that the user types. */
const feeOpts = translatable({
  urgent: 'Urgent',
  priority: 'Priority',
  normal: 'Normal',
  economy: 'Economy',
  superEconomy: 'Super Economy',
  custom: 'Custom',
});

/** Milliseconds for which an answer of the service holds. */
const CACHE_TIME_TS = 60_000;

/** Knows what payments cost at each fee level. */
@Injectable({ providedIn: 'root' })
export class FeeProvider {
  private readonly config = inject(ConfigProvider);
  private readonly logger = inject(Logger);
  private readonly time = inject(TimeProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private cache?: { updateTs: number; coin: CoinCode; data: FeeLevels['levels'] };

  constructor() {
    this.logger.debug('FeeProvider initialized');
  }

  /** The names of the levels. The record is the caller's own. */
  getFeeOpts(): Record<string, string> {
    const names = Object.entries(feeOpts);
    return Object.fromEntries(names.map(([level, text]) => [level, this.translate.instant(text)]));
  }

  /** The level that the user has chosen for all payments. */
  getCurrentFeeLevel(): string {
    return this.config.get().wallet.settings.feeLevel || 'normal';
  }

  /** In base units for 1000 bytes; for ETH the gas price. Nothing for `custom`. */
  async getFeeRate(
    coin: CoinCode,
    network: NetworkName = 'livenet',
    feeLevel: string,
  ): Promise<number | undefined> {
    if (feeLevel === 'custom') return undefined;
    const { levels, fromCache } = await this.getFeeLevels(coin);
    const found = levels[network].find(({ level }) => level === feeLevel);
    if (!found?.feePerKb) {
      const text = this.translate.instant('Could not get dynamic fee for level:');
      throw new Error(`${text} ${feeLevel}`);
    }
    if (!fromCache) {
      const rate = Math.round(found.feePerKb / 1000);
      this.logger.debug(`Dynamic fee: ${feeLevel}/${network} ${rate} SAT/B`);
    }
    return found.feePerKb;
  }

  async getFeeLevels(coin: CoinCode = 'btc'): Promise<FeeLevels> {
    const { cache } = this;
    if (cache?.coin === coin && this.time.isWithin(CACHE_TIME_TS, cache.updateTs)) {
      return { levels: cache.data, fromCache: true };
    }
    const levels = await this.fetchLevels(coin).catch((cause) => {
      throw new Error(this.translate.instant('Could not get dynamic fee'), { cause });
    });
    this.cache = { updateTs: Date.now(), coin, data: levels };
    return { levels };
  }

  private async fetchLevels(coin: CoinCode): Promise<FeeLevels['levels']> {
    const client = this.twc.getClient();
    const fetchOf = (network: NetworkName) =>
      answerOf<FeeLevel[]>((done) => client.getFeeLevels(coin, network, done));
    return { livenet: await fetchOf('livenet'), testnet: await fetchOf('testnet') };
  }
}
