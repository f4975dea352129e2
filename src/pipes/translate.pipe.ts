import { Pipe, PipeTransform, inject } from '@angular/core';
import type { TextParams } from '../providers/translate/interpolated-translate-parser';
import { TranslateProvider } from '../providers/translate/translate.provider';

/** `{{ 'Copied {coin} address' | translate: { coin } }}` */
@Pipe({
  name: 'translate',
  // A pure one would keep its text when the language changes.
  pure: false,
})
export class TranslatePipe implements PipeTransform {
  private readonly translate = inject(TranslateProvider);

  transform(text: string, params?: TextParams): string {
    return this.translate.instant(text, params);
  }
}
