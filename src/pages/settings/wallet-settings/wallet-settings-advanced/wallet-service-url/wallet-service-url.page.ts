/*
 * Lets the user choose which wallet service one wallet talks to, and stores the choice in the
 * config under the wallet's id. Entering the page fills the form with the stored URL or the
 * default one. Submitting it saves in a fixed order: first the wallet is noted for a search, then
 * the new URL is set and the addresses are marked for a clean scan. The page stack is emptied
 * meanwhile, and the app reloads once the config is stored.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { FormField, FormRoot, form, required } from '@angular/forms/signals';
import { IonButton, IonInput } from '@ionic/angular';
import { PageStack } from '../../../../../components/page-stack/page-stack.directive';
import { NothingLearns } from '../../../../../directives/nothing-learns/nothing-learns';
import { env } from '../../../../../environments/environment';
import { fieldClasses } from '../../../../../models/field-classes';
import { TranslatePipe } from '../../../../../pipes/translate.pipe';
import { AppWindow } from '../../../../../platform/app-window/app-window';
import { SplashScreen } from '../../../../../platform/splash-screen/splash-screen';
import { AppProvider } from '../../../../../providers/app/app.provider';
import { ConfigProvider } from '../../../../../providers/config/config.provider';
import { EventsProvider } from '../../../../../providers/events/events.provider';
import { Logger } from '../../../../../providers/logger/logger';
import { PersistenceProvider } from '../../../../../providers/persistence/persistence.provider';
import { ProfileProvider } from '../../../../../providers/profile/profile.provider';
import { ReplaceParametersProvider } from '../../../../../providers/replace-parameters/replace-parameters.provider';
import { SaveFailureProvider } from '../../../../../providers/save-failure/save-failure.provider';
import { TranslateProvider } from '../../../../../providers/translate/translate.provider';
import { PAGE_FRAME } from '../../../../page-frame';

/** Points a wallet to another wallet service. */
@Component({
  selector: 'page-wallet-service-url',
  imports: [FormField, FormRoot, IonButton, IonInput, NothingLearns, PAGE_FRAME, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>Wallet Service URL</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <form [formRoot]="walletServiceForm">
        <div class="block">
          <ion-input
            nothing-learns
            label="Wallet Service URL"
            label-placement="stacked"
            inputmode="url"
            [formField]="walletServiceForm.twsurl"
          />
          <p class="soft">
            {{ comment() }}
            <button type="button" class="link" (click)="resetDefaultUrl()">
              {{ 'Use default url' | translate }}
            </button>
          </p>
        </div>
        <div class="actions">
          <ion-button type="submit" [disabled]="walletServiceForm().invalid()">
            {{ 'Save' | translate }}
          </ion-button>
        </div>
      </form>
    </ion-content>
  `,
  providers: [fieldClasses],
})
export class WalletServiceUrlPage {
  readonly walletId = input.required<string>();

  private readonly app = inject(AppProvider);
  private readonly appWindow = inject(AppWindow);
  private readonly config = inject(ConfigProvider);
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly profiles = inject(ProfileProvider);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly splashScreen = inject(SplashScreen);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);

  /**
   * Must stand above the aliases, since fields are initialized in order and the map reads it.
   */
  private readonly defaultUrl = this.config.getDefaults().tws.url;
  /** Words that stand for a service. */
  private readonly aliases = new Map([
    ['prod', this.defaultUrl],
    ['production', this.defaultUrl],
    ['sta', env.stagingWalletService],
    ['staging', env.stagingWalletService],
    ['loc', env.localWalletService],
    ['local', env.localWalletService],
  ]);

  /**
   * Empty only until the page is entered, when ionViewWillEnter puts in the URL in use.
   */
  private readonly values = signal({ twsurl: '' });
  /**
   * An empty field makes the form invalid, which disables the button and keeps save from running.
   * Nothing checks the shape of the URL here.
   */
  protected readonly walletServiceForm = form(this.values, (path) => required(path.twsurl), {
    submission: { action: () => this.save() },
  });

  protected readonly comment = computed(() => {
    const text = this.translate.instant(
      "{{appName}} depends on Tavrin Wallet Service (TWS) for blockchain information, networking and Velker synchronization. The default configuration points to {{url}} (Quenro's public TWS instance).",
    );
    // Fills the two placeholders after translation, so translated texts have to keep {{appName}}
    // and {{url}} as they are. The URL named is the default one, even if this wallet uses another.
    const { nameCase: appName } = this.app.info;
    return this.replaceParameters.replace(text, { appName, url: this.defaultUrl });
  });

  constructor() {
    this.logger.info('Loaded:  WalletServiceUrlPage');
  }

  ionViewWillEnter(): void {
    // An empty stored URL falls back to the default as well, as does a config without twsFor or
    // without this wallet.
    const twsurl = this.config.get().twsFor?.[this.walletId()] || this.defaultUrl;
    this.values.set({ twsurl });
  }

  protected resetDefaultUrl(): void {
    // Changes only the form. The wallet keeps its service until the user saves.
    this.values.set({ twsurl: this.defaultUrl });
  }

  /** Restarts the app, since wallets are bound to their services when it starts. */
  private async save(): Promise<void> {
    // Read once before the first wait, like the typed text, so that all steps below work on the
    // same wallet and URL.
    const walletId = this.walletId();
    const typed = this.values().twsurl;
    // Only the exact word counts: 'staging' gives the staging URL, while 'Staging' or a full URL
    // finds nothing and is taken as typed.
    const alias = this.aliases.get(typed);
    if (alias) this.logger.info('Using TWS URL Alias to', alias);

    // Where the wallet was before, the service doesn't know what came to it since.
    try {
      // Has to succeed before the config changes. If it fails, the user is told and the wallet
      // stays with its old service, with no reload.
      await this.profiles.addWalletToSearch(this.profiles.getWallet(walletId)!);
    } catch (error) {
      this.saveFailure.tell(error);
      return;
    }
    // The URL is stored, not the word, so a later visit shows the address that the alias stood
    // for.
    this.config.set({ twsFor: { [walletId]: alias ?? typed } });
    // Started here but awaited only after the navigation, together with the saving of the config.
    const marking = this.persistence.setCleanAndScanAddresses(walletId);
    // Published once the new URL is in the config, so listeners that read it find the new one.
    this.events.publish('Local/ConfigUpdate', { walletId });
    await this.stack.popToRoot();
    // What isn't stored by then would be lost.
    const [saving] = await Promise.allSettled([this.config.whenSaved(), marking]);
    // Only a failed save of the config stops the restart, because the app would come up with the
    // old URL. The marking is waited for too, but its outcome isn't looked at.
    if (saving.status === 'rejected') return; // The user is told.
    this.appWindow.reload();
    await this.splashScreen.show();
  }
}
