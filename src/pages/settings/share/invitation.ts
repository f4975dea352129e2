import { inject } from '@angular/core';
import { AppProvider } from '../../../providers/app/app.provider';
import { ConfigProvider } from '../../../providers/config/config.provider';

/** What users send to their friends. Called where a page injects its providers. */
export function createInvitation(): { text: string; url: string } {
  const { quenro, velk } = inject(ConfigProvider).getDefaults().download;
  const { url } = inject(AppProvider).info.name === 'velk' ? velk : quenro;
  return { text: 'Everything you need in a single app. Download Fernwick Wallet Now', url };
}
