/** The part of Electron that the shell uses, on a desktop that tests can look at. */
import { EventEmitter } from 'node:events';
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { DesktopBridge } from './bridge';

/**
 * One object for the shell and the tests, never reset, so a test that changes a value such as the
 * keyring leaves it changed for those after it. The members that begin as undefined are filled
 * while the shell starts, and can't be used earlier.
 */
export const desktop = {
  clipboard: '',
  opened: [] as string[],
  notices: [] as object[],
  keyring: 'gnome_libsecret',
  /** What the shell offers the page. */
  bridge: undefined as unknown as DesktopBridge,
  window: undefined as unknown as BrowserWindow,
  /** The window for a login, which has nothing of the shell. */
  login: undefined as BrowserWindow | undefined,
  /** Asks for a window as the page does. */
  openWindow: undefined as unknown as WindowOpenHandler,
  /** Asks for the use of something, such as the camera, as a page does. */
  mayUse: (page: WebContents, what: string, details: object): boolean => {
    // The answer is read right after the call, so the shell's handler has to decide at once. With
    // one that answers later, lastCall would be undefined and this would throw.
    const answer = vi.fn();
    page.session.onPermissionRequest(page, what, answer, details);
    return answer.mock.lastCall![0] as boolean;
  },
  /** Asks for a file as the page does. */
  request: undefined as unknown as (request: { url: string }) => Promise<Response>,
};

type WindowOpenHandler = (details: { url: string }) => { action: string };
type Answer = (event: object, ...args: unknown[]) => unknown;
type PermissionHandler = (
  page: object,
  what: string,
  answer: (isGranted: boolean) => void,
  details: object,
) => void;

type WebContents = BrowserWindow['webContents'];

/** Logins, and the rights of pages. Without limits, pages get all that they ask for. */
class Session {
  /**
   * Grants everything until the shell sets its own handler, so a test that expects a refusal fails
   * if the shell forgot to set one for that session.
   */
  onPermissionRequest: PermissionHandler = (_page, _what, answer) => answer(true);
  readonly setPermissionCheckHandler = vi.fn();

  setPermissionRequestHandler(handler: PermissionHandler): void {
    this.onPermissionRequest = handler;
  }
}

const sessions = new Map<string, Session>();

/**
 * The same partition name gives the same session, and windows without a name share the default
 * one. Tests can thus compare sessions by identity.
 */
function sessionOf(partition = 'persist:'): Session {
  if (!sessions.has(partition)) sessions.set(partition, new Session());
  return sessions.get(partition)!;
}

/** Both ends of the channel between the page and the shell. */
class FakeIpc extends EventEmitter {
  private readonly answers = new Map<string, Answer>();

  handle(channel: string, answer: Answer): void {
    this.answers.set(channel, answer);
  }

  invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    // The handler runs at once, and a promise that it gives is passed on. A channel without
    // handler throws here instead of giving a rejected promise.
    return Promise.resolve(this.answers.get(channel)!({}, ...args));
  }
}

export class BrowserWindow extends EventEmitter {
  readonly isMinimized = () => false;
  readonly show = vi.fn();
  readonly destroy = () => (desktop.login = undefined);
  readonly focus = () => this.emit('focus');
  readonly setContentProtection = vi.fn();
  /**
   * The default session only fills the place until the constructor body sets the one of the
   * partition. Options and url are read inside functions alone, which run after construction.
   */
  readonly webContents = Object.assign(new EventEmitter(), {
    ipc: new FakeIpc(),
    send: (channel: string, ...args: unknown[]) => ipcRenderer.emit(channel, {}, ...args),
    setWindowOpenHandler: (handler: WindowOpenHandler) => {
      // A preload script marks the app's window. The handler of a login window isn't kept, so
      // openWindow goes on asking as the app's page.
      if (this.options.webPreferences.preload) desktop.openWindow = handler;
    },
    session: sessionOf(),
    getTitle: () => 'Log in',
    getURL: () => this.url,
  });
  private url = '';

  constructor(readonly options: { webPreferences: { preload?: string; partition?: string } }) {
    super();
    this.webContents.session = sessionOf(options.webPreferences.partition);
  }

  async loadURL(url: string): Promise<void> {
    this.url = url;
    if (!this.options.webPreferences.preload) {
      desktop.login = this;
      return;
    }
    // Has to be set before the import, as messages from the preload script find their way through
    // desktop.window. The module is loaded once: a second start exposes no new bridge, but the
    // earlier one then talks to the newer window.
    desktop.window = this;
    await import('./preload');
  }
}

/**
 * Looked up at each call, so that messages reach the window of the latest start.
 */
const page = () => desktop.window.webContents.ipc;
export const ipcRenderer = Object.assign(new EventEmitter(), {
  send: (channel: string, ...args: unknown[]) => page().emit(channel, {}, ...args),
  invoke: (channel: string, ...args: unknown[]) => page().invoke(channel, ...args),
});

export const contextBridge = {
  exposeInMainWorld: (_name: string, bridge: DesktopBridge) => (desktop.bridge = bridge),
};

export const app = Object.assign(new EventEmitter(), {
  isPackaged: true,
  quit: vi.fn(),
  requestSingleInstanceLock: vi.fn(() => true),
  setAsDefaultProtocolClient: vi.fn(),
  whenReady: () => Promise.resolve(),
});

export const protocol = {
  registerSchemesAsPrivileged: vi.fn(),
  handle: (_scheme: string, handler: typeof desktop.request) => (desktop.request = handler),
};

export const net = {
  // Takes file addresses only, and rejects when the file can't be read.
  fetch: async (url: string) => new Response(await readFile(fileURLToPath(url))),
};

export const clipboard = {
  clear: () => (desktop.clipboard = ''),
  readText: () => Promise.resolve(desktop.clipboard),
  writeText: (text: string) => Promise.resolve((desktop.clipboard = text)),
};

export const shell = { openExternal: (url: string) => Promise.resolve(desktop.opened.push(url)) };

export class Notification {
  constructor(private readonly notice: object) {}
  show(): void {
    desktop.notices.push(this.notice);
  }
}

export const safeStorage = {
  getSelectedStorageBackend: () => desktop.keyring,
  isAsyncEncryptionAvailable: () => Promise.resolve(true),
  encryptStringAsync: (text: string) => Promise.resolve(Buffer.from(`sealed ${text}`)),
  // Cuts off the 7 characters of "sealed " without checking them: "sealed a key" gives "a key".
  decryptStringAsync: (sealed: Buffer) => Promise.resolve({ result: sealed.toString().slice(7) }),
};
