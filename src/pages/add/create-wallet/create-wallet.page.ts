/*
 * Builds a wallet from a form. The values signal holds what is typed, and the form adds the rules
 * for it and starts setOptsAndCreate on a valid submission. That turns the chosen key source into
 * options, merges them with the fields and passes them to create, which makes the wallet, notes
 * the backup of a typed phrase and leaves the page. If the key source or the wallet comes back
 * empty, the course ends there.
 */
import {
  Component,
  ElementRef,
  OnInit,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { FormField, FormRoot, form, required } from '@angular/forms/signals';
import {
  IonButton,
  IonIcon,
  IonInput,
  IonItem,
  IonList,
  IonSelect,
  IonSelectOption,
  IonToggle,
} from '@ionic/angular';
import { walletOutline } from 'ionicons/icons';
import type { CoinCode } from 'wallet-client';
import { LabelTip } from '../../../components/label-tip/label-tip.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { env } from '../../../environments/environment';
import type { CreateWalletOpts } from '../../../models/create-wallet-opts';
import { fieldClasses } from '../../../models/field-classes';
import { NAME_LIMIT } from '../../../models/text-limits';
import { translatable } from '../../../models/translatable';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { DerivationPathHelperProvider } from '../../../providers/derivation-path-helper/derivation-path-helper.provider';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { forbidPictures } from '../../../providers/privacy/forbid-pictures';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import { UTXO_COINS } from '../../../providers/wallet/coins';
import { PAGE_FRAME } from '../../page-frame';
import { KeyOnboarding } from '../key-onboarding';
import {
  KeySourceReader,
  SeedSource,
  newKeySource,
  requireRecoveryPhrase,
} from '../key-source/key-source';
import { KeySourceFieldsComponent } from '../key-source/key-source-fields.component';
import { NewWallets } from '../new-wallets';

const LABELS = translatable({
  btc: 'BTC Wallet',
  bch: 'BCH Wallet',
  nvx: 'NVX Wallet',
  eth: 'ETH Wallet',
});

/** The most signatures that so many velkers may require: a larger script would not be relayed. */
const VELKER_PAIR_LIMITS = [0, 1, 2, 3, 4, 4, 4, 3, 3, 2, 2, 1, 1];

/** Creates one wallet, for its owner alone or shared by several velkers. */
@Component({
  selector: 'page-create-wallet',
  imports: [
    FormField,
    FormRoot,
    IonButton,
    IonIcon,
    IonInput,
    IonItem,
    IonList,
    IonSelect,
    IonSelectOption,
    IonToggle,
    KeySourceFieldsComponent,
    LabelTip,
    PAGE_FRAME,
    TranslatePipe,
  ],
  templateUrl: './create-wallet.page.html',
  providers: [fieldClasses],
})
export class CreateWalletPage implements OnInit {
  readonly coin = input.required<CoinCode>();
  readonly isShared = input<boolean>();
  /** The wallet is added to this key. Otherwise it gets a new one. */
  readonly keyId = input<string>();
  readonly showKeyOnboarding = input<boolean>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly keyOnboarding = inject(KeyOnboarding);
  private readonly keySources = inject(KeySourceReader);
  private readonly newWallets = inject(NewWallets);
  private readonly paths = inject(DerivationPathHelperProvider);
  private readonly profiles = inject(ProfileProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly defaults = inject(ConfigProvider).getDefaults();

  private readonly firstField = viewChild.required(IonInput);

  protected readonly nameLimit = NAME_LIMIT;
  /**
   * Fields are set from top to bottom, so defaults has to stand above this one. One velker and one
   * signature fit a wallet for its owner alone; ngOnInit changes them for a shared one.
   */
  private readonly values = signal({
    walletName: '',
    myName: '',
    totalVelkers: 1,
    requiredVelkers: 1,
    ...newKeySource(this.defaults.tws.url),
    testnetEnabled: false,
    singleAddress: false,
  });
  protected readonly createForm = form(
    this.values,
    (path) => {
      required(path.walletName);
      required(path.myName, { when: () => !!this.isShared() });
      requireRecoveryPhrase(path);
    },
    { submission: { action: () => this.setOptsAndCreate() } },
  );

  protected readonly createLabel = computed(() => LABELS[this.coin()]);
  protected readonly icon = walletOutline;
  protected readonly singleAddressHelp = env.singleAddressHelp;
  protected readonly showAdvOpts = signal(false);
  /**
   * The names in UTXO_COINS are in capitals, the coin codes aren't: btc is looked up as BTC.
   */
  protected readonly checkIfUtxoCoin = computed(() => this.coin().toUpperCase() in UTXO_COINS);
  protected readonly velkers = countUp(2, this.defaults.limits.totalVelkers);
  /**
   * Follows the number of velkers: 3 give 1 to 3, 6 give 1 to 4 and 12 give just 1.
   */
  protected readonly signatures = computed(() =>
    countUp(1, VELKER_PAIR_LIMITS[this.values().totalVelkers]),
  );

  constructor() {
    forbidPictures();
  }

  /**
   * The inputs have no values yet in the constructor, so this waits until here.
   */
  ngOnInit(): void {
    if (this.isShared()) this.setTotalVelkers(this.defaults.wallet.totalVelkers);
  }

  /** Puts the cursor into the first field. */
  ionViewDidEnter(): void {
    if (!this.values().walletName) void this.firstField().setFocus();
  }

  /** More than half of the velkers have to sign, unless the user chooses otherwise. */
  protected setTotalVelkers(totalVelkers: number): void {
    const majority = Math.floor(totalVelkers / 2) + 1;
    // The limit wins over the majority: 7 velkers have a majority of 4, but may require 3, so 3 it
    // is. The table ends at 12 velkers; a larger number would find no limit and give NaN.
    const requiredVelkers = Math.min(majority, VELKER_PAIR_LIMITS[totalVelkers]);
    this.values.update((values) => ({ ...values, totalVelkers, requiredVelkers }));
  }

  /**
   * The phrase, the path and the testnet choice belong to the source left behind, so they start
   * afresh; the names and the velkers stay.
   */
  protected seedOptionsChange(selectedSeed: SeedSource): void {
    this.values.update((values) => ({
      ...values,
      selectedSeed,
      testnetEnabled: false,
      derivationPath: this.derivationPathByDefault(),
      recoveryPhrase: '',
    }));
  }

  protected openSupportSingleAddress(event: Event): void {
    event.preventDefault();
    void this.externalLinks.openAfterAsking(
      this.singleAddressHelp,
      this.translate.instant('Read more in our support page'),
    );
  }

  /**
   * Shared wallets have a path of their own for bch, while the other coins take that of BTC. A
   * wallet for one owner gets the livenet path of its coin.
   */
  private derivationPathByDefault(): string {
    const { defaultMultisigBCH, defaultMultisigBTC } = this.paths;
    const coin = this.coin();
    if (this.isShared()) return coin === 'bch' ? defaultMultisigBCH : defaultMultisigBTC;
    return this.twc.getCore().Deriver.pathFor(coin, 'livenet');
  }

  private async setOptsAndCreate(): Promise<void> {
    // Read once, before anything is awaited, so that later changes to the form don't mix with what
    // was submitted.
    const values = this.values();
    const coin = this.coin();
    const keyOptions = await this.keySources.read(values, coin, values.totalVelkers);
    if (!keyOptions) return;
    // Comes after the key source was read, so one that gave nothing doesn't lead through the
    // slides first, and before the wallet is made.
    if (this.showKeyOnboarding()) await this.keyOnboarding.showKeyOnboardingSlides();
    // keyOptions comes last and wins: with the path m/44'/1'/2' the wallet is on testnet with
    // account 2, even if testnetEnabled is off. Coins outside UTXO_COINS, such as eth, get a
    // single address whatever the form says.
    await this.create({
      keyId: this.keyId(),
      name: values.walletName,
      m: values.requiredVelkers,
      n: values.totalVelkers,
      myName: this.isShared() ? values.myName : undefined,
      networkName: values.testnetEnabled ? 'testnet' : 'livenet',
      twsurl: values.twsURL,
      singleAddress: !this.checkIfUtxoCoin() || values.singleAddress,
      coin,
      ...keyOptions,
    });
  }

  private async create(opts: CreateWalletOpts): Promise<void> {
    const [wallet] = await this.newWallets.make('creatingWallet', async () => [
      await this.profiles.createWallet(!!opts.keyId, opts),
    ]);
    // An empty list means that no wallet was made; the page stays open with its form.
    if (!wallet) return;
    if (this.values().selectedSeed === 'set') {
      // A phrase that was typed counts as backed up: the user has it written down.
      await this.profiles.setBackupGroupFlag(wallet.credentials.keyId);
      this.profiles.setWalletBackup(wallet.id);
    }
    // drop is awaited as an argument, so show runs after it and gets its result.
    this.newWallets.show(wallet, await this.stack.drop(this.element));
  }
}

/**
 * Both ends are included: from 2 to 4 gives 2, 3, 4. With an end one below the start, the list is
 * empty.
 */
function countUp(from: number, to: number): number[] {
  return Array.from({ length: to - from + 1 }, (_, index) => from + index);
}
