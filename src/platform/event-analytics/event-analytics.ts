import { Injectable } from '@angular/core';
import { Capacitor, registerPlugin } from '@capacitor/core';

const NAME = 'FirebaseAnalytics';

/** Part of the push messaging of phones, for shells that are built with it. */
@Injectable({ providedIn: 'root' })
export class EventAnalytics {
  private readonly plugin = registerPlugin<{ logEvent(event: object): Promise<void> }>(NAME);

  async logEvent(name: string, params: object): Promise<void> {
    if (Capacitor.isPluginAvailable(NAME)) await this.plugin.logEvent({ name, params });
  }
}
