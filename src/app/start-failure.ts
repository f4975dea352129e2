import { Injectable, inject } from '@angular/core';
import { Obstacle } from '../models/obstacle';
import { translatable } from '../models/translatable';
import { wait } from '../models/wait';
import { Logger } from '../providers/logger/logger';
import { PopupProvider } from '../providers/popup/popup.provider';
import { TranslateProvider } from '../providers/translate/translate.provider';

/** In ms. The message has to show even if its translation never comes. */
const TRANSLATION_TIMEOUT = 2000;

/** Who knows no way out may delete the app, and lose all wallets with it. */
const ADVICE = translatable(
  'Close the app and open it again. If this message comes back, install the latest version. Do not delete the app: your wallets are stored in it.',
);

/** Tells people that the app can't start, and what they can do. The log tells why. */
@Injectable({ providedIn: 'root' })
export class StartFailure {
  private readonly logger = inject(Logger);
  private readonly popup = inject(PopupProvider);
  private readonly translate = inject(TranslateProvider);

  /** @param title marked by `translatable`. */
  async tell(title: string, error: unknown): Promise<void> {
    const details = error instanceof Error ? [String(error), error.stack] : [error];
    this.logger.error(`${title}:`, ...details);
    const text = error instanceof Obstacle ? error.message : ADVICE;
    await Promise.race([this.translate.get(text), wait(TRANSLATION_TIMEOUT)]);
    await this.popup.showAlert(this.translate.instant(title), this.translate.instant(text));
  }
}
