import { Injectable, inject } from '@angular/core';
import { maskLink } from '../models/mask-link';
import { BrowserView } from '../platform/browser-view/browser-view';
import { AppProvider } from '../providers/app/app.provider';
import { DesktopShellProvider } from '../providers/desktop-shell/desktop-shell.provider';
import {
  IncomingDataProvider,
  type IncomingDataType,
} from '../providers/incoming-data/incoming-data.provider';
import { Logger } from '../providers/logger/logger';
import { WalletModalProvider } from '../providers/wallet-tabs/wallet-modal.provider';

/** Of the widget on a phone's home screen. */
const SCAN_LINK = 'fernwick://scan';
/** Whoever has one can take money with it, or a seat in a shared wallet. */
const SECRETS: readonly IncomingDataType[] = ['ImportPrivateKey', 'JoinWallet', 'PrivateKey'];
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
      this.logger.log('URL:', this.withoutSecrets(pathData));
      this.processUrl(pathData);
    });
  }

  /** Finds the address in what the desktop hands over, such as the arguments of a second start. */
  processUrl(pathData: string): void {
    const { name } = this.app.info;
    const schemes = {
      'bitcoincash:/': 'Bitcoin Cash',
      'bitcoin:/': 'Bitcoin',
      'norvane:/': 'Norvane',
      'ethereum:/': 'Ethereum',
      [`${name}://`]: name,
    };
    const found = Object.entries(schemes).find(([scheme]) => pathData.includes(scheme));
    if (!found) {
      this.logger.debug('URL found', this.withoutSecrets(pathData));
      this.handleOpenUrl(pathData);
      return;
    }
    const [scheme, title] = found;
    this.logger.debug(`${title} URL found`);
    const text = scheme === 'ethereum:/' ? pathData.replace('amount', 'value') : pathData;
    this.handleOpenUrl(text.slice(text.indexOf(scheme)));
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
    this.logger.warn('Unknown URL! : ' + this.withoutSecrets(url));
  }

  /** What may be logged of a text from outside: users can share the log. */
  private withoutSecrets(text: string): string {
    const type = this.incomingData.parseData(text)?.type;
    return type && SECRETS.includes(type) ? type : maskLink(text);
  }
}
