/*
 * Puts the market's data, its live signals and the coins' pictures on a Fastify app. Lists and
 * statistics are worked out anew for each request at the current time, while pictures depend on
 * the symbol alone and may be cached for a day.
 */
import type { FastifyInstance } from 'fastify';
import { addSignalHub } from './hub';
import { logoOf } from './logos';
import { topCoins, tradingPairs, userStats } from './market';

/**
 * Fastify turns the text of the query into an integer by this schema and answers 400 if it can't.
 * Zero is allowed, as it stands for all time.
 */
const period = {
  querystring: {
    type: 'object',
    required: ['period'],
    properties: { period: { type: 'integer', minimum: 0 } },
  },
};

/** The market and its pictures, open to pages of any origin. */
export function addTradingRoutes(app: FastifyInstance): void {
  const get = (path: string, answer: () => object) =>
    app.get(path, (_request, reply) => {
      reply.header('access-control-allow-origin', '*').send(answer());
    });
  get('/Trader.Web/InfoService.svc/GetTopCoins', () => topCoins(Date.now()));
  get('/Trader.Web/InfoService.svc/GetValidCalculators', tradingPairs);

  addSignalHub(app);

  app.get<{ Querystring: { period: number } }>(
    '/ui/api/statsapi/GetBalances',
    { schema: period },
    ({ query }, reply) => {
      reply.header('access-control-allow-origin', '*').send(userStats(query.period, Date.now()));
    },
  );

  app.get<{ Params: { symbol: string } }>(
    '/fernwick/logoscoinss/:symbol.png',
    ({ params }, reply) => {
      const logo = logoOf(params.symbol);
      if (!logo) return reply.callNotFound();
      // Apps ask for a .png, and go by the type of what they get.
      return reply.type('image/svg+xml').header('cache-control', 'max-age=86400').send(logo);
    },
  );
}
