import { Injectable, inject, signal } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { coins } from 'wallet-client/coins';
import { DeepPartial, isRecord, merge } from '../../models/merge';
import { Logger } from '../logger/logger';
import { Keys } from '../persistence/keys';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { SaveFailureProvider } from '../save-failure/save-failure.provider';
import { Config, type LockMethod, configDefault } from './config-default';

export interface CoinOpts {
  unitName: string;
  /** Base units in one unit. */
  unitToSatoshi: number;
  /** Decimals shown. */
  unitDecimals: number;
  unitCode: string;
}

/** The settings of the user and of the build. */
@Injectable({ providedIn: 'root' })
export class ConfigProvider {
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly configCache = signal<Config | undefined>(undefined);
  /** The latest write, which may still wait for the one before it. */
  private saving = Promise.resolve();
  private isWriting = false;
  private isNextWaiting = false;

  private readonly coinOpts = Object.fromEntries(
    Object.values(coins).map(({ code, unitDigits, shownDigits }) => [
      code,
      {
        unitName: code.toUpperCase(),
        unitToSatoshi: 10 ** unitDigits,
        unitDecimals: shownDigits,
        unitCode: code,
      },
    ]),
  ) as Record<CoinCode, CoinOpts>;

  constructor() {
    this.logger.debug('ConfigProvider initialized');
  }

  /** Comes before `get` and `set`. Waits for a write that is under way. */
  async load(): Promise<void> {
    await this.saving.catch(() => undefined);
    try {
      this.configCache.set(this.examine(await this.persistence.getConfig()));
    } catch (error) {
      this.logger.error('Error Loading Config');
      throw error;
    }
    this.logImportantConfig(this.get());
  }

  get(): Config {
    return this.configCache()!;
  }

  /**
   * Merges a part of the record, or its JSON text, into the record, and stores that meanwhile.
   * @param opts.inBackground for what the user hasn't changed, and isn't told of.
   */
  set(newOpts: DeepPartial<Config> | string, opts: { inBackground?: boolean } = {}): void {
    const changes = (typeof newOpts === 'string' ? JSON.parse(newOpts) : newOpts) as object;
    const current = this.configCache();
    // Would store the defaults over what the user has chosen.
    if (!current) throw new Error('The settings are not loaded');

    const config = merge(merge(this.copyDefaults(), current), changes) as Config;
    this.configCache.set(config);
    this.saving = this.save();
    this.saving.catch(opts.inBackground ? () => undefined : this.saveFailure.tell);
  }

  /** Completes when all that was set is stored, and fails if it can't be. */
  whenSaved(): Promise<void> {
    return this.saving;
  }

  /** Stores the record at once, or else after the write that is running, with all that is set by then. */
  private save(): Promise<void> {
    if (this.isNextWaiting) return this.saving;
    if (!this.isWriting) return this.write();
    this.isNextWaiting = true;
    const next = () => this.write();
    return this.saving.then(next, next);
  }

  private async write(): Promise<void> {
    this.isWriting = true;
    this.isNextWaiting = false;
    try {
      await this.persistence.storeConfig(this.get());
      this.logger.info('Config saved');
    } catch (error) {
      this.logger.error('Could not save the config:', error);
      throw error;
    } finally {
      this.isWriting = false;
    }
  }

  getDefaults(): Config {
    return configDefault;
  }

  /** How the app is locked. Earlier versions stored the method in any letter case. */
  getLockMethod(): LockMethod | undefined {
    return this.get().lock.method?.toLowerCase() as LockMethod | undefined;
  }

  getCoinOpts(): Record<CoinCode, CoinOpts> {
    return this.coinOpts;
  }

  /** Damaged settings keep nobody from the wallets: the defaults take their place. */
  private examine(stored: unknown): Config {
    if (stored === undefined) return this.copyDefaults();
    const config = typeof stored === 'string' ? this.restore(stored) : stored;
    const entries = isRecord(config) ? Object.entries(config) : [];
    const sound = entries.filter(([name, value]) => isRecord(value) || !value || !isSection(name));
    if (!isRecord(config) || sound.length < entries.length) {
      this.persistence.noteDamage(Keys.CONFIG);
    }
    if (!sound.length) return this.copyDefaults();
    return this.backwardCompatibility(Object.fromEntries(sound) as Config);
  }

  /** Finds the last whole record in a text that was damaged by an interrupted write, or gives null. */
  private restore(text: string): unknown {
    this.logger.warn('Bad config found. ');
    const start = text.lastIndexOf('{"limits"');
    try {
      const config: unknown = JSON.parse(start < 0 ? '' : text.slice(start));
      this.logger.warn('Config restored from string');
      return config;
    } catch {
      // Tells nothing of the cause, which may quote the record: it holds the lock PIN.
      return null;
    }
  }

  /** Brings a record of an earlier version up to date. */
  private backwardCompatibility(config: Config): Config {
    const defaults = this.copyDefaults();
    // The build decides, not what an earlier one stored.
    if (config.tws) config.tws = defaults.tws;

    config.wallet ??= defaults.wallet;
    if (!isRecord(config.wallet.settings)) config.wallet.settings = defaults.wallet.settings;
    const { settings } = config.wallet;
    settings.unitCode ||= 'btc';

    if (!config.showIntegration) config.showIntegration = defaults.showIntegration;
    else if (config.showIntegration.giftcards !== false) config.showIntegration.giftcards = true;

    config.pushNotificationsEnabled ??= true;
    config.desktopNotificationsEnabled ??= true;
    config.emailNotifications ??= defaults.emailNotifications;
    config.lock ??= defaults.lock;
    config.confirmedTxsNotifications ??= defaults.confirmedTxsNotifications;

    if (settings.unitCode === 'bit') {
      const { unitName, unitToSatoshi, unitDecimals, unitCode } = defaults.wallet.settings;
      Object.assign(settings, { unitName, unitToSatoshi, unitDecimals, unitCode });
    }
    config.trader ??= defaults.trader;
    return config;
  }

  private logImportantConfig({ wallet, lock }: Config): void {
    this.logger.debug(
      `Config | spendUnconfirmed: ${wallet.spendUnconfirmed} - lockMethod: ${lock.method}`,
    );
  }

  private copyDefaults(): Config {
    return merge({}, configDefault) as Config;
  }
}

function isSection(name: string): boolean {
  return isRecord((configDefault as Record<string, unknown>)[name]);
}
