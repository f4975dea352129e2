import { Injectable } from '@angular/core';
import { isPhoneShell } from '../build/build';

/** The picture that a phone shows until the app has started. Elsewhere nothing happens. */
@Injectable({ providedIn: 'root' })
export class SplashScreen {
  async show(): Promise<void> {
    if (!isPhoneShell()) return;
    const plugin = await import('@capacitor/splash-screen');
    await plugin.SplashScreen.show({ autoHide: false });
  }

  async hide(): Promise<void> {
    if (!isPhoneShell()) return;
    const plugin = await import('@capacitor/splash-screen');
    await plugin.SplashScreen.hide();
  }
}
