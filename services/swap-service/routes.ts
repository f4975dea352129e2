/*
 * Puts logins and swaps on a fastify server. People post an account and get a code, the app trades
 * that code and its secret for a token, and `requireUser` turns the token back into a user for the
 * routes that need one. Schemas check the bodies before a handler runs, and what handlers throw
 * becomes an answer in the one error handler. The routes keep no state of their own: it lies in
 * `logins` and `swaps`.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { openToPages } from '../open-to-pages';
import { PORTS } from '../ports';
import type { Account, Logins, SwapApp, User } from './logins';
import { marketOf } from './market';
import { accountPage, codePage, savedPage, startPage, termsPage } from './pages';
import { SwapRefusal, type SwapRequest, type Swaps } from './swaps';

/**
 * With a plain space, as fastify compares decoded paths. Clients ask for it with `%20`.
 */
const TERMS = '/sites/default/files/ShapeShift_Terms_Conditions v1.1.pdf';

const text = { type: 'string', maxLength: 200 };

/**
 * A form sends `verified` as the text `true`, which fastify's validation turns into a boolean.
 * Absent fields get their defaults in `Logins.save`.
 */
const account = {
  body: {
    type: 'object',
    required: ['email'],
    properties: { email: text, username: text, verified: { type: 'boolean' } },
  },
};

const tokenRequest = {
  body: {
    type: 'object',
    required: ['code', 'client_id', 'client_secret', 'redirect_uri'],
    properties: { code: text, client_id: text, client_secret: text, redirect_uri: text },
  },
};

/**
 * Zero and negative amounts end here. Pairs, addresses and limits are left to `Swaps.create`,
 * which can say what is wrong.
 */
const swap = {
  body: {
    type: 'object',
    required: ['pair', 'withdrawal', 'returnAddress', 'depositAmount'],
    properties: {
      pair: text,
      withdrawal: text,
      returnAddress: text,
      depositAmount: { type: 'number', exclusiveMinimum: 0 },
    },
  },
};

/** The user or the app is not who may do this. */
class LoginError extends Error {
  readonly statusCode = 401;
}

/** Logs people in, and swaps their coins. */
export function addSwapRoutes(app: FastifyInstance, swaps: Swaps, logins: Logins): void {
  openToPages(app, 'accept, authorization, content-type');
  // The app finds the reason for a refused swap under `error`. Errors of other kinds, such as
  // those of the schemas, go on to fastify's own handling.
  app.setErrorHandler((error, _request, reply) => {
    if (error instanceof SwapRefusal) return reply.send({ error: error.message });
    if (!(error instanceof LoginError)) return reply.send(error);
    return reply.code(401).send({ error: 'access_denied', error_description: error.message });
  });

  const requireUser = ({ headers }: FastifyRequest): User => {
    // Tokens exist only as `Logins.exchange` made them, so a request without the header is refused
    // just like one whose token was revoked.
    const user = logins.userOf(headers.authorization?.replace('Bearer ', '') ?? '');
    if (!user) throw new LoginError('Please log in again');
    return user;
  };

  // What people see

  const settings = {
    shapeshift: {
      production: { ...logins.app, host: `http://localhost:${PORTS.swaps}` },
      api_key: 'fernwick',
    },
  };
  // Browsers ask for HTML and get a page to read, other programs the same settings as JSON.
  app.get('/', ({ headers }, reply) => {
    if (!headers.accept?.includes('text/html')) return settings;
    return reply.type('text/html').send(startPage(settings));
  });
  app.get(TERMS, (_request, reply) => reply.type('text/html').send(termsPage()));
  app.get('/oauth/authorize', (_request, reply) =>
    reply.type('text/html').send(accountPage('Log in for Fernwick', 'Log in')),
  );
  app.post<{ Body: Account; Querystring: { state?: string } }>(
    '/oauth/authorize',
    { schema: account },
    ({ body, query }, reply) => {
      const code = logins.logIn(body);
      // The state goes back as it came, so that the app can match the answer to its request.
      return reply.type('text/html').send(codePage(logins.app, code, query.state ?? ''));
    },
  );
  for (const path of ['/signup', '/me/fox/dashboard']) {
    app.get(path, (_request, reply) =>
      reply.type('text/html').send(accountPage('Your account', 'Save')),
    );
    // Saves without giving a code, so this alone doesn't connect the app.
    app.post<{ Body: Account }>(path, { schema: account }, ({ body }, reply) => {
      logins.save(body);
      return reply.type('text/html').send(savedPage());
    });
  }

  // What the app asks for people

  app.post<{ Body: SwapApp & { code: string } }>(
    '/oauth/token',
    { schema: tokenRequest },
    ({ body }) => {
      const { client_id, client_secret, redirect_uri } = logins.app;
      const isApp =
        body.client_id === client_id &&
        body.client_secret === client_secret &&
        body.redirect_uri === redirect_uri;
      // A caller that isn't the app never gets to `exchange`, so it can't use up a code that the
      // app still needs.
      const token = isApp && logins.exchange(body.code);
      // One message for both cases, so it doesn't tell whether the app or the code was wrong.
      if (!token) throw new LoginError('This code is wrong or was used already');
      return { access_token: token, token_type: 'Bearer', scope: 'users:read' };
    },
  );
  app.get('/oauth/token/details', (request) => ({
    user: { verificationStatus: requireUser(request).verified ? 'VERIFIED' : 'NONE' },
  }));
  app.post<{ Body: { token: string } }>(
    '/oauth/token/revoke',
    { schema: { body: { type: 'object', required: ['token'], properties: { token: text } } } },
    ({ body, headers }) => {
      const { client_id, client_secret } = logins.app;
      // HTTP Basic: the id and the secret, joined by a colon, in base64. The header must match as
      // a whole, including the case of `Basic`.
      if (headers.authorization !== `Basic ${btoa(`${client_id}:${client_secret}`)}`) {
        throw new LoginError('This app is not known');
      }
      // A token that doesn't exist deletes nothing and gets the same answer, so revoking twice
      // works.
      logins.revoke(body.token);
      return {};
    },
  );
  app.get('/api/v1/users/me', (request) => {
    // Picks the fields by hand, so that new columns of `users` don't show up here by themselves.
    const { id, username, email } = requireUser(request);
    return { data: { id, username, email } };
  });

  // Swaps

  app.get<{ Params: { pair: string } }>(
    '/marketinfo/:pair',
    ({ params }) => marketOf(params.pair) ?? { error: 'This pair is not available' },
  );
  app.post<{ Body: SwapRequest }>('/sendamount', { schema: swap }, (request) => {
    requireUser(request);
    return { success: swaps.create(request.body) };
  });
  app.get<{ Params: { address: string } }>('/txStat/:address', (request) => {
    requireUser(request);
    const { address } = request.params;
    // An unknown address is an ordinary answer with the status `error`, not a 404.
    return swaps.find(address) ?? { status: 'error', address, error: 'There is no such deposit' };
  });
}
