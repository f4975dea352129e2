import { Injectable } from '@angular/core';
import { isPhoneShell } from '../build/build';

/**
 * Keeps what is on screen out of screenshots and recordings, and out of the list of open apps, as far
 * as the device can. A browser can't.
 */
@Injectable({ providedIn: 'root' })
export class PrivacyScreen {
  private readonly pages = new Set<object>();

  /** Holds until `uncover` was called for all pages, as the next one enters before this one leaves. */
  async cover(page: object): Promise<void> {
    if (this.pages.has(page)) return;
    this.pages.add(page);
    if (this.pages.size === 1) await protect(true);
  }

  async uncover(page: object): Promise<void> {
    if (this.pages.delete(page) && !this.pages.size) await protect(false);
  }
}

async function protect(on: boolean): Promise<void> {
  window.desktop?.protectContent(on);
  if (!isPhoneShell()) return;
  const { PrivacyScreen: plugin } = await import('@capacitor/privacy-screen');
  if (on) await plugin.enable({ ios: { blurEffect: 'dark' } });
  else await plugin.disable();
}
