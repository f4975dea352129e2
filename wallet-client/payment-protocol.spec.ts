/*
 * Runs `selectPaymentOption` against a stubbed `fetch`, so no merchant is contacted. `select`
 * installs the stub, starts the request and hands back the pending promise with the mock, which
 * lets a test check the result as well as what was sent. The last test stubs `fetch` itself, as it
 * needs a request that hangs.
 */
import { PayProV2 } from './payment-protocol';

const toAddress = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';
const asked = { amount: 25_000, toAddress, network: 'livenet', memo: 'Two coffees' };

function select(
  answer: () => Response | Promise<Response>,
  paymentUrl = 'https://shop.example/i/7',
) {
  const fetch = vi.fn<(url: string, init: RequestInit) => Promise<Response>>(async () => answer());
  vi.stubGlobal('fetch', fetch);
  const details = PayProV2.selectPaymentOption({ paymentUrl, chain: 'BTC', currency: 'BTC' });
  return { details, fetch };
}

afterEach(() => vi.unstubAllGlobals());

it('asks the merchant and keeps what a payment needs', async () => {
  const { details, fetch } = select(() => Response.json({ ...asked, wallet: 'ours' }));
  const payProUrl = 'https://shop.example/i/7';
  // `toEqual` passes over fields that are undefined, such as `expires`, but would fail if `wallet`
  // came through.
  expect(await details).toEqual({ ...asked, payProUrl, verified: true });
  expect(fetch.mock.calls[0][1].body).toBe('{"chain":"BTC","currency":"BTC"}');
});

it('does not vouch for a request that others could have altered', async () => {
  const { details } = select(() => Response.json(asked), 'http://shop.example/i/7');
  expect(await details).toMatchObject({ verified: false });
});

it('gives nothing where the coin is not taken', async () => {
  expect(await select(() => Response.json(null)).details).toBeUndefined();
});

// `toThrow` looks for the text within the message. The refusal's own text arrives because the body
// is read before the status is checked.
it.each<[string, () => Response | Promise<Response>, string]>([
  ['a refusal', () => Response.json({ message: 'Too late' }, { status: 410 }), 'Too late'],
  ['no answer', () => Promise.reject(new TypeError('Failed')), 'no answer'],
  ['a page', () => new Response('<html>'), 'no answer'],
  ['an endless answer', () => new Response(endlessText()), 'no answer'],
  ['a foreign address', () => Response.json({ ...asked, toAddress: '0x00' }), 'malformed'],
  ['half a unit', () => Response.json({ ...asked, amount: 0.5 }), 'malformed'],
  ['an unknown network', () => Response.json({ ...asked, network: 'main' }), 'malformed'],
])('fails on %s', async (_, answer, message) => {
  await expect(select(answer).details).rejects.toThrow(message);
});

function endlessText(): ReadableStream<Uint8Array> {
  // Ten chunks make 100,000 characters, which is still allowed; the eleventh makes 110,000 and
  // ends the reading.
  return new ReadableStream({ pull: (answer) => answer.enqueue(new Uint8Array(10_000).fill(32)) });
}

it('waits no longer than its user, nor than 20 seconds', async () => {
  vi.useFakeTimers();
  vi.stubGlobal(
    'fetch',
    (_url: string, { signal }: RequestInit) =>
      new Promise((_, reject) =>
        signal!.addEventListener('abort', () => reject(new Error('aborted'))),
      ),
  );
  const ask = (cancelled?: AbortSignal) =>
    PayProV2.selectPaymentOption({
      ...{ paymentUrl: 'https://shop.example/i/7', chain: 'BTC', currency: 'BTC', cancelled },
    });
  const user = new AbortController();
  // Both expectations are attached before anything aborts, so neither rejection goes unhandled.
  const answers = [ask(user.signal), ask()].map((answer) =>
    expect(answer).rejects.toThrow('no answer'),
  );
  user.abort();
  // Awaited before the clock moves, which shows that the user's signal ended this request and not
  // the timeout.
  await answers[0];
  await vi.advanceTimersByTimeAsync(20_000);
  await answers[1];
  vi.useRealTimers();
});
