import { wait } from './wait';

const RETRY_DELAY = 10_000;

/**
 * Loads a part of the app that browsers fetch when it is first needed: again and again, as the network
 * comes and goes.
 */
export async function loadPatiently<T>(load: () => Promise<T>): Promise<T> {
  for (;;) {
    try {
      return await load();
    } catch {
      await Promise.race([networkReturns(), wait(RETRY_DELAY)]);
    }
  }
}

/** Ends when the device is online again. */
export function networkReturns(): Promise<unknown> {
  return new Promise((resolve) => addEventListener('online', resolve, { once: true }));
}
