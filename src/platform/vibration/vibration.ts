/*
 * Passes a vibration time on to the haptics plugin, which is loaded only after the phone check has
 * passed.
 */
import { Injectable } from '@angular/core';
import { isPhoneShell } from '../build/build';

@Injectable({ providedIn: 'root' })
export class Vibration {
  /** Does nothing on a device that can't. */
  async vibrate(milliseconds: number): Promise<void> {
    if (!isPhoneShell()) return;
    const { Haptics } = await import('@capacitor/haptics');
    await Haptics.vibrate({ duration: milliseconds });
  }
}
