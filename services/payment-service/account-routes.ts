/*
 * Connects HTTP requests to the accounts, their card activity and the coin rates. The routes under
 * /visa serve pages and hand out invitations, which an app turns into an account token by the call
 * createToken. Later calls carry a token in the path and a signature in the headers; they are
 * checked by accounts.open before the method is chosen. Refusals thrown as AccountError while a
 * call is answered become an error field in a normal reply.
 */
import type { FastifyInstance } from 'fastify';
import { coinCodes } from '../../wallet-client/coins';
import { PORTS } from '../ports';
import { rateAt } from '../rates/rates';
import { AccountError } from './account-error';
import { type Accounts, CARD_CURRENCIES, type Person } from './accounts';
import type { TopUpRequest } from './card-activity';
import { invitationForm, invitationPage, orderPage, questionsPage } from './pages';

/** What apps sign begins with it, wherever the service listens. */
const ADDRESS = `http://localhost:${PORTS.payments}`;

const invitation = {
  body: {
    type: 'object',
    required: ['email', 'givenName', 'familyName'],
    properties: {
      email: { type: 'string', minLength: 3, maxLength: 200 },
      givenName: { type: 'string', maxLength: 100 },
      familyName: { type: 'string', maxLength: 100 },
      currency: { enum: CARD_CURRENCIES },
      twoFactor: { type: 'boolean' },
    },
  },
};

const call = {
  body: {
    type: 'object',
    required: ['method'],
    properties: { method: { type: 'string' }, params: { type: 'string' } },
  },
};

interface Call {
  method: string;
  /** JSON. */
  params?: string;
}

/** The accounts of people with a payment card, as their apps use them, and what coins are worth. */
export function addAccountRoutes(app: FastifyInstance, accounts: Accounts): void {
  const add = '/visa/dashboard/add-to-quenro-wallet-confirm';
  app.get('/visa/faq', (_request, reply) => reply.type('text/html').send(questionsPage()));
  app.get('/visa/get-started', (_request, reply) => reply.type('text/html').send(orderPage(add)));
  app.get(add, (_request, reply) => reply.type('text/html').send(invitationForm()));
  app.post<{ Body: Person & { currency?: string; twoFactor?: boolean } }>(
    add,
    { schema: invitation },
    ({ body, headers }, reply) => {
      // The body serves twice, as the person and as the options of the card and the second factor.
      const { link, code } = accounts.invite(body, body);
      // A client that accepts HTML, such as a browser sending the form, gets a page; others get
      // the link and code as JSON.
      if (!headers.accept?.includes('text/html')) return { link, code };
      return reply.type('text/html').send(invitationPage(link, code));
    },
  );

  app.post<{ Body: Call }>('/api/v2/', { schema: call }, ({ body }) => {
    if (body.method !== 'createToken') return { error: 'There is no such method' };
    return answer(() => accounts.createToken(readParams(body)));
  });
  app.post<{ Body: Call; Params: { token: string } }>(
    '/api/v2/:token',
    { schema: call },
    ({ body, headers, params, socket, url }) =>
      answer(() => {
        // The signed text is the address, the path with its token, and the body serialized again
        // after parsing. So the app must sign compact JSON with its keys in the order sent, or the
        // check fails.
        const text = ADDRESS + url + JSON.stringify(body);
        const { 'x-signature': signature, 'x-identity': identity } = headers;
        const access = accounts.open(params.token, text, signature, identity);
        // Name and cards are answered for the token of an account or of a card. What follows
        // cardOf needs the token of a card.
        if (body.method === 'getBasicInfo') return accounts.nameOf(access);
        if (body.method === 'getDebitCards') return accounts.cardsOf(access);

        const { activity } = accounts;
        const { id, currency } = accounts.cardOf(access);
        if (body.method === 'getInvoiceHistory') return activity.topUpsOf(id);
        if (body.method === 'getTransactionHistory') return activity.history(id, readParams(body));
        if (body.method === 'generateTopUpInvoice') {
          const request = readParams(body) as unknown as TopUpRequest;
          return { invoice: activity.topUp(id, currency, request, socket.localPort!) };
        }
        throw new AccountError('There is no such method');
      }),
  );

  app.get<{ Params: { currency: string } }>('/rates/:currency', ({ params }) => ({
    data: coinCodes.map((coin) => ({
      code: coin.toUpperCase(),
      rate: rateAt(coin, params.currency, Date.now()),
    })),
  }));
  app.get<{ Params: { coin: string; currency: string } }>(
    '/rates/:coin/:currency',
    ({ params }, reply) => {
      const coin = coinCodes.find((code) => code.toUpperCase() === params.coin);
      // The comparison with undefined below lets a rate of 0 through as a valid answer, while an
      // unknown coin ends in the 404. Codes match in upper case only, so BTC is found and btc is
      // not.
      const rate = coin && rateAt(coin, params.currency, Date.now());
      if (rate !== undefined) return { data: { rate } };
      return reply.status(404).send({ error: 'There is no such rate' });
    },
  );
}

/** The service tells its refusals in answers that are in order otherwise. */
function answer(read: () => unknown): object {
  try {
    return { data: read() };
  } catch (error) {
    // Other errors are thrown on, so that Fastify reports them as failures of the server.
    if (error instanceof AccountError) return { error: error.message };
    throw error;
  }
}

function readParams({ params = '{}' }: Call): Record<string, unknown> {
  try {
    // Object turns a JSON null into an empty object, so callers can destructure the result without
    // a check.
    return Object(JSON.parse(params)) as Record<string, unknown>;
  } catch {
    throw new AccountError('The parameters are malformed');
  }
}
