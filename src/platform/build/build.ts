import { isPlatform } from '@ionic/angular';

/** True in the build that runs in a phone's native shell, with its plugins. */
export function isPhoneShell(): boolean {
  return isPlatform('hybrid');
}

export function isDesktopShell(): boolean {
  return /electron\//i.test(navigator.userAgent);
}
