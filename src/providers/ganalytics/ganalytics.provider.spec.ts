/*
 * Checks the hits that the tracker posts, with `fetch` replaced by a mock that answers at once.
 * Hits go out in the background, so one test waits until the mock is called, and the other lets a
 * timer pass before it expects no call.
 */
import { TestBed } from '@angular/core/testing';
import { env } from '../../environments/environment';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { GAnalyticsProvider } from './ganalytics.provider';

describe('GAnalyticsProvider', () => {
  const request = vi.fn<typeof fetch>(() => Promise.resolve(new Response()));

  beforeEach(() => {
    vi.stubGlobal('fetch', request.mockClear());
    env.analyticsService = 'https://example.org/';
  });

  afterEach(() => {
    vi.unstubAllGlobals();
    env.analyticsService = '';
  });

  it('reports pages by a number that lasts', async () => {
    const persistence = TestBed.inject(PersistenceProvider);
    const analytics = TestBed.inject(GAnalyticsProvider);
    analytics.startTrackerWithId('UA-1');
    analytics.trackView('page-home');
    // `trackView` returns before the number is read and the hit is sent, so there is no promise to
    // await here.
    await vi.waitFor(() => expect(request).toHaveBeenCalledOnce());
    const cid = await persistence.getGAClientId();
    const [url, options] = request.mock.calls[0];
    expect(url).toBe('https://example.org/collect');
    expect(Object.fromEntries(options!.body as URLSearchParams)).toEqual({
      ...{ v: '1', tid: 'UA-1', an: 'Fernwick', cid },
      ...{ t: 'pageview', dp: 'page-home' },
    });

    // A second start reads the number anew and must find the one that the first start stored, not
    // create another.
    analytics.startTrackerWithId('UA-1');
    analytics.trackView('page-home');
    await vi.waitFor(() => expect(request).toHaveBeenCalledTimes(2));
    expect(await persistence.getGAClientId()).toBe(cid);
  });

  it('reports nothing if the number can not be read', async () => {
    const failure = Promise.reject(new Error('No storage'));
    vi.spyOn(TestBed.inject(PersistenceProvider), 'getGAClientId').mockReturnValue(failure);
    const analytics = TestBed.inject(GAnalyticsProvider);
    analytics.startTrackerWithId('UA-1');
    analytics.trackView('page-home');
    // The timer fires after the promise callbacks that are already queued, so a hit would have
    // reached the mock by then.
    await new Promise((resolve) => setTimeout(resolve));
    expect(request).not.toHaveBeenCalled();
  });
});
