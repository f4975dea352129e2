import fastify from 'fastify';
import type { TestProject } from 'vitest/node';
import { startServices } from '../scripts/services.mjs';
import type {} from '../src/testing/local-services';

/**
 * Starts local services for the app's tests, which can't do it themselves: they are built for a
 * browser. Each `POST` answers the addresses of new ones, and `DELETE` ends those with the addresses
 * it is sent. They have a process of their own, as this one is busy with the code of the tests.
 */
export default async function startTestServer({ provide }: TestProject): Promise<() => unknown> {
  const started = new Map<string, () => Promise<void>>();
  const server = fastify({ forceCloseConnections: true });
  server.post('/', async () => {
    const services = await startServices({ freePorts: true, faults: true });
    started.set(services.addresses['control'], services.stop);
    return services.addresses;
  });
  server.delete<{ Body: Record<string, string> }>('/', async ({ body }) => {
    const stop = started.get(body['control']);
    started.delete(body['control']);
    await stop?.();
    return {};
  });
  provide('testServer', await server.listen({ host: '127.0.0.1', port: 0 }));
  return async () => {
    await server.close();
    await Promise.all(Array.from(started.values(), (stop) => stop()));
  };
}
