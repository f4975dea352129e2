import {
  app,
  BrowserWindow,
  clipboard,
  type IpcMain,
  net,
  Notification,
  type OpenExternalPermissionRequest,
  protocol,
  safeStorage,
  type Session,
  shell,
  type WebContents,
} from 'electron';
import { randomUUID } from 'node:crypto';
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import settings from '../../capacitor.config';
import { appFile } from '../../scripts/app-file.mjs';
import { linkIn, OWN_SCHEME, URL_SCHEMES } from '../links';

const ORIGIN = 'app://fernwick';

interface Files {
  /** The built app. */
  appFolder: string;
  preload: string;
}

/** Opens the app's window. A second start only hands its link to the first. */
export async function start(files: Files): Promise<void> {
  if (!app.requestSingleInstanceLock()) {
    app.quit();
    return;
  }
  protocol.registerSchemesAsPrivileged([
    { scheme: 'app', privileges: { standard: true, secure: true, supportFetchAPI: true } },
  ]);
  registerLinks();

  const opened = app.whenReady().then(() => openWindow(files));
  const openUrl = async (url: string) => {
    (await opened).webContents.send('open-url-event', url);
  };
  const firstLink = linkIn(process.argv);
  if (firstLink) void openUrl(firstLink);
  // macOS hands links over by this event, other systems by a second start.
  app.on('open-url', (event, url) => {
    event.preventDefault();
    void openUrl(url);
  });
  app.on('second-instance', (_event, argv) => {
    void opened.then((window) => {
      if (window.isMinimized()) window.restore();
      window.focus();
    });
    const link = linkIn(argv);
    if (link) void openUrl(link);
  });
  app.on('window-all-closed', () => app.quit());
  await opened;
}

function registerLinks(): void {
  if (app.isPackaged) {
    for (const scheme of URL_SCHEMES) app.setAsDefaultProtocolClient(scheme);
    return;
  }
  // A trial has no real coins, and the system would send it payment links for good. The program is
  // then Electron itself, and has to be told what to run.
  app.setAsDefaultProtocolClient(OWN_SCHEME, process.execPath, [resolve(process.argv[1])]);
}

async function openWindow(files: Files): Promise<BrowserWindow> {
  protocol.handle('app', async (request) => {
    try {
      return await net.fetch(pathToFileURL(appFile(files.appFolder, request.url)).href);
    } catch {
      return new Response(null, { status: 404 });
    }
  });
  const window = new BrowserWindow({
    width: 420,
    height: 844,
    minWidth: 360,
    minHeight: 600,
    autoHideMenuBar: true,
    backgroundColor: settings.backgroundColor,
    webPreferences: { preload: files.preload, contextIsolation: true, sandbox: true },
  });
  const { webContents } = window;
  limitRights(webContents.session, webContents);
  window.on('focus', () => webContents.send('focus'));
  webContents.on('will-navigate', (event) => {
    if (!event.url.startsWith(`${ORIGIN}/`)) event.preventDefault();
  });
  webContents.setWindowOpenHandler(({ url }) => {
    openExternal(url);
    return { action: 'deny' };
  });
  webContents.ipc.on('protect-content', (_event, on: boolean) => window.setContentProtection(on));
  offerLogin(webContents);
  // Only this window's page is answered.
  answer(webContents.ipc);
  await window.loadURL(`${ORIGIN}/index.html`);
  return window;
}

/**
 * Or Electron would give the pages of a login, and those of shops in a frame, all that they ask for:
 * the camera, and every program of the desktop.
 */
function limitRights(session: Session, app: WebContents): void {
  session.setPermissionRequestHandler((asking, permission, answer, details) => {
    const { isMainFrame, externalURL = '' } = details as OpenExternalPermissionRequest;
    // Shops may ask the app for a payment.
    const isHarmless = isForOthers(externalURL) || linkIn([externalURL]) !== undefined;
    answer(asking === app && (permission === 'openExternal' ? isHarmless : isMainFrame));
  });
  session.setPermissionCheckHandler(
    (asking, _permission, _origin, { isMainFrame }) => asking === app && isMainFrame,
  );
}

/** A second window, whose pages reach nothing of the desktop. */
function offerLogin(app: WebContents): void {
  let login: BrowserWindow | undefined;
  const close = () => {
    login?.destroy();
    login = undefined;
  };
  app.ipc.on('open-login', (_event, url: string) => {
    close();
    if (!isWebAddress(url)) return;
    const window = new BrowserWindow({
      width: 480,
      height: 720,
      alwaysOnTop: true,
      center: true,
      show: false,
      autoHideMenuBar: true,
      // A session of its own, in memory only: nothing of a login outlives the window.
      webPreferences: { partition: `login-${randomUUID()}`, contextIsolation: true, sandbox: true },
    });
    login = window;
    window.on('closed', () => {
      if (login === window) login = undefined;
    });
    window.once('ready-to-show', () => {
      window.show();
      window.focus();
    });
    const { webContents } = window;
    limitRights(webContents.session, app);
    webContents.setWindowOpenHandler(() => ({ action: 'deny' }));
    webContents.on('did-finish-load', () =>
      app.send('login-page', { title: webContents.getTitle(), url: webContents.getURL() }),
    );
    window.loadURL(url).catch(logFailure);
  });
  app.ipc.on('close-login', close);
  app.on('destroyed', close);
}

/** The other side of preload.ts. */
function answer(ipc: IpcMain): void {
  ipc.on('read-clipboard', (event) => {
    const answer = (text: string) => (event.returnValue = text);
    // The page stands still until it has an answer.
    clipboard.readText().then(answer, () => answer(''));
  });
  ipc.on('write-clipboard', (_event, text: string) => {
    clipboard.writeText(text).catch(logFailure);
  });
  ipc.on('clear-clipboard', () => clipboard.clear());
  ipc.on('open-external', (_event, url: string) => openExternal(url));
  ipc.on('new-notification', (_event, { title, body }: { title: string; body: string }) => {
    new Notification({ title, body }).show();
  });

  ipc.handle('secrets-available', async () => {
    // Without a credential store, Linux seals with a key that everybody knows.
    const open =
      process.platform === 'linux' && safeStorage.getSelectedStorageBackend() === 'basic_text';
    return !open && (await safeStorage.isAsyncEncryptionAvailable());
  });
  ipc.handle('seal-secret', async (_event, text: string) =>
    (await safeStorage.encryptStringAsync(text)).toString('base64'),
  );
  ipc.handle('unseal-secret', async (_event, sealed: string) => {
    const { result } = await safeStorage.decryptStringAsync(Buffer.from(sealed, 'base64'));
    return result;
  });
}

function openExternal(url: string): void {
  if (isForOthers(url)) shell.openExternal(url).catch(logFailure);
}

/** Anything else than these could start a program or open a file of the desktop. */
function isForOthers(url: string): boolean {
  return isWebAddress(url) || /^mailto:/i.test(url);
}

function isWebAddress(url: string): boolean {
  return ['http:', 'https:'].includes(URL.parse(url)?.protocol ?? '');
}

function logFailure(error: Error): void {
  console.error(error.message);
}
