/*
 * Checks that feedback travels wholly in the query of the address, that a failed request reaches
 * the caller, and how version tags compare. `fetch` is a spy that is reset before each test, so
 * every request can be read from its calls.
 */
import { TestBed } from '@angular/core/testing';
import { AppProvider } from '../app/app.provider';
import { FeedbackProvider } from './feedback.provider';

/**
 * The blank and the `&` show the encoding: they arrive as `+` and `%26`.
 */
const FEEDBACK = {
  email: ' ',
  feedback: 'Gut & schön',
  score: 3,
  appVersion: '7.1.63',
  platform: 'android',
  deviceVersion: '14',
};

describe('FeedbackProvider', () => {
  const request = vi.fn<typeof fetch>();

  function start(feedbackSheetURL?: string): FeedbackProvider {
    // Has to come before the injection, because the provider reads the address once, when it is
    // created.
    TestBed.inject(AppProvider).servicesInfo = { feedbackSheetURL };
    return TestBed.inject(FeedbackProvider);
  }

  beforeEach(() => vi.stubGlobal('fetch', request.mockReset()));
  afterEach(() => vi.unstubAllGlobals());

  it('sends nothing without an address', async () => {
    await start().send(FEEDBACK);
    expect(request).not.toHaveBeenCalled();
  });

  it('sends everything in the address', async () => {
    request.mockResolvedValue(new Response('thanks'));
    await start('https://example.org/sheet').send(FEEDBACK);
    const [url, options] = request.mock.calls[0];
    expect(url).toBe(
      'https://example.org/sheet?Email=+&Feedback=Gut+%26+sch%C3%B6n&Score=3&AppVersion=7.1.63&Platform=android&DeviceVersion=14',
    );
    expect(options).toMatchObject({ method: 'POST', body: undefined });
  });

  it('fails if the sheet does', async () => {
    request.mockResolvedValue(new Response('{"error":"full"}', { status: 500 }));
    const sent = start('https://example.org/sheet').send(FEEDBACK);
    await expect(sent).rejects.toMatchObject({ status: 500, error: { error: 'full' } });
  });

  // Only the first number counts: `V2.0.1` and `2.9.9` are both 2. A tag with two numbers gives a
  // message instead of false.
  it.each([
    ['V2.0.1', '2.9.9', true],
    ['3.0.0', '2.9.9', false],
    ['2.0', '2.0.0', 'Cannot verify the format of version tag: 2.0'],
    ['2.0.0', undefined, 'Cannot verify the format of the saved version tag: undefined'],
  ])('compares %s with %s', (current, saved, result) => {
    expect(start().isVersionUpdated(current, saved)).toBe(result);
  });
});
