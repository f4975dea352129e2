import { Injectable, inject } from '@angular/core';
import { env } from '../../environments/environment';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';

type Fields = Record<string, string>;

/** Tells Google Analytics which pages are opened. The app itself is known by a random number. */
@Injectable({ providedIn: 'root' })
export class GAnalyticsProvider {
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  /** What every hit tells. Nothing, if the installation's number can't be read. */
  private tracker?: Promise<Fields | undefined>;

  constructor() {
    this.logger.debug('Starting GA');
  }

  /** Pages that are opened meanwhile are reported when it has started. */
  startTrackerWithId(id: string): void {
    this.tracker = this.readClientId().then(
      (cid) => ({ v: '1', tid: id, cid, an: 'Fernwick' }),
      (error) => void this.logger.log(error),
    );
  }

  trackView(screenName: string): void {
    this.logger.log(screenName);
    void this.send({ t: 'pageview', dp: screenName });
  }

  trackEvent(category: string, action: string, label: string, value: number): void {
    void this.send({ t: 'event', ec: category, ea: action, el: label, ev: String(value) });
  }

  private async readClientId(): Promise<string> {
    const stored = await this.persistence.getGAClientId();
    if (stored) return stored;
    const created = crypto.randomUUID();
    await this.persistence.setGAClientId(created);
    return created;
  }

  private async send(hit: Fields): Promise<void> {
    const tracker = await this.tracker;
    if (!tracker || !env.analyticsService) return;
    const body = new URLSearchParams({ ...tracker, ...hit });
    // One that gets lost is no loss.
    await fetch(`${env.analyticsService}collect`, { method: 'POST', body }).catch(() => undefined);
  }
}
