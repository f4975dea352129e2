/** One line of `npm run bench`. It runs in a process of its own, so that its memory is its own. */
export type Measure = {
  name: string;
  /** What the design allows, in the measure's unit. */
  limit?: number;
} & (Timed | Counted);

interface Timed {
  /** Gets everything ready and gives the work that is timed, in milliseconds. */
  prepare: () => (() => unknown) | Promise<() => unknown>;
}

/** Measures by itself, as what happens in a browser. */
interface Counted {
  unit: 'ms' | 'kB' | '%';
  measure: () => Promise<Figure>;
}

export interface Figure {
  value: number;
  /** Peak memory in MB. */
  memory: number;
  details?: string;
}

export async function take(measure: Measure): Promise<Figure> {
  if ('measure' in measure) return measure.measure();
  const work = await measure.prepare();
  const start = performance.now();
  await work();
  const value = performance.now() - start;
  return { value, memory: process.resourceUsage().maxRSS / 1024 };
}
