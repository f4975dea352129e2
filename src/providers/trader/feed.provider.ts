import { ErrorHandler, Injectable, computed, inject, signal } from '@angular/core';
import { isRecord } from '../../models/merge';
import { HubConnection } from '../../platform/hub/hub-connection';
import { ConfigProvider } from '../config/config.provider';
import { Logger } from '../logger/logger';
import type { MarketTick, Resistance } from './signals';
import type { TradingPair } from './trader.provider';

/** Shows the signals of a pair. */
export interface Follower {
  onProcessResistance(levels: Resistance): void;
  processMarketTick(tick: MarketTick): void;
}

interface Following {
  follower: Follower;
  pair: Pick<TradingPair, 'Exchange' | 'Symbol'>;
}

/** Without news for so many ms, a price counts as old. */
const PATIENCE = 20_000;
const RETRY_DELAY = 5000;

/** The live signals of one trading pair at a time. */
@Injectable({ providedIn: 'root' })
export class FeedProvider {
  private static globalConnection?: HubConnection;

  private readonly errors = inject(ErrorHandler);
  private readonly logger = inject(Logger);
  private readonly connection: HubConnection;

  /** The last one is served: a page in a wallet may cover one on a tab. */
  private readonly followings = signal<readonly Following[]>([]);
  readonly served = computed(() => this.followings().at(-1)?.follower);
  private readonly news = signal<'connecting' | 'live' | 'failed'>('connecting');
  /** Of the one that is served. "failed" also when nothing has come for a while. */
  readonly state = this.news.asReadonly();
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    FeedProvider.globalConnection?.stop();
    const address = inject(ConfigProvider).get().trader.baseUrl + 'Trader.Web/signalr';
    this.connection = new HubConnection(address, 'tradeHub');
    FeedProvider.globalConnection = this.connection;
    this.handOn('ProcessResistance', (follower, levels: Resistance) =>
      follower.onProcessResistance(levels),
    );
    this.handOn('ProcessMarketTick', (follower, tick: MarketTick) =>
      follower.processMarketTick(tick),
    );
    this.logger.debug('FeedProvider initialized');
  }

  /** Serves a page with the signals of a pair, until it leaves or follows another one. */
  follow(follower: Follower, pair: Following['pair']): void {
    const others = this.followings().filter((following) => following.follower !== follower);
    this.followings.set([...others, { follower, pair }]);
    this.begin();
  }

  leave(follower: Follower): void {
    const wasServed = this.served() === follower;
    this.followings.update((all) => all.filter((following) => following.follower !== follower));
    if (wasServed) this.begin();
  }

  private begin(): void {
    clearTimeout(this.timer);
    FeedProvider.globalConnection?.stop();
    this.news.set('connecting');
    const following = this.followings().at(-1);
    if (following) void this.connect(following);
  }

  private async connect(following: Following): Promise<void> {
    this.awaitNews();
    const { Exchange, Symbol } = following.pair;
    try {
      await this.connection.start().catch(() => {
        throw new Error('Failed to start');
      });
      this.logger.debug('Connection started. Subscribing');
      const subscription = {
        Exchange,
        Symbol,
        RowsCount: 10,
        Aggregation: 0.01,
        ResistanceFactor: 0,
        WallLinesCount: 5,
      };
      await this.connection.invoke('subscribeToMarketTicks', subscription).catch(() => {
        throw new Error('Failed to subscribe');
      });
    } catch (error) {
      // A page that has left or chosen another pair has broken the stream off itself.
      if (this.followings().at(-1) !== following) return;
      // The failure is told once, however often it is tried.
      if (this.news() !== 'failed') this.logger.error(error);
      this.news.set('failed');
      clearTimeout(this.timer);
      this.timer = setTimeout(() => void this.connect(following), RETRY_DELAY);
    }
  }

  private handOn<News>(name: string, tell: (follower: Follower, news: News) => void): void {
    this.connection.on(name, (news) => {
      const follower = this.served();
      if (!follower || !isRecord(news)) return;
      try {
        tell(follower, news as News);
        this.news.set('live');
        this.awaitNews();
      } catch (error) {
        this.errors.handleError(error); // The next news may be in order.
      }
    });
  }

  private awaitNews(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.news.set('failed'), PATIENCE);
  }
}
