/*
 * Starts the app in steps that build on each other. Once the view and the platform are ready, the
 * app's data and the wallet client load, then the phone is set up and events are listened to, and
 * then come keys, profile and first page. Links are followed last, as they need a page to start
 * from. Integrations and the remaining pages load beside this without holding it up. A failure on
 * the way ends in a message from `StartFailure`.
 */
import {
  AfterViewInit,
  Component,
  DestroyRef,
  Injector,
  Type,
  afterRenderEffect,
  inject,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonApp, IonNav, Platform } from '@ionic/angular';
import { LockScreenComponent } from '../components/lock-screen/lock-screen.component';
import { PageStack } from '../components/page-stack/page-stack.directive';
import { env } from '../environments/environment';
import { loadPatiently } from '../models/load-patiently';
import type { Profile } from '../models/profile';
import { translatable } from '../models/translatable';
import { preloadPages } from '../pages/registry';
import { Orientation } from '../platform/orientation/orientation';
import { SplashScreen } from '../platform/splash-screen/splash-screen';
import { StatusBar } from '../platform/status-bar/status-bar';
import { ApiProvider } from '../providers/api/api.provider';
import { AppProvider } from '../providers/app/app.provider';
import { EmailNotificationsProvider } from '../providers/email-notifications/email-notifications.provider';
import { GAnalyticsProvider } from '../providers/ganalytics/ganalytics.provider';
import type { IntegrationName } from '../providers/home-integrations/home-integrations.provider';
import { KeyProvider } from '../providers/key/key.provider';
import { announceTitles } from '../providers/layers/page-titles';
import { LockProvider } from '../providers/lock/lock.provider';
import { Logger } from '../providers/logger/logger';
import { NavigationProvider } from '../providers/navigation/navigation.provider';
import { Outbox } from '../providers/outbox/outbox.provider';
import { PlatformProvider } from '../providers/platform/platform.provider';
import { ProfileProvider } from '../providers/profile/profile.provider';
import { PushNotificationsProvider } from '../providers/push-notifications/push-notifications.provider';
import { TwcProvider } from '../providers/twc/twc.provider';
import { AppLock } from './app-lock';
import { DamageNotice } from './damage-notice';
import { DeepLinks } from './deep-links';
import { NavigationEvents } from './navigation-events';
import { StartFailure } from './start-failure';

/**
 * What the start needs of an optional service. `setCredentials` is called before `register`, for
 * those that have it.
 */
interface Integration {
  /** Takes over the build's access to the service. */
  setCredentials?(): void;
  register(): void;
}

/**
 * Each entry is a function, so that a provider's code is fetched only when it is called. The type
 * demands an entry for every `IntegrationName`.
 */
const INTEGRATIONS: Record<IntegrationName, () => Promise<Type<Integration>>> = {
  giftcards: async () =>
    (await import('../providers/gift-card/gift-card.provider')).GiftCardProvider,
  shapeshift: async () =>
    (await import('../providers/shapeshift/shapeshift.provider')).ShapeshiftProvider,
  coinbase: async () => (await import('../providers/coinbase/coinbase.provider')).CoinbaseProvider,
  debitcard: async () =>
    (await import('../providers/quenro-card/quenro-card.provider')).QuenroCardProvider,
};

const NOT_INITIALIZED = translatable('Could not initialize the app');

/** The root component. It starts the app, and locks it. Its stack holds the tab bar. */
@Component({
  selector: 'app-root',
  imports: [IonApp, IonNav, LockScreenComponent, PageStack],
  template: `
    <!-- The theme stands here and not on the stack, as modals and sheets lie beside that. -->
    <ion-app [class]="app.activeTheme" [inert]="lock.locked()"><ion-nav /></ion-app>
    <lock-screen [class]="app.activeTheme" />
  `,
})
export class VelkApp implements AfterViewInit {
  protected readonly app = inject(AppProvider);
  protected readonly lock = inject(LockProvider);
  private readonly analytics = inject(GAnalyticsProvider);
  private readonly api = inject(ApiProvider);
  private readonly appLock = inject(AppLock);
  private readonly damageNotice = inject(DamageNotice);
  private readonly deepLinks = inject(DeepLinks);
  private readonly destroyRef = inject(DestroyRef);
  private readonly emailNotifications = inject(EmailNotificationsProvider);
  private readonly injector = inject(Injector);
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly navigation = inject(NavigationProvider);
  private readonly navigationEvents = inject(NavigationEvents);
  private readonly orientation = inject(Orientation);
  private readonly outbox = inject(Outbox);
  private readonly platform = inject(Platform);
  private readonly platformProvider = inject(PlatformProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly pushNotifications = inject(PushNotificationsProvider);
  private readonly splashScreen = inject(SplashScreen);
  private readonly startFailure = inject(StartFailure);
  private readonly statusBar = inject(StatusBar);
  private readonly twc = inject(TwcProvider);
  /**
   * Can be read only once the view stands: Angular throws before that.
   */
  private readonly nav = viewChild.required(PageStack);

  /**
   * The root page asked for last; undefined until the first. `onProfileLoad` tells by it whether a
   * page has been chosen.
   */
  private rootPage?: 'TabsPage' | 'DisclaimerPage';

  constructor() {
    announceTitles();
    // The phone's clock has to be readable above the app.
    afterRenderEffect(() => {
      if (this.app.activeTheme) void this.statusBar.styleDefault();
    });
    void this.api.getCategories();
  }

  ngAfterViewInit(): void {
    // This is the earliest hook in which `nav()` has a value.
    this.navigation.root = this.nav();
    // The second handler takes only a failure of `ready()` itself. `onPlatformReady` catches its
    // own errors.
    this.platform.ready().then(
      (readySource) => this.onPlatformReady(readySource),
      (error) => this.logger.error('Platform is not ready.', error),
    );
  }

  /** Leads to the disclaimer if there is no profile that can be read. */
  async validateIfOnboardingCompleted(): Promise<void> {
    try {
      // A missing profile is no error: `onProfileLoad` creates one and shows the tabs. Only what
      // throws, in either call, leads to the disclaimer.
      await this.onProfileLoad(await this.profile.loadAndBindProfile());
    } catch (error) {
      this.logger.warn('LoadAndBindProfile', (error as Error).message);
      await this.setRootPage('DisclaimerPage');
    }
  }

  private async onPlatformReady(readySource: string): Promise<void> {
    try {
      // The wallet client loads meanwhile.
      await Promise.all([this.app.load(), this.twc.load()]);
      // Reads `app.info`, so it has to wait for the loading above.
      this.onAppLoad(readySource);
      // Still in time for the first page: `onAppLoad` only begins to load the wallets, and no root
      // page is set before keys and profile have been waited for.
      this.trackPageViews();
    } catch (error) {
      // On phones `setUpPhone` hides it, but the failure may have come before that. The message
      // has to be seen.
      void this.splashScreen.hide();
      void this.startFailure.tell(NOT_INITIALIZED, error);
    }
  }

  private onAppLoad(readySource: string): void {
    const { nameCase, version, commitHash } = this.app.info;
    this.logger.info(
      `Platform ready (${readySource}): ${nameCase} - v${version} #${commitHash}` +
        this.platformProvider.getDeviceInfo(),
    );
    if (this.platformProvider.isPhoneShell) this.setUpPhone();
    void this.registerIntegrations();
    // Stands before the wallets load, as links are followed at the end of that and may lead to a
    // page.
    this.navigationEvents.subscribe();
    // `loadWallets` settles after the first page is set or a failure was caught. Damage is told of
    // in both cases.
    void this.loadWallets().finally(() => this.damageNotice.start());
  }

  /** Loads only those that the build offers. */
  private async registerIntegrations(): Promise<void> {
    // One after another, in the order of the record: each is loaded and registered before the next
    // begins.
    for (const [name, load] of Object.entries(INTEGRATIONS)) {
      // Skipped before `load` is called, so the code of a service that is switched off isn't
      // fetched here.
      if (!this.app.info._enabledExtensions[name as IntegrationName]) continue;
      // The class is known only after its import, so it can't be injected as a field like the
      // others.
      const integration = this.injector.get(await loadPatiently(load));
      integration.setCredentials?.();
      integration.register();
    }
  }

  /** Covers the app before anything of the wallets is loaded. */
  private setUpPhone(): void {
    void this.statusBar.show();
    void this.orientation.lockPortrait();
    if (this.platformProvider.isIOS) void this.statusBar.overlaysWebView(true);
    void this.splashScreen.hide();

    // May run while a lock screen is open: `openLockModal` then returns at once, and no second one
    // is laid over the first.
    const lock = () => {
      this.appLock.openLockModal();
      this.pushNotifications.clearAllNotifications();
    };
    // The `DestroyRef` is passed along because this runs outside of an injection context, where
    // `takeUntilDestroyed` can't find it by itself.
    this.platform.resume.pipe(takeUntilDestroyed(this.destroyRef)).subscribe(lock);
    // `resume` tells only of later returns to the app, so the start needs a call of its own.
    lock();
    this.appLock.coverWhenLeft();
  }

  private async loadWallets(): Promise<void> {
    try {
      await this.keys.load();
    } catch (error) {
      void this.startFailure.tell(translatable('Error loading keys'), error);
      // Without keys, the profile isn't loaded and no root page is set. The message is all that
      // follows.
      return;
    }
    try {
      await this.onProfileLoad(await this.profile.loadAndBindProfile());
    } catch (error) {
      void this.startFailure.tell(NOT_INITIALIZED, error);
    }
  }

  private async onProfileLoad(profile?: Profile): Promise<void> {
    // `profile` stays undefined for a new one. The log and the choice of the page below still tell
    // the two cases apart by that.
    if (!profile) this.profile.createProfile();
    this.outbox.start();
    this.profile.startLookingForJoined();
    this.emailNotifications.init();
    this.pushNotifications.init();
    this.logger.info(profile ? 'Profile exists.' : 'No profile exists.');
    // On the first call `rootPage` is unset, so the tabs open in any case. On a later call, a
    // loaded profile leaves the page as it is, while a new one leads to the tabs.
    if (!profile || !this.rootPage) await this.setRootPage('TabsPage');
    // Comes after the wait for the root page, so that a link finds a stack. A second call doesn't
    // repeat the link that started the app, as `handleDeepLinks` removes that when it takes it.
    if (this.platformProvider.isPhoneShell) this.deepLinks.handleDeepLinks();
    if (this.platformProvider.isDesktopShell) this.deepLinks.handleDeepLinksDesktop();
  }

  private async setRootPage(name: 'TabsPage' | 'DisclaimerPage'): Promise<void> {
    // Noted before the wait, so that a call in the meantime already finds a page chosen.
    this.rootPage = name;
    await this.nav().setRoot(name);
    // Begins only when the page stands, and isn't waited for, so it delays neither the page nor
    // the links.
    void this.preload();
  }

  /** Loads the rest of the app, so that nothing later needs the network for it. */
  private async preload(): Promise<void> {
    await preloadPages();
    await loadPatiently(() => this.twc.loadWordLists());
  }

  /** Ionic's hooks are events, which pass the document on their way to any page. */
  private trackPageViews(): void {
    const report = ({ target }: Event) => {
      const page = target as HTMLElement;
      // A page with stacks of its own doesn't count: the pages on them do.
      if (page.querySelector('ion-nav')) return;
      // A page with content of its own is reported by its tag name. One without is reported by the
      // `tab` of the `ion-tab` around it, and not at all if there is none.
      const name = page.querySelector('ion-content')
        ? page.localName
        : page.closest('ion-tab')?.tab;
      if (name) this.analytics.trackView(name);
    };
    document.addEventListener('ionViewDidEnter', report, { capture: true });
    this.analytics.startTrackerWithId(env.analyticsProperty);
    this.logger.log('Started GA');
  }
}
