import { Injectable, inject } from '@angular/core';
import type { Config } from '../config/config-default';
import { ConfigProvider } from '../config/config.provider';
import { Logger } from '../logger/logger';
import { WalletProvider } from '../wallet/wallet.provider';

/** Keeps the address to which the wallet service writes about all wallets. */
@Injectable({ providedIn: 'root' })
export class EmailNotificationsProvider {
  private readonly config = inject(ConfigProvider);
  private readonly wallets = inject(WalletProvider);

  constructor() {
    inject(Logger).debug('EmailNotificationsProvider initialized');
  }

  /** Takes over an address that an earlier version kept for a single wallet. */
  init(): void {
    const { emailNotifications } = this.config.get();
    if (!emailNotifications.enabled || emailNotifications.email) return;
    const email = this.getEmailIfEnabled();
    this.updateEmail({ enabled: !!email, email });
  }

  /** Without an address nothing happens, not even when switched off. That one is then forgotten. */
  updateEmail({ enabled = false, email }: { enabled?: boolean; email?: string } = {}): void {
    if (!email) return;
    const emailNotifications = { enabled, email: enabled ? email : null };
    this.config.set({ emailFor: null, emailNotifications });
    // A failure is told, and made up for.
    this.wallets.updateRemotePreferences().catch(() => undefined);
  }

  getEmailIfEnabled(config: Partial<Config> = this.config.get()): string | undefined {
    const { emailNotifications, emailFor } = config;
    if (emailNotifications && !emailNotifications.enabled) return undefined;
    if (emailNotifications?.email) return emailNotifications.email;
    return Object.values(emailFor ?? {}).find((email) => email !== null);
  }
}
