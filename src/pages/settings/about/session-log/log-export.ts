/*
 * Turns the entries of the logger into one text and hands it over as a download, through the share
 * sheet or as an email. The download and both ways of sending start from prepareSessionLogs, which
 * in turn relies on filterLogs for the order. On Android sendLogs goes straight to sharing;
 * elsewhere it tries email first and falls back to sharing. Failures of sharing and of writing the
 * email end in the log, while those of a download reach the caller.
 */
import { Injectable, inject } from '@angular/core';
import type { TextFile } from '../../../../platform/files/temporary-file';
import { Email } from '../../../../platform/email/email';
import { Share } from '../../../../platform/share/share';
import { AppProvider } from '../../../../providers/app/app.provider';
import { DownloadProvider } from '../../../../providers/download/download.provider';
import { type LogEntry, Logger } from '../../../../providers/logger/logger';
import { PlatformProvider } from '../../../../providers/platform/platform.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';

const ALL = 4;

/** Hands the whole log over, whatever of it is on screen. */
@Injectable({ providedIn: 'root' })
export class LogExport {
  private readonly app = inject(AppProvider);
  private readonly downloads = inject(DownloadProvider);
  private readonly email = inject(Email);
  private readonly logger = inject(Logger);
  private readonly platform = inject(PlatformProvider);
  private readonly sharing = inject(Share);
  private readonly translate = inject(TranslateProvider);

  /** The entries up to a weight, the oldest first: the clock may have been set back meanwhile. */
  filterLogs(weight: number): LogEntry[] {
    // The comparison gives 1, -1 or 0 without subtracting, so it also works for timestamps that
    // are text. Entries with equal timestamps keep the order in which the logger gave them, as the
    // sort is stable.
    return this.logger
      .get(weight)
      .sort((a, b) => Number(a.timestamp > b.timestamp) - Number(a.timestamp < b.timestamp));
  }

  prepareSessionLogs(): string {
    // The three empty strings leave three blank lines between the warning and the first entry.
    const head = [
      'Session Logs.',
      'Be careful, this could contain sensitive private data',
      '',
      '',
      '',
    ];
    // An entry of level info with the message Ready becomes [timestamp][info]Ready. The empty
    // string after the last entry ends the text with a line break.
    const lines = this.filterLogs(ALL).map(
      ({ timestamp, level, msg }) => `[${timestamp}][${level}]${msg}`,
    );
    return [...head, ...lines, ''].join('\n');
  }

  async download(): Promise<void> {
    await this.downloads.download(this.prepareSessionLogs(), `${this.name()}.txt`);
  }

  async sendLogs(): Promise<void> {
    // The same name each time, so that copies don't pile up on the phone.
    const name = `${this.app.info.nameCase}-logs.txt`;
    const file = { name, text: this.prepareSessionLogs() };
    // Unlike the file name, the subject carries the time, which tells several sent logs apart.
    const subject = this.name();
    const message = this.translate.instant(
      'Session Logs. Be careful, this could contain sensitive private data',
    );
    if (this.platform.isAndroid) await this.shareAndroid(message, subject, file);
    else await this.shareIOS(message, subject, file);
  }

  /**
   * Also the way out for iOS without email. The error stops here, so sendLogs resolves even if
   * nothing was shared.
   */
  private async shareAndroid(text: string, subject: string, file: TextFile): Promise<void> {
    try {
      await this.sharing.share({ text, subject, file });
    } catch (error) {
      this.logger.error('socialSharing Error: ', error);
    }
  }

  private async shareIOS(body: string, subject: string, file: TextFile): Promise<void> {
    // A check that fails counts as no email, so the user still gets the share sheet.
    if (!(await this.email.isAvailable().catch(() => false))) {
      this.logger.warn('sharing via email is not possible');
      return this.shareAndroid(body, subject, file);
    }
    this.logger.info('sharing via email is possible');
    try {
      await this.email.compose({ subject, body, file });
      this.logger.info('Email created successfully: ');
    } catch (error) {
      this.logger.error('socialSharing Error: ', error);
    }
  }

  private name(): string {
    // The time is in UTC, whatever the zone of the device.
    return `${this.app.info.nameCase}-logs ${new Date().toISOString()}`;
  }
}
