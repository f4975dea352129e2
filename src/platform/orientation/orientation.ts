import { Injectable } from '@angular/core';
import { isPhoneShell } from '../build/build';

@Injectable({ providedIn: 'root' })
export class Orientation {
  /** Keeps a phone's screen from turning. Does nothing elsewhere. */
  async lockPortrait(): Promise<void> {
    if (!isPhoneShell()) return;
    const { ScreenOrientation } = await import('@capacitor/screen-orientation');
    await ScreenOrientation.lock({ orientation: 'portrait' });
  }
}
