/*
 * Creates a Bitcoin Cash wallet from the keys and settings of an existing wallet. On entering, the
 * page looks for a reason against it, which replaces the explanation and disables the button.
 * Otherwise `duplicate` first gathers the options, which includes reading the private key, and
 * then imports the wallet or creates it if the import fails. The options object is passed along
 * and completed on the way. Only a full success takes the page away; errors are shown in an alert,
 * except for a cancelled request.
 */
import { Component, ElementRef, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular';
import type { Status } from 'wallet-client';
import { LabelTip } from '../../../../../components/label-tip/label-tip.component';
import { PageStack } from '../../../../../components/page-stack/page-stack.directive';
import { env } from '../../../../../environments/environment';
import { isCancelled } from '../../../../../models/cancelled';
import type { CreateWalletOpts } from '../../../../../models/create-wallet-opts';
import { translatable } from '../../../../../models/translatable';
import type { Wallet } from '../../../../../models/wallet';
import { TranslatePipe } from '../../../../../pipes/translate.pipe';
import { ConfigProvider } from '../../../../../providers/config/config.provider';
import { DerivationPathHelperProvider } from '../../../../../providers/derivation-path-helper/derivation-path-helper.provider';
import { ExternalLinkProvider } from '../../../../../providers/external-link/external-link.provider';
import { Logger } from '../../../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../../../providers/on-going-process/on-going-process.provider';
import { PopupProvider } from '../../../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../../../providers/translate/translate.provider';
import { answerOf } from '../../../../../providers/twc/answer-of';
import { TwcErrorProvider } from '../../../../../providers/twc-error/twc-error.provider';
import { TwcProvider } from '../../../../../providers/twc/twc.provider';
import { WalletProvider } from '../../../../../providers/wallet/wallet.provider';
import { PAGE_FRAME } from '../../../../page-frame';

/**
 * The keys are the possible values of `exclusion`, so a new reason needs an entry here and a check
 * in `findExclusion`. The texts are translated in the template.
 */
const REASONS = translatable({
  duplicated: 'Already duplicated',
  path: 'Non BIP44 wallet',
  readOnly: 'Read only wallet',
  needsBackup: 'Wallet Needs Backup',
});

/**
 * Makes a Bitcoin Cash wallet with the keys of a Bitcoin wallet. It reaches coins that lay on the
 * addresses of both chains when they parted.
 */
@Component({
  selector: 'page-wallet-duplicate',
  imports: [IonButton, LabelTip, PAGE_FRAME, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>Duplicate Wallet</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      @if (exclusion(); as exclusion) {
        <label-tip type="warn" class="no-arrowhead">
          <div label-tip-title>{{ reasons[exclusion] | translate }}</div>
          @if (exclusion === 'needsBackup') {
            <div label-tip-body>
              {{
                "Before duplicating your wallet, it's recommended that you first write down your recovery phrase and store it securely so that your wallet can be recovered in the case your device was lost or stolen."
                  | translate
              }}
            </div>
          }
        </label-tip>
      } @else {
        <div class="block">
          <p class="soft">
            {{
              'This feature duplicates a Bitcoin wallet on the Bitcoin Cash chain, enabling access to pre-fork coins. This should only be used if there are unclaimed funds before the Bitcoin Cash fork day on the wallet. The resulting wallet will use the same derivation path as the original BTC wallet.'
                | translate
            }}
            <button type="button" class="link" (click)="openHelpExternalLink()">
              {{ 'Help & support' | translate }}
            </button>
          </p>
        </div>
      }
      <div class="actions">
        <ion-button [disabled]="!!exclusion()" (click)="duplicate(wallet())">
          {{ 'Duplicate to BCH' | translate }}
        </ion-button>
      </div>
    </ion-content>
  `,
})
export class WalletDuplicatePage {
  readonly walletId = input.required<string>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly paths = inject(DerivationPathHelperProvider);
  private readonly popup = inject(PopupProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly twc = inject(TwcProvider);
  private readonly walletProvider = inject(WalletProvider);
  /**
   * Supplies the service address for the new wallet, which thus comes from the default
   * configuration and not from the source wallet.
   */
  private readonly defaults = inject(ConfigProvider).getDefaults();

  protected readonly wallet = computed(() => this.profile.getWallet(this.walletId())!);
  protected readonly reasons = REASONS;
  /** Why the wallet can't be duplicated, if it can't. */
  protected readonly exclusion = signal<keyof typeof REASONS | undefined>(undefined);

  constructor() {
    this.logger.info('Loaded: WalletDuplicatePage');
  }

  /**
   * Checked again on entering, so a backup made in the meantime lifts the exclusion.
   */
  ionViewWillEnter(): void {
    this.exclusion.set(this.findExclusion(this.wallet()));
  }

  protected openHelpExternalLink(): void {
    void this.externalLinks.openAfterAsking(
      env.duplicateHelp,
      this.translate.instant('Help and support information is available at the website'),
    );
  }

  /**
   * Runs in two stages with separate error handling. Reading the options can be cancelled and
   * happens before the busy indicator is set; importing or creating happens under it.
   */
  protected async duplicate(wallet: Wallet): Promise<void> {
    this.logger.info(`Duplicating wallet for BCH: ${wallet.id} - ${wallet.name}`);
    let opts: CreateWalletOpts;
    try {
      opts = await this.readOptions(wallet);
    } catch (error) {
      // A cancelled request is the person's own choice, so it ends without a message.
      if (!isCancelled(error)) await this.setErr(error);
      return;
    }
    this.onGoingProcess.set('duplicatingWallet');
    try {
      await this.importOrCreate(wallet, opts);
    } catch (error) {
      // The indicator goes before the alert is shown, as `setErr` is awaited and would otherwise
      // leave it up for that time.
      this.onGoingProcess.clear();
      await this.setErr(error);
      return;
    }
    this.onGoingProcess.clear();
    // Reached only after success. After an error the page stays, so people can try again.
    await this.stack.drop(this.element);
  }

  /**
   * The first match wins, so the order decides which reason people see: a read-only wallet that
   * already has a duplicate is reported as duplicated. The backup comes last, as a hint to make
   * one is of use only if nothing else stands in the way.
   */
  private findExclusion(wallet: Wallet): keyof typeof REASONS | undefined {
    const { xPubKey, rootPath } = wallet.credentials;
    const others = this.profile.getWallets({ coin: 'bch', network: 'livenet' });
    // A duplicate has the same extended public key as its source, so an equal key among the
    // Bitcoin Cash wallets of the main network means that one exists, whatever its name.
    if (others.some(({ credentials }) => credentials.xPubKey === xPubKey)) return 'duplicated';
    if (this.paths.getDerivationStrategy(rootPath) !== 'BIP44') return 'path';
    if (!wallet.canSign) return 'readOnly';
    return wallet.needsBackup ? 'needsBackup' : undefined;
  }

  /**
   * Collects what the new wallet takes over from its source. The member check comes first, so no
   * secret is read for a wallet that fails it. `singleAddress` is still missing in the result;
   * `importOrCreate` adds it from the service.
   */
  private async readOptions(wallet: Wallet): Promise<CreateWalletOpts> {
    // The duplicate would have the same velkers, and look as if they were known.
    if (!wallet.areMembersKnown()) throw new Error(this.twcError.msg('MEMBERS_UNCONFIRMED'));
    const password = await this.walletProvider.prepareSecrets(wallet.keyId);
    const keys = this.walletProvider.getKeysWithPassword(wallet, password);
    // Without keys nothing could be derived, so it stops here instead of passing on incomplete
    // options.
    if (!keys) throw new Error(this.translate.instant('The key of the wallet could not be read'));
    const { credentials } = wallet;
    // Keys, account, `m`, `n`, derivation strategy and address type are carried over, as the
    // duplicate must arrive at the same keys to reach the old coins. What differs is the coin, the
    // name and the link back through `duplicateOf`: a wallet called Savings gives "Savings [BCH
    // duplicate]".
    return {
      useLegacyCoinType: true,
      useLegacyPurpose: true,
      name: `${wallet.name} [BCH duplicate]`,
      m: wallet.m,
      n: wallet.n,
      myName: credentials.velkerName,
      networkName: wallet.network,
      coin: 'bch',
      account: credentials.account,
      walletPrivKey: credentials.walletPrivKey,
      duplicateOf: wallet.id,
      compliantDerivation: credentials.compliantDerivation,
      twsurl: this.defaults.tws.url,
      derivationStrategy: credentials.derivationStrategy,
      addressType: credentials.addressType,
      extendedPrivateKey: keys.xPrivKey,
      password,
    };
  }

  /**
   * Tries an import first, since the service may already know such a wallet, and creates one only
   * if that fails. If the status can't be fetched, neither is tried.
   */
  private async importOrCreate(source: Wallet, opts: CreateWalletOpts): Promise<void> {
    // The service is asked directly, as `fetchStatus` fails while a refresh runs.
    const { wallet } = await answerOf<Status>((done) => source.getStatus({}, done));
    // Changes the caller's object, and must do so before the import, because the import and the
    // creation both use these options.
    opts.singleAddress = wallet.singleAddress;
    try {
      await this.profile.importWithDerivationPath(opts);
    } catch (error) {
      // This error is passed on and doesn't lead to a creation, so no new wallet is set up after
      // such an answer. Any other import error is taken as a reason to create one.
      if (error instanceof this.twc.getErrors().SERVER_COMPROMISED) throw error;
      this.logger.warn('Could not import. Trying to create wallet', error);
      await this.profile.createWallet(false, opts);
    }
    // The velkers of an earlier duplicate may be missing as well.
    await this.walletProvider.completeDuplicates();
  }

  /**
   * The log gets the same readable text as the alert, not the raw error.
   */
  private async setErr(error: unknown): Promise<void> {
    const text = this.twcError.msg(error, 'Could not duplicate');
    this.logger.warn('Duplicate BCH', text);
    await this.popup.showAlert(text, null, 'OK');
  }
}
