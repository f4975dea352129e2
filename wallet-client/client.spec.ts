/*
 * Checks what a `Client` promises its callers: service calls and wrong arguments are answered by
 * callback, never before the call returns, while `fromString` throws at once. The credentials come
 * from fresh keys, so no wallet has to exist at the service.
 */
import { Client } from './client';
import { Key } from './key';

afterEach(() => vi.unstubAllGlobals());

// The first two fall back to the default address. The others are kept as they are, and the
// constructor must not throw on them.
it.each([undefined, '', '   ', 'wallet service', 'ftp://x', 'http://'])(
  'is made with the address "%s", and fails when it asks there',
  async (baseUrl) => {
    // Rejects with a `TypeError`, as `fetch` does when it can't connect, so that nothing leaves
    // the machine.
    vi.stubGlobal('fetch', (url: string) => Promise.reject(new TypeError(url)));
    const client = new Client({ baseUrl, timeout: 100 });
    const answered = vi.fn();
    client.getFeeLevels('btc', 'livenet', answered);
    // Even a failure that is known at once must wait until the caller has gone on.
    expect(answered).not.toHaveBeenCalled();
    await vi.waitFor(() => expect(answered).toHaveBeenCalled());
    expect(answered.mock.calls).toMatchObject([[{ code: 'CONNECTION_ERROR' }, undefined]]);
  },
);

it('answers wrong arguments by the callback too', async () => {
  const client = new Client();
  client.fromString(Key.create().createCredentials(null, { coin: 'btc', network: 'livenet' }));
  const answered = vi.fn();
  client.joinWallet('no invitation', 'Ann', {}, answered);
  expect(answered).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(answered).toHaveBeenCalledOnce());
  expect(answered.mock.calls[0][0]).toBeInstanceOf(Error);
});

it('loads what it gave as text, and nothing else', () => {
  const client = new Client();
  client.fromString(Key.create().createCredentials(null, { coin: 'eth', network: 'testnet' }));
  const copy = new Client();
  copy.fromString(client.toString());
  expect(copy.credentials).toEqual(client.credentials);
  expect(() => client.fromString('{')).toThrow();
});

it('checks that keys and addresses derive as they should', async () => {
  const client = new Client();
  client.fromString(Key.create().createCredentials(null, { coin: 'btc', network: 'livenet' }));
  const check = () =>
    new Promise((resolve) =>
      client.validateKeyDerivation({ skipDeviceValidation: false }, (_, isSound) =>
        resolve(isSound),
      ),
    );
  expect(await check()).toBe(true);
  // Without its public keys the ring no longer fits the other credentials, which must give false,
  // not an error.
  client.credentials.publicKeyRing = [];
  expect(await check()).toBe(false);
});
