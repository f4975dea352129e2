import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const ROOT = join(fileURLToPath(import.meta.url), '../..');

/** The Node that the project brings along. The one that runs `npm start` may be older. */
function projectNode() {
  const packages = ['linux-x64', 'linux-arm64', 'bin-darwin-arm64', 'darwin-x64', 'win-x64'];
  const files = packages.flatMap((name) =>
    ['node', 'node.exe'].map((file) => join(ROOT, `node_modules/node-${name}/bin`, file)),
  );
  return files.find((file) => existsSync(file)) ?? process.execPath;
}

/**
 * Starts a program of the project in its folder, by the project's Node.
 * @param {string[]} args
 * @param {import('node:child_process').SpawnOptions} [options]
 */
export function startNode(args, options) {
  const node = projectNode();
  // Tools start others by the name "node" and must find the same one.
  const path = `${join(node, '..')}${process.platform === 'win32' ? ';' : ':'}${process.env['PATH']}`;
  return spawn(node, args, { cwd: ROOT, env: { ...process.env, PATH: path }, ...options });
}

/**
 * Waits for a program's end and gives its output. A failed one prints its output and throws.
 * @param {import('node:child_process').ChildProcess} child
 * @param {string} failure
 */
export async function finish(child, failure) {
  const { code, output } = await outcome(child);
  if (code !== 0) {
    process.stderr.write(output);
    throw new Error(failure);
  }
  return output;
}

/**
 * How a program ended, and what it printed.
 * @param {import('node:child_process').ChildProcess} child
 * @returns {Promise<{ code: number | null; output: string }>}
 */
export async function outcome(child) {
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream?.on('data', (data) => (output += data));
  }
  const code = await new Promise((resolve, reject) => {
    child.on('error', reject);
    child.on('close', resolve);
  });
  return { code, output };
}
