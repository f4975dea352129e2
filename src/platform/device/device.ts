import { Injectable } from '@angular/core';
import { isPhoneShell } from '../build/build';

/** What a phone says of itself. The other builds know nothing but the platform. */
@Injectable({ providedIn: 'root' })
export class Device {
  platform: string | undefined = isPhoneShell() ? undefined : 'browser';
  version: string | undefined;
  model: string | undefined;

  async load(): Promise<void> {
    if (!isPhoneShell()) return;
    const plugin = await import('@capacitor/device');
    const info = await plugin.Device.getInfo();
    this.platform = info.platform;
    this.version = info.osVersion;
    this.model = info.model;
  }
}
