import { Injectable, inject } from '@angular/core';
import { ActionSheetProvider } from '../action-sheet/action-sheet.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';

/** Tells people what went wrong. The details belong into the log. */
@Injectable({ providedIn: 'root' })
export class ErrorSheetProvider {
  private readonly errors = inject(TwcErrorProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly translate = inject(TranslateProvider);

  /**
   * Ends when it has been read.
   * @param error whatever was thrown, or a translated text.
   */
  tell(error: unknown, title = this.translate.instant('Error')): Promise<void> {
    const msg = this.errors.msg(error);
    const sheet = this.sheets.createInfoSheet('default-error', { title, msg });
    const closed = new Promise<void>((resolve) => sheet.onDidDismiss(() => resolve()));
    void sheet.present();
    return closed;
  }
}
