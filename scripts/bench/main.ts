/** `npm run bench [part of a name]`: prints how long things take and how much memory they need. */
import { execFileSync } from 'node:child_process';
import { comparedMeasures } from './compared';
import { historyMeasures } from './history';
import { keyMeasures } from './keys';
import { type Measure, take } from './measure';
import { paymentMeasures } from './payments';
import { refreshMeasures } from './refresh';
import { startMeasures } from './start';
import { walletServiceMeasures } from './wallet-service';
import { walletViewMeasures } from './wallet-view';

const measures: Measure[] = [
  ...keyMeasures,
  ...paymentMeasures,
  ...comparedMeasures,
  ...walletServiceMeasures,
  ...startMeasures,
  ...historyMeasures,
  ...walletViewMeasures,
  ...refreshMeasures,
];
/**
 * Started by hand, the first word is part of a name, and none at all selects everything. The
 * second word is set only by the call below.
 */
const [wanted = '', isChild] = process.argv.slice(2);

if (isChild) {
  // A child gets the full name and takes the first measure that has it, so names must differ.
  await run(measures.find(({ name }) => name === wanted)!);
} else {
  for (const { name } of measures.filter(({ name }) => name.includes(wanted))) {
    // Waits for each child, so that measures never compete for the machine. A child that fails
    // ends the whole run.
    execFileSync(process.execPath, [process.argv[1], name, 'child'], { stdio: 'inherit' });
  }
}

async function run(measure: Measure): Promise<void> {
  const { value, memory, details } = await take(measure);
  const unit = 'unit' in measure ? measure.unit : 'ms';
  const { limit = Infinity } = measure;
  // Compares the value before rounding: 120.4 against a limit of 120 is missed, though it prints
  // as 120.
  const missed = value > limit ? ': missed' : '';
  const allowed = limit < Infinity ? ` (${limit} at most${missed})` : '';
  const figure = `${Math.round(value)}`.padStart(6);
  console.log(
    `${measure.name.padEnd(44)} ${figure} ${unit}${allowed}, peak ${Math.round(memory)} MB`,
  );
  if (details) console.log(`  ${details}`);
}
