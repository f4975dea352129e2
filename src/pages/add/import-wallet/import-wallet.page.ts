/*
 * Takes what is typed, scanned or chosen on two tabs and brings wallets back with it. import picks
 * the course by the tab: words or an extended key go through importFromMnemonic, a backup through
 * importFromFile. Both hand a function to run, which shows the progress, calls it and either
 * passes the error on or notes the backup and goes home. If there is no wallet for the words yet,
 * processError may lead to setOptsAndCreate, which makes one from the same values.
 */
import { Component, OnDestroy, OnInit, computed, inject, input, signal } from '@angular/core';
import { FormField, FormRoot, form, required } from '@angular/forms/signals';
import {
  IonButton,
  IonCheckbox,
  IonIcon,
  IonInput,
  IonItem,
  IonList,
  IonSegment,
  IonSegmentButton,
  IonSelect,
  IonSelectOption,
  IonTextarea,
  IonToggle,
} from '@ionic/angular';
import { documentOutline, qrCodeOutline, walletOutline } from 'ionicons/icons';
import type { CoinCode } from 'wallet-client';
import { coinCodes } from 'wallet-client/coins';
import { LabelTip } from '../../../components/label-tip/label-tip.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { NothingLearns } from '../../../directives/nothing-learns/nothing-learns';
import type { CreateWalletOpts } from '../../../models/create-wallet-opts';
import { readExportCode } from '../../../models/export-code';
import { fieldClasses } from '../../../models/field-classes';
import { readCode, withoutMarks } from '../../../models/pasted-text';
import type { Wallet } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { DerivationPathHelperProvider } from '../../../providers/derivation-path-helper/derivation-path-helper.provider';
import { ErrorSheetProvider } from '../../../providers/error-sheet/error-sheet.provider';
import { EventsProvider } from '../../../providers/events/events.provider';
import { CAN_LEAVE } from '../../../providers/layers/layers.provider';
import { Logger } from '../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { forbidPictures } from '../../../providers/privacy/forbid-pictures';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../../providers/twc-error/twc-error.provider';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import { getCoinLabel, UTXO_COINS } from '../../../providers/wallet/coins';
import { PAGE_FRAME } from '../../page-frame';
import { WayHome } from '../../way-home';
import { KeySourceReader } from '../key-source/key-source';
import { NewWallets } from '../new-wallets';

/**
 * NVX leads the list. If coinCodes has it as well, the Set drops the second one.
 */
const COINS = [...new Set<CoinCode>(['nvx', ...coinCodes])].map((coin) => ({
  coin,
  name: getCoinLabel(coin),
}));

/**
 * Both tabs share these values, so what stands in one tab's fields is kept while the other is
 * open, except for the file.
 */
interface ImportValues {
  /** Or an extended private key. */
  words: string;
  passphrase: string;
  derivationPathEnabled: boolean;
  /**
   * Used only while derivationPathEnabled is on; without it the import gets no coin, and
   * processError asks for one.
   */
  coin: CoinCode;
  derivationPath: string;
  isMultisig: boolean;
  /** The name of the backup file. */
  file: string;
  backupText: string;
  filePassword: string;
  twsURL: string;
}

/** Brings wallets back: by their recovery phrase or extended private key, or from a backup. */
@Component({
  selector: 'page-import-wallet',
  imports: [
    FormField,
    FormRoot,
    IonButton,
    IonCheckbox,
    IonIcon,
    IonInput,
    IonItem,
    IonList,
    IonSegment,
    IonSegmentButton,
    IonSelect,
    IonSelectOption,
    IonTextarea,
    IonToggle,
    LabelTip,
    NothingLearns,
    PAGE_FRAME,
    TranslatePipe,
  ],
  templateUrl: './import-wallet.page.html',
  providers: [fieldClasses],
})
export class ImportWalletPage implements OnInit, OnDestroy {
  /** What another device showed to be scanned. */
  readonly code = input<string>();

  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly events = inject(EventsProvider);
  private readonly keySources = inject(KeySourceReader);
  private readonly logger = inject(Logger);
  private readonly newWallets = inject(NewWallets);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly paths = inject(DerivationPathHelperProvider);
  private readonly popup = inject(PopupProvider);
  private readonly profiles = inject(ProfileProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly wayHome = new WayHome();

  /** Phones offer no files: there the text of the backup is pasted. */
  protected readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  protected readonly icons = { documentOutline, qrCodeOutline, walletOutline };
  protected readonly coins = COINS;

  protected readonly selectedTab = signal<'words' | 'file'>('words');
  protected readonly showAdvOpts = signal(false);
  private readonly values = signal<ImportValues>({
    words: '',
    passphrase: '',
    derivationPathEnabled: false,
    coin: 'btc',
    derivationPath: this.paths.defaultBTC,
    isMultisig: false,
    file: '',
    backupText: '',
    filePassword: '',
    twsURL: inject(ConfigProvider).getDefaults().tws.url,
  });
  protected readonly importForm = form(
    this.values,
    (path) => {
      // Each rule holds for its own tab, or the empty fields of the hidden one would block the
      // submission.
      const onWords = () => this.selectedTab() === 'words';
      const onFile = () => this.selectedTab() === 'file';
      required(path.words, { when: onWords });
      required(path.derivationPath, {
        when: ({ valueOf }) => onWords() && valueOf(path.derivationPathEnabled),
      });
      // The value of file is just a name; an empty one means that no file is chosen.
      required(this.isPhoneShell ? path.backupText : path.file, { when: onFile });
      required(path.filePassword, { when: onFile });
    },
    { submission: { action: () => this.import() } },
  );
  /** Other paths tell by themselves whether a wallet is shared. */
  protected readonly mayBeShared = computed(
    () => this.values().derivationPath === this.paths.defaultBTC,
  );
  /**
   * The file itself, next to its name in values. setFile changes both, so that the form's rule and
   * importFromFile agree.
   */
  private file?: File;

  constructor() {
    forbidPictures();
    // The handler is a field that was set before this body runs, so ngOnDestroy can unsubscribe
    // the very same function.
    this.events.subscribe('Local/BackupScan', this.updateWordsHandler);
  }

  ngOnInit(): void {
    const code = this.code();
    if (code) this.processWalletInfo(code);
  }

  ngOnDestroy(): void {
    this.events.unsubscribe('Local/BackupScan', this.updateWordsHandler);
  }

  // The form

  protected selectTab(tab: unknown): void {
    // Whatever isn't 'file' opens the words. Going back there drops the chosen file, while pasted
    // text and its password stay.
    this.selectedTab.set(tab === 'file' ? 'file' : 'words');
    if (tab !== 'file') this.setFile();
  }

  protected changeDerivationPathValidators(isEnabled: boolean): void {
    // Switching off leaves the path as it is, since importFromMnemonic then doesn't read it.
    if (isEnabled) this.setDerivationPath(this.values().coin);
  }

  /** For NVX, whose wallets stand at different paths, the user has to know it. */
  protected setDerivationPath(coin: CoinCode): void {
    const { defaultBCH: bch, defaultBTC: btc, defaultETH: eth } = this.paths;
    // The empty path of nvx makes the form invalid until one is typed, as the path is required
    // while derivationPathEnabled is on.
    const derivationPath = { btc, bch, eth, nvx: '' }[coin];
    this.values.update((values) => ({ ...values, derivationPath }));
  }

  protected openScanner(): void {
    void this.stack.push('ScanPage', { fromImport: true });
  }

  /**
   * An arrow function keeps its this when the events provider calls it. A scan and the code input
   * share one way in.
   */
  private readonly updateWordsHandler = ({ value }: { value: string }): void =>
    this.processWalletInfo(value);

  private processWalletInfo(code: string): void {
    const info = readExportCode(code);
    if (!info) {
      void this.errorSheet.tell(this.translate.instant('Invalid data'));
      return;
    }
    // Opening the advanced options shows the user where the passphrase goes. Nothing waits for the
    // alert: the words are filled in at once.
    if (info.type === '1' && info.hasPassphrase) {
      this.showAdvOpts.set(true);
      void this.popup.showAlert(
        this.translate.instant('Warning'),
        this.translate.instant(
          'Password required. Make sure to enter your password in advanced options',
        ),
      );
    }
    this.values.update((values) => ({ ...values, words: info.data }));
  }

  protected fileChangeEvent({ target }: Event): void {
    const field = target as HTMLInputElement;
    // Without a chosen file this is undefined, and setFile forgets the earlier one.
    this.setFile(field.files?.[0]);
    // The same file can be chosen again, as after it was changed.
    field.value = '';
  }

  private setFile(file?: File): void {
    this.file = file;
    this.values.update((values) => ({ ...values, file: file?.name ?? '' }));
  }

  // The import

  private import(): Promise<void> {
    return this.selectedTab() === 'file' ? this.importFromFile() : this.importFromMnemonic();
  }

  private async importFromMnemonic(): Promise<void> {
    const { passphrase, twsURL, derivationPathEnabled, coin, ...values } = this.values();
    const typed = withoutMarks(values.words);
    const words = typed.trim();
    // Three outcomes: {} without a path of one's own, options for a path that can be used, and
    // undefined for one that can't, which ends the import here.
    const pathOptions = derivationPathEnabled ? await this.readPath() : {};
    if (!pathOptions) return;
    // Empty fields are passed as undefined or null, not as empty strings.
    const opts = { ...pathOptions, twsurl: twsURL || undefined, passphrase: passphrase || null };

    // Extended private keys begin with xprv or tprv; anything else is taken as words.
    const isExtendedKey = /^[xt]prv/.test(typed);
    // Phrases come in multiples of three: 12 or 24 words leave no rest, 13 leave 1 and are refused
    // with their number. Whether the words fit together isn't checked here.
    const wordCount = words.split(/\s+/).length;
    if (!isExtendedKey && wordCount % 3) {
      const text = this.translate.instant('Wrong number of recovery words:');
      await this.showAlert(`${text} ${wordCount}`);
      return;
    }
    const secret = isExtendedKey ? { extendedPrivateKey: words } : { mnemonic: words };
    const importWallets = async () => {
      if (derivationPathEnabled) {
        // Gives one wallet or nothing, while the two calls below give lists. Nothing is passed on
        // as it is, so that run stays on the page.
        const wallet = await this.profiles.importWithDerivationPath({ ...opts, ...secret, coin });
        return wallet && [wallet];
      }
      return isExtendedKey
        ? this.profiles.importExtendedPrivateKey(words, opts)
        : this.profiles.importMnemonic(words, opts);
    };
    await this.run(importWallets, (error) => this.processError(error));
  }

  private async readPath(): Promise<Partial<CreateWalletOpts> | undefined> {
    const { derivationPath, coin, isMultisig } = this.values();
    // Either the user says so or a BIP48 path does.
    const isShared = isMultisig || this.paths.getDerivationStrategy(derivationPath) === 'BIP48';
    // The form doesn't ask for the number of velkers, so 2 stands for every shared wallet.
    const n = isShared ? 2 : 1;
    const pathOptions = await this.keySources.readPath(derivationPath, coin, n);
    return pathOptions && { ...pathOptions, n };
  }

  private async importFromFile(): Promise<void> {
    const { backupText, filePassword, twsURL } = this.values();
    let text: string;
    try {
      // A chosen file goes before pasted text. Reading stands inside the try too, so a text that
      // can't be read is told in the same way as a wrong password.
      const envelope = this.file ? await this.file.text() : readCode(backupText);
      text = this.twc.getCryptoHelper().decrypt(filePassword, envelope);
    } catch (error) {
      this.logger.error('Import: could not decrypt file', error);
      await this.showAlert(this.translate.instant('Could not decrypt file, check your password'));
      return;
    }
    // Outside the try above: an error from here on isn't about the password and gets its own text.
    const importWallets = async () => {
      const wallet = await this.profiles.importFile(text, { twsurl: twsURL });
      return wallet && [wallet];
    };
    await this.run(importWallets, (error) => this.showAlert(this.twcError.msg(error)));
  }

  /** @param importWallets gives nothing if the user is to stay on the page, and knows why. */
  private async run(
    importWallets: () => Promise<Wallet[] | undefined>,
    processError: (error: Error) => Promise<void>,
  ): Promise<void> {
    this.onGoingProcess.set('importingWallet');
    let wallets: Wallet[] | undefined;
    try {
      wallets = await importWallets();
    } catch (error) {
      // Cleared before the error is told, so the progress is over when the message comes.
      this.onGoingProcess.clear();
      await processError(error as Error);
      return;
    }
    this.onGoingProcess.clear();
    // Only undefined keeps the user on the page. An empty list would go on.
    if (!wallets) return;
    await this.noteBackup(wallets);
    await this.finish();
  }

  private async noteBackup(wallets: Wallet[]): Promise<void> {
    // Keeps one wallet for each key, the last: of three with the keys a, a and b, two are left, so
    // no key is flagged twice.
    const byKey = new Map(wallets.map((wallet) => [wallet.keyId, wallet]));
    for (const { credentials, keyId } of byKey.values()) {
      // A key that was brought back counts as backed up, with all its wallets: the user has it
      // written down.
      await this.profiles.setBackupGroupFlag(credentials.keyId);
      for (const { id } of this.profiles.getWalletsFromGroup({ keyId, showHidden: true })) {
        this.profiles.setWalletBackup(id);
      }
    }
  }

  private async finish(): Promise<void> {
    // The change is published after the way home has ended.
    await this.wayHome.go();
    this.events.publish('Local/WalletListChange');
  }

  // A key without wallets at the service

  private async processError(error: Error): Promise<void> {
    if (error.message !== 'WALLET_DOES_NOT_EXIST') {
      void this.errorSheet.tell(error);
      return;
    }
    const sheet = this.sheets.createInfoSheet('import-no-wallet-warning');
    // Listens before the sheet is presented, so that its closing can't be missed.
    const closed = new Promise<boolean | undefined>((resolve) => sheet.onDidDismiss(resolve));
    await sheet.present();
    // Just an explicit false goes on. If the sheet closes with undefined, that counts as going
    // back.
    const goesOn = (await closed) === false;
    this.logger.debug(goesOn ? 'Continue anyway clicked' : 'Go back clicked');
    if (!goesOn) return;
    // With a path of one's own the coin was chosen beside it already. If the selector closes
    // without a coin, nothing is made.
    const coin = this.values().derivationPathEnabled ? this.values().coin : await this.askForCoin();
    if (coin) await this.setOptsAndCreate(coin);
  }

  private async askForCoin(): Promise<CoinCode | undefined> {
    const description = this.translate.instant('Please select the coin of the wallet to import:');
    const cssClass = `fullscreen-modal ${CAN_LEAVE}`;
    const options = { animated: false, backdropDismiss: false, cssClass };
    const modal = this.overlays.openModal('CoinSelectorPage', { description }, options);
    const { data } = await modal.closed;
    return data?.selectedCoin;
  }

  /** Makes a wallet of the key that was typed, where the service has none. */
  private async setOptsAndCreate(coin: CoinCode): Promise<void> {
    const { words, passphrase, derivationPathEnabled, twsURL, ...values } = this.values();
    // The path of another coin would lead past the money.
    const derivationPath = derivationPathEnabled
      ? values.derivationPath
      : this.twc.getCore().Deriver.pathFor(coin, 'livenet');
    // With 'set' the key is read from the typed phrase, as on the page for new wallets.
    const key = { selectedSeed: 'set', recoveryPhrase: words, derivationPath, twsURL } as const;
    const keyOptions = await this.keySources.read(key, coin, 1);
    if (!keyOptions) return;
    this.logger.debug('Creating from import');
    // keyOptions comes first here, so the fields below it win, such as the passphrase. The false
    // says that no existing key takes the wallet.
    const wallets = await this.newWallets.make('creatingWallet', async () => [
      await this.profiles.createWallet(false, {
        ...keyOptions,
        // Without the passphrase, the money that is looked for would stay out of sight.
        passphrase: passphrase || null,
        name: `${coin.toUpperCase()} Wallet`,
        m: 1,
        n: 1,
        twsurl: twsURL,
        singleAddress: !(coin.toUpperCase() in UTXO_COINS),
        coin,
      }),
    ]);
    // Nothing was made, so there is nothing to note and the page stays.
    if (!wallets.length) return;
    // No wallet was found by the passphrase, so it may be mistyped. The verification of the backup will tell.
    if (!passphrase) await this.noteBackup(wallets);
    await this.finish();
  }

  private showAlert(text: string): Promise<void> {
    return this.popup.showAlert(this.translate.instant('Error'), text);
  }
}
