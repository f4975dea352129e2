import { Injectable } from '@angular/core';

export interface Shared {
  text?: string;
  subject?: string;
  /** An address, or that of a file on the phone. */
  url?: string;
}

@Injectable({ providedIn: 'root' })
export class Share {
  /** Opens the phone's share sheet. Only the phone build offers to share. */
  async share({ text, subject, url }: Shared): Promise<void> {
    const plugin = await import('@capacitor/share');
    await plugin.Share.share({ text, title: subject, url });
  }
}
