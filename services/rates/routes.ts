/*
 * Registers one GET route for each entry of a table that maps a path to a coin.
 */
import type { FastifyInstance } from 'fastify';
import type { CoinCode } from '../../wallet-client/wire';
import { rateList } from './rates';

const LISTS: Readonly<Record<string, CoinCode>> = {
  '/api/rates': 'btc',
  '/api/rates/bch': 'bch',
  '/api/rates/eth': 'eth',
};

/** The price lists, open to pages of any origin. */
export function addRateRoutes(app: FastifyInstance): void {
  for (const [path, coin] of Object.entries(LISTS)) {
    app.get(path, (_request, reply) => {
      // The clock is read per request, so each answer has the prices of its own moment.
      reply.header('access-control-allow-origin', '*').send(rateList(coin, Date.now()));
    });
  }
}
