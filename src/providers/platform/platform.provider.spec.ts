/*
 * Checks how the platform provider reads the browser's navigator texts. The helper first replaces
 * both texts and then has TestBed create the provider, because the user agent is read once, during
 * construction. The mocks are undone after each test.
 */
import { TestBed } from '@angular/core/testing';
import { PlatformProvider } from './platform.provider';

function platformOf(userAgent: string, appVersion = ''): PlatformProvider {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(userAgent);
  vi.spyOn(navigator, 'appVersion', 'get').mockReturnValue(appVersion);
  return TestBed.inject(PlatformProvider);
}

afterEach(() => vi.restoreAllMocks());

it.each([
  ['Mozilla/5.0 (Linux) (1234)', 'Mozilla/5.0 (Linux) '],
  ['Mozilla/5.0 (Linux 12)', 'Mozilla/5.0 (Linux 12)'],
  ['', 'dummy user-agent'],
])('takes the user agent "%s" as "%s"', (userAgent, ua) => {
  expect(platformOf(userAgent).ua).toBe(ua);
});

// The first agent names both Chrome and Safari, so that row holds only while chrome is tried
// before safari.
it.each([
  ['Chrome/140 Safari/537', 'chrome'],
  ['Version/18 Safari/605', 'safari'],
  ['Opera', 'unknown'],
])('names the browser of "%s" %s', (userAgent, name) => {
  expect(platformOf(userAgent).getBrowserName()).toBe(name);
});

it('knows the desktop build and its system', () => {
  // The version text contains two known tokens, Mac and Linux. The one further down the provider's
  // list wins.
  const platform = platformOf('Chrome/140 Electron/45.8.3', '5.0 (Mac, Linux)');
  expect(platform).toMatchObject({ isDesktopShell: true, isPhoneShell: false, isDevel: false });
  expect(platform.getOS()).toEqual({ OSName: 'Linux', extension: '-linux.zip' });
  expect(platform.getDeviceInfo()).toBe(' (5.0 (Mac, Linux))');
});

it('names no system in the browser build', () => {
  const platform = platformOf('Chrome/140', '5.0 (Windows)');
  expect(platform.getOS()).toEqual({ OSName: '', extension: '' });
  expect(platform.getDeviceInfo()).toBe(' (browser unknown - unknown)');
});
