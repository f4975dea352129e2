import { startNode } from './processes.mjs';

/**
 * Starts the process of the local services. It ends with this one, however this one ends.
 * Without a folder for its data, that ends with it too.
 * @param {{ dataDir?: string; freePorts?: boolean; faults?: boolean; signal?: AbortSignal }} options
 * @returns {Promise<{ addresses: Record<string, string>; ended: Promise<void>; stop: () => Promise<void> }>}
 *   `ended` is fulfilled when the process was told to stop, and rejected when it ended by itself.
 */
export async function startServices({ dataDir, freePorts, faults, signal }) {
  const args = ['scripts/run.mjs', 'services/main.ts'];
  args.push(...(dataDir === undefined ? ['--temporary'] : ['--data', dataDir]));
  if (freePorts) args.push('--free-ports');
  if (faults) args.push('--faults');
  const child = startNode(args, { stdio: ['ignore', 'inherit', 'inherit', 'ipc'] });
  let stopping = false;
  const ended = new Promise((resolve, reject) => {
    child.on('error', reject);
    child.on('exit', () =>
      stopping ? resolve(undefined) : reject(new Error('The local services ended.')),
    );
  });
  const stop = () => {
    stopping = true;
    if (child.connected) child.disconnect();
    return ended;
  };
  signal?.addEventListener('abort', () => void stop());
  const started = new Promise((resolve) => child.once('message', resolve));
  const addresses = await Promise.race([started, ended]);
  return { addresses, ended, stop };
}

/** Whether the local services run already, where the app looks for them. */
export async function servicesRun() {
  const signal = AbortSignal.timeout(2000);
  const answer = await fetch('http://127.0.0.1:3230/health', { signal }).catch(() => undefined);
  return !!answer?.ok;
}
