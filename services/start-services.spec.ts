import { mkdtemp, rm } from 'node:fs/promises';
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
