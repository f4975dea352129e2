import { Injectable, inject } from '@angular/core';
import type { Credentials, KeyRecord } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { AppProvider } from '../app/app.provider';
import { ConfigProvider } from '../config/config.provider';
import { DownloadProvider } from '../download/download.provider';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { ProfileProvider } from '../profile/profile.provider';
import { TwcProvider } from '../twc/twc.provider';

export interface ExportOptions {
  /** Leaves the private key out. */
  noSign?: boolean;
  /** Contacts by address, to be carried along. */
  addressBook?: object;
  /** Opens the key, if it is locked on this device. */
  password?: string;
}

/** Seals a wallet with a password of its own, so that another device can take it over. */
@Injectable({ providedIn: 'root' })
export class BackupProvider {
  private readonly app = inject(AppProvider);
  private readonly config = inject(ConfigProvider);
  private readonly downloads = inject(DownloadProvider);
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly profile = inject(ProfileProvider);
  private readonly twc = inject(TwcProvider);

  constructor() {
    this.logger.debug('BackupProvider initialized');
  }

  async walletDownload(walletId: string, opts: ExportOptions, password: string): Promise<void> {
    const wallet = this.profile.getWallet(walletId);
    const backup = this.walletExport(walletId, opts, password);
    if (!wallet || !backup) throw new Error('Could not create backup');
    const ending = `${opts.noSign ? '-noSign' : ''}-${this.app.info.nameCase}backup.aes.json`;
    await this.downloads.download(backup, this.getWalletLabel(wallet) + ending);
  }

  /** The text of the backup, or nothing if it can't be made. */
  walletExport(
    walletId: string,
    { noSign = false, addressBook, password: keyPassword }: ExportOptions,
    password: string,
  ): string | undefined {
    if (!password) return undefined;
    try {
      const wallet = this.profile.getWallet(walletId)!;
      const credentials = JSON.parse(wallet.toString()) as Credentials;
      if (noSign) delete credentials.keyId;
      const key = credentials.keyId ? this.readKey(credentials.keyId, keyPassword) : undefined;
      const backup = JSON.stringify({ credentials, key, addressBook });
      return this.twc.getCryptoHelper().encrypt(password, backup, { iter: 10_000 });
    } catch (error) {
      this.logger.error('Error exporting wallet:', error);
      return undefined;
    }
  }

  /** How files and mails name a wallet: "Daily [Savings]" if the user calls Savings so. */
  getWalletLabel({ credentials: { walletId, walletName } }: Wallet): string {
    const name = walletName || walletId;
    const alias = this.config.get().aliasFor?.[walletId];
    return alias ? `${alias} [${name}]` : name;
  }

  /** With its secrets in the clear, if they can be opened. Null for a key that is lost. */
  private readKey(keyId: string, password?: string): KeyRecord | null {
    const key = this.keys.getKey(keyId);
    if (!password) return key?.toObj() ?? null;
    if (!key) throw new Error('No matches for key id');
    // The key itself stays locked.
    return this.keys.open(key, password).toObj();
  }
}
