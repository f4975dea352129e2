/*
 * Follows pairs through the feed over local services and looks at three things: the news that
 * pages receive, the state the feed reports and the requests it makes. A wrapped `fetch` notes
 * each SignalR step and puts a gate into the long-lived stream, so that a test can break it with
 * `drop`. The lists are emptied before each test, and the page leaves after it so that its feed
 * doesn't run on into the next.
 */
import { TestBed } from '@angular/core/testing';
import { LocalServices } from '../../testing/local-services';
import { ConfigProvider } from '../config/config.provider';
import { FeedProvider } from './feed.provider';

let services: LocalServices;
let feed: FeedProvider;
/** What arrived, in short: "ProcessMarketTick". */
let news: string[];
let requests: string[];
/** Breaks off the stream that was opened last. */
let drop: () => void;

beforeAll(async () => {
  services = await LocalServices.start();
  // Kept before the stub replaces it, or the stub would call itself.
  const localFetch = fetch;
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    const [, step] = /signalr\/(\w+)\?/.exec(address) ?? [];
    if (step) requests.push(step);
    const response = await localFetch(address, options);
    if (!address.includes('/connect?')) return response;
    // The body flows through the gate instead of straight to the feed. Aborting the pipe makes the
    // gate's readable end fail, which the feed sees as a broken connection; the pipe's own
    // rejection is expected and dropped.
    const [gate, line] = [new TransformStream<Uint8Array>(), new AbortController()];
    drop = () => line.abort();
    response.body!.pipeTo(gate.writable, { signal: line.signal }).catch(() => undefined);
    return new Response(gate.readable);
  });
});

const BTC = { Exchange: 'BINA', Symbol: 'BTCUSDT' };
const ETH = { Exchange: 'BINA', Symbol: 'ETHUSDT' };

/** A page, which hears of the pair that it follows. */
const page = {
  onProcessResistance: () => void news.push('ProcessResistance'),
  processMarketTick: () => void news.push('ProcessMarketTick'),
};

beforeEach(async () => {
  // Keeps the provoked errors out of the output and lets a test count them.
  vi.spyOn(console, 'error').mockReturnValue();
  await TestBed.inject(ConfigProvider).load();
  feed = TestBed.inject(FeedProvider);
  news = [];
  requests = [];
});

afterEach(async () => {
  feed.leave(page);
  vi.useRealTimers();
  await services.fail();
});
afterAll(() => services.leave());

it('brings the levels of a pair, then its trades', async () => {
  feed.follow(page, BTC);
  expect(feed.state()).toBe('connecting');
  await expect.poll(() => news.length).toBeGreaterThan(3);
  expect(news.slice(0, 3)).toEqual(['ProcessResistance', 'ProcessMarketTick', 'ProcessMarketTick']);
  expect(feed.state()).toBe('live');
});

it('says that it failed until there are news, and goes on trying', async () => {
  await services.fail({ path: 'negotiate', status: 503, times: 1 });
  feed.follow(page, BTC);
  await expect.poll(() => feed.state()).toBe('failed');
  // One request so far: the failure shows before the next try, not after the tries run out.
  expect(requests).toEqual(['negotiate']);
  await expect.poll(() => feed.state()).toBe('live');
  expect(vi.mocked(console.error).mock.calls).toEqual([['[error] Failed to start']]);

  // The connection is up by now, so here it is the subscription that fails.
  feed.follow(page, { Exchange: 'BINA', Symbol: 'NONE' });
  await expect.poll(() => feed.state()).toBe('failed');
  expect(console.error).toHaveBeenLastCalledWith('[error] Failed to subscribe');
  // Whatever it was that failed: live is what brings news.
  feed.follow(page, BTC);
  await expect.poll(() => feed.state()).toBe('live');
});

it('says so when nothing comes any more', async () => {
  // The faked timers also advance with real time, so the feed still connects by itself, and the
  // test can skip the long wait further down.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  feed.follow(page, BTC);
  await expect.poll(() => feed.state()).toBe('live');
  drop();
  await services.fail({ path: 'negotiate', status: 503 });
  vi.advanceTimersByTime(20_000);
  expect(feed.state()).toBe('failed');
});

it('goes on after a broken stream, with the same pair', async () => {
  feed.follow(page, ETH);
  await expect.poll(() => news.length).toBeGreaterThan(0);
  await services.fail({ path: 'negotiate', status: 503, times: 1 });
  news = [];
  requests = [];
  drop();
  await expect.poll(() => news[0]).toBe('ProcessResistance');
  // The first `negotiate` gets the 503 and the second starts a whole new connection. `send` comes
  // last, since the pair must be subscribed to anew.
  expect(requests).toEqual(['negotiate', 'negotiate', 'connect', 'start', 'send']);
});

it('serves the page that came last, and then the one before', async () => {
  const above = { onProcessResistance: vi.fn(), processMarketTick: vi.fn() };
  feed.follow(page, ETH);
  feed.follow(above, BTC);
  await vi.waitFor(() => expect(above.processMarketTick).toHaveBeenCalled());
  // `page` followed first but hears nothing while `above` is there. It gets its news back when
  // `above` leaves, without calling `follow` again.
  expect(news).toEqual([]);
  feed.leave(above);
  await expect.poll(() => news.length).toBeGreaterThan(0);
  expect(feed.state()).toBe('live');

  feed.leave(page);
  news = [];
  requests = [];
  // Waits in real time, as a feed that nobody follows must neither bring news nor try to connect.
  await new Promise((resolve) => setTimeout(resolve, 2500));
  expect([news, requests]).toEqual([[], []]);
});

it('leaves one connection open, whoever began it', async () => {
  feed.follow(page, ETH);
  await expect.poll(() => news.length).toBeGreaterThan(0);
  // `new` goes past the instance that TestBed holds, so there are two providers. Creating the
  // second is enough to silence the first, even though `page` never left it.
  TestBed.runInInjectionContext(() => new FeedProvider());
  news = [];
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(news).toEqual([]);
});
