/*
 * Decides which language the app uses and passes it on to the translations, the date format and
 * the lang attribute of the document. At start load() takes the stored choice or the language of
 * the device; later set() switches and stores the new choice. Neither waits for a catalogue, so
 * the current code can change before the texts do.
 */
import { Injectable, inject, signal } from '@angular/core';
import { DateFormat } from '../../platform/date-format/date-format';
import { ConfigProvider } from '../config/config.provider';
import { Logger } from '../logger/logger';
import { TranslateProvider } from '../translate/translate.provider';

export interface Language {
  readonly name: string;
  readonly isoCode: string;
  readonly useIdeograms?: boolean;
}

/** The language of texts and dates, which the user may choose. */
@Injectable({ providedIn: 'root' })
export class LanguageProvider {
  private readonly config = inject(ConfigProvider);
  private readonly dates = inject(DateFormat);
  private readonly logger = inject(Logger);
  private readonly translate = inject(TranslateProvider);

  /** The first one is the default. */
  readonly languages: readonly Language[] = [
    { name: 'English', isoCode: 'en' },
    { name: 'Español', isoCode: 'es' },
    { name: 'Français', isoCode: 'fr' },
    { name: 'Italiano', isoCode: 'it' },
    { name: 'Nederlands', isoCode: 'nl' },
    { name: 'Polski', isoCode: 'pl' },
    { name: 'Deutsch', isoCode: 'de' },
    { name: '日本語', isoCode: 'ja', useIdeograms: true },
    { name: '中文（简体）', isoCode: 'zh', useIdeograms: true },
    { name: 'Pусский', isoCode: 'ru' },
    { name: 'Português', isoCode: 'pt' },
  ];
  /**
   * Empty until load() or set() has run. As a signal it lets templates and computed values follow
   * a change.
   */
  private readonly current = signal('');

  constructor() {
    this.logger.debug('LanguageProvider initialized');
    this.translate.onLangChange.subscribe((language) =>
      this.logger.info('Setting new default language to:', language),
    );
  }

  /** Takes what the user has chosen or else, if it is offered, the language of the device. */
  load(chosen = this.config.get().wallet.settings.defaultLanguage): void {
    // An empty choice counts as none. A stored code is not compared with the offered languages, so
    // "ko" would stay "ko".
    const language = chosen || this.getDeviceLanguage();
    this.logger.info('Default language:', language);
    void this.translate.setDefaultLang(language);
    this.follow(language);
  }

  /**
   * Leaves the default language of load() in place, which still supplies texts that the new
   * catalogue lacks.
   */
  set(language: string): void {
    void this.translate.use(language);
    this.follow(language);
    this.config.set({ wallet: { settings: { defaultLanguage: language } } });
  }

  getCurrent(): string {
    return this.current();
  }

  /**
   * Gives undefined for a code that is not offered.
   */
  getName(isoCode: string): string | undefined {
    return this.find(isoCode)?.name;
  }

  getDefault(): string {
    return this.languages[0].isoCode;
  }

  getAvailables(): readonly Language[] {
    return this.languages;
  }

  private getDeviceLanguage(): string {
    // The match is exact: "de" is found, while "ko" is not and gives "en", the first of the list.
    return this.find(this.translate.getBrowserLang())?.isoCode ?? this.getDefault();
  }

  private find(isoCode: string): Language | undefined {
    return this.languages.find((language) => language.isoCode === isoCode);
  }

  /**
   * Shared by load() and set(), so that the signal, the dates and the document cannot name
   * different languages.
   */
  private follow(language: string): void {
    this.current.set(language);
    this.dates.language = language;
    // Chooses the voice of a screen reader, and between Chinese and Japanese characters.
    document.documentElement.lang = language;
  }
}
