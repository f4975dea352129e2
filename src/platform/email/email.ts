import { Injectable } from '@angular/core';
import { base64 } from '@scure/base';
import type { TextFile } from '../files/temporary-file';

export interface Draft {
  subject: string;
  body: string;
  file?: TextFile;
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
  async compose({ subject, body, file }: Draft): Promise<void> {
    const { EmailComposer } = await import('capacitor-email-composer');
    const attachments = file && [
      {
        type: 'base64' as const,
        name: file.name,
        path: base64.encode(new TextEncoder().encode(file.text)),
      },
    ];
    await EmailComposer.open({ subject, body, attachments });
  }
}
