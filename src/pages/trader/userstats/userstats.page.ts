/*
 * Loads a trader's statistics for a chosen number of days and puts them into a signal. The
 * constructor asks for the week at once, and later choices take the same path through the
 * provider.
 */
import { Component, inject, signal } from '@angular/core';
import { IonItem, IonLabel, IonList } from '@ionic/angular';
import { Logger } from '../../../providers/logger/logger';
import { TraderProvider, type UserStats } from '../../../providers/trader/trader.provider';
import { PAGE_FRAME } from '../../page-frame';

/** How a trader has fared in a period. */
@Component({
  selector: 'page-userstats',
  imports: [IonItem, IonLabel, IonList, PAGE_FRAME],
  templateUrl: './userstats.page.html',
})
export class UserstatsPage {
  protected readonly periods = [
    { text: 'All period', days: 0 },
    { text: '1 Day', days: 1 },
    { text: '1 Week', days: 7 },
    { text: '2 Weeks', days: 14 },
    { text: '1 Month', days: 30 },
  ];

  private readonly logger = inject(Logger);
  private readonly trader = inject(TraderProvider);

  private selectedPeriod = 7;
  readonly viewData = signal<UserStats | null>(null);

  constructor() {
    void this.selectPeriod(this.selectedPeriod);
  }

  /**
   * A failed request is logged and leaves viewData as it was.
   */
  async selectPeriod(period: number): Promise<void> {
    // Set before the request, so that an answer for 1 that arrives after 30 was chosen finds 30
    // here and is dropped.
    this.selectedPeriod = period;
    try {
      const stats = await this.trader.getUserStats(period);
      // Another may have been chosen meanwhile.
      if (period === this.selectedPeriod) this.viewData.set(stats);
    } catch (error) {
      this.logger.error('Could not load the statistics:', error);
    }
  }
}
