import { Injectable } from '@angular/core';
import { SystemBars, SystemBarsStyle, SystemBarType } from '@capacitor/core';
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
    return onPhone(async ({ StatusBar: bar }) => {
      await setStyle(theme.colorScheme === 'light' ? SystemBarsStyle.Light : SystemBarsStyle.Dark);
      await bar.setBackgroundColor({ color: theme.getPropertyValue('--page') });
    });
  }

  styleLightContent(): Promise<void> {
    return onPhone(() => setStyle(SystemBarsStyle.Dark));
  }

  styleBlackOpaque(): Promise<void> {
    return onPhone(async ({ StatusBar: bar }) => {
      await setStyle(SystemBarsStyle.Dark);
      await bar.setBackgroundColor({ color: '#000000' });
    });
  }
}

/**
 * Set through this plugin, as Android asks it last which style to keep, for example when the
 * evening theme comes on.
 */
function setStyle(style: SystemBarsStyle): Promise<void> {
  return SystemBars.setStyle({ style, bar: SystemBarType.StatusBar });
}

async function onPhone(step: (plugin: Plugin) => Promise<void>): Promise<void> {
  if (isPhoneShell()) await step(await import('@capacitor/status-bar'));
}
