/*
 * Runs Connection against a stubbed global fetch, so each test decides what the service answers
 * and can inspect the url, headers and body that were sent. Requests are signed with a real key
 * made for the run, and the signature is checked with the public half. Clock leads live in a map
 * of the connection module, keyed by base URL, and nothing here clears them: a lead learned in one
 * test still holds for the same address in later ones.
 */
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { Connection } from './connection';
import { isSignedBy, newPrivateKey, publicKeyOf, requestText } from './signing';

const requestPrivKey = newPrivateKey();
const requester = { velkerId: 'ann', requestPrivKey };

function connect(baseUrl = 'http://w/api') {
  return new Connection({ baseUrl, timeout: 50, report: () => {} });
}

/**
 * Answers are used up in order, one per fetch. A call beyond them gets undefined, which send turns
 * into CONNECTION_ERROR, so tests that expect this error also count the calls.
 */
function open(...answers: (() => Response | Promise<Response>)[]) {
  const fetch = vi.fn<(url: string, init: RequestInit) => Promise<Response>>();
  for (const answer of answers) fetch.mockImplementationOnce(async () => answer());
  vi.stubGlobal('fetch', fetch);
  return { connection: connect(), fetch };
}

/**
 * Gives a function, since the body of a Response can be read only once and a test may queue the
 * same refusal several times.
 */
const refusal = (status: number, body: unknown) => () => Response.json(body, { status });

/** A busy machine may take its time between two looks at the clock. */
beforeEach(() => vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('signs what it sends', async () => {
  const { connection, fetch } = open(() => Response.json({ id: 'w' }));
  expect(await connection.askAs(requester, 'getTxNotes', { minTs: 5 })).toEqual({ id: 'w' });

  const [url, { headers, body }] = fetch.mock.calls[0];
  const sent = headers as Record<string, string>;
  expect(url).toBe('http://w/api/v1/getTxNotes');
  const bodyHash = bytesToHex(sha256(utf8ToBytes(body as string)));
  const [time, id] = [sent['x-request-time'], sent['x-request-id']];
  // Rebuilt from the headers and body that really went out, so a signature over any other time, id
  // or body fails.
  const text = requestText('getTxNotes', 'ann', time, id, bodyHash);
  expect(isSignedBy(publicKeyOf(requestPrivKey), text, sent['x-signature'])).toBe(true);
});

it('sets its clock by the service, and asks once more', async () => {
  const time = Date.now() + 3_600_000;
  const wrongClock = refusal(401, { code: 'CLOCK', message: '', time });
  const { connection, fetch } = open(wrongClock, () => Response.json([]), wrongClock, wrongClock);
  await connection.askAs(requester, 'getTxNotes', { minTs: 5 });
  const sentTime = Number(
    (fetch.mock.calls[1][1].headers as Record<string, string>)['x-request-time'],
  );
  expect(Math.abs(sentTime - time)).toBeLessThan(1000);

  await expect(connection.askAs(requester, 'getTxNotes', { minTs: 5 })).rejects.toThrow(
    'no answer',
  );
  // Two calls for each askAs: the second request is refused twice, and a repeat isn't repeated
  // again.
  expect(fetch).toHaveBeenCalledTimes(4);
  expect(Math.abs(connect().now() - time)).toBeLessThan(1000);
  expect(Math.abs(connect('http://other/api').now() - Date.now())).toBeLessThan(1000);
});

it.each(['soon', 1e300, null])('takes no %s for a time', async (time) => {
  const { connection, fetch } = open(refusal(401, { code: 'CLOCK', message: '', time }));
  // Compared with the reading before, not with Date.now(), as this address may already have a lead
  // of an hour.
  const before = connection.now();
  await expect(connection.askAs(requester, 'getTxNotes', { minTs: 5 })).rejects.toThrow(
    'no answer',
  );
  expect(fetch).toHaveBeenCalledOnce();
  expect(connection.now() - before).toBeLessThan(1000);
});

// The 403 row has no code in its body, so the status alone decides; the page with status 200 fails
// because it isn't JSON.
it.each<[string, () => Response | Promise<Response>, string, RegExp]>([
  ['a code', refusal(409, { code: 'WALLET_FULL', message: 'Full' }), 'WALLET_FULL', /^Full$/],
  ['a newer code', refusal(400, { code: 'SLEEPY', message: 'Zzz' }), 'ERROR', /^Zzz$/],
  ['a refused country', refusal(403, {}), 'ERROR', /^403$/],
  ['trouble', refusal(503, {}), 'SERVICE_FAILED', /5../],
  ['another server', () => new Response('<html>', { status: 404 }), 'NOT_FOUND', /./],
  ['a page', () => new Response('<html>'), 'NOT_FOUND', /./],
  ['no network', () => Promise.reject(new TypeError('Failed')), 'CONNECTION_ERROR', /./],
])('tells %s', async (_, answer, code, message) => {
  const { connection } = open(answer);
  const levels = connection.ask('getFeeLevels', { coin: 'btc', network: 'livenet' });
  const error = {
    code,
    name: 'twc.Error' + code,
    message: expect.stringMatching(message) as string,
  };
  await expect(levels).rejects.toMatchObject(error);
});

it('gives up after its time', async () => {
  // This fetch settles only when its signal aborts, so without the timeout of 20 ms the request
  // would hang.
  vi.stubGlobal(
    'fetch',
    (_url: string, { signal }: RequestInit) =>
      new Promise((_resolve, reject) =>
        signal!.addEventListener('abort', () => reject(signal!.reason as Error)),
      ),
  );
  const connection = new Connection({ baseUrl: '', timeout: 20, report: () => {} });
  const levels = connection.ask('getFeeLevels', { coin: 'btc', network: 'livenet' });
  await expect(levels).rejects.toMatchObject({ code: 'CONNECTION_ERROR' });
});
