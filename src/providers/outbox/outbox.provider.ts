import { Injectable, inject } from '@angular/core';
import { Platform } from '@ionic/angular';
import type { Client, Credentials } from 'wallet-client';
import { KeyQueues } from '../../models/key-queues';
import { wait } from '../../models/wait';
import type { Wallet } from '../../models/wallet';
import { EventsProvider } from '../events/events.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { TwcProvider } from '../twc/twc.provider';

/** One matter that the wallet service has to know of. */
export interface Letter {
  /**
   * Names the matter, by the same text in every run. It begins with its kind, and ends with the id of the
   * wallet and the address of its service if another service has to hear of it as well.
   */
  matter: string;
  /**
   * What the service is to know of it. Read when it is sent, so that it gets the latest. Undefined as
   * long as this device doesn't know either: what the service has heard still holds.
   */
  content(): string | undefined;
  send(content: string): Promise<void>;
  /**
   * Makes it a standing order, with which the service goes on until it is told to stop. That happens once
   * no letter names the matter any more, in the way that `stopBy` tells of its kind.
   */
  wallet?: Wallet;
}

type Writer = () => Letter[];

/** @param content is what the service was told last, even if it is unknown whether it has heard it. */
type Stop = (client: Client, content: string) => Promise<void>;

/**
 * All that is needed to stop a standing order: by then its wallet may be deleted, or at another
 * service.
 */
interface StandingOrder extends Pick<Credentials, 'velkerId' | 'requestPrivKey'> {
  baseUrl: string;
  content: string;
}

/**
 * Knows what the wallet service has heard, and tells it the rest: now, and again at the next start if
 * the app ends or the service can't be reached. Each kind of news has a writer of its own, which says
 * how things are. Nobody has to note that they changed.
 */
@Injectable({ providedIn: 'root' })
export class Outbox {
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly platform = inject(Platform);
  private readonly twc = inject(TwcProvider);

  private readonly writers: Writer[] = [];
  /** By kind. */
  private readonly stops = new Map<string, Stop>();
  /** By matter: what is on its way must not overtake what came before. */
  private readonly queues = new KeyQueues();
  /** By matter, too. */
  private heard = new Map<string, string>();
  private orders = new Map<string, StandingOrder>();
  private loading = Promise.resolve();

  /** @param write gives all matters of one kind. What comes back tells the service at once. */
  add(write: Writer): () => Promise<void> {
    this.writers.push(write);
    return () => this.send(write());
  }

  /** Tells how to stop standing orders of one kind. Called before `start`. */
  stopBy(kind: string, stop: Stop): void {
    this.stops.set(kind, stop);
  }

  /** Called once, when the wallets are there. */
  start(): void {
    // Earlier versions told the service themselves, and noted nothing.
    const told = new Map<string, string>();
    for (const letter of this.letters()) {
      const content = letter.content();
      if (content !== undefined) told.set(letter.matter, content);
    }
    this.loading = this.load(told).catch((error) => this.logger.error(error));
    this.events.subscribe('Local/WalletListChange', this.sendAll);
    this.platform.resume.subscribe(this.sendAll);
    this.sendAll();
  }

  private async load(told: Map<string, string>): Promise<void> {
    const orders = await this.persistence.getStandingOrders<Record<string, StandingOrder>>();
    this.orders = new Map(Object.entries(orders ?? {}));
    const heard = await this.persistence.getHeard();
    this.heard = heard ? new Map(Object.entries(heard)) : told;
    if (!heard) await this.store();
  }

  /** Tells the service anew all that it has lost with a wallet. */
  forgetWallet({ id, baseUrl }: Wallet): void {
    for (const matter of this.heard.keys()) {
      if (matter.endsWith(` ${id} ${baseUrl}`)) this.heard.delete(matter);
    }
    this.sendAll();
  }

  /**
   * For what the service has lost: it hears of it again with the next sending. False if it hasn't heard
   * of it yet.
   */
  async forget(matter: string): Promise<boolean> {
    await this.loading;
    if (!this.heard.delete(matter)) return false;
    await this.store();
    return true;
  }

  private letters(): Letter[] {
    return this.writers.flatMap((write) => write());
  }

  /**
   * Sends all that the wallet service doesn't know. Not needed when wallets come and go, or at the
   * next start.
   */
  readonly sendAll = (): void => {
    const letters = this.letters();
    this.clear(letters)
      .then(() => this.send(letters))
      .catch((error) => this.logger.warn('The wallet service is told later:', error));
  };

  /**
   * Stops the standing orders that no letter names any more, and forgets what the service has heard
   * of them. Nothing of a deleted wallet is to stay.
   */
  private async clear(letters: Letter[]): Promise<void> {
    await this.loading;
    const matters = new Set(letters.map(({ matter }) => matter));
    const isOld = (matter: string) => !matters.has(matter);
    for (const matter of [...this.orders.keys()].filter(isOld)) {
      this.queues
        .run(matter, () => this.stop(matter))
        .catch((error) => this.logger.warn('The wallet service is told to stop later:', error));
    }
    const old = [...this.heard.keys()].filter(isOld);
    for (const matter of old) this.heard.delete(matter);
    if (old.length) await this.store();
  }

  private isNamed(matter: string): boolean {
    return this.letters().some((letter) => letter.matter === matter);
  }

  private async stop(matter: string): Promise<void> {
    const order = this.orders.get(matter);
    // The order may be wanted again by now.
    if (!order || this.isNamed(matter)) return;
    // The service may have heard of it since it came to its end.
    if (this.heard.delete(matter)) await this.store();
    const { baseUrl, content, ...velker } = order;
    const client = this.twc.getClient(null, { twsurl: baseUrl });
    // No more is needed to sign a request.
    client.credentials = velker as Credentials;
    try {
      await this.stops.get(matter.split(' ')[0])?.(client, content);
    } catch (error) {
      // A service that doesn't know the velker does nothing for it.
      if (!(error instanceof this.twc.getErrors().NOT_AUTHORIZED)) throw error;
    }
    this.orders.delete(matter);
    await this.storeOrders();
  }

  /** One that fails holds no other back. */
  private async send(letters: Letter[]): Promise<void> {
    await this.loading;
    const failures: unknown[] = [];
    const sending: Promise<unknown>[] = [];
    for (const letter of letters) {
      const sent = this.queues.run(letter.matter, () => this.deliver(letter));
      sending.push(sent.catch((error) => failures.push(error)));
      // Signing many requests at once would hold up the screen.
      await wait(0);
    }
    await Promise.all(sending);
    if (failures.length) throw failures[0];
  }

  private async deliver(letter: Letter): Promise<void> {
    const { matter, wallet } = letter;
    const content = letter.content();
    if (content === undefined) return;
    if (wallet) {
      // A wallet that was deleted meanwhile must not get a standing order any more.
      if (!this.isNamed(matter)) return;
      await this.keepOrder(matter, wallet, content);
    }
    if (this.heard.get(matter) === content) return;
    // What the service knows is uncertain until it has answered.
    if (this.heard.delete(matter)) await this.store();
    await letter.send(content);
    this.heard.set(matter, content);
    await this.store();
  }

  private async keepOrder(matter: string, wallet: Wallet, content: string): Promise<void> {
    if (this.orders.get(matter)?.content === content) return;
    const { velkerId, requestPrivKey } = wallet.credentials;
    this.orders.set(matter, { baseUrl: wallet.baseUrl, velkerId, requestPrivKey, content });
    await this.storeOrders();
  }

  private store(): Promise<void> {
    return this.persistence.setHeard(Object.fromEntries(this.heard));
  }

  private storeOrders(): Promise<void> {
    return this.persistence.setStandingOrders(Object.fromEntries(this.orders));
  }
}
