/*
 * Forms the base of the pages that need the secrets of a key. When the view has entered, it has
 * KeyAccess prepare the secrets, reads them with the resulting password and puts them in a signal
 * for the subclass; when the view is left, it empties that signal. If the access fails or is
 * cancelled, the page is left, with an error sheet only for a real failure.
 */
import { Directive, ElementRef, computed, inject, input, signal } from '@angular/core';
import type { KeySecrets } from 'wallet-client';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { isCancelled } from '../../../models/cancelled';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { ErrorSheetProvider } from '../../../providers/error-sheet/error-sheet.provider';
import { KeyProvider } from '../../../providers/key/key.provider';
import { Logger } from '../../../providers/logger/logger';
import { forbidPictures } from '../../../providers/privacy/forbid-pictures';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../../providers/twc-error/twc-error.provider';
import { KeyAccess } from '../../../providers/wallet/key-access';

/** Hands out the secrets of a key to those who pass its checks, or else closes. */
@Directive()
export abstract class KeySecretsPage {
  readonly keyId = input.required<string>();

  private readonly access = inject(KeyAccess);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly errorSheet = inject(ErrorSheetProvider);
  protected readonly keys = inject(KeyProvider);
  protected readonly logger = inject(Logger);
  private readonly profile = inject(ProfileProvider);
  protected readonly sheets = inject(ActionSheetProvider);
  protected readonly stack = inject(PageStack);
  protected readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);

  protected readonly walletsGroup = computed(() => this.profile.getWalletGroup(this.keyId()));
  protected readonly secrets = signal<KeySecrets | undefined>(undefined);
  /**
   * For a key that is not encrypted this is false even before the secrets are read. A template
   * must therefore still allow for secrets() being undefined.
   */
  protected readonly keysEncrypted = computed(
    () => !this.secrets() && !!this.walletsGroup()?.isPrivKeyEncrypted,
  );
  /** Of failures, in the log. */
  protected readonly logLevel: 'error' | 'warn' = 'error';
  /**
   * Tells the code after an await whether the page is still in view. No template reads it, so it
   * need not be a signal.
   */
  private isShown = false;

  constructor() {
    forbidPictures();
  }

  /** Reads them anew each time, so that nobody finds them on a page that was left open. */
  async ionViewDidEnter(): Promise<void> {
    // Set before the await, so that leaving during the question can turn it off again.
    this.isShown = true;
    const keyId = this.keyId();
    try {
      const password = await this.access.prepareSecrets(keyId);
      // A link may have opened another page over the question.
      if (this.isShown) this.secrets.set(this.keys.get(keyId, password));
    } catch (error) {
      // Someone who cancels needs no message, but the page is left all the same.
      if (!isCancelled(error)) {
        const title = this.translate.instant('Could not decrypt wallet');
        this.showErrorInfoSheet(this.twcError.msg(error), title);
      }
      await this.stack.leave(this.element);
    }
  }

  /**
   * Clearing the flag keeps a late answer from filling the secrets again after they were emptied
   * here.
   */
  ionViewDidLeave(): void {
    this.isShown = false;
    this.secrets.set(undefined);
  }

  /**
   * Logs the message and shows it. A subclass that sets logLevel to 'warn' changes only the log.
   */
  protected showErrorInfoSheet(msg: string, title: string): void {
    this.logger[this.logLevel]('Could not get keys:', msg);
    void this.errorSheet.tell(msg, title);
  }
}
