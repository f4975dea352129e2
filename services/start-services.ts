/*
 * Brings up the local services in one process, as fastify servers on 127.0.0.1. The chains open
 * first and are handed to the wallets, invoices, exchange and swaps, and the invoices in turn to
 * accounts and gift cards. Whatever is opened puts its way to end on one shared list, which runs
 * from last to first, so that a service ends before those it uses. If a step fails, the same list
 * undoes what was started, and the caller gets the error.
 */
import fastify, { FastifyInstance } from 'fastify';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { openChains } from './chains/chains';
import { addFaucetRoute, addGasPriceRoute, addMineRoute } from './chains/routes';
import { Exchange } from './exchange/exchange';
import { addExchangeRoutes } from './exchange/routes';
import { addFaultRoute, type Faults } from './faults';
import { addNewsRoutes } from './news-site/routes';
import { addAccountRoutes } from './payment-service/account-routes';
import { Accounts } from './payment-service/accounts';
import { GiftCards } from './payment-service/gift-cards/gift-cards';
import { addGiftCardRoutes } from './payment-service/gift-cards/routes';
import { Invoices } from './payment-service/invoices';
import { addInvoiceRoutes } from './payment-service/routes';
import { PORTS, PortName } from './ports';
import { addRateRoutes } from './rates/routes';
import { addShopRoutes } from './shop-directory/routes';
import { Logins } from './swap-service/logins';
import { addSwapRoutes } from './swap-service/routes';
import { Swaps } from './swap-service/swaps';
import { addTradingRoutes } from './trading-service/routes';
import { keepStrangersOut } from './visitors';
import { addForgetRoute } from './wallet-service/forget';
import { addOperatorRoutes } from './wallet-service/operator-routes';
import { listedHosts } from './wallet-service/post-outside';
import { openWalletService } from './wallet-service/wallet-service';
import { addWebsiteRoutes } from './website/routes';

export interface Services {
  /** The address behind each port: `http://127.0.0.1:3232`. */
  addresses: Record<PortName, string>;
  stop(): Promise<void>;
}

/** Starts all local services. A port that isn't given is the one in `PORTS`; 0 takes a free one. */
export async function startServices(options: {
  dataDir: string;
  ports?: Partial<Record<PortName, number>>;
  /** For tests: services fail when told so by `PUT /faults`, and only `POST /mine` makes blocks. */
  faults?: Faults;
}): Promise<Services> {
  const { dataDir, faults } = options;
  // Given ports win key by key: `{ control: 0 }` takes a free port for control and leaves the
  // others as in `PORTS`. A key that is present but undefined would hide the default too.
  const ports = { ...PORTS, ...options.ports };
  // Filled by `listen`, and complete only after the last server is up, hence the cast.
  const addresses = {} as Services['addresses'];
  const stops: (() => unknown)[] = [];

  async function stop(): Promise<void> {
    // `splice(0)` empties the list while taking it, so a second call finds nothing to end.
    // Reversed, the payments server closes first, then gift cards, accounts and invoices, and the
    // chains come last.
    for (const end of stops.splice(0).reverse()) await end();
  }

  async function listen(name: PortName, server: FastifyInstance): Promise<void> {
    // This and the faults go on before `listen`, since fastify takes no new hooks or routes once
    // it has started.
    keepStrangersOut(server);
    // Control is left out so that `PUT /faults` still gets through while the other servers fail as
    // told.
    if (name !== 'control') faults?.attach(server);
    // Noted before listening, so that a server whose port is taken is closed as well.
    stops.push(() => server.close());
    // The address comes from the server and not from `ports`, so it holds the real port where 0
    // was asked for.
    addresses[name] = await server.listen({ host: '127.0.0.1', port: ports[name] });
  }

  try {
    await mkdir(dataDir, { recursive: true });
    // Services start here, each after those that it uses. One that holds files or timers adds the
    // way to end it to `stops`; one that answers requests gets its port by `listen`.

    const chains = openChains({
      folder: join(dataDir, 'chains'),
      byHand: faults !== undefined,
      faults,
    });
    stops.push(() => chains.close());

    const wallets = openWalletService({ folder: join(dataDir, 'wallets'), chains, faults });
    stops.push(() => wallets.stop());
    // Both servers share one wallet service, and with it its data. They differ only in their
    // address.
    for (const name of ['wallet', 'walletSecond'] as const) {
      // Makes `close` drop connections that are still open, so that `stop` doesn't wait for
      // clients to hang up.
      const server = fastify({ forceCloseConnections: true });
      wallets.addRoutes(server);
      addRateRoutes(server);
      addTradingRoutes(server);
      addWebsiteRoutes(server);
      addNewsRoutes(server);
      addShopRoutes(server);
      await listen(name, server);
    }

    const invoices = new Invoices({ chains, file: join(dataDir, 'invoices.sqlite'), faults });
    stops.push(() => invoices.close());
    const payments = fastify({ forceCloseConnections: true });
    addInvoiceRoutes(payments, invoices);
    const accounts = new Accounts({ file: join(dataDir, 'accounts.sqlite'), faults, invoices });
    stops.push(() => accounts.close());
    addAccountRoutes(payments, accounts);
    const giftCards = new GiftCards({ file: join(dataDir, 'gift-cards.sqlite'), faults, invoices });
    stops.push(() => giftCards.close());
    addGiftCardRoutes(payments, giftCards);
    // Listens once the routes of invoices, accounts and gift cards are on. The address must be
    // known before the next step reads its port.
    await listen('payments', payments);
    // The wallet service pays these shops, though their address is private.
    listedHosts.add(`localhost:${new URL(addresses.payments).port}`);

    const exchange = new Exchange({ chains, file: join(dataDir, 'exchange.sqlite'), faults });
    stops.push(() => exchange.close());
    const exchangeServer = fastify({ forceCloseConnections: true });
    addExchangeRoutes(exchangeServer, exchange);
    await listen('exchange', exchangeServer);

    const swaps = new Swaps({ chains, file: join(dataDir, 'swaps.sqlite'), faults });
    stops.push(() => swaps.close());
    const logins = new Logins({ file: join(dataDir, 'swap-logins.sqlite'), faults });
    stops.push(() => logins.close());
    const swapService = fastify({ forceCloseConnections: true });
    addSwapRoutes(swapService, swaps, logins);
    await listen('swaps', swapService);

    const control = fastify({ forceCloseConnections: true });
    control.get('/health', () => ({ ok: true }));
    addFaucetRoute(control, chains);
    addOperatorRoutes(control, wallets);
    // Without faults these routes don't exist, and asking for them gives a 404.
    if (faults) {
      addMineRoute(control, chains);
      addGasPriceRoute(control, chains);
      addFaultRoute(control, faults);
      addForgetRoute(control, wallets);
    }
    // Comes last, so when `/health` answers, the other services are listening already.
    await listen('control', control);
  } catch (error) {
    await stop();
    throw error;
  }
  return { addresses, stop };
}
