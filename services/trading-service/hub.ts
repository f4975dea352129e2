/*
 * Streams made-up market signals to browsers over long-lived responses. A client negotiates a
 * token, opens `/connect` with it, and then posts its subscription to `/send`, which finds the
 * open stream by that token in a map shared by the routes. From then on a timer of the connection
 * pushes a tick each second, until the stream closes or another pair is chosen.
 */
import type { FastifyInstance } from 'fastify';
import { randomUUID } from 'node:crypto';
import { priceOfPair } from './market';
import { PairSignals } from './signals';

const HUB = 'TradeHub';
/**
 * In milliseconds, while `/negotiate` answers in seconds: twice this is 20, which leaves room for
 * one message that comes late.
 */
const KEEP_ALIVE = 10_000;
const TICK = 1000;
/** Levels come with every fifth tick. */
const TICKS_PER_LEVELS = 5;

interface Connection {
  send(message: object): void;
  /** The pair that it follows. */
  ticks?: NodeJS.Timeout;
}

interface Call {
  M: string;
  A: { Exchange: string; Symbol: string }[];
  I: number;
}

/** The hub of live signals: version 2 of the SignalR protocol, over server-sent events. */
export function addSignalHub(app: FastifyInstance): void {
  const connections = new Map<string, Connection>();

  app.register(
    (hub, _options, done) => {
      // Fastify itself parses only JSON and plain text, and would refuse the form that `/send`
      // gets. Being added inside `register`, the parser and the hook below hold for this prefix
      // alone.
      hub.addContentTypeParser(
        'application/x-www-form-urlencoded',
        { parseAs: 'string' },
        (_request, body, done) => done(null, new URLSearchParams(String(body))),
      );
      hub.addHook('onRequest', async (_request, reply) => {
        reply.header('access-control-allow-origin', '*');
      });

      hub.get('/negotiate', () => ({
        Url: '/Trader.Web/signalr/signalr',
        ConnectionToken: randomUUID(),
        ConnectionId: randomUUID(),
        KeepAliveTimeout: (2 * KEEP_ALIVE) / 1000,
        DisconnectTimeout: 30,
        TryWebSockets: false,
        ProtocolVersion: '1.5',
      }));

      hub.get<{ Querystring: { connectionToken: string } }>('/connect', ({ query }, reply) => {
        // Fastify leaves the response alone from here on, so headers set on `reply` by the hook
        // don't get sent. That is why the origin header is written again below.
        reply.hijack();
        const { raw } = reply;
        raw.writeHead(200, {
          'content-type': 'text/event-stream',
          'cache-control': 'no-cache',
          'access-control-allow-origin': '*',
        });
        const connection: Connection = {
          send: (message) => raw.write(`data: ${JSON.stringify(message)}\n\n`),
        };
        connections.set(query.connectionToken, connection);
        raw.write('data: initialized\n\n');
        connection.send({ C: randomUUID(), S: 1, M: [] });
        const keepAlive = setInterval(() => connection.send({}), KEEP_ALIVE);
        // Both timers would otherwise go on writing to a closed response, and the map would keep
        // the connection.
        raw.on('close', () => {
          clearInterval(keepAlive);
          clearInterval(connection.ticks);
          connections.delete(query.connectionToken);
        });
      });

      hub.get('/start', () => ({ Response: 'started' }));

      hub.post<{ Querystring: { connectionToken: string }; Body: URLSearchParams }>(
        '/send',
        ({ query, body }, reply) => {
          const connection = connections.get(query.connectionToken);
          if (!connection) return reply.code(400).send({ error: 'There is no such connection' });
          const { M: method, A: args, I: id } = JSON.parse(body.get('data') ?? '') as Call;
          const error =
            method.toLowerCase() === 'subscribetomarketticks'
              ? follow(connection, args[0])
              : `There is no method "${method}"`;
          // On success `E` is undefined, which JSON leaves out, so the client sees an error only
          // where there is one.
          return reply.send({ I: String(id), E: error });
        },
      );

      hub.post('/abort', () => ({}));
      done();
    },
    { prefix: '/Trader.Web/signalr/signalr' },
  );
}

/** Sends what happens to a pair from now on. Gives what was wrong with the request, if anything. */
function follow(connection: Connection, pair: Call['A'][0]): string | undefined {
  // An unknown pair returns before anything changes, so the connection keeps following its former
  // one.
  const price = priceOfPair(pair.Exchange, pair.Symbol);
  if (!price) return 'Nobody trades this pair';
  const signals = new PairSignals(price);
  let count = 0;
  const tick = () => {
    const time = Date.now();
    const events: [name: string, payload: object][] = [['ProcessMarketTick', signals.tick(time)]];
    if (count++ % TICKS_PER_LEVELS === 0) {
      events.unshift(['ProcessResistance', signals.levels(time)]);
    }
    // `count` has been raised by now, so the first message is "1". Levels go with messages 1, 6,
    // 11 and so on, ahead of the tick in the same message.
    connection.send({
      C: String(count),
      M: events.map(([M, payload]) => ({ H: HUB, M, A: [payload] })),
    });
  };
  // A connection follows one pair at a time, so the old timer ends first; clearing an undefined
  // one does nothing. The direct call to `tick` spares the client a second of waiting and brings
  // the levels at once.
  clearInterval(connection.ticks);
  connection.ticks = setInterval(tick, TICK);
  tick();
  return undefined;
}
