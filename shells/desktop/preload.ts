/*
 * Puts an object named desktop into the page, whose methods turn into messages to the shell, and
 * hands the shell's messages to listeners in the page. Links and login pages have one listener
 * each, the latest; focus may have several.
 */
import { contextBridge, ipcRenderer } from 'electron';
import type { DesktopBridge, LoginPage } from './bridge';

/** Links that came before the app listened. */
const waiting: string[] = [];
/**
 * Collects links until onOpenUrl puts a listener in its place. The handler below reads the
 * variable at each event, so it needn't be registered again.
 */
let onUrl = (url: string): unknown => waiting.push(url);
ipcRenderer.on('open-url-event', (_event, url: string) => onUrl(url));

let onLoginPage: ((page: LoginPage) => void) | undefined;
ipcRenderer.on('login-page', (_event, page: LoginPage) => onLoginPage?.(page));

const bridge: DesktopBridge = {
  readClipboard: () => ipcRenderer.sendSync('read-clipboard') as string,
  writeClipboard: (text) => ipcRenderer.send('write-clipboard', text),
  clearClipboard: () => ipcRenderer.send('clear-clipboard'),
  openExternal: (url) => ipcRenderer.send('open-external', url),
  openLogin(url, onPage) {
    onLoginPage = onPage;
    ipcRenderer.send('open-login', url);
    return () => ipcRenderer.send('close-login');
  },
  showNotice: (notice) => ipcRenderer.send('new-notification', notice),
  onOpenUrl(listener) {
    onUrl = listener;
    // Empties the list while handing it over, so a later listener doesn't get the same links
    // again.
    for (const url of waiting.splice(0)) listener(url);
  },
  onFocus(listener) {
    const handler = () => listener();
    // A wrapper for each call lets the same listener be added twice and stopped separately.
    ipcRenderer.on('focus', handler);
    return () => ipcRenderer.off('focus', handler);
  },
  protectContent: (on) => ipcRenderer.send('protect-content', on),
  secrets: {
    available: () => ipcRenderer.invoke('secrets-available') as Promise<boolean>,
    seal: (text) => ipcRenderer.invoke('seal-secret', text) as Promise<string>,
    unseal: (sealed) => ipcRenderer.invoke('unseal-secret', sealed) as Promise<string>,
  },
};
contextBridge.exposeInMainWorld('desktop', bridge);
