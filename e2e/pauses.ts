import type { Page } from '@playwright/test';

/** Shortens the long pauses that the app makes between requests. Called before the app starts. */
export async function shortenPauses(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const setTimeout = window.setTimeout.bind(window);
    const faster = (work: () => void, time = 0) => setTimeout(work, time < 8000 ? time : time / 50);
    Object.assign(window, { setTimeout: faster });
  });
}

declare global {
  /** Lets time pass for the timers that `holdTimers` has stopped. */
  const passTime: (time: number) => Promise<void>;
}

/**
 * Stops all timers of a page that take at least so many ms. Time passes for them only by what this
 * gives, so that neither the test nor the machine has to be faster than they are.
 */
export async function holdTimers(
  page: Page,
  shortest: number,
): Promise<(time: number) => Promise<void>> {
  await page.addInitScript(holdInPage, shortest);
  await page.evaluate(holdInPage, shortest);
  return (time) => page.evaluate((time) => passTime(time), time);
}

function holdInPage(shortest: number): void {
  type Work = () => void;
  const setTimeout = window.setTimeout.bind(window);
  const setInterval = window.setInterval.bind(window);
  const clearTimeout = window.clearTimeout.bind(window);
  const held = new Map<number, { work: Work; at: number; period?: number }>();
  let [now, id] = [0, 1e9];
  const hold = (work: Work, time: number, period?: number) => {
    held.set(++id, { work, at: now + time, period });
    return id;
  };
  const clear = (id?: number) => void (held.delete(id!) || clearTimeout(id));
  const passTime = async (time: number) => {
    const end = now + time;
    for (;;) {
      const [next] = [...held].sort(([, a], [, b]) => a.at - b.at);
      if (!next || next[1].at > end) break;
      const [id, timer] = next;
      now = timer.at;
      if (timer.period) timer.at += timer.period;
      else held.delete(id);
      timer.work();
      await new Promise((resolve) => setTimeout(() => resolve(undefined))); // It may ask for more.
    }
    now = end;
  };
  Object.assign(window, {
    passTime,
    setTimeout: (work: Work, time = 0) =>
      time < shortest ? setTimeout(work, time) : hold(work, time),
    setInterval: (work: Work, time = 0) =>
      time < shortest ? setInterval(work, time) : hold(work, time, time),
    clearTimeout: clear,
    clearInterval: clear,
  });
}
