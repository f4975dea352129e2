/*
 * Checks which addresses get opened, by whom, and how long links that open the app are held back
 * afterwards. Platform and popup are stubs, while `window.open`, the desktop bridge and
 * `handleOpenURL` are spies, so nothing leaves the test. Fake timers drive the muting.
 */
import { TestBed } from '@angular/core/testing';
import { PlatformProvider } from '../platform/platform.provider';
import { PopupProvider } from '../popup/popup.provider';
import { ExternalLinkProvider } from './external-link.provider';

describe('ExternalLinkProvider', () => {
  const openWindow = vi.fn();
  const openExternal = vi.fn();
  const handler = vi.fn();

  // `isPhoneShell` stays undefined, so without the desktop flag addresses go to `window.open`.
  function start({ isDesktopShell = false, agreed = true } = {}): ExternalLinkProvider {
    TestBed.configureTestingModule({
      providers: [
        { provide: PlatformProvider, useValue: { isDesktopShell } },
        { provide: PopupProvider, useValue: { showConfirm: () => Promise.resolve(agreed) } },
      ],
    });
    return TestBed.inject(ExternalLinkProvider);
  }

  beforeEach(() => {
    vi.useFakeTimers();
    vi.clearAllMocks();
    vi.stubGlobal('open', openWindow);
    vi.stubGlobal('desktop', { openExternal });
    window.handleOpenURL = handler;
  });

  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    delete window.handleOpenURL;
  });

  // The scheme decides, in upper or lower case. A bare path has none and is refused.
  it.each([
    ['https://example.org/?a=b', 1],
    ['HTTP://example.org', 1],
    ['mailto:help@example.org', 1],
    ['javascript:alert(1)', 0],
    ['file:///etc/passwd', 0],
    ['smb://host/program.exe', 0],
    ['/etc/passwd', 0],
  ])('opens %s in %i window', async (url, count) => {
    await start().open(url);
    expect(openWindow).toHaveBeenCalledTimes(count);
  });

  it('opens addresses by the desktop where there is one', async () => {
    const links = start({ isDesktopShell: true });
    await links.open('https://example.org');
    await links.open('file:///etc/passwd');
    expect(openExternal.mock.calls).toEqual([['https://example.org']]);
    expect(openWindow).not.toHaveBeenCalled();
  });

  it('opens nothing that the user declines', async () => {
    await start({ agreed: false }).open('https://example.org', true, null, 'Read more?');
    expect(openWindow).not.toHaveBeenCalled();
  });

  // The second call comes at 400 ms and starts the half second anew, although the first was
  // declined: declining mutes too. The link at 800 ms is only 400 ms later and is dropped; at 900
  // ms the timer has put the handler back.
  it('keeps links from coming back for half a second after the last one', () => {
    const links = start();
    links.openBrowser(false, 'https://example.org');
    vi.advanceTimersByTime(400);
    links.openBrowser(true, 'https://example.org');
    vi.advanceTimersByTime(400);
    window.handleOpenURL!('fernwick://first');
    vi.advanceTimersByTime(100);
    window.handleOpenURL!('fernwick://second');
    expect(handler.mock.calls).toEqual([['fernwick://second']]);
  });

  it('follows the link by which a login ends, though the phone had stopped the app', () => {
    start().openBrowser(true, 'https://example.org/login');
    const now = performance.now();
    // Only the clock jumps ahead; the timer hasn't fired. The muting function is still installed
    // and must let the link through by the time that has passed.
    vi.spyOn(performance, 'now').mockReturnValue(now + 60_000);
    window.handleOpenURL!('fernwick://login?code=1');
    expect(handler.mock.calls).toEqual([['fernwick://login?code=1']]);
  });
});
