import { Injectable, inject } from '@angular/core';
import { Logger } from '../logger/logger';
import { PopupProvider } from '../popup/popup.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';

/** Tells the user that a change could not be stored: it holds only until the app ends. */
@Injectable({ providedIn: 'root' })
export class SaveFailureProvider {
  private readonly logger = inject(Logger);
  private readonly popup = inject(PopupProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);

  private isOpen = false;

  /** Shows one message for all that fails together. */
  readonly tell = (error: unknown): void => {
    this.logger.error('Could not save a change:', error);
    if (this.isOpen) return;
    this.isOpen = true;
    const title = this.translate.instant('Could not save the changes');
    void this.popup.showAlert(title, this.twcError.msg(error)).finally(() => (this.isOpen = false));
  };
}
