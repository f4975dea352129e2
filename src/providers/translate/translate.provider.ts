import { Injectable, InjectionToken, inject, signal } from '@angular/core';
import { Subject } from 'rxjs';
import { networkReturns } from '../../models/load-patiently';
import { Logger } from '../logger/logger';
import { TextParams, translateParserFactory } from './interpolated-translate-parser';
import { MyMissingTranslationHandler } from './missing-translation-handler';

/** From English text to translated text. */
export type Catalogue = Readonly<Record<string, string>>;

export interface CatalogueLoader {
  getTranslation(language: string): Promise<Catalogue>;
}

/** Without one, every text is shown in English. */
export const CATALOGUE_LOADER = new InjectionToken<CatalogueLoader>('catalogue loader');

/**
 * Gives texts in the language in use. Each text goes by its English form. What the language lacks
 * comes from the default language, and what that lacks too is shown in English.
 */
@Injectable({ providedIn: 'root' })
export class TranslateProvider {
  /** Tells the new language in use. */
  readonly onLangChange = new Subject<string>();

  private readonly loader = inject(CATALOGUE_LOADER, { optional: true });
  private readonly logger = inject(Logger);
  private readonly parser = translateParserFactory();
  private readonly missing = new MyMissingTranslationHandler();
  private readonly catalogues = signal<ReadonlyMap<string, Catalogue>>(new Map());
  private readonly loading = new Map<string, Promise<void>>();
  private readonly defaultLanguage = signal('en');
  private readonly language = signal<string | undefined>(undefined);
  private wanted?: string;

  /** The language of the device or browser, without a region: `de`. */
  getBrowserLang(): string {
    return navigator.language.split('-')[0];
  }

  get defaultLang(): string {
    return this.defaultLanguage();
  }

  /** Its texts are shown until another language is in use, and where that one lacks some. */
  async setDefaultLang(language: string): Promise<void> {
    this.defaultLanguage.set(language);
    await this.load(language);
  }

  get currentLang(): string {
    return this.language() ?? this.defaultLanguage();
  }

  /** Takes a language into use as soon as its texts are there. */
  async use(language: string): Promise<void> {
    this.wanted = language;
    await this.load(language);
    // Someone may have chosen another one meanwhile.
    if (this.wanted !== language || this.language() === language) return;
    this.language.set(language);
    this.onLangChange.next(language);
  }

  /** The text as known now. In a template it follows the language. */
  instant(text: string, params?: TextParams): string {
    const translated = this.lookUp(text, this.currentLang) ?? this.lookUp(text, this.defaultLang);
    if (translated === undefined) {
      return this.missing.handle({ key: text, interpolateParams: params });
    }
    return this.parser.interpolate(translated, params);
  }

  /** The text as soon as the catalogue that is being loaded is there. */
  async get(text: string, params?: TextParams): Promise<string> {
    await Promise.all(this.loading.values());
    return this.instant(text, params);
  }

  private lookUp(text: string, language: string): string | undefined {
    const catalogue = this.catalogues().get(language);
    return catalogue && Object.hasOwn(catalogue, text) ? catalogue[text] : undefined;
  }

  /** Asks for a catalogue once. One that can't be read is asked for again the next time. */
  private load(language: string): Promise<void> {
    const loading = this.loading.get(language) ?? this.fetch(language);
    this.loading.set(language, loading);
    return loading;
  }

  private async fetch(language: string): Promise<void> {
    try {
      const catalogue = await this.loader?.getTranslation(language);
      if (!catalogue) return;
      this.catalogues.update((catalogues) => new Map(catalogues).set(language, catalogue));
    } catch (error) {
      this.loading.delete(language);
      this.logger.warn(`The texts of "${language}" could not be loaded:`, error);
      void networkReturns().then(() => this.load(language));
    }
  }
}
