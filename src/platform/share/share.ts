import { Injectable, inject } from '@angular/core';
import { isPhoneShell } from '../build/build';
import {
  type BinaryFile,
  type TextFile,
  removeTemporaryFile,
  writeTemporaryFile,
} from '../files/temporary-file';
import { SystemQuestion } from '../system-question/system-question';

export interface Shared {
  text?: string;
  subject?: string;
  /** An address, or that of a file on the phone. */
  url?: string;
  file?: TextFile | BinaryFile;
}

type Message = Required<Pick<Shared, 'text'>> & Pick<Shared, 'url'>;

const encode = encodeURIComponent;
const twitter = ({ text, url }: Message) =>
  `twitter://post?message=${encode(url ? `${text} ${url}` : text)}`;

/** The link by which each app that takes a share by itself is given one. */
const TARGETS = {
  'com.apple.social.twitter': twitter,
  'com.twitter.android': twitter,
  telegram: ({ text, url = '' }: Message) => `tg://msg_url?url=${encode(url)}&text=${encode(text)}`,
  whatsapp: ({ text }: Message) => `whatsapp://send?text=${encode(text)}`,
};

export type ShareTarget = keyof typeof TARGETS;

/** Milliseconds. Some apps read a file only after the share sheet has closed. */
const READING_TIME = 60_000;

@Injectable({ providedIn: 'root' })
export class Share {
  private readonly question = inject(SystemQuestion);
  /** By the names of the files. */
  private readonly removals = new Map<string, ReturnType<typeof setTimeout>>();

  /**
   * Opens the phone's share sheet. Only the phone build offers to share. A file stays on the phone just
   * as long as others may need to read it.
   */
  async share(shared: Shared): Promise<void> {
    try {
      await this.openSheet(shared);
    } finally {
      if (shared.file) this.removeLater(shared.file.name);
    }
  }

  /** Fails if that app isn't there. */
  async canShareVia(target: ShareTarget): Promise<void> {
    if (!isPhoneShell()) throw new Error('Only phones share through an app');
    const { AppLauncher } = await import('@capacitor/app-launcher');
    const { value } = await AppLauncher.canOpenUrl({ url: TARGETS[target]({ text: 'msg' }) });
    if (!value) throw new Error(`There is no app for ${target}`);
  }

  async shareVia(target: ShareTarget, message: Message): Promise<void> {
    const { AppLauncher } = await import('@capacitor/app-launcher');
    await AppLauncher.openUrl({ url: TARGETS[target](message) });
  }

  private async openSheet({ text, subject, url, file }: Shared): Promise<void> {
    const plugin = await import('@capacitor/share');
    const files = file && [await writeTemporaryFile(file)];
    await this.question.ask(() => plugin.Share.share({ text, title: subject, url, files }));
  }

  private removeLater(name: string): void {
    clearTimeout(this.removals.get(name));
    this.removals.set(
      name,
      setTimeout(() => this.remove(name), READING_TIME),
    );
  }

  private remove(name: string): void {
    // What is left all the same, the next one of that name replaces.
    removeTemporaryFile(name).catch(() => undefined);
  }
}
