import { Injectable, Injector, effect, inject } from '@angular/core';
import { DamageProvider } from '../providers/damage/damage.provider';
import { PopupProvider } from '../providers/popup/popup.provider';
import { TranslateProvider } from '../providers/translate/translate.provider';

/** Names to the user what could not be read on this device. */
@Injectable({ providedIn: 'root' })
export class DamageNotice {
  private readonly damage = inject(DamageProvider);
  private readonly injector = inject(Injector);
  private readonly popup = inject(PopupProvider);
  private readonly translate = inject(TranslateProvider);
  private countOfTold = 0;

  /** Tells what was found damaged while the app started, and what is found later. */
  start(): void {
    effect(() => void this.tell(this.damage.titles()), { injector: this.injector });
  }

  private async tell(titles: readonly string[]): Promise<void> {
    const news = titles.slice(this.countOfTold);
    if (!news.length) return;
    this.countOfTold = titles.length;
    const names = await Promise.all(news.map((title) => this.translate.get(title)));
    await this.popup.showAlert(
      this.translate.instant('Some data could not be read'),
      this.translate.instant(
        'Damaged on this device: {names}. Nothing was deleted, and everything else is there.',
        { names: names.join(', ') },
      ),
    );
  }
}
