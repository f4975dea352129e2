import type { FastifyError, FastifyInstance, FastifyRequest } from 'fastify';
import { coinCodes } from '../../wallet-client/coins';
import { type ErrorCode, errors, TwcError } from '../../wallet-client/errors';
import type {
  MemberOperations,
  OpenOperations,
  OperationName,
  WireError,
} from '../../wallet-client/wire';
import { rateAt } from '../rates/rates';
import { MerchantRefusal, NoAnswer } from './merchants';
import { memberOperations, openOperations } from './operations';
import { ClockError, type RequestGate } from './request-signatures';
import { requests } from './requests';
import type { Member, Service } from './service';

/** Where clients look for the service on its host. */
const BASE = '/tws/api/v1';

/** Codes whose answer has another status than 400. */
const STATUSES: Partial<Record<ErrorCode, number>> = {
  NOT_AUTHORIZED: 401,
  WALLET_NOT_FOUND: 404,
  TX_NOT_FOUND: 404,
  WALLET_ALREADY_EXISTS: 409,
  WALLET_FULL: 409,
  VELKER_REGISTERED: 409,
  VELKER_IN_WALLET: 409,
  VELKER_VOTED: 409,
  LOCKED_FUNDS: 409,
  TX_NOT_PENDING: 409,
  TX_ALREADY_BROADCASTED: 409,
  TX_OUTDATED: 409,
  TX_REPLACED: 409,
  EARLIER_TX_UNSENT: 409,
};

export function addWalletRoutes(app: FastifyInstance, service: Service, gate: RequestGate): void {
  app.register(
    // A scope of its own: the other services on this port read bodies in their own way.
    (scope, _options, done) => {
      scope.addHook('onRequest', (_request, reply, next) => {
        reply.header('access-control-allow-origin', '*');
        next();
      });
      // The signature covers the bytes as they came.
      scope.removeAllContentTypeParsers();
      scope.addContentTypeParser('*', { parseAs: 'buffer' }, (_request, body, done) => {
        done(null, body);
      });
      scope.setErrorHandler((error: FastifyError, _request, reply) => {
        const { status, body } = toAnswer(service, error);
        return reply.status(status).send(body);
      });

      scope.options('/*', ({ headers }, reply) =>
        reply
          .headers({
            'access-control-allow-headers': headers['access-control-request-headers'] ?? '*',
            'access-control-max-age': '86400',
          })
          .status(204)
          .send(),
      );
      scope.get('/fiatrates/:iso', fiatRate(service));
      scope.post<{ Body?: Buffer }>('/:operation', async (request, reply) => {
        const { operation } = request.params as { operation: string };
        if (!Object.hasOwn(requests, operation)) return reply.callNotFound();
        const answer = await answerTo(service, gate, operation as OperationName, request);
        // As text, since fastify sends nothing at all for null.
        return reply.type('application/json').send(JSON.stringify(answer));
      });
      done();
    },
    { prefix: BASE },
  );
}

function answerTo(
  service: Service,
  gate: RequestGate,
  operation: OperationName,
  { headers, body = Buffer.alloc(0) }: FastifyRequest<{ Body?: Buffer }>,
): unknown {
  if (operation in openOperations) {
    return openAnswer(service, operation as keyof OpenOperations, body);
  }
  const own = operation as keyof MemberOperations;
  return memberAnswer(service, gate.memberOf(own, headers, body), own, body);
}

function openAnswer<K extends keyof OpenOperations>(service: Service, operation: K, body: Buffer) {
  const request: OpenOperations[K]['request'] = requests[operation](parse(body), 'request');
  return openOperations[operation](service, request);
}

function memberAnswer<K extends keyof MemberOperations>(
  service: Service,
  member: Member,
  operation: K,
  body: Buffer,
) {
  const request: MemberOperations[K]['request'] = requests[operation](parse(body), 'request');
  return memberOperations[operation](service, member, request);
}

function parse(body: Buffer): unknown {
  try {
    return JSON.parse(body.toString());
  } catch {
    throw new errors.BAD_RESPONSE_CODE('request: expected JSON');
  }
}

function toAnswer(service: Service, error: FastifyError): { status: number; body: WireError } {
  const { message } = error;
  if (error instanceof ClockError) {
    return { status: 401, body: { code: 'CLOCK', message, time: service.now() } };
  }
  if (error instanceof MerchantRefusal) {
    return { status: 400, body: { code: 'MERCHANT_REFUSED', message } };
  }
  // For the payer it is as if the service itself had been silent: the payment may be made yet.
  if (error instanceof NoAnswer) return { status: 504, body: { code: error.code, message } };
  if (error instanceof TwcError) {
    return { status: STATUSES[error.code] ?? 400, body: { code: error.code, message } };
  }
  // Of fastify itself: a body that is too long, for example.
  if (error.statusCode !== undefined && error.statusCode < 500) {
    return { status: error.statusCode, body: { code: 'BAD_RESPONSE_CODE', message } };
  }
  console.error('A request to the wallet service failed:', error);
  return { status: 500, body: { code: 'ERROR', message: 'The wallet service is in trouble' } };
}

interface RateQuery {
  coin?: string;
  provider?: string;
  ts?: string;
}

/** Price of a coin in a currency, now or at a time in milliseconds. Unknown ones have no `rate`. */
function fiatRate(service: Service) {
  return (request: FastifyRequest) => {
    const { iso } = request.params as { iso: string };
    const { coin = 'btc', provider, ts } = request.query as RateQuery;
    const time = ts === undefined ? service.now() : Number(ts);
    // Asked of an exchange, the coin stands in place of the currency and its price is in bitcoin.
    if (provider !== undefined) return { ts: time, rate: rateOf(iso.toLowerCase(), 'BTC', time) };
    return { ts: time, rate: rateOf(coin, iso, time) };
  };
}

function rateOf(coin: string, iso: string, time: number): number | undefined {
  const known = coinCodes.find((code) => code === coin);
  return known && rateAt(known, iso, time);
}
