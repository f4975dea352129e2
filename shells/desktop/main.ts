import { app, BrowserWindow, ipcMain, net, protocol, safeStorage } from 'electron';
import { join, normalize } from 'node:path';
import { pathToFileURL } from 'node:url';
import { linkIn } from './links.js';

protocol.registerSchemesAsPrivileged([
  { scheme: 'app', privileges: { standard: true, secure: true, supportFetchAPI: true } },
]);

export async function start(root: string): Promise<BrowserWindow | undefined> {
  if (!app.requestSingleInstanceLock()) {
    app.quit();
    return undefined;
  }
  app.setAsDefaultProtocolClient('fernwick');
  await app.whenReady();
  protocol.handle('app', (request) =>
    net.fetch(pathToFileURL(join(root, normalize(new URL(request.url).pathname))).toString()),
  );
  ipcMain.handle('secret:seal', (_event, text: string) =>
    safeStorage.encryptString(text).toString('base64'),
  );
  const window = new BrowserWindow({
    width: 420,
    height: 800,
    webPreferences: { preload: join(root, 'preload.js'), contextIsolation: true, sandbox: true },
  });
  const send = (url: string | undefined): void => {
    if (url) window.webContents.send('open-url', url);
  };
  app.on('second-instance', (_event, argv) => send(linkIn(argv)));
  app.on('open-url', (event, url) => {
    event.preventDefault();
    send(url);
  });
  await window.loadURL('app://localhost/index.html');
  return window;
}
