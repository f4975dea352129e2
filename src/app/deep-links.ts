import { Injectable, inject } from '@angular/core';
import { coinOfScheme, coins } from 'wallet-client/coins';
import { linkSummary } from '../models/link-summary';
import { BrowserView } from '../platform/browser-view/browser-view';
import { AppProvider } from '../providers/app/app.provider';
import { DesktopShellProvider } from '../providers/desktop-shell/desktop-shell.provider';
import { IncomingDataProvider } from '../providers/incoming-data/incoming-data.provider';
import { Logger } from '../providers/logger/logger';
import { WalletModalProvider } from '../providers/wallet-tabs/wallet-modal.provider';

/** The link of the widget on a phone's home screen. */
const SCAN_LINK = 'fernwick://scan';
/** In ms: by then the first pages stand. */
const CAPTURED_URL_DELAY = 2000;

/** Follows the links that open the app or bring it back. */
@Injectable({ providedIn: 'root' })
export class DeepLinks {
  private readonly app = inject(AppProvider);
  private readonly browserView = inject(BrowserView);
  private readonly desktopShell = inject(DesktopShellProvider);
  private readonly incomingData = inject(IncomingDataProvider);
  private readonly logger = inject(Logger);
  private readonly walletModal = inject(WalletModalProvider);

  /** On phones. Begins with the link that started the app. */
  handleDeepLinks(): void {
    window.handleOpenURL = (url) => {
      void this.browserView.close();
      if (url === SCAN_LINK) {
        this.logger.log('app was resumed by wdiget');
        void this.walletModal.openScanner('ScanPage');
      } else {
        this.logger.info('App was resumed by custom url scheme');
        this.handleOpenUrl(url);
      }
    };

    const url = window.handleOpenURL_LastURL;
    if (!url) return;
    delete window.handleOpenURL_LastURL;
    setTimeout(() => this.followCaptured(url), CAPTURED_URL_DELAY);
  }

  handleDeepLinksDesktop(): void {
    this.desktopShell.onOpenUrl((pathData) => {
      this.logger.log('URL:', linkSummary(pathData));
      this.processUrl(pathData);
    });
  }

  /**
   * Finds the link in what the desktop hands over, such as the arguments of a second start. The first
   * one counts: its label may hold another.
   */
  processUrl(pathData: string): void {
    const { name } = this.app.info;
    const schemes = [...coinOfScheme.keys(), name].join('|');
    const found = new RegExp(`\\b(${schemes}):`, 'i').exec(pathData);
    if (!found) {
      this.logger.debug('URL found', linkSummary(pathData));
      this.handleOpenUrl(pathData);
      return;
    }
    const coin = coinOfScheme.get(found[1].toLowerCase());
    this.logger.debug(`${coin ? coins[coin].name : name} URL found`);
    const link = pathData.slice(found.index);
    this.handleOpenUrl(/^ethereum:\//i.test(link) ? link.replace('amount', 'value') : link);
  }

  private followCaptured(url: string): void {
    if (url === SCAN_LINK) {
      this.logger.info('App was opened by widget');
      void this.walletModal.openScanner('ScanPage');
    } else {
      this.logger.info('App was opened by custom url scheme');
      this.handleOpenUrl(url);
    }
  }

  private handleOpenUrl(url: string): void {
    if (this.incomingData.redir(url)) return;
    this.logger.warn('Unknown URL! : ' + linkSummary(url));
  }
}
