/*
 * Exports one wallet by three ways, a file, the clipboard or an email, which share the same
 * preparation. Each first gathers the options: the password that opens the key, the contacts of
 * the wallet's network, and whether the key is left out. The form's own password then seals the
 * result. Once a backup that holds the key has been handed over, the key's backup gets confirmed.
 * A failure while gathering is told where it happens, so the callers just stop when they get
 * nothing.
 */
import { Component, DestroyRef, ElementRef, computed, inject, input, signal } from '@angular/core';
import { FormField, FormRoot, form, required, validate } from '@angular/forms/signals';
import {
  IonButton,
  IonCheckbox,
  IonInput,
  IonItem,
  IonList,
  ToastController,
} from '@ionic/angular';
import { LabelTip } from '../../../../../components/label-tip/label-tip.component';
import { PageStack } from '../../../../../components/page-stack/page-stack.directive';
import { isCancelled } from '../../../../../models/cancelled';
import { fieldClasses } from '../../../../../models/field-classes';
import { TranslatePipe } from '../../../../../pipes/translate.pipe';
import { Clipboard } from '../../../../../platform/clipboard/clipboard';
import { AddressBookProvider } from '../../../../../providers/address-book/address-book.provider';
import { AppProvider } from '../../../../../providers/app/app.provider';
import { BackupProvider, ExportOptions } from '../../../../../providers/backup/backup.provider';
import { ErrorSheetProvider } from '../../../../../providers/error-sheet/error-sheet.provider';
import { Logger } from '../../../../../providers/logger/logger';
import { PlatformProvider } from '../../../../../providers/platform/platform.provider';
import { forbidPictures } from '../../../../../providers/privacy/forbid-pictures';
import { ProfileProvider } from '../../../../../providers/profile/profile.provider';
import { ShareByEmailProvider } from '../../../../../providers/share-by-email/share-by-email.provider';
import { TranslateProvider } from '../../../../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../../../../providers/twc-error/twc-error.provider';
import { WalletProvider } from '../../../../../providers/wallet/wallet.provider';
import { KeyBackup } from '../../../../backup/key-backup';
import { PAGE_FRAME } from '../../../../page-frame';

/** Makes a backup of one wallet, sealed with a password. Phones copy or mail it, others save a file. */
@Component({
  selector: 'page-wallet-export',
  imports: [
    FormField,
    FormRoot,
    IonButton,
    IonCheckbox,
    IonInput,
    IonItem,
    IonList,
    LabelTip,
    PAGE_FRAME,
    TranslatePipe,
  ],
  templateUrl: './wallet-export.page.html',
  providers: [fieldClasses],
})
export class WalletExportPage {
  /**
   * Can't be read before Angular has set it, so the constructor must not touch it or the wallet
   * derived from it.
   */
  readonly walletId = input.required<string>();

  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly app = inject(AppProvider);
  private readonly backups = inject(BackupProvider);
  private readonly clipboard = inject(Clipboard);
  private readonly contacts = inject(AddressBookProvider);
  private readonly destroyRef = inject(DestroyRef);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly email = inject(ShareByEmailProvider);
  private readonly keyBackup = inject(KeyBackup);
  private readonly logger = inject(Logger);
  private readonly profile = inject(ProfileProvider);
  private readonly stack = inject(PageStack);
  private readonly toasts = inject(ToastController);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly walletProvider = inject(WalletProvider);

  /**
   * Follows walletId. The page counts on the profile knowing this id, as nothing here handles a
   * missing wallet.
   */
  protected readonly wallet = computed(() => this.profile.getWallet(this.walletId())!);
  protected readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  protected readonly showAdv = signal(false);

  /**
   * The password here seals the backup. It is not the one that opens the key, which the field
   * password below holds. Both go to the backup provider, the latter within the options.
   */
  private readonly values = signal({ password: '', confirmPassword: '', noSignEnabled: false });
  protected readonly exportWalletForm = form(
    this.values,
    (path) => {
      required(path.password);
      required(path.confirmPassword);
      // Depends on both fields, so a later change of the first password is checked again too:
      // 'abc' with 'abc' passes, and turning the first into 'abd' brings the error back.
      validate(path.confirmPassword, ({ value, valueOf }) =>
        value() === valueOf(path.password) ? undefined : { kind: 'mismatchedPasswords' },
      );
    },
    { submission: { action: () => this.downloadWalletBackup() } },
  );
  /** Told once both were typed. */
  protected readonly mismatchedPasswords = computed(() => {
    const { password, confirmPassword } = this.values();
    // An empty password gives false whatever the confirmation holds, so an untouched form shows no
    // mismatch.
    return !!password && password !== confirmPassword;
  });

  /** Opens the key. Asked for once, and forgotten with the page. */
  private password?: string;

  constructor() {
    forbidPictures();
    this.logger.info('Loaded: WalletExportPage');
  }

  /**
   * Run by submitting the form. Unlike copying and mailing, it leaves the page when it is done.
   */
  protected async downloadWalletBackup(): Promise<void> {
    const opts = await this.getOptions();
    if (!opts) return;
    try {
      await this.backups.walletDownload(this.walletId(), opts, this.values().password);
    } catch (error) {
      this.logger.error(error);
      this.showErrorInfoSheet();
      return;
    }
    // Reached only if the download didn't throw, since a failed one must not count as a backup.
    await this.confirmBackup();
    await this.stack.leave(this.element);
  }

  protected async copyWalletBackup(): Promise<void> {
    const backup = await this.getBackup();
    if (!backup) return;
    try {
      await this.clipboard.write(backup);
    } catch (error) {
      // Without the text on the clipboard there is no backup, so neither the toast nor the
      // confirmation may follow.
      this.logger.error(error);
      this.showErrorInfoSheet();
      return;
    }
    await this.showToast(this.translate.instant('Copied to clipboard'));
    await this.confirmBackup();
  }

  protected async sendWalletBackup(): Promise<void> {
    // Not awaited, so that the backup is prepared while the toast shows.
    void this.showToast(this.translate.instant('Preparing backup...'));
    const backup = await this.getBackup();
    if (!backup) return;
    const label = this.backups.getWalletLabel(this.wallet());
    // The recipient can tell by the name that such a backup holds no key: a wallet labelled
    // 'Savings' becomes 'Savings(No Private Key)' in both subject and body.
    const name = this.values().noSignEnabled ? `${label}(No Private Key)` : label;
    await this.email.share({
      subject: `${this.app.info.nameCase} Wallet Backup: ${name}`,
      body:
        `Here is the encrypted backup of the wallet ${name}: \n\n${backup}\n\n` +
        ' To import this backup, copy all text between {...}, including the symbols {}',
    });
    // Comes after sharing has resolved. If sharing rejects, the key stays unconfirmed.
    await this.confirmBackup();
  }

  private async confirmBackup(): Promise<void> {
    // A backup without the private key can't bring the key back, so it must not mark the key as
    // backed up.
    if (!this.values().noSignEnabled) {
      await this.keyBackup.confirmFile(this.wallet(), this.destroyRef);
    }
  }

  private async getBackup(): Promise<string | undefined> {
    const opts = await this.getOptions();
    // Silent, because getOptions has dealt with the failure or the user has cancelled.
    if (!opts) return undefined;
    const backup = this.backups.walletExport(this.walletId(), opts, this.values().password);
    // An empty result counts as a failure. It is told here, so copyWalletBackup and
    // sendWalletBackup need only return.
    if (!backup) this.showErrorInfoSheet();
    return backup;
  }

  /** Nothing after a failure, of which the user knows then. */
  private async getOptions(): Promise<ExportOptions | undefined> {
    try {
      // Asks only while no password is held, so copying and then mailing prompts once. A rejected
      // request assigns nothing, and the next attempt asks again.
      this.password ||= await this.walletProvider.prepareSecrets(this.wallet().keyId);
    } catch (error) {
      // Whoever cancelled the prompt knows it, so only other errors open the sheet.
      if (!isCancelled(error)) this.showErrorInfoSheet(this.twcError.msg(error));
      return undefined;
    }
    // Read after the key was opened, so a cancelled prompt costs no reading of contacts.
    const addressBook = await this.getAddressBook();
    return { noSign: this.values().noSignEnabled, addressBook, password: this.password };
  }

  /** Nothing if it is damaged, which must not keep anyone from a backup. */
  private getAddressBook(): Promise<object | undefined> {
    // Catches here rather than in getOptions, where a rejection would end the export. The backup
    // then goes on with addressBook undefined.
    return this.contacts.read(this.wallet().network).catch((error) => {
      this.logger.error('Could not read the contacts:', error);
      return undefined;
    });
  }

  private showErrorInfoSheet(msg = this.translate.instant('Failed to export')): void {
    this.logger.error('Could not export the wallet:', msg);
    // Not awaited, so callers return without waiting for the sheet to be closed.
    void this.errorSheet.tell(msg);
  }

  private async showToast(message: string): Promise<void> {
    const toast = await this.toasts.create({ message, duration: 1000 });
    // Resolves when the toast is on screen, not when it has gone. It closes by itself after a
    // second, while the caller goes on.
    await toast.present();
  }
}
