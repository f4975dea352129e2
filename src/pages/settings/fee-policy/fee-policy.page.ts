/*
 * Shows the fee levels to choose from, with the cost and the usual waiting time of the chosen one.
 * Entering the page fetches the levels for one coin and keeps them, so a later choice only looks
 * up its figures there and needs no new request. The choice itself goes to the config, whether or
 * not the figures could be fetched.
 */
import { Component, inject, signal } from '@angular/core';
import { IonItem, IonLabel, IonList } from '@ionic/angular';
import { RadioListComponent } from '../../../components/radio-list/radio-list.component';
import { KeysPipe } from '../../../pipes/keys.pipe';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { DateFormat } from '../../../platform/date-format/date-format';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { type FeeLevels, FeeProvider } from '../../../providers/fee/fee.provider';
import { Logger } from '../../../providers/logger/logger';
import { PAGE_FRAME } from '../../page-frame';

const COIN = 'btc';
const NETWORK = 'livenet';
const MINUTES_PER_BLOCK = 10;

/** Chooses how much payments cost, and tells what that means for one in bitcoin. */
@Component({
  selector: 'page-fee-policy',
  imports: [IonItem, IonLabel, IonList, PAGE_FRAME, RadioListComponent, TranslatePipe],
  templateUrl: './fee-policy.page.html',
})
export class FeePolicyPage {
  private readonly config = inject(ConfigProvider);
  protected readonly dates = inject(DateFormat);
  private readonly fees = inject(FeeProvider);
  private readonly logger = inject(Logger);

  /**
   * A custom fee is left out, as it has no fixed level whose figures could be looked up here.
   */
  protected readonly feeOpts = new KeysPipe()
    .transform(this.fees.getFeeOpts())
    .filter(({ key }) => key !== 'custom')
    .map(({ key, value }) => ({ value: key, label: value }));
  protected readonly currentFeeLevel = signal(this.fees.getCurrentFeeLevel());

  private feeLevels?: FeeLevels['levels'];
  /** Both undefined until they are known. A failure leaves what is shown already. */
  protected readonly feePerSatByte = signal<string | undefined>(undefined);
  /**
   * In minutes, not blocks.
   */
  protected readonly avgConfirmationTime = signal<number | undefined>(undefined);
  protected readonly error = signal<string | undefined>(undefined);

  async ionViewDidEnter(): Promise<void> {
    // Each visit tries again, so the error of an earlier one must not stay beside new figures.
    this.error.set(undefined);
    try {
      this.feeLevels = (await this.fees.getFeeLevels(COIN)).levels;
      this.updateCurrentValues();
    } catch (error) {
      this.logger.error(error);
      this.error.set((error as Error).message);
    }
  }

  protected save(level: string): void {
    this.currentFeeLevel.set(level);
    // Choosing the stored level again writes nothing. The signal is set before this, so it follows
    // the list either way.
    if (level === this.fees.getCurrentFeeLevel()) return;
    this.logger.debug('New fee level: ' + level);
    this.updateCurrentValues();
    this.setFee();
  }

  private updateCurrentValues(): void {
    const found = this.feeLevels?.[NETWORK].find(({ level }) => level === this.currentFeeLevel());
    // Before the levels have arrived there is nothing to look up; ionViewDidEnter calls this again
    // once they have.
    if (!found) return;
    // From a fee per 1000 bytes to one per byte: 12345 gives 12.345, shown as "12".
    this.feePerSatByte.set(Math.round(found.feePerKb / 1000).toFixed());
    // A level that aims at 3 blocks gives 30 minutes.
    this.avgConfirmationTime.set(found.nbBlocks * MINUTES_PER_BLOCK);
  }

  private setFee(): void {
    this.config.set({ wallet: { settings: { feeLevel: this.currentFeeLevel() } } });
  }
}
