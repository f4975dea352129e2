import { Injectable, inject } from '@angular/core';
import type { Client, ClientOptions, CoinCode } from 'wallet-client';
import { env } from '../../environments/environment';
import { Logger } from '../logger/logger';

type Library = typeof import('wallet-client');

/** What a client is told about its wallet's service and about the app. */
export interface ClientOpts extends Pick<
  ClientOptions,
  'verbose' | 'xq_partner' | 'xq_partner_version'
> {
  /** Address of the wallet service. */
  twsurl?: string;
}

/** The only way to the wallet client, which loads apart from the app and is there after the start. */
@Injectable({ providedIn: 'root' })
export class TwcProvider {
  private loading?: Promise<void>;
  private loaded?: Library;

  constructor() {
    inject(Logger).debug('TwcProvider initialized');
  }

  /** Comes before everything else here. The start of the app awaits it. */
  load(): Promise<void> {
    this.loading ??= this.loadLibrary().catch((error) => {
      this.loading = undefined;
      throw error;
    });
    return this.loading;
  }

  /** A new client, with the credentials of a wallet if their text is given. Asks the service nothing. */
  getClient(walletData?: string | null, opts: ClientOpts = {}): Client {
    const { twsurl, verbose, xq_partner, xq_partner_version } = opts;
    const client = new this.library.Client({
      baseUrl: fixTwsUrl(twsurl),
      verbose,
      timeout: 100_000,
      xq_partner,
      xq_partner_version,
    });
    if (walletData) client.fromString(walletData);
    return client;
  }

  /** Reads an invitation to a shared wallet. Throws on any other text. */
  parseSecret(code: string): ReturnType<Library['parseSecret']> {
    return this.library.parseSecret(code);
  }

  get Client(): Library['Client'] {
    return this.library.Client;
  }

  getKey(): Library['Key'] {
    return this.library.Key;
  }

  /** Classes by code: `error instanceof twc.getErrors().NOT_AUTHORIZED`. */
  getErrors(): Library['errors'] {
    return this.library.errors;
  }

  getUtils(): Library['Utils'] {
    return this.library.Utils;
  }

  getCryptoHelper(): Library['CryptoHelper'] {
    return this.library.CryptoHelper;
  }

  getPayProV2(): Library['PayProV2'] {
    return this.library.PayProV2;
  }

  /** Addresses and payment links of Bitcoin. */
  getTavrin(): Library['Tavrin'] {
    return this.library.Tavrin;
  }

  /** Addresses and payment links of Bitcoin Cash. */
  getTavrinCash(): Library['TavrinCash'] {
    return this.library.TavrinCash;
  }

  /** Addresses and payment links of Norvane. */
  getTavrinNorvane(): Library['TavrinNorvane'] {
    return this.library.TavrinNorvane;
  }

  /** Addresses and payment links of a coin that has unspent outputs. */
  getTavrinOf(coin: Exclude<CoinCode, 'eth'>) {
    return {
      btc: this.getTavrin(),
      bch: this.getTavrinCash(),
      nvx: this.getTavrinNorvane(),
    }[coin];
  }

  /** What is asked across coins, and of Ethereum. */
  getCore(): Library['Core'] {
    return this.library.Core;
  }

  /** Awaited before `Key` makes or reads a phrase that may not be English. */
  loadWordLists(): Promise<void> {
    return this.library.loadWordLists();
  }

  /** In which its words are to be read aloud. Undefined if its word list isn't loaded. */
  languageOfPhrase(phrase: string): string | undefined {
    return this.library.languageOfPhrase(phrase);
  }

  upgradeCredentialsV1(
    ...[old]: Parameters<Library['upgradeCredentialsV1']>
  ): ReturnType<Library['upgradeCredentialsV1']> {
    return this.library.upgradeCredentialsV1(old);
  }

  upgradeMultipleCredentialsV1(
    ...[list]: Parameters<Library['upgradeMultipleCredentialsV1']>
  ): ReturnType<Library['upgradeMultipleCredentialsV1']> {
    return this.library.upgradeMultipleCredentialsV1(list);
  }

  completeUpgrade(
    ...args: Parameters<Library['completeUpgrade']>
  ): ReturnType<Library['completeUpgrade']> {
    return this.library.completeUpgrade(...args);
  }

  private get library(): Library {
    if (!this.loaded) throw new Error('The wallet client is not loaded yet');
    return this.loaded;
  }

  private async loadLibrary(): Promise<void> {
    const library = await import('wallet-client');
    library.Client.defaultBaseUrl = env.secondWalletService;
    this.loaded = library;
  }
}

/** The service has a second address, which takes all that wallets would send to the default one. */
export function fixTwsUrl(twsurl?: string): string {
  return !twsurl || twsurl === env.walletService ? env.secondWalletService : twsurl;
}
