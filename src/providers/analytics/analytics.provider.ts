/*
 * Passes named events on to the platform's analytics without making the caller wait. A rejected
 * recording ends as a warning in the log that names the event, so callers have no failure to
 * handle.
 */
import { Injectable, inject } from '@angular/core';
import { EventAnalytics } from '../../platform/event-analytics/event-analytics';
import { Logger } from '../logger/logger';

/** Counts named events, on phones only. */
@Injectable({ providedIn: 'root' })
export class AnalyticsProvider {
  private readonly analytics = inject(EventAnalytics);
  private readonly logger = inject(Logger);

  constructor() {
    this.logger.debug('AnalyticsProvider initialized');
  }

  logEvent(eventName: string, eventParams: Record<string, string | number | boolean>): void {
    this.analytics
      .logEvent(eventName, eventParams)
      .catch((error) => this.logger.warn(`Could not record the event "${eventName}":`, error));
  }
}
