import type { ApplicationRef, Provider, Type } from '@angular/core';
import { createApplication } from '@angular/platform-browser';
import { provideIonic } from '../app/ionic';
import type { CreateWalletOpts } from '../models/create-wallet-opts';
import type { Wallet } from '../models/wallet';
import { AppInfo, AppProvider } from '../providers/app/app.provider';
import { ConfigProvider } from '../providers/config/config.provider';
import { EventsProvider } from '../providers/events/events.provider';
import { KeyProvider } from '../providers/key/key.provider';
import { LanguageProvider } from '../providers/language/language.provider';
import { OnGoingProcessProvider } from '../providers/on-going-process/on-going-process.provider';
import { PersistenceProvider } from '../providers/persistence/persistence.provider';
import { MemoryPersistence, MemoryStorage } from '../providers/persistence/testing';
import { PopupProvider } from '../providers/popup/popup.provider';
import { ProfileProvider } from '../providers/profile/profile.provider';

/** Answers what the app asks. */
export class TestUser {
  /** Protects each new key. */
  password = '';
  /** What the app told. */
  readonly alerts: string[] = [];
  prompts = 0;

  showAlert(title: string | null, subTitle = ''): Promise<void> {
    this.alerts.push(title ?? subTitle);
    return Promise.resolve();
  }

  showConfirm(title: string): Promise<boolean> {
    return Promise.resolve(title.startsWith('Would you like to protect') ? !!this.password : true);
  }

  showPrompt(): Promise<string | null> {
    this.prompts++;
    return Promise.resolve(this.password || null);
  }
}

/** A device of its own, with the app on it but without its screens. */
export class TestDevice {
  /** What the busy indicator said. */
  readonly busy: string[] = [];
  /** What the wallet service told of the wallets. */
  readonly news: string[] = [];
  private app!: ApplicationRef;

  private constructor(
    readonly user: TestUser,
    private readonly parts: Provider[],
  ) {}

  /**
   * @param storage holds what earlier runs have left.
   * @param parts take the place of what the app finds on any device.
   */
  static async start(
    user = new TestUser(),
    storage?: MemoryPersistence['storage'],
    parts: Provider[] = [],
  ): Promise<TestDevice> {
    const device = new TestDevice(user, parts);
    await device.open(storage);
    return device;
  }

  get<T>(service: Type<T>): T {
    return this.app.injector.get(service);
  }

  /** A wallet of one velker, ready to receive. */
  async createWallet(opts: CreateWalletOpts): Promise<Wallet> {
    const profile = this.get(ProfileProvider);
    const wallet = await profile.createWallet(false, {
      singleAddress: opts.coin === 'eth',
      ...opts,
    });
    await profile.setBackupGroupFlag(wallet.keyId);
    profile.setWalletBackup(wallet.id);
    return wallet;
  }

  /** Ends the app, and starts it with what is stored. */
  async restart(): Promise<void> {
    const persistence = this.get(PersistenceProvider) as MemoryPersistence;
    const { texts, earlierTexts } = persistence.storage;
    this.stop();
    // What still runs of the earlier app would write over what the next one stores.
    persistence.storage = new MemoryStorage();
    await this.open(new MemoryStorage(undefined, texts, earlierTexts));
  }

  get storage(): MemoryStorage {
    return (this.get(PersistenceProvider) as MemoryPersistence).storage;
  }

  stop(): void {
    for (const wallet of this.get(ProfileProvider).getWallets({ showHidden: true })) {
      wallet.removeAllListeners();
    }
    this.app.destroy();
  }

  private async open(storage?: MemoryStorage): Promise<void> {
    const busy = {
      set: (name: string) => this.busy.push(name),
      clear() {},
      pause() {},
      resume() {},
    };
    this.app = await createApplication({
      providers: [
        provideIonic(),
        { provide: PersistenceProvider, useClass: MemoryPersistence },
        { provide: PopupProvider, useValue: this.user },
        { provide: OnGoingProcessProvider, useValue: busy },
        ...this.parts,
      ],
    });
    if (storage) (this.get(PersistenceProvider) as MemoryPersistence).storage = storage;
    this.get(AppProvider).info = {
      name: 'fernwick',
      nameCase: 'Fernwick',
      version: '1.0.0',
      _enabledExtensions: { giftcards: true },
    } as AppInfo;
    this.get(EventsProvider).subscribe('twsEvent', (_walletId, type) => this.news.push(type));
    await this.get(ConfigProvider).load();
    this.get(LanguageProvider).load();
    await this.get(KeyProvider).load();
    const profile = this.get(ProfileProvider);
    if (!(await profile.loadAndBindProfile())) profile.createProfile();
  }
}
