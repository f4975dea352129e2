import { Injectable, inject } from '@angular/core';
import { linkSummary } from '../../models/link-summary';
import { BrowserView } from '../../platform/browser-view/browser-view';
import { DesktopShellProvider } from '../desktop-shell/desktop-shell.provider';
import { Logger } from '../logger/logger';
import { PlatformProvider } from '../platform/platform.provider';
import { PopupProvider } from '../popup/popup.provider';
import { TranslateProvider } from '../translate/translate.provider';

declare global {
  interface Window {
    /** Gets each address that opens the app or brings it back. The app shell installs it. */
    handleOpenURL?: (url: string) => void;
  }
}

/** In ms. */
const MUTED_FOR = 500;

/** Opens addresses outside of the app. */
@Injectable({ providedIn: 'root' })
export class ExternalLinkProvider {
  private readonly browserView = inject(BrowserView);
  private readonly desktopShell = inject(DesktopShellProvider);
  private readonly logger = inject(Logger);
  private readonly platform = inject(PlatformProvider);
  private readonly popup = inject(PopupProvider);
  private readonly translate = inject(TranslateProvider);
  private muted?: { timer: number; handler: Window['handleOpenURL'] };

  constructor() {
    this.logger.debug('ExternalLinkProvider initialized');
  }

  /** @param optIn asks the user first, with the texts that follow. */
  async open(
    url: string,
    optIn?: boolean,
    title?: string | null,
    message?: string | null,
    okText?: string | null,
    cancelText?: string | null,
  ): Promise<void> {
    const agreed = !optIn || (await this.popup.showConfirm(title, message, okText, cancelText));
    this.openBrowser(agreed, url);
  }

  /** @param message what awaits the user there. */
  openAfterAsking(url: string, message: string, title: string | null = null): Promise<void> {
    const [open, goBack] = [this.translate.instant('Open'), this.translate.instant('Go Back')];
    return this.open(url, true, title, message, open, goBack);
  }

  /** A phone shows the page above the app, if it can. */
  async openAbove(url: string): Promise<void> {
    try {
      if (this.platform.isPhoneShell) return await this.browserView.open(url);
    } catch (error) {
      this.logger.error(error);
    }
    this.openBrowser(true, url);
  }

  openBrowser(answer: boolean, url: string): void {
    this.muteDeepLinks();
    if (!answer) return;
    // Some come from outside, and other schemes would start programs or open files.
    if (!/^(https?|mailto):/i.test(url)) this.logger.warn('Only web and mail links are opened');
    else if (this.platform.isDesktopShell) this.desktopShell.openExternalLink(url);
    else if (this.platform.isPhoneShell) void this.browserView.openOutside(url);
    else window.open(url, '_blank', 'noopener');
  }

  /** The address just opened may come back as one that opens the app. */
  private muteDeepLinks(): void {
    clearTimeout(this.muted?.timer);
    const handler = this.muted ? this.muted.handler : window.handleOpenURL;
    const mutedAt = performance.now();
    window.handleOpenURL = (url) => {
      // A phone may hold the timer for as long as its user is elsewhere, for example to log in.
      if (performance.now() - mutedAt >= MUTED_FOR) handler?.(url);
      else this.logger.debug('Skip: ' + linkSummary(url));
    };
    const timer = window.setTimeout(() => {
      window.handleOpenURL = handler;
      this.muted = undefined;
    }, MUTED_FOR);
    this.muted = { timer, handler };
  }
}
