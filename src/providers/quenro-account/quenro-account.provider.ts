import { Injectable, inject } from '@angular/core';
import { Device } from '../../platform/device/device';
import type { SigwellIdentity } from '../../platform/sigwell/sigwell';
import { AppIdentityProvider } from '../app-identity/app-identity.provider';
import { Logger } from '../logger/logger';
import { OnGoingProcessProvider } from '../on-going-process/on-going-process.provider';
import {
  PersistenceProvider,
  type QuenroAccount,
  type QuenroAccounts,
} from '../persistence/persistence.provider';
import { PlatformProvider } from '../platform/platform.provider';
import { PopupProvider } from '../popup/popup.provider';
import { QuenroProvider } from '../quenro/quenro.provider';
import { ReplaceParametersProvider } from '../replace-parameters/replace-parameters.provider';
import { TranslateProvider } from '../translate/translate.provider';

/** What the link holds by which the payment service lets the app join an account. */
export interface PairData {
  secret: string;
  email: string;
  /** Set if the account asks for a second factor. Then what the user has typed, null for nothing. */
  otp?: string | null;
}

/** Opens an account to the app. */
export interface ApiContext {
  token: string;
  pairData: Pick<PairData, 'email'>;
  appIdentity: SigwellIdentity;
}

interface BasicInfo {
  givenName?: string;
  familyName?: string;
}

export interface PairedAccount extends QuenroAccount {
  email: string;
  apiContext: ApiContext;
}

/** The accounts at the payment service that the app may use. */
@Injectable({ providedIn: 'root' })
export class QuenroAccountProvider {
  private readonly appIdentity = inject(AppIdentityProvider);
  private readonly device = inject(Device);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly persistence = inject(PersistenceProvider);
  private readonly platform = inject(PlatformProvider);
  private readonly popup = inject(PopupProvider);
  private readonly quenro = inject(QuenroProvider);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly translate = inject(TranslateProvider);

  /** By secret, what has joined an account that is not stored yet. The service takes each secret once. */
  private readonly joined = new Map<string, ApiContext>();

  constructor() {
    this.logger.debug('QuenroAccountProvider initialized');
  }

  /**
   * Joins an account, if the user agrees.
   * @param pairingReason for the question, translated: what the account is needed for.
   */
  pair(
    pairData: PairData,
    pairingReason: string | undefined,
    cb: (error: string | null, paired?: boolean, apiContext?: ApiContext) => void,
  ): void {
    void this.join(pairData, pairingReason).then(
      (apiContext) => cb(null, !!apiContext, apiContext),
      ({ message }: Error) => cb(message),
    );
  }

  /** Asks for the code of an account that has a second factor. Gives null if it was cancelled. */
  checkOtp({ otp }: PairData, cb: (code?: string | null) => void): void {
    if (!otp) {
      cb();
      return;
    }
    const message = this.translate.instant('Enter Two Factor for your Quenro account');
    void this.popup.showPrompt(null, message).then(cb);
  }

  fetchBasicInfo(
    { token }: Pick<ApiContext, 'token'>,
    cb: (error?: string | null, info?: BasicInfo) => void,
  ): void {
    this.quenro.post<BasicInfo>(
      `/api/v2/${token}`,
      { method: 'getBasicInfo' },
      ({ error, data }) => {
        if (error) {
          cb(error);
          return;
        }
        this.logger.info('Quenro Account Get Basic Info: SUCCESS');
        cb(null, data ?? {});
      },
      (failure) => cb(this.quenro._setError(failure, 'Quenro Account Error: Get Basic Info')),
    );
  }

  getAccountsAsStored(cb: (error: unknown, accounts: QuenroAccounts) => void): void {
    void this.persistence.getQuenroAccounts(this.network).then(
      (accounts = {}) => cb(null, accounts),
      (error: unknown) => cb(error, {}),
    );
  }

  /** Each with what opens it, in the order in which they were paired. */
  getAccounts(cb: (error: unknown, accounts: PairedAccount[]) => void): void {
    this.getAccountsAsStored((error, stored) => {
      const accounts = Object.entries(stored);
      if (!accounts.length) {
        cb(error, []);
        return;
      }
      this.appIdentity.getIdentity(this.network, (error, appIdentity) => {
        if (!appIdentity) {
          cb(error, []);
          return;
        }
        const paired = accounts.map(([email, account]) => ({
          ...account,
          email,
          givenName: account.givenName || '',
          familyName: account.familyName || '',
          apiContext: { token: account.token, pairData: { email }, appIdentity },
        }));
        cb(null, paired);
      });
    });
  }

  /** Keeps the cards of an account that is stored already. */
  setQuenroAccount(account: QuenroAccount & { email: string }): Promise<void> {
    return this.persistence.setQuenroAccount(this.network, account);
  }

  /** Forgets an account with all its cards. */
  removeAccount(email: string, cb: (error?: unknown) => void): void {
    void this.persistence.removeQuenroAccount(this.network, email).then(
      () => cb(),
      (error: unknown) => {
        this.logger.error('Could not remove the Quenro account:', error);
        cb(error);
      },
    );
  }

  private get network() {
    return this.quenro.getEnvironment().network;
  }

  /** Gives nothing if the user declined. */
  private async join(pairData: PairData, reason?: string): Promise<ApiContext | undefined> {
    const otp = await new Promise<string | null | undefined>((done) =>
      this.checkOtp(pairData, done),
    );
    this.onGoingProcess.set('fetchingQuenroAccount');
    let apiContext: ApiContext;
    let info: BasicInfo;
    try {
      const joined = this.joined.get(pairData.secret);
      apiContext = { ...(joined ?? (await this.createToken({ ...pairData, otp }))), pairData };
      this.joined.set(pairData.secret, apiContext);
      info = await new Promise((resolve, reject) =>
        this.fetchBasicInfo(apiContext, (error, info) =>
          info ? resolve(info) : reject(new Error(error!)),
        ),
      );
    } finally {
      this.onGoingProcess.clear();
    }
    await this.requireSameHolder(apiContext, info);
    const agreed = await this.confirm(apiContext, info, reason);
    this.joined.delete(pairData.secret);
    return agreed ? apiContext : undefined;
  }

  /**
   * Anyone can make a link that names another's address. What is paid to the account that is stored
   * by it would go to them.
   */
  private async requireSameHolder(
    { pairData: { email } }: ApiContext,
    holder: BasicInfo,
  ): Promise<void> {
    const accounts = new Map(
      Object.entries((await this.persistence.getQuenroAccounts(this.network)) ?? {}),
    );
    const stored = accounts.get(email);
    if (!stored || nameOf(stored) === nameOf(holder)) return;
    throw new Error(
      this.translate.instant(
        'The app has another account with this email address. Remove that one first.',
      ),
    );
  }

  private createToken(pairData: PairData): Promise<ApiContext> {
    const { secret, otp } = pairData;
    const params = { secret, version: 2, deviceName: this.getDeviceName(), code: otp };
    const fallback = 'Quenro service Sigwell create token: ERROR ';
    return new Promise((resolve, reject) =>
      this.quenro.postAuth<string>(
        { method: 'createToken', params },
        ({ error, data: token, appIdentity }) => {
          if (error || !token) {
            reject(new Error(error || this.quenro._setError(token, fallback)));
            return;
          }
          this.logger.info('Quenro service Sigwell create token: SUCCESS');
          resolve({ token, pairData, appIdentity });
        },
        (failure) => reject(new Error(this.quenro._setError(failure, fallback))),
      ),
    );
  }

  /** Stores the account if the user agrees. */
  private async confirm(
    { token, pairData: { email } }: ApiContext,
    holder: BasicInfo,
    reason = '',
  ): Promise<boolean> {
    const { givenName = '', familyName = '' } = holder;
    const text = reason
      ? this.translate.instant('To {{reason}} you must first add your Quenro account - {{email}}')
      : this.translate.instant('Add this Quenro account ({{email}})?');
    const agreed = await this.popup.showConfirm(
      this.translate.instant('Add Quenro Account?'),
      // Only the name comes from the service: the address is whatever the link says.
      this.replaceParameters.replace(text, {
        reason,
        email: [nameOf(holder), email].filter(Boolean).join(', '),
      }),
      this.translate.instant('Add account'),
      this.translate.instant('Go Back'),
    );
    if (agreed) await this.setQuenroAccount({ email, token, givenName, familyName });
    else this.logger.info('User cancelled Quenro pairing process');
    return agreed;
  }

  private getDeviceName(): string {
    if (this.platform.isDesktopShell) return this.platform.getOS().OSName;
    return (this.platform.isPhoneShell && this.device.model) || 'Unknown device';
  }
}

function nameOf({ givenName, familyName }: BasicInfo): string {
  return [givenName, familyName].filter(Boolean).join(' ');
}
