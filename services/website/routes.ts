import type { FastifyInstance } from 'fastify';
import { webPage } from '../web-page';

const HINT =
  'Whoever runs Fernwick for others puts the address of their own page into <code>src/environments</code>.';

/** What the app shows or opens of the web: its support chat, and pages such as the terms of use. */
export function addWebsiteRoutes(app: FastifyInstance): void {
  app.get('/chat', (_request, reply) => {
    const text = `Nobody answers in this test installation. ${HINT}`;
    return reply.type('text/html').send(webPage('Support chat', `<p>${text}</p>`));
  });

  app.setNotFoundHandler((request, reply) => {
    reply.code(404);
    if (!request.headers.accept?.includes('text/html')) return reply.send({ error: 'Not Found' });
    const text = `This test installation has no page here. ${HINT}`;
    return reply.type('text/html').send(webPage('No such page', `<p>${text}</p>`));
  });
}
