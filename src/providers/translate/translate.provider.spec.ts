/*
 * Checks how texts are chosen among the language in use, the default one and English. The loader
 * is replaced by one whose promises stay open until a test calls the matching entry of `answer`,
 * so each test decides in which order catalogues arrive. A language outside `CATALOGUES` is
 * rejected like a file that can't be read.
 */
import { TestBed } from '@angular/core/testing';
import { CATALOGUE_LOADER, Catalogue, TranslateProvider } from './translate.provider';

const CATALOGUES: Record<string, Catalogue> = {
  de: { Wallet: 'Brieftasche', 'Copied {coin} address': '{coin}-Adresse kopiert' },
  fr: { Wallet: 'Portefeuille', News: 'Actualités' },
};

describe('TranslateProvider', () => {
  /** Ends the loading of a catalogue. */
  let answer: Record<string, () => void>;
  let translate: TranslateProvider;

  beforeEach(() => {
    answer = {};
    const getTranslation = (language: string) =>
      new Promise<Catalogue>((resolve, reject) => {
        answer[language] = () =>
          language in CATALOGUES ? resolve(CATALOGUES[language]) : reject(new Error('no file'));
      });
    TestBed.configureTestingModule({
      providers: [{ provide: CATALOGUE_LOADER, useValue: { getTranslation } }],
    });
    translate = TestBed.inject(TranslateProvider);
  });

  async function load(languages: string[], pending: Promise<void>): Promise<void> {
    // The caller's `use` or `setDefaultLang` has already run as an argument, so the loader was
    // asked and the entries of `answer` exist.
    for (const language of languages) answer[language]();
    await pending;
  }

  it('falls back on the default language, then on English', async () => {
    await load(['fr'], translate.setDefaultLang('fr'));
    await load(['de'], translate.use('de'));
    // One text for each step: German, French, then English twice. "constructor" would find an
    // inherited function if the look-up didn't keep to own fields.
    const texts = ['Wallet', 'News', 'Chat', 'constructor'].map((text) => translate.instant(text));
    expect(texts).toEqual(['Brieftasche', 'Actualités', 'Chat', 'constructor']);
    expect(translate.instant('Copied {coin} address', { coin: 'BTC' })).toBe('BTC-Adresse kopiert');
    expect(translate.instant('Send {coin}', { coin: 'BTC' })).toBe('Send BTC');
  });

  it('ends in the language chosen last, and tells only of that', async () => {
    const told: string[] = [];
    translate.onLangChange.subscribe((language) => told.push(language));
    const pending = Promise.all([translate.use('de'), translate.use('fr')]);
    const text = translate.get('Wallet');
    // French was chosen last but arrives first. When German follows, it is no longer the wanted
    // language and must not replace French.
    answer['fr']();
    answer['de']();
    await pending;
    expect(await text).toBe('Portefeuille');
    expect(told).toEqual(['fr']);
  });

  it('shows English if a catalogue can not be read, and asks for it again', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
    await load(['pl'], translate.use('pl'));
    expect(translate.instant('Wallet')).toBe('Wallet');
    expect(translate.currentLang).toBe('pl');
    expect(warn).toHaveBeenCalledOnce();
    // Emptied so that a new entry can only come from a second request.
    answer = {};
    void translate.use('pl');
    expect(answer).toHaveProperty('pl');
  });
});
