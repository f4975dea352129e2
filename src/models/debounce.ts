/**
 * Holds work back until no call has come for a while, and then does it once, as last asked for. With
 * `leading` it does the first of a series at once, and what comes after that at the end.
 */
export function debounce<Args extends unknown[]>(
  work: (...args: Args) => void,
  milliseconds: number,
  { leading = false } = {},
): (...args: Args) => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let asked: Args | undefined;
  return (...args) => {
    if (leading && timer === undefined) work(...args);
    else asked = args;
    clearTimeout(timer);
    timer = setTimeout(() => {
      const last = asked;
      timer = asked = undefined;
      if (last) work(...last);
    }, milliseconds);
  };
}
