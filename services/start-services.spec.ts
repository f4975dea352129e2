/*
 * Starts the full set of services on free ports and checks over HTTP that they answer, give their
 * ports back, report a taken port and refuse strange callers. Each test gets its own temporary
 * folder and stops its services before the folder is removed.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { get } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { FREE_PORTS } from './ports';
import { startServices } from './start-services';

let dataDir: string;
beforeEach(async () => {
  dataDir = await mkdtemp(join(tmpdir(), 'fernwick-'));
});
afterEach(() => rm(dataDir, { recursive: true }));

it('starts on free ports, and frees them when stopped', async () => {
  const services = await startServices({ dataDir, ports: FREE_PORTS });
  const health = `${services.addresses.control}/health`;
  expect(await (await fetch(health)).json()).toEqual({ ok: true });
  await services.stop();
  // `fetch` rejects when nothing listens, while an error status would still resolve, so this shows
  // that the port is closed.
  await expect(fetch(health)).rejects.toThrow();
});

it('names a taken port', async () => {
  const first = await startServices({ dataDir, ports: FREE_PORTS });
  const port = Number(new URL(first.addresses.control).port);
  await expect(
    startServices({ dataDir, ports: { ...FREE_PORTS, control: port } }),
  ).rejects.toMatchObject({ code: 'EADDRINUSE', port });
  await first.stop();
});

it('answers Fernwick and programs of this machine, but no page of others', async () => {
  const services = await startServices({ dataDir, ports: FREE_PORTS });
  const { port } = new URL(services.addresses.control);
  // Connects to this machine whatever `host` says, as that only replaces the Host header.
  const ask = (headers: Record<string, string>) =>
    new Promise<number | undefined>((resolve, reject) => {
      const options = { port, path: '/health', headers };
      get(options, ({ statusCode }) => resolve(statusCode)).on('error', reject);
    });
  const known = [
    'http://127.0.0.1:4300',
    'https://localhost',
    'app://fernwick',
    'capacitor://localhost',
  ];
  // The second one merely begins like localhost, and `null` is what browsers send for a page
  // without an origin of its own.
  const strange = ['https://example.org', 'http://localhost.example.org', 'null', 'file://'];
  for (const origin of known) expect(await ask({ origin })).toBe(200);
  for (const origin of strange) expect(await ask({ origin })).toBe(403);
  for (const host of ['test.localhost', `localhost:${port}`]) expect(await ask({ host })).toBe(200);
  expect(await ask({ host: `rebound.example.org:${port}` })).toBe(403);
  await services.stop();
});
