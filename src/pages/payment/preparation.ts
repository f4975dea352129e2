import { inject } from '@angular/core';
import { OnGoingProcessProvider } from '../../providers/on-going-process/on-going-process.provider';

/** What is done for the chosen wallet before its payment can be approved: only the last choice counts. */
export class Preparation {
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private latest?: symbol;

  /**
   * @param steps end once `isLatest` is false: another wallet was chosen, or the page is left.
   * @param fail tells why they failed.
   */
  async run(
    steps: (isLatest: () => boolean) => Promise<void>,
    fail: (error: unknown) => void | Promise<void>,
  ): Promise<void> {
    const preparation = (this.latest = Symbol());
    const isLatest = () => preparation === this.latest;
    try {
      await steps(isLatest);
    } catch (error) {
      if (isLatest()) await fail(error);
    } finally {
      if (isLatest()) this.stop();
    }
  }

  stop(): void {
    if (this.latest) this.onGoingProcess.clear();
    this.latest = undefined;
  }
}
