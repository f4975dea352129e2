/*
 * Runs the same requests once as iOS and once as another platform, with `fetch` replaced. The
 * provider reads the platform when it is created, so the stub has to be configured before the
 * injection. Two differences are tested: `params` of a GET go out on iOS only, and a failure there
 * is the bare error, without its status.
 */
import { TestBed } from '@angular/core/testing';
import { PlatformProvider } from '../platform/platform.provider';
import { HttpRequestsProvider } from './http-requests.provider';

describe.each([{ isIOS: true }, { isIOS: false }])('HttpRequestsProvider, $isIOS', (platform) => {
  const request = vi.fn<typeof fetch>();
  let requests: HttpRequestsProvider;

  beforeEach(() => {
    vi.stubGlobal('fetch', request.mockReset());
    TestBed.configureTestingModule({
      providers: [{ provide: PlatformProvider, useValue: platform }],
    });
    requests = TestBed.inject(HttpRequestsProvider);
  });

  afterEach(() => vi.unstubAllGlobals());

  it('gives records and texts', async () => {
    request.mockResolvedValueOnce(new Response('{"a":1}'));
    expect(await requests.post('https://example.org', { b: 2 }, {})).toEqual({ a: 1 });
    expect(request.mock.calls[0][1]).toMatchObject({ method: 'POST', body: '{"b":2}' });

    // Form data has to reach `fetch` as it is, not as JSON. The `&` inside the value is written as
    // `%26`, or it would begin another field.
    request.mockResolvedValueOnce(new Response('{}'));
    const headers = { 'Content-Type': 'application/x-www-form-urlencoded' };
    await requests.post('https://example.org', new URLSearchParams({ b: '&' }), headers);
    expect((request.mock.calls[1][1]!.body as URLSearchParams).toString()).toBe('b=%26');

    // This body isn't JSON, so it comes back as plain text.
    request.mockResolvedValueOnce(new Response('sunny'));
    expect(await requests.get('https://example.org/', { day: '1' })).toBe('sunny');
    const query = platform.isIOS ? '?day=1' : '';
    expect(request.mock.calls[2][0]).toBe(`https://example.org/${query}`);
  });

  it('tells why it failed', async () => {
    const failure = (status: number, error: unknown): unknown =>
      platform.isIOS ? error : expect.objectContaining({ status, error });

    request.mockResolvedValueOnce(new Response('{"error":"expired"}', { status: 401 }));
    const refused = requests.get('https://example.org');
    await expect(refused).rejects.toEqual(failure(401, { error: 'expired' }));

    // No response means no status: it is given as 0, with the message of the thrown error.
    request.mockRejectedValueOnce(new TypeError('No network'));
    const unanswered = requests.get('https://example.org');
    await expect(unanswered).rejects.toEqual(failure(0, 'No network'));
  });
});
