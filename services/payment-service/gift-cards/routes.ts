/*
 * Puts the gift card shop on a fastify app: JSON routes that list, sell and redeem cards, and a
 * page and pictures for the brands. Bodies are checked against the two schemas before a handler
 * runs, and the handlers leave the work to the one GiftCards they are given. An app orders first,
 * and redeems with the invoiceId and accessKey from that answer. A Refusal isn't caught here, so
 * it goes on to the error handler of the app.
 */
import type { FastifyInstance } from 'fastify';
import { coinCodes } from '../../../wallet-client/coins';
import { escapeMarkup, webPage } from '../../web-page';
import { catalogue, drawPicture } from './brands';
import type { CardRequest, GiftCards, RedeemRequest } from './gift-cards';

const text = { type: 'string', maxLength: 200 };

/**
 * Only the shape is checked here. Whether the brand has a card of this amount and currency is
 * decided by order.
 */
const order = {
  body: {
    type: 'object',
    required: ['brand', 'currency', 'amount'],
    properties: {
      brand: text,
      currency: text,
      amount: { type: 'number', exclusiveMinimum: 0 },
      discounts: { type: 'array', items: text },
      email: text,
      transactionCurrency: { enum: coinCodes.map((coin) => coin.toUpperCase()) },
    },
  },
};

const redemption = {
  body: {
    type: 'object',
    required: ['brand', 'invoiceId', 'accessKey'],
    properties: { brand: text, invoiceId: text, accessKey: text },
  },
};

/** What apps buy gift cards by, and the pages and pictures of the brands. */
export function addGiftCardRoutes(app: FastifyInstance, giftCards: GiftCards): void {
  app.get('/gift-cards/cards', () => catalogue());
  // The port goes into the url of the invoice, so payers come back to the one this request came in
  // on.
  app.post<{ Body: CardRequest }>('/gift-cards/pay', { schema: order }, ({ body, socket }) =>
    giftCards.order(body, socket.localPort!),
  );
  app.post<{ Body: RedeemRequest }>('/gift-cards/redeem', { schema: redemption }, ({ body }) =>
    giftCards.redeem(body),
  );
  app.get<{ Params: { folder: string; file: string } }>(
    '/gift-cards/assets/:folder/:file',
    ({ params }, reply) => {
      const picture = drawPicture(params.folder, params.file);
      if (!picture) return reply.status(404).send({ message: 'There is no such picture' });
      // Browsers may keep a picture for a day, which is 86400 seconds.
      return reply.header('cache-control', 'max-age=86400').type('image/svg+xml').send(picture);
    },
  );
  app.get<{ Params: { code: string } }>('/gift-cards/claim/:code', ({ params }, reply) => {
    const card = giftCards.find(params.code);
    const page = card
      ? webPage(
          `Your card from ${escapeMarkup(card.brand)}`,
          `<p>It is worth ${escapeMarkup(card.worth)}.</p><p>The shop is invented, so it stays worth that.</p>`,
        )
      : webPage('There is no such card', '<p>Please check the code.</p>');
    return reply
      .status(card ? 200 : 404)
      .type('text/html')
      .send(page);
  });
}
