import { Injectable } from '@angular/core';
import { isPhoneShell } from '../build/build';

/** A phone's own view of a web site, above the app. The other builds open a site outside. */
@Injectable({ providedIn: 'root' })
export class BrowserView {
  async open(url: string): Promise<void> {
    if (!/^https?:/i.test(url)) throw new Error('Only web sites can be opened');
    const { Browser } = await import('@capacitor/browser');
    await Browser.open({ url });
  }

  /**
   * Leaves the app for the phone's browser or mail program. An iPhone lets a page itself open a
   * window only as long as the tap lasts, not after a question.
   */
  async openOutside(url: string): Promise<void> {
    const { AppLauncher } = await import('@capacitor/app-launcher');
    await AppLauncher.openUrl({ url });
  }

  /** Does nothing if none is open. */
  async close(): Promise<void> {
    if (!isPhoneShell()) return;
    const { Browser } = await import('@capacitor/browser');
    // Android's can't be closed by an app.
    await Browser.close().catch(() => undefined);
  }
}
