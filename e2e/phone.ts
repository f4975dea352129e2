import type { Page } from '@playwright/test';
import { test as base } from './test';

/** What a phone holds on which the app was started before, without any wallet. */
export const PROFILE = '{"version":"2.0.0","createdOn":1700000000000,"credentials":[]}';

type Options = Record<string, string>;

interface Call {
  callbackId: string;
  pluginId: string;
  methodName: string;
  options: Options;
}

interface HttpCall {
  url: string;
  method: string;
  headers: Options;
  params: Options;
  data?: string | object;
}

type System = 'android' | 'ios';

/** The facts that a phone tells of itself. */
const DEVICES: Record<System, Options> = {
  android: { platform: 'android', osVersion: '16', model: 'Fairphone' },
  ios: { platform: 'ios', osVersion: '26.0', model: 'iPhone18,1' },
};

/**
 * Plays a phone around the page: the app runs as its phone build, on the native shell's own
 * bridge, and finds here what the device would do. Files and keys outlive a reload, as they outlive a
 * restart there.
 */
export class Phone {
  readonly files = new Map<string, string>();
  /** What the app told the device to do, such as "StatusBar.show". */
  readonly calls: string[] = [];
  clipboard = '';
  clipboardIsFull = false;
  diskIsFull = false;
  /** The mail that was opened last. Null on a phone that has no mail program. */
  mail: Options | null = {};
  /** What was last given to the share sheet. */
  shared: Options = {};
  /** Apps beside this one, by the scheme of their links. */
  readonly apps: string[] = [];
  /** What they were told to open. */
  readonly opened: string[] = [];
  /** Where pushes for this phone are sent. Without it, its user allows none. */
  pushToken: string | undefined;
  /** What becomes of a finger on the sensor: the code of a refusal, or nothing if it is known. */
  finger: 'userCancel' | 'noDeviceCredential' | undefined;
  /** Whether fingers will do, or the code of the phone alone. */
  isSensorOpen = true;
  /** Whether the user leaves the app instead of touching the sensor. */
  isLeftForFinger = false;

  /** Ends when the app is back in front of what the phone last showed over it. */
  interruption = Promise.resolve();

  /** Without it, an app finds the clipboard empty. */
  private hasFocus = true;

  private readonly keychain = new Map<string, string>();
  /** What Android has yet to write there. It ends with the app. */
  private readonly unwritten = new Map<string, string>();
  private readonly listeners = new Map<string, string[]>();
  /** What nobody has listened to yet. */
  private readonly retained = new Map<string, object[]>();

  private readonly plugins: Record<string, Record<string, (options: Options) => unknown>> = {
    App: { minimizeApp: () => undefined },
    AppLauncher: {
      canOpenUrl: ({ url }) => ({ value: this.apps.includes(url.split(':')[0]) }),
      openUrl: ({ url }) => {
        this.opened.push(url);
        return { completed: true };
      },
    },
    BiometricAuthNative: {
      checkBiometry: () => ({
        isAvailable: this.isSensorOpen,
        deviceIsSecure: true,
        biometryType: 3,
        biometryTypes: [3],
      }),
      internalAuthenticate: async () => {
        const code = this.finger;
        await this.interrupt(this.isLeftForFinger);
        if (code) throw Object.assign(new Error('No finger'), { code });
      },
    },
    Browser: { open: () => undefined, close: () => undefined },
    CapacitorHttp: {
      // Only the page finds the services.
      request: (options) =>
        this.page.evaluate(
          async ({ url, params, data, method, headers }) => {
            const query = new URLSearchParams(params);
            const body = typeof data === 'object' ? JSON.stringify(data) : data;
            const answer = await fetch(`${url}?${query}`, { method, headers, body });
            return { status: answer.status, data: await answer.text() };
          },
          options as object as HttpCall,
        ),
    },
    Clipboard: {
      read: () => {
        if (!this.clipboard || !this.hasFocus) throw new Error('There is no data on the clipboard');
        return { value: this.clipboard, type: 'text/plain' };
      },
      write: ({ string }) => {
        if (this.clipboardIsFull) throw new Error('The text is too large');
        this.clipboard = string;
      },
    },
    // An iPhone's log, which also hears what the page writes.
    Console: { log: () => undefined },
    Device: { getInfo: () => DEVICES[this.system] },
    Disk: {
      flush: () => undefined,
      flushSecrets: () => {
        for (const secret of this.unwritten) this.keychain.set(...secret);
      },
    },
    EmailComposer: {
      hasAccount: () => ({ hasAccount: !!this.mail }),
      open: (draft) => void (this.mail = draft),
    },
    Filesystem: {
      readFile: ({ path }) => ({ data: this.fileAt(path) }),
      writeFile: ({ path, data }) => {
        if (this.diskIsFull) throw new Error('No space left on the device');
        this.files.set(path, data);
        return { uri: `file:///${path}` };
      },
      rename: ({ from, to }) => {
        this.files.set(to, this.fileAt(from));
        this.files.delete(from);
      },
      deleteFile: ({ path }) => {
        this.fileAt(path);
        this.files.delete(path);
      },
    },
    Haptics: { vibrate: () => undefined },
    PushNotifications: {
      checkPermissions: () => ({ receive: this.pushToken ? 'granted' : 'denied' }),
      requestPermissions: () => ({ receive: 'denied' }),
      register: () => this.tell('PushNotifications.registration', { value: this.pushToken }),
      removeAllDeliveredNotifications: () => undefined,
    },
    ScreenOrientation: { lock: () => undefined },
    SecureStorage: {
      internalGetItem: ({ prefixedKey }) => ({
        data: this.unwritten.get(prefixedKey) ?? this.keychain.get(prefixedKey) ?? null,
      }),
      internalSetItem: ({ prefixedKey, data }) => {
        const store = this.system === 'android' ? this.unwritten : this.keychain;
        store.set(prefixedKey, data);
      },
    },
    Share: {
      share: (options) => {
        this.shared = options;
        return this.interrupt();
      },
    },
    SplashScreen: { hide: () => undefined, show: () => undefined },
    StatusBar: {
      show: () => undefined,
      setBackgroundColor: () => undefined,
      setOverlaysWebView: () => undefined,
    },
    SystemBars: { setStyle: () => undefined },
  };

  constructor(
    private readonly page: Page,
    private readonly system: System = 'android',
  ) {}

  /** Before the app starts. */
  async connect(): Promise<void> {
    // A page that is gone hears nothing more.
    this.page.on('framenavigated', (frame) => {
      if (frame !== this.page.mainFrame()) return;
      this.listeners.clear();
      this.unwritten.clear();
    });
    await this.page.exposeFunction('callDevice', (call: string) =>
      this.answer(JSON.parse(call) as Call),
    );
    const headers = Object.entries(this.plugins).map(([name, methods]) => ({
      name,
      methods: [
        { name: 'addListener' },
        { name: 'removeListener' },
        ...Object.keys(methods).map((method) => ({ name: method, rtype: 'promise' })),
      ],
    }));
    await this.page.addInitScript(
      ([PluginHeaders, system]) => {
        const answer = (text: string) => text && Capacitor.fromNative(JSON.parse(text));
        const android = { postMessage: (call: string) => void callDevice(call).then(answer) };
        const ios = { postMessage: (call: object) => android.postMessage(JSON.stringify(call)) };
        Object.assign(window, { Capacitor: { PluginHeaders, Plugins: {} } });
        if (system === 'android') Object.assign(window, { androidBridge: android });
        else Object.assign(window, { webkit: { messageHandlers: { bridge: ios } } });
      },
      [headers, this.system] as const,
    );
    // Both systems have the same one.
    const bridge = 'node_modules/@capacitor/android/capacitor/src/main/assets/native-bridge.js';
    await this.page.addInitScript({ path: bridge });
  }

  /** The phone shows a question of its own in front of the app, until `resume`. */
  async cover(): Promise<void> {
    this.hasFocus = false;
    await this.page.evaluate(() => {
      document.hasFocus = () => false;
      document.dispatchEvent(new Event('pause'));
    });
  }

  /** The user leaves the app, and comes back to it. */
  async pause(): Promise<void> {
    await this.cover();
    await this.stop();
  }

  async resume(): Promise<void> {
    await this.page.evaluate(() => document.dispatchEvent(new Event('resume')));
    // The focus follows a moment later.
    await this.page.waitForTimeout(50);
    this.hasFocus = true;
    await this.page.evaluate(() => {
      document.hasFocus = () => true;
      dispatchEvent(new Event('focus'));
    });
  }

  async pressBack(): Promise<void> {
    await this.page.evaluate(() => document.dispatchEvent(new Event('backbutton')));
  }

  /** The keys on the screen come up, or go. */
  async moveKeyboard(event: 'keyboardWillShow' | 'keyboardWillHide'): Promise<void> {
    await this.page.evaluate((event) => dispatchEvent(new Event(event)), event);
  }

  /** A link that leads to the app. Before the app starts, it is what starts it. */
  openUrl(url: string): Promise<void> {
    return this.tell('App.appUrlOpen', { url });
  }

  /** A push in the phone's tray that the user taps. It may start the app, too. */
  tapPush(data: Options): Promise<void> {
    const notification = { id: '1', data };
    const event = 'PushNotifications.pushNotificationActionPerformed';
    return this.tell(event, { actionId: 'tap', notification });
  }

  private async answer({ callbackId, pluginId, methodName, options }: Call): Promise<string> {
    if (methodName === 'addListener') {
      const event = `${pluginId}.${options['eventName']}`;
      this.listeners.set(event, [callbackId]);
      for (const data of this.retained.get(event) ?? []) await this.send(callbackId, data);
      this.retained.delete(event);
      return '';
    }
    this.calls.push(`${pluginId}.${methodName}`);
    try {
      const data = await this.plugins[pluginId][methodName](options);
      return JSON.stringify({ callbackId, success: true, data });
    } catch (error) {
      const { message, code } = error as Error & { code?: string };
      return JSON.stringify({ callbackId, success: false, error: { message, code } });
    }
  }

  /** Android pauses the app for what it shows in front of it, and resumes it after the answer. */
  private async interrupt(isLeft = false): Promise<void> {
    if (this.system === 'ios' && !isLeft) return;
    let end!: () => void;
    this.interruption = new Promise((resolve) => (end = resolve));
    await this.cover();
    if (isLeft) await this.stop();
    // The test may have ended by then.
    setTimeout(() => void this.resume().then(end, end), 50);
  }

  private async stop(): Promise<void> {
    for (const callbackId of this.listeners.get('App.appStateChange') ?? [])
      await this.send(callbackId, { isActive: false });
  }

  /** Waits for a listener if there is none. */
  private async tell(event: string, data: object): Promise<void> {
    const listeners = this.listeners.get(event);
    if (!listeners) this.retained.set(event, [...(this.retained.get(event) ?? []), data]);
    else for (const callbackId of listeners) await this.send(callbackId, data);
  }

  private async send(callbackId: string, data: object): Promise<void> {
    await this.page.evaluate((answer) => Capacitor.fromNative(answer), {
      callbackId,
      success: true,
      data,
      save: true,
    });
  }

  private fileAt(path: string): string {
    const text = this.files.get(path);
    if (text !== undefined) return text;
    throw Object.assign(new Error('File does not exist'), { code: 'OS-PLUG-FILE-0008' });
  }
}

declare global {
  const Capacitor: { fromNative(answer: unknown): void };
  function callDevice(call: string): Promise<string>;
}

export interface PhoneOptions {
  system: System;
}

export const test = base.extend<PhoneOptions & { phone: Phone }>({
  system: ['android', { option: true }],
  phone: async ({ page, system }, use) => {
    const phone = new Phone(page, system);
    await phone.connect();
    await use(phone);
  },
});
