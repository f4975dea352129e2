/*
 * Runs the clipboard provider as a phone, a desktop and a browser build. Both kinds of clipboard
 * are replaced by one variable, so the same steps and expectations serve phone and desktop, while
 * the browser has to refuse.
 */
import { TestBed } from '@angular/core/testing';
import { Clipboard } from '../../platform/clipboard/clipboard';
import { IncomingDataProvider } from '../incoming-data/incoming-data.provider';
import { PlatformProvider } from '../platform/platform.provider';
import { ClipboardProvider } from './clipboard.provider';

/** Takes the place of all clipboards. */
let held = '';

/**
 * The provider tells the builds apart by these two flags alone; with neither, it takes itself to
 * be in a browser.
 */
const BUILDS = {
  phone: { isPhoneShell: true, isDesktopShell: false },
  desktop: { isPhoneShell: false, isDesktopShell: true },
  browser: { isPhoneShell: false, isDesktopShell: false },
};

function start(build: keyof typeof BUILDS): ClipboardProvider {
  const write = (text: string) => Promise.resolve(void (held = text));
  // Gives the text back as its own type, so writing "JoinWallet" puts data of the type
  // "JoinWallet" on the clipboard.
  const parseData = (text: string) => ({ data: text, type: text, title: '' });
  TestBed.configureTestingModule({
    providers: [
      { provide: PlatformProvider, useValue: BUILDS[build] },
      { provide: Clipboard, useValue: { read: () => Promise.resolve(held), write } },
      { provide: IncomingDataProvider, useValue: { parseData } },
    ],
  });
  return TestBed.inject(ClipboardProvider);
}

beforeEach(() => {
  vi.stubGlobal('desktop', {
    readClipboard: () => held,
    writeClipboard: (text: string) => (held = text),
    clearClipboard: () => (held = ''),
  });
});

afterEach(() => vi.unstubAllGlobals());

it.each(['phone', 'desktop'] as const)('uses the clipboard of a %s', async (build) => {
  const clipboard = start(build);
  await clipboard.write('JoinWallet');
  expect(await clipboard.getData()).toBe('JoinWallet');

  clipboard.clearClipboardIfValidData(['PayPro']);
  // Clearing can't be awaited. The timer lets the pending promises finish first, as otherwise this
  // would pass before anything could have been cleared.
  await new Promise((resolve) => setTimeout(resolve));
  expect(held).toBe('JoinWallet');
  clipboard.clearClipboardIfValidData(['PayPro', 'JoinWallet']);
  await vi.waitFor(() => expect(held).toBe(''));
});

it('leaves the clipboard of a browser to the page', async () => {
  const clipboard = start('browser');
  // `write` throws at once instead of rejecting, so the call needs a function around it; `getData`
  // is async and rejects.
  expect(() => clipboard.write('a')).toThrow('Copied to Clipboard using a Web Browser.');
  await expect(clipboard.getData()).rejects.toThrow('Not supported for this device');
  // Neither call may throw: the first does nothing here, and the second catches the refusal to
  // read.
  clipboard.clear();
  clipboard.clearClipboardIfValidData(['JoinWallet']);
});
