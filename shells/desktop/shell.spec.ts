import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { app, desktop } from './electron-stand-in';
import { start } from './shell';

vi.mock('electron', () => import('./electron-stand-in'));

let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'fernwick-desktop-'));
  await mkdir(join(folder, 'app'));
  await writeFile(join(folder, 'app/index.html'), 'the app');
  // Lies beside the app's folder, so that a path leading out would find a real file. A 404 then
  // shows a refusal, not a missing file.
  await writeFile(join(folder, 'secret.txt'), 'not for the page');
  process.argv.push('bitcoin:started-the-app');
  await start({ appFolder: join(folder, 'app'), preload: 'preload.cjs' });
});
afterAll(() => rm(folder, { recursive: true }));

it('serves the files of the app, and no others', async () => {
  const index = await desktop.request({ url: 'app://fernwick/index.html' });
  expect(await index.text()).toBe('the app');
  // The first is merely missing, the others try to leave the folder. URL parsing resolves .. and
  // also %2e%2e, but leaves %2f alone, so that one stays a single segment until it is decoded.
  for (const path of ['missing.js', '../secret.txt', '..%2fsecret.txt', '%2e%2e%2fsecret.txt']) {
    expect(await desktop.request({ url: `app://fernwick/${path}` })).toMatchObject({ status: 404 });
  }
});

it('hands links to the app, also those that came before it listened', async () => {
  const links: string[] = [];
  app.emit('second-instance', {}, ['fernwick', '--flag', 'fernwick://scan']);
  // Neither a path nor a web address is a link for the app, so nothing of this may turn up in the
  // list.
  app.emit('second-instance', {}, ['fernwick', '/etc/hosts', 'https://example.org']);
  await Promise.resolve();
  desktop.bridge.onOpenUrl((url) => links.push(url));
  const event = { preventDefault: vi.fn() };
  // Comes when the listener is there already, so it has to follow the two that waited.
  app.emit('open-url', event, 'ethereum:0x00');
  await vi.waitFor(() =>
    expect(links).toEqual(['bitcoin:started-the-app', 'fernwick://scan', 'ethereum:0x00']),
  );
  expect(event.preventDefault).toHaveBeenCalled();
});

it.each([
  ['https://example.org/a?b', true],
  ['HTTP://example.org', true],
  ['mailto:someone@example.org', true],
  ['file:///etc/passwd', false],
  ['javascript:alert(1)', false],
  ['smb://host/share', false],
  ['calculator.exe', false],
])('opens %s outside: %s', (url, opens) => {
  // A new list for each row, as addresses opened by earlier rows would count otherwise.
  desktop.opened = [];
  desktop.bridge.openExternal(url);
  expect(desktop.opened).toEqual(opens ? [url] : []);
});

it('stays on the app, and opens no second window', () => {
  const { webContents } = desktop.window;
  const leave = { url: 'https://example.org', preventDefault: vi.fn() };
  const reload = { url: 'app://fernwick/index.html', preventDefault: vi.fn() };
  for (const event of [leave, reload]) webContents.emit('will-navigate', event);
  expect(leave.preventDefault).toHaveBeenCalled();
  expect(reload.preventDefault).not.toHaveBeenCalled();

  expect(desktop.openWindow({ url: 'https://example.org' })).toEqual({ action: 'deny' });
});

it('opens a window for a login, and tells of its pages', () => {
  const onPage = vi.fn();
  // A file address opens no window, though the bridge has taken the listener by then.
  desktop.bridge.openLogin('file:///etc/passwd', onPage);
  expect(desktop.login).toBeUndefined();
  const url = 'https://example.org/login';
  const close = desktop.bridge.openLogin(url, onPage);
  desktop.login!.webContents.emit('did-finish-load');
  expect(onPage.mock.calls).toEqual([[{ title: 'Log in', url }]]);
  const page = desktop.login!.webContents;
  // Refused even in the main frame, where the app itself is granted the same.
  expect(desktop.mayUse(page, 'media', { isMainFrame: true })).toBe(false);
  close();
  expect(desktop.login).toBeUndefined();
});

it('forgets a login with its window', () => {
  const logIn = () => {
    const close = desktop.bridge.openLogin('https://example.org/login', vi.fn());
    const { webContents, options } = desktop.login!;
    expect(desktop.mayUse(webContents, 'media', { isMainFrame: true })).toBe(false);
    // Electron would store what it holds.
    expect(options.webPreferences.partition).not.toMatch(/^persist:/);
    close();
    return webContents.session;
  };
  // The app's session and one for each login. If both logins shared a partition, the set would
  // hold two.
  const sessions = new Set([desktop.window.webContents.session, logIn(), logIn()]);
  expect(sessions.size).toBe(3);
});

// The first two rows differ only in the frame, the last three only in the scheme of the address.
it.each([
  ['media', { isMainFrame: true }, true],
  ['media', { isMainFrame: false }, false],
  ['openExternal', { isMainFrame: false, externalURL: 'norvane:?r=https://shop.example' }, true],
  ['openExternal', { isMainFrame: false, externalURL: 'mailto:shop@example.org' }, true],
  ['openExternal', { isMainFrame: false, externalURL: 'search-ms:query=a' }, false],
])('lets the app, and shops in a frame, use %s as %j: %s', (what, details, expected) => {
  expect(desktop.mayUse(desktop.window.webContents, what, details)).toBe(expected);
});

it('reaches clipboard, notices, window and focus', async () => {
  const { bridge } = desktop;
  bridge.writeClipboard('copied');
  // Electron itself waits for this answer.
  const event = { returnValue: undefined };
  desktop.window.webContents.ipc.emit('read-clipboard', event);
  await vi.waitFor(() => expect(event.returnValue).toBe('copied'));
  bridge.clearClipboard();
  expect(desktop.clipboard).toBe('');

  bridge.showNotice({ title: 'Payment received', body: '1 NVX' });
  expect(desktop.notices).toEqual([{ title: 'Payment received', body: '1 NVX' }]);

  bridge.protectContent(true);
  expect(desktop.window.setContentProtection).toHaveBeenCalledWith(true);

  const onFocus = vi.fn();
  const stop = bridge.onFocus(onFocus);
  desktop.window.emit('focus');
  stop();
  // After stop this must not count, so the listener has heard one of the two.
  desktop.window.emit('focus');
  expect(onFocus).toHaveBeenCalledOnce();
});

it('seals secrets only where the desktop keeps the key', async () => {
  const { secrets } = desktop.bridge;
  expect(await secrets.unseal(await secrets.seal('a key'))).toBe('a key');
  expect(await secrets.available()).toBe(true);
  desktop.keyring = 'basic_text';
  // Makes the outcome the same on whatever system the tests run.
  vi.stubGlobal('process', { ...process, platform: 'linux' });
  expect(await secrets.available()).toBe(false);
  vi.unstubAllGlobals();
});

it('leaves the window to the shell that runs already', async () => {
  // Holds for the next call only; the start in the last test gets the lock again.
  app.requestSingleInstanceLock.mockReturnValueOnce(false);
  await start({ appFolder: folder, preload: 'preload.cjs' });
  expect(app.quit).toHaveBeenCalled();
});

it("leaves payment links to the user's own wallet as long as it is a trial", async () => {
  // Forgets the calls of earlier starts, which would break the count of exactly one below.
  app.setAsDefaultProtocolClient.mockClear();
  app.isPackaged = false;
  await start({ appFolder: join(folder, 'app'), preload: 'preload.cjs' });
  // One call means that the app's own scheme is the only one claimed. Unpackaged, the program is
  // Electron itself, which needs an argument to know what to run.
  expect(app.setAsDefaultProtocolClient).toHaveBeenCalledExactlyOnceWith(
    'fernwick',
    process.execPath,
    [expect.any(String)],
  );
});
