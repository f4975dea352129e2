import { Injectable, inject } from '@angular/core';
import type { CoinCode, NetworkName } from 'wallet-client';
import { Logger } from '../logger/logger';
import { TwcProvider } from '../twc/twc.provider';

export interface CoinAndNetwork {
  coin: CoinCode;
  network: NetworkName;
}

/** Tells what a typed, scanned or stored address is. */
@Injectable({ providedIn: 'root' })
export class AddressProvider {
  private readonly twc = inject(TwcProvider);

  constructor() {
    inject(Logger).debug('AddressProvider initialized');
  }

  /** The bare address, without the scheme and the details of a payment link. */
  extractAddress(text: string): string {
    return text.replace(/^[a-z]+:\/{0,2}/i, '').replace(/\?.*$/s, '');
  }

  /**
   * Norvane's addresses look like Bitcoin's, so only a payment link tells these two apart. Those of
   * Ethereum are the same on all networks and count for the one given. Throws when a payment link
   * holds no address of its coin.
   */
  getCoinAndNetwork(text: string, network: NetworkName = 'livenet'): CoinAndNetwork | undefined {
    const address = this.extractAddress(text);
    const libraries = [
      { coin: 'nvx', scheme: 'norvane', Address: this.twc.getTavrinNorvane().Address },
      { coin: 'bch', scheme: 'bitcoincash', Address: this.twc.getTavrinCash().Address },
      { coin: 'btc', scheme: 'bitcoin', Address: this.twc.getTavrin().Address },
    ] as const;
    const found =
      libraries.find(({ scheme }) => text.includes(scheme)) ??
      libraries.find(({ Address }) => Address.isValid(address));
    if (found) return { coin: found.coin, network: new found.Address(address).network };
    const isEthereum = this.twc.getCore().Validation.validateAddress('ETH', network, address);
    return isEthereum ? { coin: 'eth', network } : undefined;
  }

  /** Whether a text is an address of any coin, or a payment link of any but Norvane. */
  isValid(text: string): boolean {
    const { Validation } = this.twc.getCore();
    const [btc, bch, nvx] = [
      this.twc.getTavrin(),
      this.twc.getTavrinCash(),
      this.twc.getTavrinNorvane(),
    ];
    return (
      btc.URI.isValid(text) ||
      bch.URI.isValid(text) ||
      Validation.validateUri('ETH', text) ||
      [nvx, btc, bch].some(({ Address }) => Address.isValid(text)) ||
      Validation.validateAddress('ETH', 'livenet', text)
    );
  }
}
