/*
 * Reads the .po asset named after a language code, such as assets/i18n/de.po, and turns its text
 * into a catalogue. A failed read rejects the promise, as nothing here catches it.
 */
import { Injectable, inject } from '@angular/core';
import { readAsset } from '../../platform/assets/assets';
import { Logger } from '../logger/logger';
import type { Catalogue, CatalogueLoader } from '../translate/translate.provider';
import { readPo } from './read-po';

/** Reads the catalogues that come with the app. */
@Injectable({ providedIn: 'root' })
export class LanguageLoader implements CatalogueLoader {
  constructor() {
    inject(Logger).debug('LanguageLoader initialized');
  }

  async getTranslation(language: string): Promise<Catalogue> {
    return this.parse(await readAsset(`assets/i18n/${language}.po`));
  }

  parse(text: string): Catalogue {
    return readPo(text);
  }
}
