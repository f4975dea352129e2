import type { FastifyInstance } from 'fastify';

const HERE = String.raw`(127\.0\.0\.1|\[::1\]|([\w-]+\.)*localhost)(:\d+)?`;
/** A page can let a name of its own lead here, and would then be of one origin with the server. */
const KNOWN_HOST = new RegExp(`^${HERE}$`, 'i');
/**
 * Pages of this machine, the app's on Android among them, and the app on desktops and iPhones. Whoever
 * serves a page here could ask the services without it.
 */
const KNOWN_ORIGIN = new RegExp(`^(https?://${HERE}|app://fernwick|capacitor://localhost)$`);

/**
 * Lets a server answer Fernwick, and programs, which name no origin, but no page that somebody opens
 * beside it.
 */
export function keepStrangersOut(app: FastifyInstance): void {
  app.addHook('onRequest', async ({ headers: { host = '', origin } }, reply) => {
    if (KNOWN_HOST.test(host) && (origin === undefined || KNOWN_ORIGIN.test(origin))) return;
    return reply.code(403).send({ message: 'Only Fernwick is answered here' });
  });
}
