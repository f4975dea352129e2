import { Injectable, inject } from '@angular/core';
import type { Wallet } from '../../models/wallet';
import { Biometrics } from '../../platform/biometrics/biometrics';
import { AppProvider } from '../app/app.provider';
import { ConfigProvider } from '../config/config.provider';
import { Logger } from '../logger/logger';
import { PlatformProvider } from '../platform/platform.provider';

/** Messages of errors that callers tell apart. */
export const TouchIdErrors = {
  fingerprintCancelled: 'FINGERPRINT_CANCELLED',
  noScreenLock: 'NO_SCREEN_LOCK',
} as const;

/** How phones refuse a check when even the code that opens them is gone. */
const NO_SCREEN_LOCK = ['noDeviceCredential', 'passcodeNotSet', 'biometryNotEnrolled'];

/** Asks the phone whether its owner holds it. */
@Injectable({ providedIn: 'root' })
export class TouchIdProvider {
  private readonly app = inject(AppProvider);
  private readonly biometrics = inject(Biometrics);
  private readonly config = inject(ConfigProvider);
  private readonly logger = inject(Logger);
  private readonly platform = inject(PlatformProvider);
  /** Before log lines, as the phones differ in how they check. */
  private readonly system = this.platform.isIOS ? '(iOS)' : '(Android)';

  constructor() {
    this.logger.debug('TouchIdProvider initialized');
  }

  /** Whether a finger or face will do now. */
  async isAvailable(): Promise<boolean> {
    if (!this.platform.isPhoneShell) return false;
    try {
      if (await this.biometrics.isAvailable()) return true;
      this.logger.warn(`${this.system} Biometric ID is not available`);
    } catch (error) {
      this.logger.warn(`${this.system} Biometric ID is not available for this device`, error);
    }
    return false;
  }

  private async hasCode(): Promise<boolean> {
    return this.platform.isPhoneShell && this.biometrics.hasCode().catch(() => false);
  }

  /**
   * Fails if the owner is not recognised, with `FINGERPRINT_CANCELLED` if they cancel it, and with
   * `NO_SCREEN_LOCK` if the phone has no way to know them.
   */
  async check(): Promise<void> {
    const recognised = await this.biometrics
      .check({ title: this.app.info.nameCase, reason: 'Request Biometric Authentication' })
      .catch((error) => {
        this.logger.warn('Could not get Biometric ID Authenticated', error);
        const { code = '' } = Object(error) as { code?: string };
        if (!NO_SCREEN_LOCK.includes(code)) throw error;
        throw new Error(TouchIdErrors.noScreenLock, { cause: error });
      });
    if (!recognised) {
      this.logger.debug(`${this.system} Biometric ID authentication cancelled`);
      throw new Error(TouchIdErrors.fingerprintCancelled);
    }
    this.logger.debug('Successfully authenticated');
  }

  /** Whether the owner must be recognised before the wallet signs or shows its secrets. */
  isNeeded({ credentials }: Pick<Wallet, 'credentials'>): boolean {
    return !!this.config.get().touchIdFor?.[credentials.walletId];
  }

  /** Checks where the wallet needs it. A phone that has nothing to go by any more bars nobody. */
  async checkWallet(wallet: Pick<Wallet, 'credentials'>): Promise<void> {
    if (!this.isNeeded(wallet)) return;
    if (!(await this.isAvailable()) && !(await this.hasCode())) return;
    await this.check().catch((error: Error) => {
      // Android also tells of a code if only the SIM card is locked by one.
      if (error.message !== TouchIdErrors.noScreenLock) throw error;
    });
  }
}
