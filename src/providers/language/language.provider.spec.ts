/*
 * Runs LanguageProvider with the real loader, parser and translation provider; only fetch and the
 * language of the browser are replaced. The configuration is loaded before each test, because
 * load() reads the stored choice from it.
 */
import { TestBed } from '@angular/core/testing';
import { DateFormat } from '../../platform/date-format/date-format';
import { ConfigProvider } from '../config/config.provider';
import { LanguageLoader } from '../language-loader/language-loader';
import { CATALOGUE_LOADER, TranslateProvider } from '../translate/translate.provider';
import { LanguageProvider } from './language.provider';

/**
 * Keyed by the path that LanguageLoader builds. French lacks "Ok" on purpose, so that a test can
 * see the default language step in.
 */
const CATALOGUES: Record<string, string> = {
  'assets/i18n/de.po': 'msgid "Cancel"\nmsgstr "Abbrechen"\n\nmsgid "Ok"\nmsgstr "Gut"',
  'assets/i18n/fr.po': 'msgid "Cancel"\nmsgstr "Annuler"',
};

describe('LanguageProvider', () => {
  beforeEach(async () => {
    vi.stubGlobal('fetch', (path: string) => {
      const text = CATALOGUES[path];
      // A language without a catalogue here, such as ja, gets a 404.
      return Promise.resolve(new Response(text, { status: text ? 200 : 404 }));
    });
    TestBed.configureTestingModule({
      providers: [{ provide: CATALOGUE_LOADER, useExisting: LanguageLoader }],
    });
    await TestBed.inject(ConfigProvider).load();
  });

  afterEach(() => {
    vi.unstubAllGlobals();
    localStorage.clear();
  });

  // Korean is not among the offered languages: as that of the device it gives way to en, but as a
  // stored choice it is taken unchecked. The region of de-AT is dropped.
  it.each([
    { stored: '', device: 'de-AT', language: 'de' },
    { stored: '', device: 'ko', language: 'en' },
    { stored: 'ja', device: 'de', language: 'ja' },
    { stored: 'ko', device: 'de', language: 'ko' },
  ])('starts in $language, with "$stored" stored on a device in $device', (start) => {
    vi.spyOn(navigator, 'language', 'get').mockReturnValue(start.device);
    const config = TestBed.inject(ConfigProvider);
    config.set({ wallet: { settings: { defaultLanguage: start.stored } } });
    const language = TestBed.inject(LanguageProvider);
    language.load();
    expect(language.getCurrent()).toBe(start.language);
    expect(TestBed.inject(DateFormat).language).toBe(start.language);
  });

  it('changes the texts, and keeps the choice', async () => {
    vi.spyOn(navigator, 'language', 'get').mockReturnValue('de');
    const translate = TestBed.inject(TranslateProvider);
    const language = TestBed.inject(LanguageProvider);
    language.load();
    expect(await translate.get('Cancel')).toBe('Abbrechen');

    language.set('fr');
    // set() does not wait for the catalogue, so the French text appears some time after the call.
    await vi.waitFor(() => expect(translate.instant('Cancel')).toBe('Annuler'));
    expect(translate.instant('Ok')).toBe('Gut');
    expect(TestBed.inject(ConfigProvider).get().wallet.settings.defaultLanguage).toBe('fr');
    expect(language.getName(language.getCurrent())).toBe('Français');
  });
});
