import type { FastifyInstance } from 'fastify';
import { setTimeout as wait } from 'node:timers/promises';
import type { Fault } from './fault';

/** Marks a request that is done late, and meets no fault then. */
const LATE = 'x-late';

/**
 * Lets the services fail on demand. Only tests make one: without it there is no way to cause a
 * fault.
 */
export class Faults {
  private faults: Fault[] = [];
  private dying = false;

  /** Takes the place of all earlier ones. */
  set(...faults: Fault[]): void {
    this.faults = faults.map((fault) => ({ ...fault }));
    this.dying = false;
  }

  /** Makes a service fail when told. */
  attach(app: FastifyInstance): void {
    app.decorateRequest('fault', null);
    app.addHook('onRequest', async (request, reply) => {
      if (request.method === 'OPTIONS' || LATE in request.headers) return;
      const fault = this.take(request.url);
      if (!fault) return;
      if (fault.delay) await wait(fault.delay);
      if (fault.dieInWrite) this.dying = true;
      if (fault.status === undefined && fault.body === undefined) return;
      if (fault.afterWork || fault.workDelay !== undefined) {
        request.setDecorator('fault', fault);
        return;
      }
      // Without it, a browser reports a dead connection in place of the answer.
      reply.header('access-control-allow-origin', '*');
      return reply.code(fault.status ?? 200).send(fault.body ?? {});
    });
    app.addHook('preHandler', async (request, reply) => {
      const workDelay = request.getDecorator<Fault | null>('fault')?.workDelay;
      if (workDelay === undefined) return;
      const { method, url, headers, body } = request;
      const late = { method: method as 'POST', url, headers: { ...headers, [LATE]: '' } };
      setTimeout(() => void app.inject({ ...late, payload: body as object }), workDelay);
      return reply.send({});
    });
    app.addHook('onSend', async (request, reply, payload) => {
      const fault = request.getDecorator<Fault | null>('fault');
      if (!fault) return payload;
      reply.code(fault.status ?? 200).removeHeader('content-length');
      return typeof fault.body === 'string' ? fault.body : JSON.stringify(fault.body ?? {});
    });
  }

  /** The databases call it when a change is written but not yet kept. */
  beforeCommit(): void {
    if (this.dying) process.kill(process.pid, 'SIGKILL');
  }

  private take(url: string): Fault | undefined {
    const fault = this.faults.find(({ path = '' }) => url.includes(path));
    if (fault?.times !== undefined && --fault.times <= 0) {
      this.faults = this.faults.filter((other) => other !== fault);
    }
    return fault;
  }
}

/** `PUT /faults` takes a list of them. */
export function addFaultRoute(app: FastifyInstance, faults: Faults): void {
  app.put<{ Body: Fault[] }>('/faults', (request, reply) => {
    faults.set(...request.body);
    reply.send({});
  });
}
