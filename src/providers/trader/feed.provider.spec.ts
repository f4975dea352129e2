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
  const localFetch = fetch;
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    const [, step] = /signalr\/(\w+)\?/.exec(address) ?? [];
    if (step) requests.push(step);
    const response = await localFetch(address, options);
    if (!address.includes('/connect?')) return response;
    const [gate, line] = [new TransformStream<Uint8Array>(), new AbortController()];
    drop = () => line.abort();
    response.body!.pipeTo(gate.writable, { signal: line.signal }).catch(() => undefined);
    return new Response(gate.readable);
  });
});

beforeEach(async () => {
  vi.spyOn(console, 'debug').mockReturnValue();
  vi.spyOn(console, 'info').mockReturnValue();
  await TestBed.inject(ConfigProvider).load();
  feed = TestBed.inject(FeedProvider);
  news = [];
  requests = [];
  for (const name of ['ProcessResistance', 'ProcessMarketTick'] as const) {
    feed.on(name, () => news.push(name));
  }
});

afterEach(async () => {
  feed.stop();
  await services.fail();
});
afterAll(() => services.leave());

it('brings the levels of a pair, then its trades', async () => {
  const prices: number[] = [];
  const detach = feed.on('ProcessMarketTick', (tick) => prices.push(tick.LastTradePrice));
  await feed.connect('BINA', 'BTCUSDT');
  await expect.poll(() => news.length, { timeout: 5000 }).toBeGreaterThan(3);
  expect(news.slice(0, 3)).toEqual(['ProcessResistance', 'ProcessMarketTick', 'ProcessMarketTick']);
  expect(prices[0]).toBeGreaterThan(10_000);

  detach();
  const { length } = prices;
  news = [];
  await expect.poll(() => news.length, { timeout: 5000 }).toBeGreaterThan(0);
  expect(prices).toHaveLength(length);
});

it('says whether the start or the subscription failed', async () => {
  await services.fail({ path: 'negotiate', status: 503 });
  await expect(feed.connect('BINA', 'BTCUSDT')).rejects.toThrow(/^Failed to start$/);
  expect(requests).toEqual(['negotiate']);
  await services.fail();
  await expect(feed.connect('BINA', 'NONE')).rejects.toThrow(/^Failed to subscribe$/);
});

it('goes on after a broken stream, with the same pair', async () => {
  await feed.connect('BINA', 'ETHUSDT');
  await expect.poll(() => news.length).toBeGreaterThan(0);
  await services.fail({ path: 'negotiate', status: 503, times: 1 });
  news = [];
  requests = [];
  drop();
  await expect.poll(() => news[0], { timeout: 10_000 }).toBe('ProcessResistance');
  expect(requests).toEqual(['negotiate', 'negotiate', 'connect', 'start', 'send']);
});

it('is silent once it is stopped, and starts again', async () => {
  const detach = feed.on('ProcessResistance', () => feed.stop());
  feed.connect('BINA', 'ETHUSDT').catch(() => undefined);
  // The trade of the same message comes too late.
  await expect.poll(() => news).toEqual(['ProcessResistance']);
  detach();

  const starting = feed.connect('BINA', 'BTCUSDT');
  feed.stop();
  await expect(starting).rejects.toThrow(/^Failed to start$/);

  requests = [];
  await new Promise((resolve) => setTimeout(resolve, 2500));
  expect(requests).toEqual([]);
  expect(news).toEqual(['ProcessResistance']);
  await feed.connect('BINA', 'BTCUSDT');
  await expect.poll(() => news.length).toBeGreaterThan(1);
});

it('leaves one connection open, whoever began it', async () => {
  await feed.connect('BINA', 'ETHUSDT');
  await expect.poll(() => news.length).toBeGreaterThan(0);
  TestBed.runInInjectionContext(() => new FeedProvider());
  news = [];
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(news).toEqual([]);
});
