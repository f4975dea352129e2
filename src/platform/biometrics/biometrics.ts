import { Injectable, inject } from '@angular/core';
import { isPhoneShell } from '../build/build';
import { SystemQuestion } from '../system-question/system-question';

/** How a phone recognises its owner: by finger or face. Only the phone build can ask it. */
@Injectable({ providedIn: 'root' })
export class Biometrics {
  private readonly question = inject(SystemQuestion);
  private recognisedAt = -Infinity;

  /**
   * Whether the owner was recognised in the last second. Android may have shown the check in place of
   * the app, and then resumes the app as if its owner had been away.
   */
  get justRecognised(): boolean {
    return performance.now() - this.recognisedAt < 1000;
  }

  /**
   * Whether a finger or face will do now. On an iPhone, none does after too many wrong ones, or if its
   * owner doesn't let the app ask for theirs.
   */
  async isAvailable(): Promise<boolean> {
    const { BiometricAuth } = await import('@aparajita/capacitor-biometric-auth');
    return (await BiometricAuth.checkBiometry()).isAvailable;
  }

  /** Whether the phone is opened by a code. */
  async hasCode(): Promise<boolean> {
    const { BiometricAuth } = await import('@aparajita/capacitor-biometric-auth');
    return (await BiometricAuth.checkBiometry()).deviceIsSecure;
  }

  /**
   * Asks the owner to be recognised. Where finger and face fail, the code of the phone will do. False
   * if they cancel it.
   */
  async check({ title, reason }: { title: string; reason: string }): Promise<boolean> {
    // In a browser, the plugin would let anyone pass.
    if (!isPhoneShell()) throw new Error('Only phones recognise their owner');
    const { BiometricAuth, BiometryError, BiometryErrorType } =
      await import('@aparajita/capacitor-biometric-auth');
    try {
      const options = { reason, androidTitle: title, allowDeviceCredential: true };
      await this.question.ask(() => BiometricAuth.authenticate(options));
      this.recognisedAt = performance.now();
      return true;
    } catch (error) {
      // Android also says so of who leaves the app meanwhile.
      if (error instanceof BiometryError && error.code === BiometryErrorType.userCancel)
        return false;
      throw error;
    }
  }
}
