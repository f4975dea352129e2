/*
 * Checks that a code alone yields no tokens without the app's id and secret. The refused request
 * must not use up the code, since the same one has to serve in the second request.
 */
import { Database } from '../database';
import { LOGIN_TABLES, Logins, type TokenRequest } from './logins';

it('gives tokens to no app that it does not know', () => {
  const db = new Database(':memory:', [LOGIN_TABLES]);
  const logins = new Logins(db);
  const redirect_uri = 'fernwick://coinbase';
  const request = { grant_type: 'authorization_code', redirect_uri } as TokenRequest;
  const code = logins.authorize('ann@example.com', redirect_uri);
  expect(logins.issue({ ...request, code })).toBeUndefined();
  const client = { client_id: 'fernwick', client_secret: 'known-to-the-local-exchange' };
  expect(logins.issue({ ...request, ...client, code })).toBeDefined();
  db.close();
});
