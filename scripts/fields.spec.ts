/*
 * Searches the app's sources for input and textarea tags, and fails for those that neither carry
 * the mark `nothing-learns` nor match a harmless kind.
 */
import { readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { ROOT } from './processes.mjs';

/** Names, e-mail addresses, amounts and the like: a keyboard may know and correct them. */
const HARMLESS = /type="email"|"new-password"|inputmode="(decimal|url)"|autocapitalize="[sw]/;

it('keyboards learn nothing from the fields for phrases, passwords and addresses', () => {
  const fields = readdirSync(join(ROOT, 'src'), { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.spec)\.(html|ts)$/.test(file))
    .flatMap((file) =>
      readFileSync(join(ROOT, 'src', file), 'utf8').match(/<ion-(input|textarea)\b[^]*?>\n/g),
    )
    .filter((field) => field !== null);
  // Should the pattern above stop matching tags, the next check would pass on an empty list; this
  // one fails instead.
  expect(fields.length).toBeGreaterThan(30);
  expect(fields.filter((field) => !/nothing-learns/.test(field) && !HARMLESS.test(field))).toEqual(
    [],
  );
});
