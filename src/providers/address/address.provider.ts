import { Injectable, inject } from '@angular/core';
import type { CoinCode, NetworkName } from 'wallet-client';
import { coinCodes, coinOfScheme } from 'wallet-client/coins';
import { Logger } from '../logger/logger';
import { TwcProvider } from '../twc/twc.provider';

export interface CoinAndNetwork {
  coin: CoinCode;
  network: NetworkName;
}

/** What stands for the address in a link such as "ethereum:pay-0x9858...@1". */
const ETHEREUM_TARGET = /^(?:pay-)?(0x[0-9a-f]{40})(?:@1)?$/i;

/** Tells what a typed, scanned or stored address is. */
@Injectable({ providedIn: 'root' })
export class AddressProvider {
  private readonly twc = inject(TwcProvider);

  constructor() {
    inject(Logger).debug('AddressProvider initialized');
  }

  /** The bare address, without the scheme and the details of a payment link. */
  extractAddress(text: string): string {
    const address = text.replace(/^[a-z]+:\/{0,2}/i, '').replace(/\?.*$/s, '');
    return ETHEREUM_TARGET.exec(address)?.[1] ?? address;
  }

  /**
   * All coins that a text can be paid in. A payment link names its one coin, but addresses of Norvane
   * and Bitcoin look alike. Those of Ethereum are the same on all networks and count for the one
   * given, unless a link is for the main one.
   */
  getCoinsAndNetworks(text: string, network: NetworkName = 'livenet'): CoinAndNetwork[] {
    const named = this.getCoinOfLink(text);
    const address = this.extractAddress(text);
    const fits = this.findFits(address, text.includes(address + '@') ? 'livenet' : network);
    return named ? fits.filter(({ coin }) => coin === named) : fits;
  }

  /** Nothing for what is no payment link. */
  getCoinOfLink(text: string): CoinCode | undefined {
    const scheme = text.split(':')[0].toLowerCase();
    // That of contacts.
    return scheme === 'eth' ? 'eth' : coinOfScheme.get(scheme);
  }

  private findFits(address: string, network: NetworkName): CoinAndNetwork[] {
    if (this.twc.getCore().Validation.validateAddress('ETH', network, address)) {
      return [{ coin: 'eth', network }];
    }
    const found = this.libraries
      .filter(({ Address }) => Address.isValid(address))
      .map(({ coin, Address }) => ({ coin, network: new Address(address).network }));
    // An early form of Bitcoin Cash looks like Bitcoin's on the test network, and means that.
    return found.filter(({ coin }) => coin !== 'bch' || found.length === 1);
  }

  /** Whether a text is an address or a payment link of any coin. */
  isValid(text: string): boolean {
    const { Validation } = this.twc.getCore();
    return (
      this.libraries.some(({ Address, URI }) => Address.isValid(text) || URI.isValid(text)) ||
      Validation.validateUri('ETH', text) ||
      Validation.validateAddress('ETH', 'livenet', text)
    );
  }

  private get libraries() {
    return coinCodes
      .filter((coin) => coin !== 'eth')
      .map((coin) => ({ coin, ...this.twc.getTavrinOf(coin) }));
  }
}
