/** `npm run bench [part of a name]`: prints how long things take and how much memory they need. */
import { execFileSync } from 'node:child_process';
import { keyMeasures } from './keys';
import type { Measure } from './measure';
import { paymentMeasures } from './payments';
import { walletServiceMeasures } from './wallet-service';

const measures: Measure[] = [...keyMeasures, ...paymentMeasures, ...walletServiceMeasures];
const [wanted = '', isChild] = process.argv.slice(2);

if (isChild) {
  await run(measures.find(({ name }) => name === wanted)!);
} else {
  for (const { name } of measures.filter(({ name }) => name.includes(wanted))) {
    execFileSync(process.execPath, [process.argv[1], name, 'child'], { stdio: 'inherit' });
  }
}

async function run({ name, limit, prepare }: Measure): Promise<void> {
  const work = await prepare();
  const start = performance.now();
  await work();
  const time = Math.round(performance.now() - start);
  const memory = Math.round(process.resourceUsage().maxRSS / 1024);
  const allowed = limit ? ` (${limit} at most)` : '';
  console.log(`${name.padEnd(44)} ${String(time).padStart(6)} ms${allowed}, peak ${memory} MB`);
}
