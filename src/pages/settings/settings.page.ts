/*
 * Fills the settings menu with the values now in force and opens the pages where they are changed.
 * Entering the view reads the language, wallets, alternative currency, lock method and default
 * currency into signals that the template shows; once the view has entered, the integrations and
 * cards follow. Handlers push pages by name on the shared stack, and the one for the lock asks for
 * the PIN or fingerprint first if one is set. Night mode is the exception: it is switched and
 * saved right here. Two timers delay the theme and the integrations, and both are cleared when the
 * page is destroyed.
 */
import { DecimalPipe } from '@angular/common';
import { Component, OnDestroy, computed, inject, signal } from '@angular/core';
import {
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonNote,
  IonToggle,
} from '@ionic/angular';
import {
  addOutline,
  cardOutline,
  cashOutline,
  chatbubbleEllipsesOutline,
  eyeOutline,
  informationCircleOutline,
  keyOutline,
  languageOutline,
  lockClosedOutline,
  logoBitcoin,
  moonOutline,
  notificationsOutline,
  optionsOutline,
  peopleOutline,
  pricetagOutline,
  settingsOutline,
  shareOutline,
  speedometerOutline,
} from 'ionicons/icons';
import { PageStack } from '../../components/page-stack/page-stack.directive';
import { env } from '../../environments/environment';
import type { Wallet } from '../../models/wallet';
import { OrderByPipe } from '../../pipes/order-by.pipe';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { DateFormat } from '../../platform/date-format/date-format';
import { Share } from '../../platform/share/share';
import { ViewStore } from '../../platform/view-store/view-store';
import { AppProvider } from '../../providers/app/app.provider';
import { ConfigProvider } from '../../providers/config/config.provider';
import { ExternalLinkProvider } from '../../providers/external-link/external-link.provider';
import {
  HomeIntegrationsProvider,
  type IntegrationName,
  type ServiceInfo,
} from '../../providers/home-integrations/home-integrations.provider';
import { LanguageProvider } from '../../providers/language/language.provider';
import { Logger } from '../../providers/logger/logger';
import { OverlayProvider } from '../../providers/overlay/overlay.provider';
import { PlatformProvider } from '../../providers/platform/platform.provider';
import { ProfileProvider } from '../../providers/profile/profile.provider';
import {
  type PaymentCard,
  QuenroCardProvider,
} from '../../providers/quenro-card/quenro-card.provider';
import { ReplaceParametersProvider } from '../../providers/replace-parameters/replace-parameters.provider';
import { TouchIdProvider } from '../../providers/touchid/touchid.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';
import { PAGE_FRAME } from '../page-frame';
import { createInvitation } from './share/invitation';

/**
 * The satisfies clause makes the compiler refuse this table if an integration has no page, while
 * as const keeps each page name a literal type. A new IntegrationName therefore needs an entry
 * here before the code builds.
 */
const INTEGRATION_PAGES = {
  coinbase: 'CoinbaseSettingsPage',
  debitcard: 'QuenroSettingsPage',
  shapeshift: 'ShapeshiftSettingsPage',
  giftcards: 'GiftCardsSettingsPage',
} as const satisfies Record<IntegrationName, string>;

/** Leads to all settings, and shows how the most used ones stand. */
@Component({
  selector: 'page-settings',
  imports: [
    DecimalPipe,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonNote,
    IonToggle,
    OrderByPipe,
    PAGE_FRAME,
    TranslatePipe,
  ],
  templateUrl: './settings.page.html',
})
export class SettingsPage implements OnDestroy {
  private readonly app = inject(AppProvider);
  private readonly cards = inject(QuenroCardProvider);
  private readonly configProvider = inject(ConfigProvider);
  protected readonly dates = inject(DateFormat);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly integrations = inject(HomeIntegrationsProvider);
  private readonly language = inject(LanguageProvider);
  private readonly logger = inject(Logger);
  private readonly overlays = inject(OverlayProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly share = inject(Share);
  private readonly stack = inject(PageStack);
  private readonly touchId = inject(TouchIdProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly viewStore = inject(ViewStore);

  /**
   * createInvitation calls inject, so it has to run while the page is being constructed, as a
   * field initializer does. Calling it later from a click handler would throw.
   */
  private readonly invitation = createInvitation();
  /**
   * Reads this.app, so it must stay below that field: initializers run from top to bottom.
   */
  private readonly appName = this.app.info.nameCase;
  protected readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  protected readonly icons = {
    addOutline,
    cardOutline,
    cashOutline,
    chatbubbleEllipsesOutline,
    eyeOutline,
    informationCircleOutline,
    keyOutline,
    languageOutline,
    lockClosedOutline,
    logoBitcoin,
    moonOutline,
    notificationsOutline,
    optionsOutline,
    peopleOutline,
    pricetagOutline,
    settingsOutline,
    shareOutline,
    speedometerOutline,
  };

  /**
   * The text is looked up with its placeholder still in it, since that is the key of the
   * translation. Only the translated text gets the name filled in.
   */
  protected readonly shareLabel = computed(() =>
    this.fillIn(this.translate.instant('Share {{appName}}')),
  );
  protected readonly aboutLabel = computed(() =>
    this.fillIn(this.translate.instant('About {{appName}}')),
  );
  /**
   * Shows dark until themeTimer has read the real theme, half a second after construction.
   */
  protected readonly nightMode = signal(true);
  protected readonly currentLanguageName = signal<string | undefined>(undefined);
  /** One list for each key. */
  protected readonly walletsGroups = signal<readonly (readonly Wallet[])[]>([]);
  /**
   * Both parts are empty strings until the view is first entered.
   */
  protected readonly selectedAlternative = signal({ name: '', isoCode: '' });
  protected readonly lockMethod = signal<string | undefined>(undefined);
  /** What the user types amounts in. Undefined until it is read. */
  protected readonly defWallet = signal<'FIAT' | 'CRYPTO' | undefined>(undefined);
  /**
   * Stays empty until the delayed step of ionViewDidEnter, and keeps its old content during later
   * visits until that step runs again.
   */
  protected readonly integrationServices = signal<ServiceInfo[]>([]);
  protected readonly quenroCardItems = signal<readonly PaymentCard[]>([]);
  /**
   * Set in the same callback as the cards, so the flag and the list change together.
   */
  protected readonly showQuenroCard = signal(false);

  /**
   * Starts once, at construction, not on each visit. A switch made within the 500 ms is kept,
   * because changeMode also sets the theme that is read here. Any value other than 'theme-dark'
   * counts as light.
   */
  private readonly themeTimer = setTimeout(() => {
    this.nightMode.set(this.app.activeTheme === 'theme-dark');
  }, 500);
  /**
   * Undefined until the view has first entered; clearTimeout accepts that.
   */
  private integrationsTimer?: ReturnType<typeof setTimeout>;

  constructor() {
    this.logger.info('Loaded: SettingsPage');
  }

  /**
   * Without this, a page closed within the delays would still have its signals set by callbacks
   * that hold on to it.
   */
  ngOnDestroy(): void {
    clearTimeout(this.themeTimer);
    clearTimeout(this.integrationsTimer);
  }

  /** Reads all anew, as the pages that open from here change it. */
  ionViewWillEnter(): void {
    this.currentLanguageName.set(this.language.getName(this.language.getCurrent()));
    // Asks for hidden wallets too, so that a key whose wallets are all hidden still gets its list.
    const wallets = this.profile.getWallets({ showHidden: true });
    // A Set keeps the order of first appearance, so the groups follow the order of the wallets.
    // Wallets with the keys a, b, a give two groups: the first and third wallet, then the second.
    // No group is ever empty, which groupName relies on.
    const keyIds = new Set(wallets.map(({ keyId }) => keyId));
    const groups = [...keyIds].map((id) => wallets.filter(({ keyId }) => keyId === id));
    this.walletsGroups.set(groups);
    const { alternativeName, alternativeIsoCode } = this.configProvider.get().wallet.settings;
    this.selectedAlternative.set({ name: alternativeName, isoCode: alternativeIsoCode });
    this.lockMethod.set(this.configProvider.getLockMethod());
    // Not awaited, so the other values show without waiting for the store. If the read fails,
    // defWallet keeps its earlier value, which is undefined on the first visit.
    this.readDefaultWalletCurrency().catch((error) =>
      this.logger.warn('Could not read the default currency:', error),
    );
  }

  ionViewDidEnter(): void {
    // Taken on entry, though shown 200 ms later: a change in between appears on the next visit.
    const services = this.integrations.get();
    // Entering again within the delay drops the earlier run, so that only the latest services are
    // set.
    clearTimeout(this.integrationsTimer);
    // The filter drops one case only: a debitcard that is linked. One that is not linked stays,
    // and so does each other integration, linked or not.
    this.integrationsTimer = setTimeout(() => {
      // A card that is linked has a list of its own.
      const isListed = ({ name, linked }: ServiceInfo) => name !== 'debitcard' || !linked;
      this.integrationServices.set(services.filter(isListed));
    }, 200);
    // When no cards are handed over, the list becomes empty rather than keeping those of the last
    // visit.
    this.cards.get({}, (_error, cards) => {
      this.showQuenroCard.set(this.app.info._enabledExtensions.debitcard);
      this.quenroCardItems.set(cards ?? []);
    });
  }

  /** Where the name of the app stands depends on the language. */
  private fillIn(text: string): string {
    return this.replaceParameters.replace(text, { appName: this.appName });
  }

  /**
   * Judges the whole group by its first wallet, so it must not be given an empty list: taking
   * canSign from nothing would throw. A group that can sign has the name of its key, or undefined
   * if the profile knows no such group.
   */
  protected groupName([{ canSign, keyId }]: readonly Wallet[]): string | undefined {
    return canSign
      ? this.profile.getWalletGroup(keyId)?.name
      : this.translate.instant('Read Only Wallets');
  }

  /**
   * The theme is assigned before saveStting is called, so that the new value is in place when
   * saving starts.
   */
  protected changeMode(nightMode: boolean): void {
    this.nightMode.set(nightMode);
    this.app.activeTheme = nightMode ? 'theme-dark' : 'theme-light';
    this.app.saveStting();
  }

  protected openAddressBookPage(): void {
    void this.stack.push('AddressbookPage');
  }

  /**
   * A failure is only logged; the user sees no message from this page.
   */
  protected openSharePage(): void {
    this.share
      .share(this.invitation)
      .catch((error) => this.logger.warn('Could not share the app:', error));
  }

  protected openWalletGroupSettings(keyId: string): void {
    void this.stack.push('WalletGroupSettingsPage', { keyId });
  }

  protected goToAddView(): void {
    void this.stack.push('AddPage', { isZeroState: true });
  }

  protected openNotificationsPage(): void {
    void this.stack.push('NotificationsPage');
  }

  protected openLanguagePage(): void {
    void this.stack.push('LanguagePage');
  }

  protected openAltCurrencyPage(): void {
    void this.stack.push('AltCurrencyPage');
  }

  protected openDefaultWalletCurrencyPage(): void {
    void this.stack.push('DefaultWalletCurrencyPage');
  }

  protected openFeePolicyPage(): void {
    void this.stack.push('FeePolicyPage');
  }

  /** Whoever wants to change the lock has to open it first. */
  protected async openLockPage(): Promise<void> {
    // Read afresh instead of from the lockMethod signal, which is only as recent as the last
    // entry. No method or 'disabled' leads straight to LockPage, 'pin' and 'fingerprint' go
    // through their check, and any other value opens nothing.
    const method = this.configProvider.getLockMethod();
    if (!method || method === 'disabled') await this.stack.push('LockPage');
    if (method === 'pin') await this.openPinModal('lockSetUp');
    if (method === 'fingerprint') await this.checkFingerprint();
  }

  /**
   * Opens the same page as the debitcard integration does, but with the id of one card.
   */
  protected openCardSettings(id: string): void {
    void this.stack.push('QuenroSettingsPage', { id });
  }

  protected addQuenroCard(): void {
    void this.stack.push('QuenroCardIntroPage');
  }

  protected openSettingIntegration(name: IntegrationName): void {
    void this.stack.push(INTEGRATION_PAGES[name]);
  }

  protected openAdvancedPage(): void {
    void this.stack.push('AdvancedPage');
  }

  protected openAboutPage(): void {
    void this.stack.push('AboutPage');
  }

  protected openLiveChat(): void {
    void this.stack.push('LiveChatPage');
  }

  // No control leads to these.

  openHelpExternalLink(): void {
    // Asks the user before leaving the app, with the translated text as the question. The
    // comparison is with nameCase, so the capital letter matters.
    void this.externalLinks.openAfterAsking(
      this.appName === 'Velk' ? env.issueTracker : env.helpPage,
      this.translate.instant('Help and support information is available at the website.'),
    );
  }

  openMerchantDirectorySite(): void {
    void this.externalLinks.open(env.merchantDirectory);
  }

  openWalletSettingsPage(walletId: string): void {
    void this.stack.push('WalletSettingsPage', { walletId });
  }

  openGiftCardsSettings(): void {
    void this.stack.push('GiftCardsSettingsPage');
  }

  openApiPage(): void {
    void this.stack.push('ApiPage');
  }

  openSupportEncryptPassword(): void {
    void this.externalLinks.openAfterAsking(
      env.encryptPasswordHelp,
      this.translate.instant('Read more in our support page'),
    );
  }

  /**
   * The modal closes with a flag that says whether the user gave up. LockPage opens only after it
   * has closed, and not if the flag is set.
   */
  private async openPinModal(action: 'lockSetUp'): Promise<void> {
    const options = { cssClass: 'fullscreen-modal' };
    const { data: isCancelled } = await this.overlays.openModal('PinModalPage', { action }, options)
      .closed;
    if (!isCancelled) await this.stack.push('LockPage');
  }

  /**
   * A failed check ends quietly and leaves the user on the settings. The push stands outside the
   * try, so that an error in opening LockPage is not taken for a failed fingerprint.
   */
  private async checkFingerprint(): Promise<void> {
    try {
      await this.touchId.check();
    } catch {
      // The provider has noted why.
      return;
    }
    await this.stack.push('LockPage');
  }

  private async readDefaultWalletCurrency(): Promise<void> {
    // Only a stored true means CRYPTO. A value of false, or none stored yet, gives FIAT.
    const prefersCoin = await this.viewStore.get<boolean>('FiatConverter');
    this.defWallet.set(prefersCoin === true ? 'CRYPTO' : 'FIAT');
  }
}
