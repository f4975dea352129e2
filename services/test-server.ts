import fastify from 'fastify';
import type { TestProject } from 'vitest/node';
import type {} from '../src/testing/local-services';
import type { Services } from './start-services';
import { startTestServices } from './testing';

/**
 * Starts local services for the app's tests, which can't do it themselves: they are built for a
 * browser. Each `POST` answers the addresses of new ones.
 */
export default async function startTestServer({ provide }: TestProject): Promise<() => unknown> {
  const started: Services[] = [];
  const server = fastify({ forceCloseConnections: true });
  server.post('/', async () => {
    const services = await startTestServices();
    started.push(services);
    return services.addresses;
  });
  provide('testServer', await server.listen({ host: '127.0.0.1', port: 0 }));
  return async () => {
    await server.close();
    await Promise.all(started.map((services) => services.stop()));
  };
}
