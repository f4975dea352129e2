import type { FastifyInstance } from 'fastify';

/** Answers pages of any origin, also those that send `headers`, and reads the forms of its own. */
export function openToPages(app: FastifyInstance, headers: string): void {
  app.addHook('onRequest', (_request, reply, next) => {
    reply.header('access-control-allow-origin', '*');
    next();
  });
  app.options('/*', (_request, reply) =>
    reply.header('access-control-allow-headers', headers).status(204).send(),
  );
  app.addContentTypeParser(
    'application/x-www-form-urlencoded',
    { parseAs: 'string' },
    (_request, body, done) => done(null, Object.fromEntries(new URLSearchParams(String(body)))),
  );
}
