import { Obstacle } from '../../models/obstacle';
import { translatable } from '../../models/translatable';

/** Long enough for a page that is being reloaded to let go. */
const PATIENCE = 3000;

/**
 * Makes this the only tab that works on what the browser stores, until it is closed. Each tab holds
 * the wallets in its memory and writes them as a whole: two would wipe out each other's keys.
 */
export function becomeOnlyTab(): Promise<void> {
  return new Promise((resolve, reject) => {
    const untilClosed = () => {
      resolve();
      return new Promise<never>(() => undefined);
    };
    navigator.locks
      .request('fernwick', { signal: AbortSignal.timeout(PATIENCE) }, untilClosed)
      .catch((cause) =>
        reject(
          new Obstacle(
            translatable('Fernwick is open in another tab. Close that one, then reload this page.'),
            { cause },
          ),
        ),
      );
  });
}
