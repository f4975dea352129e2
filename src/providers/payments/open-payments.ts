import { signal } from '@angular/core';
import type { CoinCode, NetworkName } from 'wallet-client';
import type { PersistenceProvider } from '../persistence/persistence.provider';

/** A payment that was begun, and that nothing has ended yet as far as this device knows. */
export interface OpenPayment {
  /** What it is for. */
  purpose: string;
  walletId: string;
  /** The id of its proposal. */
  txpId: string;
  /** The wallet service that knows it. */
  serviceUrl: string;
  /** Seconds, by the clock of that service. */
  createdOn: number;
  coin: CoinCode;
  network: NetworkName;
  /** Base units, like the fee. */
  amount: number;
  fee: number;
  /** As `recipientsOf` gives them. */
  recipients: string;
  /** The invoice of the payment service, which can tell whether it was paid. */
  invoiceId?: string;
  /**
   * `running` while this device works on it, `unknown` once it doesn't. `inSight`: its wallet shows
   * it, but whoever tries again has yet to hear that it was made.
   */
  state: 'running' | 'unknown' | 'inSight';
}

/** Notes on the device what is being paid, one payment for each purpose. */
export class OpenPayments {
  private readonly payments = signal<ReadonlyMap<string, OpenPayment>>(new Map());
  private loading?: Promise<void>;

  constructor(private readonly persistence: PersistenceProvider) {}

  /** For screens: all that is known so far. */
  all(): OpenPayment[] {
    return [...this.payments().values()];
  }

  async find(purpose: string): Promise<OpenPayment | undefined> {
    await this.load();
    return this.payments().get(purpose);
  }

  /** Fails if the device can't keep it. */
  async set(payment: OpenPayment): Promise<void> {
    await this.change((payments) => payments.set(payment.purpose, payment));
  }

  async delete(purpose: string): Promise<void> {
    await this.change((payments) => payments.delete(purpose));
  }

  /** Comes before all else that isn't for screens. */
  load(): Promise<void> {
    this.loading ??= this.read().catch((error) => {
      this.loading = undefined;
      throw error;
    });
    return this.loading;
  }

  private async read(): Promise<void> {
    const stored = ((await this.persistence.getOpenPayments<OpenPayment[]>()) ?? []).filter(
      Boolean,
    );
    // The app has ended in the middle of those that were running.
    const payments = stored.map((payment): OpenPayment => ({
      // Earlier versions kept neither.
      ...{ serviceUrl: '', createdOn: 0 },
      ...payment,
      state: payment.state === 'running' ? 'unknown' : payment.state,
    }));
    this.payments.set(new Map(payments.map((payment) => [payment.purpose, payment])));
  }

  private async change(edit: (payments: Map<string, OpenPayment>) => void): Promise<void> {
    await this.load();
    const payments = new Map(this.payments());
    edit(payments);
    this.payments.set(payments);
    await this.persistence.setOpenPayments([...payments.values()]);
  }
}
