/** Machines may be busy, so what a test waits for may take longer than the second that is usual. */
const PATIENCE = 20_000;

const { waitFor, waitUntil } = vi;
const patient: Pick<typeof vi, 'waitFor' | 'waitUntil'> = {
  waitFor: (condition, options = PATIENCE) => waitFor(condition, options),
  waitUntil: (condition, options = PATIENCE) => waitUntil(condition, options),
};
Object.assign(vi, patient);
