import { ErrorHandler, Injectable, inject } from '@angular/core';
import { HubConnection } from '../../platform/hub/hub-connection';
import { ConfigProvider } from '../config/config.provider';
import { Logger } from '../logger/logger';
import type { MarketTick, Resistance } from './signals';

interface FeedEvents {
  ProcessResistance: Resistance;
  ProcessMarketTick: MarketTick;
}

/** The live signals of one trading pair. The page that shows them starts and stops it. */
@Injectable({ providedIn: 'root' })
export class FeedProvider {
  private static globalConnection?: HubConnection;

  private readonly errors = inject(ErrorHandler);
  private readonly logger = inject(Logger);
  private readonly connection: HubConnection;

  constructor() {
    FeedProvider.globalConnection?.stop();
    const address = inject(ConfigProvider).get().trader.baseUrl + 'Trader.Web/signalr';
    this.connection = new HubConnection(address, 'tradeHub');
    FeedProvider.globalConnection = this.connection;
    this.logger.debug('FeedProvider initialized');
  }

  /** The result detaches the handler. */
  on<Name extends keyof FeedEvents>(
    eventName: Name,
    cb: (payload: FeedEvents[Name]) => void,
  ): () => void {
    return this.connection.on(eventName, (payload) => {
      try {
        cb(payload as FeedEvents[Name]);
      } catch (error) {
        this.errors.handleError(error); // Others get their news all the same.
      }
    });
  }

  /** Fails with "Failed to start" or "Failed to subscribe". */
  async connect(exchange: string, symbol: string): Promise<void> {
    await this.connection.start().catch(() => {
      throw new Error('Failed to start');
    });
    this.logger.debug('Connection started. Subscribing');
    const subscription = {
      Exchange: exchange,
      Symbol: symbol,
      RowsCount: 10,
      Aggregation: 0.01,
      ResistanceFactor: 0,
      WallLinesCount: 5,
    };
    await this.connection.invoke('subscribeToMarketTicks', subscription).catch(() => {
      throw new Error('Failed to subscribe');
    });
  }

  stop(): void {
    FeedProvider.globalConnection?.stop();
  }
}
