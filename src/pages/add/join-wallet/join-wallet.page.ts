/*
 * Joins a shared wallet from an invitation code that is typed, passed in as `url` or delivered by
 * the `Local/InvitationScan` event. The routes meet in the `values` signal behind the form, where
 * an effect parses the code and fills in the coin and the default derivation path. Submitting
 * turns the key fields into options, joins through `NewWallets.make`, clears the clipboard, goes
 * home and announces the wallet. The coin is kept outside the form, so it has to be set from an
 * invitation before the path is chosen or the form is sent.
 */
import {
  Component,
  OnDestroy,
  OnInit,
  effect,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { FormField, FormRoot, form, pattern, required } from '@angular/forms/signals';
import { IonButton, IonIcon, IonInput } from '@ionic/angular';
import { checkmark, qrCodeOutline, walletOutline } from 'ionicons/icons';
import type { CoinCode, NetworkName } from 'wallet-client';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { NothingLearns } from '../../../directives/nothing-learns/nothing-learns';
import { fieldClasses } from '../../../models/field-classes';
import { readCode } from '../../../models/pasted-text';
import { NAME_LIMIT } from '../../../models/text-limits';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ClipboardProvider } from '../../../providers/clipboard/clipboard.provider';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { DerivationPathHelperProvider } from '../../../providers/derivation-path-helper/derivation-path-helper.provider';
import { ErrorSheetProvider } from '../../../providers/error-sheet/error-sheet.provider';
import { EventsProvider } from '../../../providers/events/events.provider';
import { Logger } from '../../../providers/logger/logger';
import { forbidPictures } from '../../../providers/privacy/forbid-pictures';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import { PAGE_FRAME } from '../../page-frame';
import { WayHome } from '../../way-home';
import {
  KeySourceReader,
  SeedSource,
  newKeySource,
  requireRecoveryPhrase,
} from '../key-source/key-source';
import { KeySourceFieldsComponent } from '../key-source/key-source-fields.component';
import { NewWallets } from '../new-wallets';

/**
 * Accepts 70 to 80 letters and digits without I, O and l. Both ends are anchored, so a code with a
 * prefix, a space or other text around it fails.
 */
const INVITATION = /^[0-9A-HJ-NP-Za-km-z]{70,80}$/;

/** Joins a shared wallet by its invitation. */
@Component({
  selector: 'page-join-wallet',
  imports: [
    FormField,
    FormRoot,
    IonButton,
    IonIcon,
    IonInput,
    KeySourceFieldsComponent,
    NothingLearns,
    PAGE_FRAME,
    TranslatePipe,
  ],
  templateUrl: './join-wallet.page.html',
  providers: [fieldClasses],
})
export class JoinWalletPage implements OnInit, OnDestroy {
  /** The wallet is added to this key. Otherwise it gets a new one. */
  readonly keyId = input<string>();
  /** An invitation that was scanned, pasted or opened elsewhere. */
  readonly url = input<string>();

  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly clipboard = inject(ClipboardProvider);
  private readonly events = inject(EventsProvider);
  private readonly keySources = inject(KeySourceReader);
  private readonly logger = inject(Logger);
  private readonly newWallets = inject(NewWallets);
  private readonly paths = inject(DerivationPathHelperProvider);
  private readonly profiles = inject(ProfileProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly wayHome = new WayHome();

  /**
   * Resolves to the first `IonInput` of the template. Being required, it throws if read before the
   * view exists, hence its use in `ionViewDidEnter`.
   */
  private readonly firstField = viewChild.required(IonInput);

  protected readonly nameLimit = NAME_LIMIT;
  private readonly values = signal({
    myName: '',
    invitationCode: '',
    ...newKeySource(inject(ConfigProvider).getDefaults().tws.url),
  });
  protected readonly joinForm = form(
    this.values,
    (path) => {
      required(path.myName);
      required(path.invitationCode);
      pattern(path.invitationCode, INVITATION);
      // Demands the phrase just while `selectedSeed` is 'set', so a random key can be submitted
      // with that field empty.
      requireRecoveryPhrase(path);
    },
    { submission: { action: () => this.setOptsAndJoin() } },
  );

  protected readonly icons = { checkmark, qrCodeOutline, walletOutline };
  protected readonly showAdvOpts = signal(false);
  /** The coin of the last invitation that could be read. */
  private coin?: CoinCode;

  constructor() {
    this.logger.info('Loaded: JoinWalletPage');
    forbidPictures();
    this.events.subscribe('Local/InvitationScan', this.updateInvitationCodeHandler);
    // Follows the invitation field alone: `untracked` keeps signals read during processing from
    // becoming further triggers. Writing the cleaned code back settles, because an unchanged
    // string does not run the effect again.
    effect(() => {
      const code = readCode(this.joinForm.invitationCode().value());
      untracked(() => this.processInvitation(code));
    });
  }

  /**
   * Inputs have no value yet in the constructor, so `url` is first read here.
   */
  ngOnInit(): void {
    const url = this.url();
    if (url) this.onQrCodeScannedJoin(url);
  }

  ngOnDestroy(): void {
    this.events.unsubscribe('Local/InvitationScan', this.updateInvitationCodeHandler);
  }

  /** Puts the cursor into the first field. */
  ionViewDidEnter(): void {
    // If the page is entered again with a name already filled in, the focus stays where it is.
    if (!this.values().myName) void this.firstField().setFocus();
  }

  /**
   * Drops the phrase so that it does not outlive a change of choice, then processes the invitation
   * again, which puts the default path back in place of an edited one.
   */
  protected seedOptionsChange(selectedSeed: SeedSource): void {
    this.values.update((values) => ({ ...values, selectedSeed, recoveryPhrase: '' }));
    this.processInvitation(this.values().invitationCode);
  }

  protected openScanner(): void {
    void this.stack.push('ScanPage', { fromJoin: true });
  }

  /**
   * An arrow function in a field keeps `this` bound and gives subscribing and unsubscribing the
   * same reference. A method bound at each call would stay subscribed after the page is destroyed.
   */
  private readonly updateInvitationCodeHandler = ({ value }: { value: string }): void =>
    this.onQrCodeScannedJoin(value);

  /**
   * Takes text from outside the form. A valid code is only stored, and the effect on that field
   * does the parsing; anything else leaves the form untouched and shows an error.
   */
  private onQrCodeScannedJoin(text: string): void {
    const invitationCode = readCode(text).replace('velk:', '');
    if (INVITATION.test(invitationCode)) {
      this.values.update((values) => ({ ...values, invitationCode }));
      return;
    }
    void this.errorSheet.tell(this.translate.instant('Invalid data'));
  }

  private processInvitation(code: string): void {
    // Runs while the user is still typing, so an incomplete code is passed over silently.
    if (!INVITATION.test(code)) return;
    this.values.update((values) => ({ ...values, invitationCode: code }));
    this.logger.info('Processing invitation code...');
    try {
      const { coin, network } = this.twc.parseSecret(code);
      // Must come before `setDerivationPath`, which reads the coin from this field.
      this.coin = coin;
      this.setDerivationPath(network);
      this.logger.info('Correct invitation code for', network);
    } catch (error) {
      this.logger.warn('Error parsing invitation:', error);
    }
  }

  /**
   * Testnet decides first, whatever the coin: 'bch' on testnet gets `defaultTestnet`, 'bch'
   * elsewhere `defaultBCH`, and any other coin, even an undefined one, `defaultBTC`.
   */
  private setDerivationPath(network: NetworkName): void {
    const { defaultBCH, defaultBTC, defaultTestnet } = this.paths;
    const byDefault = this.coin === 'bch' ? defaultBCH : defaultBTC;
    const derivationPath = network === 'testnet' ? defaultTestnet : byDefault;
    this.values.update((values) => ({ ...values, derivationPath }));
  }

  private async setOptsAndJoin(): Promise<void> {
    // Coin and values are captured before the first await, so later edits to the form cannot mix
    // into this attempt.
    const { coin } = this;
    const values = this.values();
    // The velkers are at least two. How many there are is known once this one has joined.
    const keyOptions = await this.keySources.read(values, coin, 2);
    // Undefined means the user has been told what is wrong. A random key gives an empty object,
    // which is truthy and carries on.
    if (!keyOptions) return;
    const keyId = this.keyId();
    const [wallet] = await this.newWallets.make('joiningWallet', async () => [
      await this.profiles.joinWallet(!!keyId, {
        keyId,
        secret: values.invitationCode,
        myName: values.myName,
        twsurl: values.twsURL,
        coin,
        ...keyOptions,
      }),
    ]);
    // After a failure `make` gives an empty array, so there is no wallet here and the clipboard
    // and the page stay as they are.
    if (!wallet) return;
    this.clipboard.clearClipboardIfValidData(['JoinWallet']);
    // Going home is awaited first, since its result decides whether `show` may open the wallet or
    // only announces it.
    this.newWallets.show(wallet, await this.wayHome.go());
  }
}
