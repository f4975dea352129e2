/*
 * Puts each field of the feedback into the query of the configured address and posts it without a
 * body. Without an address, sending ends quietly and successfully. Comparing version tags is
 * separate from this and needs no request.
 */
import { Injectable, inject } from '@angular/core';
import { sendRequest } from '../../platform/http/http';
import { AppProvider } from '../app/app.provider';
import { Logger } from '../logger/logger';

export interface Feedback {
  email: string;
  feedback: string;
  /** 1 to 3, or a blank. */
  score: number | string;
  appVersion: string;
  platform: string;
  deviceVersion: string;
}

/**
 * Takes exactly three numbers with an optional `v` and captures the first. A suffix such as
 * `-beta` makes it fail.
 */
const VERSION_TAG = /^v?(\d+)\.\d+\.\d+$/i;

/** Sends what users say to whoever runs the app, if the build names an address for it. */
@Injectable({ providedIn: 'root' })
export class FeedbackProvider {
  private readonly logger = inject(Logger);
  /**
   * Read once at creation, so a later change of `servicesInfo` has no effect here.
   */
  readonly URL = inject(AppProvider).servicesInfo?.feedbackSheetURL ?? null;

  constructor() {
    this.logger.debug('FeedbackProvider initialized');
  }

  async send(feedback: Feedback): Promise<void> {
    if (!this.URL) return;
    const url = new URL(this.URL);
    url.searchParams.append('Email', feedback.email);
    url.searchParams.append('Feedback', feedback.feedback);
    url.searchParams.append('Score', String(feedback.score));
    url.searchParams.append('AppVersion', feedback.appVersion);
    url.searchParams.append('Platform', feedback.platform);
    url.searchParams.append('DeviceVersion', feedback.deviceVersion);
    const headers = { 'Content-Type': 'application/x-www-form-urlencoded; charset=UTF-8' };
    try {
      await sendRequest({ method: 'POST', url: url.href, headers });
    } catch (error) {
      this.logger.warn('ERROR: Feedback sent anyway.');
      // Passed on, so that the caller can tell a failure from success.
      throw error;
    }
    this.logger.info('SUCCESS: Feedback sent');
  }

  /** Compares the major versions only. Gives a message if one of the tags is none. */
  isVersionUpdated(currentVersion: string, savedVersion?: string): boolean | string {
    // A message is truthy as well, so callers have to compare the result with `true`. A missing
    // saved version is matched as empty text and gives the second message.
    const current = VERSION_TAG.exec(currentVersion);
    if (!current) return `Cannot verify the format of version tag: ${currentVersion}`;
    const saved = VERSION_TAG.exec(savedVersion ?? '');
    if (!saved) return `Cannot verify the format of the saved version tag: ${savedVersion}`;
    return Number(current[1]) === Number(saved[1]);
  }
}
