import { Injectable, inject } from '@angular/core';
import { Clipboard } from '../../platform/clipboard/clipboard';
import { DesktopShellProvider } from '../desktop-shell/desktop-shell.provider';
import { IncomingDataProvider } from '../incoming-data/incoming-data.provider';
import { Logger } from '../logger/logger';
import { PlatformProvider } from '../platform/platform.provider';

/** The clipboard of the phone or desktop. A browser keeps its own to itself. */
@Injectable({ providedIn: 'root' })
export class ClipboardProvider {
  private readonly clipboard = inject(Clipboard);
  private readonly desktopShell = inject(DesktopShellProvider);
  private readonly incomingData = inject(IncomingDataProvider);
  private readonly logger = inject(Logger);
  private readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  private readonly isDesktopShell = inject(PlatformProvider).isDesktopShell;

  constructor() {
    this.logger.debug('ClipboardProvider initialized');
  }

  async getData(): Promise<string> {
    if (this.isPhoneShell) return this.clipboard.read();
    if (this.isDesktopShell) return this.desktopShell.readFromClipboard();
    throw new Error('Not supported for this device');
  }

  /**
   * Completes once it is copied. In a browser it throws at once, so that the caller copies by the page's
   * own command: that works within a tap only.
   */
  write(value: string): Promise<void> {
    if (this.isPhoneShell) return this.clipboard.write(value);
    if (!this.isDesktopShell) throw new Error('Copied to Clipboard using a Web Browser.');
    this.desktopShell.writeToClipboard(value);
    return Promise.resolve();
  }

  /** For callers that confirm nothing. */
  copy(value: string): void {
    this.write(value).catch((error) =>
      this.logger.warn('Could not write to the clipboard:', error),
    );
  }

  clear(): void {
    if (this.isPhoneShell) this.copy('');
    else if (this.isDesktopShell) this.desktopShell.clearClipboard();
  }

  /** Clears what has served its purpose, but nothing that is not of these types. */
  clearClipboardIfValidData(types: readonly string[]): void {
    this.getData()
      .then((text) => {
        const parsedData = this.incomingData.parseData(text);
        if (!parsedData || !types.includes(parsedData.type)) return;
        this.logger.info('Cleaning clipboard data: done');
        this.clear();
      })
      .catch((error) => this.logger.debug('Cleaning clipboard data:', error));
  }
}
