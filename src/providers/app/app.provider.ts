import { Injectable, inject, signal } from '@angular/core';
import { env } from '../../environments/environment';
import { readAsset } from '../../platform/assets/assets';
import { Device } from '../../platform/device/device';
import { ViewStore } from '../../platform/view-store/view-store';
import { ConfigProvider } from '../config/config.provider';
import { LanguageProvider } from '../language/language.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { SaveFailureProvider } from '../save-failure/save-failure.provider';

export type Theme = 'theme-dark' | 'theme-light';

/** What the app says of itself. The file holds more, for packaging only. */
export interface AppInfo {
  name: string;
  nameCase: string;
  userVisibleName: string;
  version: string;
  commitHash: string;
  gitHubRepoName: string;
  url: string;
  packageNameId: string;
  _enabledExtensions: Record<
    'coinbase' | 'glidera' | 'debitcard' | 'shapeshift' | 'giftcards',
    boolean
  >;
}

interface ServiceAccess {
  host: string;
  api: string;
  client_id: string;
  client_secret: string;
}

/**
 * The accounts of the build at outside services. One that it doesn't have is left out. The file
 * adds to the settings of the build.
 */
export interface ServicesInfo {
  coinbase?: {
    redirect_uri: { mobile: string; desktop: string };
    production: ServiceAccess;
    sandbox: ServiceAccess;
  };
  shapeshift?: { production: ServiceAccess & { redirect_uri: string }; api_key: string };
  feedbackSheetURL?: string;
  emailSheetURL?: string;
}

/** Brings the foundation up at start, and tells what the app is. */
@Injectable({ providedIn: 'root' })
export class AppProvider {
  private readonly logger = inject(Logger);
  private readonly viewStore = inject(ViewStore);
  private readonly persistence = inject(PersistenceProvider);
  private readonly config = inject(ConfigProvider);
  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly device = inject(Device);
  private readonly language = inject(LanguageProvider);

  readonly jsonPathApp = 'assets/appConfig.json';
  readonly jsonPathServices = 'assets/externalServices.json';

  /** Empty until `load` completes, as `servicesInfo` is absent. */
  info = {} as AppInfo;
  servicesInfo?: ServicesInfo;

  private readonly theme = signal<Theme>('theme-dark');
  private readonly lockModalOpen = signal(false);

  constructor() {
    this.logger.debug('AppProvider initialized');
    void this.loadTheme();
  }

  /** Fails with the first step that does: the app can't go on then. */
  async load(): Promise<void> {
    const device = this.device
      .load()
      .catch((error) => this.logger.warn('Could not read the device facts:', error));
    await Promise.all([this.getInfo(), this.loadProviders(), device]);
  }

  /** The style class of every page. */
  get activeTheme(): Theme {
    return this.theme();
  }

  set activeTheme(theme: Theme) {
    this.theme.set(theme);
  }

  /** True while the lock screen is shown. */
  get isLockModalOpen(): boolean {
    return this.lockModalOpen();
  }

  set isLockModalOpen(open: boolean) {
    this.lockModalOpen.set(open);
  }

  /** Keeps the theme for the next start. */
  saveStting(): void {
    this.viewStore.set('activeTheme', this.activeTheme).catch(this.saveFailure.tell);
  }

  private async getInfo(): Promise<void> {
    const [services, app] = await Promise.all([
      readAsset(this.jsonPathServices),
      readAsset(this.jsonPathApp),
    ]);
    this.servicesInfo = { ...env.services, ...(JSON.parse(services) as ServicesInfo) };
    this.info = JSON.parse(app) as AppInfo;
  }

  /** In this order, as each needs the one before. */
  private async loadProviders(): Promise<void> {
    try {
      this.persistence.load();
      await this.config.load();
    } catch (error) {
      // People are told of it in the language of their device.
      this.language.load('');
      throw error;
    }
    this.language.load();
  }

  private async loadTheme(): Promise<void> {
    try {
      this.activeTheme = (await this.viewStore.get<Theme>('activeTheme')) ?? this.activeTheme;
    } catch (error) {
      this.logger.warn('Could not read the theme:', error);
    }
    this.logger.log('theme - >', this.activeTheme);
  }
}
