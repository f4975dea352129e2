/*
 * Offers invoices over HTTP, to browsers as pages and to apps as JSON. A shop makes one by the
 * form at / or by posting to /invoices. Its url under /i/ then serves two parties: GET shows the
 * payer a page, and POST is how a wallet asks what to pay and later delivers the transaction.
 * Refusals from Invoices become answers in the error handler, so the routes don't catch them.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { coinCodes, networkNames } from '../../wallet-client/coins';
import { openToPages } from '../open-to-pages';
import { type Invoice, type InvoiceOptions, type Invoices, Refusal } from './invoices';
import { invoicePage, shopPage } from './pages';
import { PRICE_CURRENCIES } from './prices';

/**
 * The empty coin is what the form sends for any coin. A negative lifetime passes too, and makes an
 * invoice that has expired already.
 */
const newInvoice = {
  body: {
    type: 'object',
    required: ['price', 'currency'],
    properties: {
      price: { type: 'number', exclusiveMinimum: 0 },
      currency: { enum: PRICE_CURRENCIES },
      itemDesc: { type: 'string', maxLength: 200 },
      network: { enum: networkNames },
      selectedTransactionCurrency: { enum: ['', ...coinCodes.map((coin) => coin.toUpperCase())] },
      lifetime: { type: 'number' },
    },
  },
};

/**
 * Any currency passes, since Invoices answers for unknown ones itself. A list of transactions
 * can't be empty, so the handler may read the first.
 */
const payment = {
  body: {
    type: 'object',
    required: ['currency'],
    properties: {
      currency: { type: 'string' },
      transactions: { type: 'array', minItems: 1, items: { type: 'string' } },
    },
  },
};

interface ById {
  Params: { id: string };
}

/** Invoices and their payments, with the pages on which a shop makes one and a payer sees it. */
export function addInvoiceRoutes(app: FastifyInstance, invoices: Invoices): void {
  openToPages(app, 'content-type, x-identity, x-signature, x-quenro-version');
  // A Refusal is answered with 400 and its text, and other errors are left to fastify. A code that
  // is undefined drops out of the JSON.
  app.setErrorHandler((error, _request, reply) => {
    if (!(error instanceof Refusal)) return reply.send(error);
    return reply.status(400).send({ message: error.message, code: error.code });
  });

  const create = ({ body, socket }: FastifyRequest<{ Body: InvoiceOptions }>): Invoice =>
    invoices.create(body, socket.localPort!);
  // Sets the status only. The caller still has to send a body that fits a missing invoice.
  const find = (id: string, reply: FastifyReply): Invoice | undefined => {
    const invoice = invoices.find(id);
    if (!invoice) reply.status(404);
    return invoice;
  };

  app.get('/', (_request, reply) => reply.type('text/html').send(shopPage()));
  // With 303 the browser loads the invoice by GET, so reloading that page doesn't post the form
  // again.
  app.post<{ Body: InvoiceOptions }>('/', { schema: newInvoice }, (request, reply) =>
    reply.redirect(create(request).url, 303),
  );
  app.post<{ Body: InvoiceOptions }>('/invoices', { schema: newInvoice }, (request) => ({
    data: create(request),
  }));
  app.get<ById>('/invoices/:id', ({ params }, reply) => {
    const data = find(params.id, reply);
    return data ? { data } : { message: 'There is no such invoice' };
  });
  app.get<ById>('/i/:id', ({ params }, reply) =>
    reply.type('text/html').send(invoicePage(find(params.id, reply))),
  );
  // The same page under the address that wallets show.
  app.get<{ Querystring: { id: string } }>('/invoice', ({ query }, reply) =>
    reply.type('text/html').send(invoicePage(find(query.id ?? '', reply))),
  );
  app.post<ById & { Body: { currency: string; transactions?: [string] } }>(
    '/i/:id',
    { schema: payment },
    ({ params, body }, reply) => {
      // Whether there are transactions tells the two steps of a wallet apart: without them it asks
      // for the details, with them it pays.
      const { currency, transactions } = body;
      if (transactions) {
        invoices.pay(params.id, currency, transactions[0]);
        return { memo: 'Thank you for your payment' };
      }
      // As text, since fastify sends nothing at all for null.
      const details = invoices.requestPayment(params.id, currency);
      return reply.type('application/json').send(JSON.stringify(details));
    },
  );
}
