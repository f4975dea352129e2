import { Injectable } from '@angular/core';

export interface Draft {
  subject: string;
  body: string;
}

/** The mail program of a phone. */
@Injectable({ providedIn: 'root' })
export class Email {
  /** Whether there is an account to write from. Android always says so. */
  async isAvailable(): Promise<boolean> {
    const { EmailComposer } = await import('capacitor-email-composer');
    return (await EmailComposer.hasAccount()).hasAccount;
  }

  /** Opens a new mail, which the user addresses and sends. Fails without a mail program. */
  async compose(draft: Draft): Promise<void> {
    const { EmailComposer } = await import('capacitor-email-composer');
    await EmailComposer.open(draft);
  }
}
