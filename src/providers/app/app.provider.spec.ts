/*
 * Starts the app provider with asset files served from memory by a stubbed `fetch`. The tests
 * change a file before `load` or start a second provider on the same storage.
 */
import { TestBed } from '@angular/core/testing';
import { env } from '../../environments/environment';
import { ConfigProvider } from '../config/config.provider';
import { AppProvider } from './app.provider';

describe('AppProvider', () => {
  const files: Record<string, string> = {};

  beforeEach(() => {
    files['assets/appConfig.json'] = '{"nameCase":"Fernwick"}';
    files['assets/externalServices.json'] = '{"feedbackSheetURL":"https://example.org"}';
    // Looks the file up at each call, so a test can still replace it, and makes a new response, as
    // a body can be read only once.
    vi.stubGlobal('fetch', (path: string) => Promise.resolve(new Response(files[path])));
  });

  afterEach(() => {
    vi.unstubAllGlobals();
    localStorage.clear();
  });

  it('brings up the app information and the configuration', async () => {
    const app = TestBed.inject(AppProvider);
    expect(app.info).toEqual({});
    await app.load();
    expect(app.info.nameCase).toBe('Fernwick');
    expect(app.servicesInfo).toEqual({ ...env.services, feedbackSheetURL: 'https://example.org' });
    expect(TestBed.inject(ConfigProvider).get().lock.method).toBeNull();
  });

  it('fails with a file that is damaged', async () => {
    files['assets/appConfig.json'] = '{"nameCase"';
    await expect(TestBed.inject(AppProvider).load()).rejects.toThrow(SyntaxError);
  });

  it('keeps the theme for the next start', async () => {
    const app = TestBed.inject(AppProvider);
    expect(app.activeTheme).toBe('theme-dark');
    app.activeTheme = 'theme-light';
    app.saveStting();

    // Drops the instances but not the storage. The new provider reads the theme without being
    // awaited, hence the wait below.
    TestBed.resetTestingModule();
    const restarted = TestBed.inject(AppProvider);
    await vi.waitFor(() => expect(restarted.activeTheme).toBe('theme-light'));
  });
});
