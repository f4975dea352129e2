import { Injectable, inject } from '@angular/core';
import { Logger } from '../logger/logger';

/** What the desktop offers the app. Only the desktop build has it. */
@Injectable({ providedIn: 'root' })
export class DesktopShellProvider {
  constructor() {
    inject(Logger).debug('DesktopShellProvider initialized');
  }

  readFromClipboard(): string {
    return window.desktop!.readClipboard();
  }

  writeToClipboard(text: string): void {
    window.desktop!.writeClipboard(text);
  }

  clearClipboard(): void {
    window.desktop!.clearClipboard();
  }

  /** In the program that the desktop opens such addresses with. */
  openExternalLink(url: string): void {
    window.desktop!.openExternal(url);
  }

  /** In a window of its own, whose pages it tells of. Gives the way to close it. */
  openLogin(url: string, onPage: (page: { title: string; url: string }) => void): () => void {
    return window.desktop!.openLogin(url, onPage);
  }

  /** Takes the place of an earlier listener. */
  onOpenUrl(listener: (url: string) => void): void {
    window.desktop!.onOpenUrl(listener);
  }
}
