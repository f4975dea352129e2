import { Injectable } from '@angular/core';
import { type TextFile, writeTemporaryFile } from '../files/temporary-file';

export interface Shared {
  text?: string;
  subject?: string;
  /** An address, or that of a file on the phone. */
  url?: string;
  file?: TextFile;
}

@Injectable({ providedIn: 'root' })
export class Share {
  /** Opens the phone's share sheet. Only the phone build offers to share. */
  async share({ text, subject, url, file }: Shared): Promise<void> {
    const plugin = await import('@capacitor/share');
    const files = file && [await writeTemporaryFile(file)];
    await plugin.Share.share({ text, title: subject, url, files });
  }
}
