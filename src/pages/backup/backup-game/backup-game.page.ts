import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  input,
  signal,
} from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonFooter,
  IonHeader,
  IonIcon,
  IonInput,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import type { KeySecrets } from 'wallet-client';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { NothingLearns } from '../../../directives/nothing-learns/nothing-learns';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { KeyProvider } from '../../../providers/key/key.provider';
import { Logger } from '../../../providers/logger/logger';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { forbidPictures } from '../../../providers/privacy/forbid-pictures';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import { FINISH_MODAL } from '../../finish/finish-modal';
import { KeyBackup } from '../key-backup';

/** The slots follow a little later, so that the eye sees the word arrive. */
const SLOT_DELAY = 300;

interface ChosenWord {
  word: string;
  /** The place of its button. */
  prevIndex: number;
}

/** Has the user tap the words of a recovery phrase in order. Then the key counts as backed up. */
@Component({
  selector: 'page-backup-game',
  imports: [
    IonButton,
    IonButtons,
    IonContent,
    IonFooter,
    IonHeader,
    IonIcon,
    IonInput,
    IonTitle,
    IonToolbar,
    NothingLearns,
    TranslatePipe,
  ],
  templateUrl: './backup-game.page.html',
})
export class BackupGamePage {
  /** In the order of the phrase. */
  readonly words = input.required<readonly string[]>();
  readonly keys = input.required<KeySecrets>();
  readonly keyId = input.required<string>();

  protected readonly customWords = signal<readonly ChosenWord[]>([]);
  protected readonly shuffledMnemonicWords = computed(() => {
    const chosen = new Set(this.customWords().map(({ prevIndex }) => prevIndex));
    // By code units, so that the order tells nothing about the phrase.
    return [...this.words()].sort().map((word, i) => ({ word, selected: chosen.has(i) }));
  });
  protected readonly selectComplete = computed(
    () => this.customWords().length === this.words().length,
  );
  /** Often another one than the app's. */
  protected readonly wordLanguage = computed(() =>
    this.twc.languageOfPhrase(this.keys().mnemonic ?? ''),
  );
  /** The slot in the middle. */
  protected readonly currentSlot = signal(0);
  protected readonly password = signal('');
  protected readonly mnemonicHasPassphrase = computed(() =>
    this.keyProvider.mnemonicHasPassphrase(this.keyId()),
  );

  /** True until the words are cleared: a second tap would confirm them once more. */
  private isConfirmed = false;

  private readonly page = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly element = this.page.nativeElement;
  private readonly injector = inject(Injector);
  private readonly keyBackup = inject(KeyBackup);
  private readonly keyProvider = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly overlays = inject(OverlayProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);

  constructor() {
    forbidPictures();
  }

  protected addButton(prevIndex: number, { word }: { word: string }): void {
    this.customWords.update((chosen) => [...chosen, { word, prevIndex }]);
    this.moveSlots((slot) => Math.min(slot + 1, this.words().length - 1));
    this.moveFocus(prevIndex);
  }

  /** No control leads to this. */
  removeButton(index: number): void {
    this.customWords.update((chosen) => chosen.filter((_word, i) => i !== index));
    this.moveSlots((slot) => Math.max(slot - 1, 0));
  }

  protected clear(): void {
    this.takeBackWords();
    this.moveFocus(0);
  }

  /** Takes back the words before it leaves the page. */
  protected async goBack(): Promise<void> {
    if (this.customWords().length) this.takeBackWords();
    else await this.stack.pop();
  }

  protected async finalStep(): Promise<void> {
    if (this.isConfirmed) return;
    this.isConfirmed = true;
    try {
      await this.check();
    } catch (error) {
      this.showErrorInfoSheet((error as Error).message);
      return;
    }
    const keyId = this.keyId();
    // First: if the app ends meanwhile, it asks for the backup again.
    await this.keyBackup.tellOfFiles(keyId, this.keys());
    await this.profile.setBackupGroupFlag(keyId);
    for (const wallet of this.profile.getWalletsFromGroup({ keyId, showHidden: true })) {
      this.profile.setWalletBackup(wallet.id);
    }
    await this.showSuccessModal();
  }

  /** Throws why the phrase isn't verified. */
  private async check(): Promise<void> {
    const isInOrder = this.customWords().every(({ word }, i) => word === this.words()[i]);
    if (!isInOrder) throw new Error('Mnemonic string mismatch');
    if (!this.mnemonicHasPassphrase()) return;
    // Only the right passphrase leads to the same private key.
    await this.twc.loadWordLists();
    const { mnemonic, xPrivKey } = this.keys();
    const rebuilt = this.twc.getKey().fromMnemonic(mnemonic!, { passphrase: this.password() });
    if (rebuilt.xPrivKey !== xPrivKey) throw new Error('Private key mismatch');
  }

  private async showSuccessModal(): Promise<void> {
    const params = {
      finishText: this.translate.instant('Your recovery phrase is verified'),
      finishComment: this.translate.instant(
        'Be sure to store your recovery phrase in a safe and secure place',
      ),
      cssClass: 'primary',
    };
    await this.overlays.openModal('FinishModalPage', params, FINISH_MODAL).closed;
    await this.stack.drop(this.page);
  }

  private showErrorInfoSheet(reason: string): void {
    this.logger.warn('Failed to verify backup:', reason);
    const sheet = this.sheets.createInfoSheet('backup-failed');
    sheet.onDidDismiss(() => this.clear());
    void sheet.present();
  }

  private takeBackWords(): void {
    this.isConfirmed = false;
    this.customWords.set([]);
    this.password.set('');
    this.moveSlots(() => 0);
  }

  /**
   * What had the focus is disabled or gone. The next word takes it, or else the text that tells what to
   * do: words that come back can't take it at once.
   */
  private moveFocus(index: number): void {
    const focusNext = () => {
      const buttons = [...this.element.querySelectorAll<HTMLIonButtonElement>('.words ion-button')];
      const next = [...buttons.slice(index), ...buttons].find(({ disabled }) => !disabled);
      const control = next?.shadowRoot?.querySelector('button');
      const text = this.element.querySelector<HTMLElement>('.block [tabindex]');
      (control ?? text)?.focus({ preventScroll: true });
    };
    afterNextRender(focusNext, { injector: this.injector });
  }

  private moveSlots(move: (slot: number) => number): void {
    setTimeout(() => this.currentSlot.update(move), SLOT_DELAY);
  }
}
