/** One line of `npm run bench`. It runs in a process of its own, so that its memory is its own. */
export interface Measure {
  name: string;
  /** Milliseconds that the design allows. */
  limit?: number;
  /** Gets everything ready and gives the work that is timed. */
  prepare: () => (() => unknown) | Promise<() => unknown>;
}
