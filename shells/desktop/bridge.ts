declare global {
  interface Window {
    /** Only there in the desktop build, whose user agent holds "Electron/" and a version. */
    readonly desktop?: DesktopBridge;
  }
}

export interface LoginPage {
  title: string;
  url: string;
}

/** What the desktop shell offers the app. */
export interface DesktopBridge {
  readClipboard(): string;
  writeClipboard(text: string): void;
  clearClipboard(): void;

  /** Opens an http, https or mailto address in the desktop's own program for it. */
  openExternal(url: string): void;

  /**
   * Opens a window of its own for a login at an outside service, and tells of each page that it
   * shows. Gives the way to close it.
   */
  openLogin(url: string, onPage: (page: LoginPage) => void): () => void;

  /** Shows a notice of the system ("new-notification"). */
  showNotice(notice: { title: string; body: string }): void;

  /**
   * Hears of links that open the app ("open-url-event"). A new listener takes the place of the
   * earlier one. The link that started the app waits until somebody listens.
   */
  onOpenUrl(listener: (url: string) => void): void;

  /** Hears when the app's window gains the focus. Gives the way to stop it. */
  onFocus(listener: () => void): () => void;

  /** Blackens the window on screenshots and recordings, where the system can. */
  protectContent(on: boolean): void;

  secrets: {
    /** False where the system has no credential store, as on a Linux desktop without keyring. */
    available(): Promise<boolean>;
    /** Seals a text with a key from the system's credential store. */
    seal(text: string): Promise<string>;
    /** Fails when the text was sealed by another user or on another machine. */
    unseal(sealed: string): Promise<string>;
  };
}
