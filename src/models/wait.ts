export function wait(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

/** Ends once what has changed by now is on screen. */
export function drawn(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
}

/** Ends when the app has nothing else to do, or is busy for long. */
export function idle(): Promise<void> {
  // Safari doesn't tell.
  if (!('requestIdleCallback' in window)) return drawn();
  return new Promise((resolve) => requestIdleCallback(() => resolve(), { timeout: 500 }));
}
