import type { FastifyInstance } from 'fastify';
import type { WireServerMessage } from '../../wallet-client/wire';
import { announce } from './notifications';
import { queuedMails, queuedPushes } from './outbox';
import type { Service } from './service';
import { setServerMessages } from './status';

const text = { type: 'string' };

const messagesSchema = {
  body: {
    type: 'array',
    items: {
      type: 'object',
      required: ['id', 'priority'],
      properties: { id: text, priority: { type: 'number' } },
    },
  },
};

const announcementSchema = {
  body: {
    type: 'object',
    required: ['subject', 'message'],
    properties: { subject: text, message: text },
  },
};

/** For whoever runs the service. They belong on a port that no client reaches. */
export function addOperatorRoutes(app: FastifyInstance, service: Service): void {
  app.get('/pushes', () => queuedPushes(service));
  app.get('/mails', () => queuedMails(service));
  /** Shown on every home screen, in place of those before. */
  app.put<{ Body: WireServerMessage[] }>(
    '/server-messages',
    { schema: messagesSchema },
    ({ body }) => {
      setServerMessages(service, body);
      return {};
    },
  );
  /** Shown to everyone once. */
  app.post<{ Body: { subject: string; message: string } }>(
    '/announcements',
    { schema: announcementSchema },
    ({ body }) => {
      announce(service, body.subject, body.message);
      return {};
    },
  );
}
