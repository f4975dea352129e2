import { Injectable } from '@angular/core';
import { isPhoneShell } from '../build/build';

type Plugin = typeof import('@capacitor/status-bar');

/** The bar with the clock above the app. Only phones have one: elsewhere nothing happens. */
@Injectable({ providedIn: 'root' })
export class StatusBar {
  show(): Promise<void> {
    return onPhone(({ StatusBar: bar }) => bar.show());
  }

  /** Lets the app reach beneath the bar, or not. */
  overlaysWebView(overlay: boolean): Promise<void> {
    return onPhone(({ StatusBar: bar }) => bar.setOverlaysWebView({ overlay }));
  }

  // The plugin names a style by the background that it suits.

  /** Text that can be read on the app's own ground, in either theme. */
  styleDefault(): Promise<void> {
    const theme = getComputedStyle(document.documentElement);
    return onPhone(async ({ StatusBar: bar, Style }) => {
      await bar.setStyle({ style: theme.colorScheme === 'light' ? Style.Light : Style.Dark });
      await bar.setBackgroundColor({ color: theme.getPropertyValue('--page') });
    });
  }

  styleLightContent(): Promise<void> {
    return onPhone(({ StatusBar: bar, Style }) => bar.setStyle({ style: Style.Dark }));
  }

  styleBlackOpaque(): Promise<void> {
    return onPhone(async ({ StatusBar: bar, Style }) => {
      await bar.setStyle({ style: Style.Dark });
      await bar.setBackgroundColor({ color: '#000000' });
    });
  }
}

async function onPhone(step: (plugin: Plugin) => Promise<void>): Promise<void> {
  if (isPhoneShell()) await step(await import('@capacitor/status-bar'));
}
