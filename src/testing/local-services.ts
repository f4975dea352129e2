import { inject } from 'vitest';
import type { CoinCode, NetworkName } from 'wallet-client';
import type { Fault } from '../../services/fault';
import type { Invoice } from '../providers/invoice/invoice.provider';

declare module 'vitest' {
  interface ProvidedContext {
    /** `services/test-server.ts` listens there. */
    testServer: string;
  }
}

export interface SentPush {
  token: string;
  platform: string;
  packageName: string;
  message: Record<string, string>;
}

/** Local services for the tests of one file: `beforeAll` starts them, `afterAll` leaves them. */
export class LocalServices {
  private constructor(private readonly addresses: Record<string, string>) {}

  /** The app finds them where it looks for the services that run beside it. */
  static async start(): Promise<LocalServices> {
    const response = await fetch(inject('testServer'), { method: 'POST' });
    const addresses = (await response.json()) as Record<string, string>;
    const places = new Map([
      ['http://127.0.0.1:3232', addresses['wallet']],
      ['http://127.0.0.1:2053', addresses['walletSecond']],
      ['http://localhost:3234', addresses['payments']],
      ['http://127.0.0.1:3235', addresses['exchange']],
      ['http://localhost:3236', addresses['swaps']],
    ]);
    const realFetch = fetch;
    // Fails as the real one does for an address without a host, such as that of an icon.
    vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
      const { origin } = new URL(address);
      return realFetch(address.replace(origin, places.get(origin) ?? origin), options);
    });
    return new LocalServices(addresses);
  }

  /** Ends them. The process of a test file ends with its last hook, and would not send this later. */
  async leave(): Promise<void> {
    vi.unstubAllGlobals();
    await send('DELETE', inject('testServer'), this.addresses);
  }

  /** Pays an address from the faucet, in base units. No block is made before `mine`. */
  fund(coin: CoinCode, address: string, amount: number | string): Promise<void> {
    return this.control('POST', '/faucet', {
      coin,
      network: 'livenet',
      address,
      amount: String(amount),
    });
  }

  /** @param others are transactions that nobody saw before. They replace what spends the same funds. */
  mine(coin: CoinCode, network: NetworkName = 'livenet', others?: string[]): Promise<void> {
    return this.control('POST', '/mine', { coin, network, others });
  }

  /** What the gas of a payment must cost from now on, in 10^9 base units. */
  setGasPrice(price: number): Promise<void> {
    return this.control('POST', '/gas-price', {
      coin: 'eth',
      network: 'livenet',
      gasPrice: price * 1e9,
    });
  }

  /** What lies on an address, to the last base unit: amounts of eth have more digits than numbers. */
  async fundsOf(coin: CoinCode, address: string): Promise<bigint> {
    const response = await fetch(`${this.addresses['wallet']}/tws/api/v1/getAddressFunds`, {
      method: 'POST',
      body: JSON.stringify({ coin, network: 'livenet', address }),
    });
    const { amount } = (await response.json()) as { amount: string };
    return BigInt(amount);
  }

  /**
   * What a shop asks for, in USD if nothing else is said. Gives the address of the payment request,
   * which tells its state.
   */
  async createInvoice(
    price: number,
    options?: { currency?: string; lifetime?: number },
  ): Promise<string> {
    const address = `${this.addresses['payments']}/invoices`;
    const order = { price, currency: 'USD', ...options };
    const { data } = await post<{ data: { url: string } }>(address, order);
    return data.url;
  }

  async readInvoice(invoiceUrl: string): Promise<Invoice> {
    const response = await fetch(invoiceUrl.replace('/i/', '/invoices/'));
    return ((await response.json()) as { data: Invoice }).data;
  }

  async isPaid(invoiceUrl: string): Promise<boolean> {
    return (await this.readInvoice(invoiceUrl)).status !== 'new';
  }

  /** Lets an app join the account of someone who has a payment card. */
  inviteToAccount(options: {
    email?: string;
    givenName?: string;
    familyName?: string;
    currency?: string;
    twoFactor?: boolean;
  }): Promise<{ link: string; code?: string }> {
    const address = `${this.addresses['payments']}/visa/dashboard/add-to-quenro-wallet-confirm`;
    const holder = { email: 'ann@example.com', givenName: 'Ann', familyName: 'Baker' };
    return post(address, { ...holder, ...options });
  }

  /** Lets the app in at the exchange, where its address leads. Gives what comes back. */
  logIn(address: string, email = 'ann@example.com'): Promise<{ code: string; state: string }> {
    return post(address, { email });
  }

  /** Lets requests fail, as `services/faults.ts` tells. Takes the place of earlier faults. */
  fail(...faults: Fault[]): Promise<void> {
    return this.control('PUT', '/faults', faults);
  }

  /** Keeps back all requests to there. Gives what lets them go. */
  hold(path: string): () => void {
    const send = fetch;
    let letGo!: () => void;
    const isFree = new Promise<void>((resolve) => (letGo = resolve));
    vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
      if (address.includes(path)) await isFree;
      return send(address, options);
    });
    return letGo;
  }

  /** Lets the wallet service lose all wallets. The chains go on. */
  loseWallets(): Promise<void> {
    return this.control('POST', '/forget', {});
  }

  /** Tells everyone something, as the operator of the wallet service. */
  announce(subject: string, message: string): Promise<void> {
    return this.control('POST', '/announcements', { subject, message });
  }

  /** The pushes that the wallet service has sent. */
  async pushes(): Promise<SentPush[]> {
    const response = await fetch(this.addresses['control'] + '/pushes');
    return (await response.json()) as SentPush[];
  }

  private async control(method: string, path: string, body: object): Promise<void> {
    const response = await send(method, this.addresses['control'] + path, body);
    expect(response.ok).toBe(true);
  }
}

function send(method: string, address: string, body: object): Promise<Response> {
  return fetch(address, {
    method,
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });
}

async function post<Answer>(address: string, body: object): Promise<Answer> {
  const response = await send('POST', address, body);
  return (await response.json()) as Answer;
}
