import { type DestroyRef, Injectable, inject } from '@angular/core';
import type { AlertOptions } from '@ionic/angular';
import { Logger } from '../logger/logger';
import type { OpenOverlay } from '../overlay/overlay';
import { OverlayProvider } from '../overlay/overlay.provider';
import { TranslateProvider } from '../translate/translate.provider';

export interface PromptOptions {
  defaultText?: string;
  placeholder?: string;
  type?: 'text' | 'password' | 'email';
  /** For what must not go wrong. */
  useDanger?: boolean;
  /** A tap outside then answers like the cancel button. */
  enableBackdropDismiss?: boolean;
}

interface Answer {
  values: { text: string };
}

/** Asks the user. Each question ends when one of its buttons is tapped. Texts come translated. */
@Injectable({ providedIn: 'root' })
export class PopupProvider {
  private readonly logger = inject(Logger);
  private readonly overlays = inject(OverlayProvider);
  private readonly translate = inject(TranslateProvider);
  /** What was asked for the page in sight. */
  private readonly pageQuestions = new Set<OpenOverlay<Answer>>();

  constructor() {
    this.logger.debug('PopupProvider initialized');
  }

  async showAlert(
    title: string | null,
    subTitle?: string | null,
    okText?: string | null,
  ): Promise<void> {
    await this.ask(title, subTitle, { buttons: [this.okButton(okText)] }).closed;
    this.logger.info('Ok clicked');
  }

  /** @param page asks. The question closes with it or beneath another, as if it was cancelled. */
  async showConfirm(
    title: string | null | undefined,
    message: string | null | undefined,
    okText?: string | null,
    cancelText?: string | null,
    page?: DestroyRef,
  ): Promise<boolean> {
    if (page?.destroyed) return false;
    const buttons = [this.cancelButton(cancelText), this.okButton(okText)];
    const question = this.ask(title, message, { buttons });
    const release = page?.onDestroy(() => void question.dismiss());
    const { role } = await (page ? this.answerForPage(question) : question.closed);
    release?.();
    const agreed = role === 'ok';
    this.logger.info(agreed ? 'Agree clicked' : 'Disagree clicked');
    return agreed;
  }

  /** Gives null when it was cancelled. */
  async showPrompt(
    title: string | null,
    message: string | null,
    opts: PromptOptions = {},
    okText?: string | null,
    cancelText?: string | null,
  ): Promise<string | null> {
    const { defaultText, placeholder, type = 'text' } = opts;
    // A screen reader has nothing else to call the field by.
    const attributes = { onKeyDown, 'aria-label': title ?? message };
    const question = this.ask(title, message, {
      inputs: [{ name: 'text', value: defaultText, placeholder, type, attributes }],
      buttons: [this.cancelButton(cancelText), this.okButton(okText)],
      cssClass: opts.useDanger ? 'danger' : '',
      backdropDismiss: !!opts.enableBackdropDismiss,
    });
    const { data, role } = await this.answerForPage(question);
    const answered = role === 'ok';
    this.logger.info(answered ? 'Saved clicked' : 'Cancel clicked');
    return answered ? data!.values.text : null;
  }

  /**
   * Cancels what was asked for the page in sight, as another one opens there. Whoever types a password
   * for that one would else pay what they have left.
   */
  cancelPageQuestions(): void {
    for (const question of this.pageQuestions) void question.dismiss();
  }

  private async answerForPage(question: OpenOverlay<Answer>) {
    this.pageQuestions.add(question);
    const answer = await question.closed;
    this.pageQuestions.delete(question);
    return answer;
  }

  private ask(title?: string | null, message?: string | null, options?: AlertOptions) {
    return this.overlays.openAlert<Answer>({
      header: title ?? undefined,
      message: message ?? undefined,
      backdropDismiss: false,
      // A screen reader has nothing else to call it by.
      htmlAttributes: title ? {} : { 'aria-label': message },
      ...options,
    });
  }

  private okButton(text?: string | null) {
    return { text: text || this.translate.instant('Ok'), role: 'ok' };
  }

  private cancelButton(text?: string | null) {
    return { text: text || this.translate.instant('Cancel'), role: 'cancel' };
  }
}

/** Enter answers like the last button, as in any form. */
function onKeyDown(event: KeyboardEvent): void {
  if (event.key !== 'Enter' || event.isComposing) return;
  const dialog = (event.target as Element).closest('ion-alert');
  dialog?.querySelector<HTMLElement>('.alert-button:last-child')?.click();
}
