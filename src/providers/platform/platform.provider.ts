/*
 * Tells the rest of the app which browser, system and kind of build it runs in. The user agent and
 * the build flags are read once, when the provider is created, and the methods derive their names
 * from them. The version text of the desktop build is instead read from the navigator at each
 * call.
 */
import { Injectable, inject } from '@angular/core';
import { isPlatform } from '@ionic/angular';
import { isDesktopShell, isPhoneShell } from '../../platform/build/build';
import { Device } from '../../platform/device/device';
import { Logger } from '../logger/logger';

/** In this order: a later match takes the place of an earlier one. */
const DESKTOP_SYSTEMS = [
  { token: 'Win', OSName: 'Windows', extension: '.exe' },
  { token: 'Mac', OSName: 'MacOS', extension: '.dmg' },
  { token: 'Linux', OSName: 'Linux', extension: '-linux.zip' },
];

/**
 * Tried from the top, and the first match wins. An agent like "Chrome/140 Safari/537" fits two
 * patterns and must give chrome, so chrome stands before safari.
 */
const BROWSERS = {
  chrome: /chrome/i,
  safari: /safari/i,
  firefox: /firefox/i,
  ie: /internet explorer/i,
};

/** Where the app runs. Nothing of it changes during a run. */
@Injectable({ providedIn: 'root' })
export class PlatformProvider {
  /**
   * Stands before `ua`, whose initializer already logs through it when the user agent is empty.
   */
  private readonly logger = inject(Logger);
  private readonly device = inject(Device);

  readonly ua = this.readUserAgent();
  readonly isPhoneShell = isPhoneShell();
  readonly isDesktopShell = isDesktopShell();
  readonly isIOS = isPlatform('ios');
  readonly isAndroid = isPlatform('android');
  readonly isMobile = isPlatform('mobile') || isPlatform('tablet');
  /**
   * Built from the two flags above, so it has to be initialized after them.
   */
  readonly isDevel = !this.isMobile && !this.isDesktopShell;

  constructor() {
    this.logger.debug('PlatformProvider initialized');
  }

  getBrowserName(): string {
    const found = Object.entries(BROWSERS).find(([, pattern]) => pattern.test(this.ua));
    return found?.[0] ?? 'unknown';
  }

  /** Both texts are empty outside the desktop build. */
  getOS(): { OSName: string; extension: string } {
    const system = this.isDesktopShell
      ? DESKTOP_SYSTEMS.findLast(({ token }) => navigator.appVersion.includes(token))
      : undefined;
    return { OSName: system?.OSName ?? '', extension: system?.extension ?? '' };
  }

  /** For log lines. Begins with a blank. */
  getDeviceInfo(): string {
    if (this.isDesktopShell) return ` (${navigator.appVersion})`;
    // The defaults replace only undefined fields.
    const { platform = 'unknown', version = 'unknown', model = 'unknown' } = this.device;
    return ` (${platform} ${version} - ${model})`;
  }

  private readUserAgent(): string {
    if (!navigator.userAgent) {
      this.logger.info('Could not determine navigator. Using fixed string');
      return 'dummy user-agent';
    }
    // Cuts a number in parentheses only at the very end: "(Linux) (1234)" becomes "(Linux) " with
    // its blank, while "(Linux 12)" stays whole.
    return navigator.userAgent.replace(/\(\d+\)$/, '');
  }
}
