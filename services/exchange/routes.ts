/*
 * Connects the exchange to HTTP: help pages, the OAuth steps that end in a token, and the /v2
 * interface that apps call with it. A handler for a person first turns the authorization header
 * into that person and then asks the trades. Refusals are thrown from anywhere below and become
 * answers in one error handler. Prices are told without a token.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { openToPages } from '../open-to-pages';
import { ExchangeError } from './exchange-error';
import type { Exchange } from './exchange';
import type { Person, TokenRequest } from './logins';
import { PAGES, codePage, loginPage } from './pages';
import { PAYMENT_METHODS, type SendRequest, type TradeRequest } from './trades';

/**
 * Plain decimals such as "12" or "0.5". A sign, an exponent or a bare ".5" is refused. "0" passes
 * here and is refused by the trades as too low.
 */
const amount = { type: 'string', pattern: '^\\d+(\\.\\d+)?$' };

const trade = {
  body: {
    type: 'object',
    required: ['amount', 'currency'],
    properties: { amount, currency: { enum: ['BTC', 'USD'] } },
  },
};

const send = {
  body: {
    type: 'object',
    required: ['type', 'to', 'amount', 'currency'],
    properties: {
      type: { const: 'send' },
      to: { type: 'string' },
      amount,
      currency: { const: 'BTC' },
      description: { type: 'string' },
    },
  },
};

interface Login {
  Querystring: { client_id?: string; redirect_uri?: string; state?: string };
  Body: { email?: string };
}

/** The exchange's pages, and its interface for apps. */
export function addExchangeRoutes(app: FastifyInstance, { logins, trades }: Exchange): void {
  openToPages(app, 'authorization, cb-version, content-type');
  // Exchange errors keep their own id and status, and a body that fails its schema becomes a
  // validation_error with 400. Other errors are passed on as they are, outside this format.
  app.setErrorHandler((error, _request, reply) => {
    const { id, message, status } =
      error instanceof ExchangeError
        ? error
        : { id: 'validation_error', message: (error as Error).message, status: 400 };
    if (!(error instanceof ExchangeError) && !(error as { validation?: unknown }).validation) {
      return reply.send(error);
    }
    return reply.status(status).send({ errors: [{ id, message }] });
  });

  for (const [path, page] of Object.entries(PAGES)) {
    app.get(path, (_request, reply) => reply.type('text/html').send(page));
  }

  const authorize = '/oauth/authorize';
  app.get(authorize, (_request, reply) => reply.type('text/html').send(loginPage()));
  app.post<Login>(authorize, ({ query, body, headers }, reply) => {
    const { client_id = '', redirect_uri = '', state = '' } = query;
    // Checked before a code is made, so nobody is redirected to an address that is not listed for
    // the app. A missing email gets the same answer.
    if (!logins.knows(client_id, redirect_uri) || !body.email) {
      throw new ExchangeError('invalid_request', 'This app is not known here');
    }
    const code = logins.authorize(body.email, redirect_uri);
    if (!headers.accept?.includes('text/html')) return { code, state };
    return reply.redirect(`${redirect_uri}?${new URLSearchParams({ code, state })}`, 303);
  });
  app.get<{ Querystring: { code?: string } }>('/oauth/code', ({ query }, reply) =>
    reply.type('text/html').send(codePage(query.code ?? '')),
  );
  // Failures here have the form that OAuth sets for tokens, with error and error_description, not
  // the list of errors used elsewhere.
  app.post<{ Body: TokenRequest }>('/oauth/token', ({ body }, reply) => {
    const error_description = 'The provided authorization grant is invalid, expired or revoked.';
    return (
      logins.issue(body) ?? reply.status(401).send({ error: 'invalid_grant', error_description })
    );
  });

  // Throws a 401 if the token is missing, unknown or expired, so the handlers that call it go no
  // further.
  const personOf = ({ headers }: FastifyRequest): Person => logins.open(headers.authorization);
  const accounts = (request: FastifyRequest) => {
    const person = personOf(request);
    const currency = { code: 'BTC', name: 'Bitcoin' };
    const balance = trades.balance(person);
    return {
      data: [
        { id: person.id, name: 'BTC Wallet', primary: true, type: 'wallet', currency, balance },
      ],
    };
  };
  app.get('/v2/accounts', accounts);
  // The router tells the two paths apart, so both are registered.
  app.get('/v2/accounts/', accounts);
  app.get('/v2/user', (request) => {
    const { id, email } = personOf(request);
    return { data: { id, email } };
  });
  app.get('/v2/payment-methods', (request) => {
    // Called for its refusal alone, as the methods are the same for everyone.
    personOf(request);
    return { data: PAYMENT_METHODS };
  });
  for (const kind of ['buy', 'sell'] as const) {
    app.get(`/v2/prices/${kind}`, () => ({ data: trades.price(kind) }));
  }

  // A person has one account.
  const account = '/v2/accounts/:account';
  // The account in the path is not read. Here and below, the token decides whose account it is.
  app.post(`${account}/addresses`, (request) => ({
    data: { address: trades.createAddress(personOf(request)) },
  }));
  app.get(`${account}/transactions`, (request) => ({ data: trades.list(personOf(request)) }));
  app.get<{ Params: { id: string } }>(`${account}/transactions/:id`, (request) => ({
    data: trades.find(personOf(request), request.params.id),
  }));
  // The schema is checked before the handler runs, so a malformed body gets 400 even if the token
  // is wrong too.
  app.post<{ Body: SendRequest }>(`${account}/transactions`, { schema: send }, (request) => ({
    data: trades.send(personOf(request), request.body),
  }));
  app.post<{ Body: TradeRequest }>(`${account}/buys`, { schema: trade }, (request) => ({
    data: trades.buy(personOf(request), request.body),
  }));
  app.get<{ Params: { id: string } }>(`${account}/buys/:id`, (request) => ({
    data: trades.findBuy(personOf(request), request.params.id),
  }));
  app.post<{ Body: TradeRequest }>(`${account}/sells`, { schema: trade }, (request) => ({
    data: trades.sell(personOf(request), request.body),
  }));
}
