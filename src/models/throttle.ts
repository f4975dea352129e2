/**
 * Does the work at once, and then no more for a while. What it is asked for meanwhile waits until the
 * end, when only the last of it is done.
 */
export function throttle<Args extends unknown[]>(
  work: (...args: Args) => void,
  milliseconds: number,
): (...args: Args) => void {
  let isResting = false;
  let asked: Args | undefined;
  const run = (...args: Args) => {
    if (isResting) {
      asked = args;
      return;
    }
    isResting = true;
    setTimeout(() => {
      isResting = false;
      const last = asked;
      asked = undefined;
      if (last) run(...last);
    }, milliseconds);
    work(...args);
  };
  return run;
}
