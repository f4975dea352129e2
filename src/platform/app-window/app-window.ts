import { Injectable } from '@angular/core';
import { Capacitor } from '@capacitor/core';

/** The app among the other apps of a phone. */
@Injectable({ providedIn: 'root' })
export class AppWindow {
  /** Shows what was there before the app, which goes on behind it. Only a phone can do that. */
  async minimize(): Promise<void> {
    if (!Capacitor.isNativePlatform()) return;
    const { App } = await import('@capacitor/app');
    await App.minimizeApp();
  }

  reload(): void {
    location.reload();
  }
}
