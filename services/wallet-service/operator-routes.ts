import type { FastifyInstance } from 'fastify';
import type { WireServerMessage } from '../../wallet-client/wire';
import { announce } from './notifications';
import { queuedMails, queuedPushes } from './outbox';
import type { Service } from './service';
import { setServerMessages } from './status';

/** For whoever runs the service. They belong on a port that no client reaches. */
export function addOperatorRoutes(app: FastifyInstance, service: Service): void {
  app.get('/pushes', () => queuedPushes(service));
  app.get('/mails', () => queuedMails(service));
  app.put<{ Body: WireServerMessage[] }>('/server-messages', ({ body }) => {
    setServerMessages(service, body);
    return {};
  });
  app.post<{ Body: { subject: string; message: string } }>('/announcements', ({ body }) => {
    announce(service, body.subject, body.message);
    return {};
  });
}
