/*
 * Splits a derivation path at its slashes and reads strategy, network and account from the pieces.
 * The methods keep no state: each one parses the path again through `parsePath` and compares the
 * pieces as text, with their quote, so `44` without one matches nothing.
 */
import { Injectable, inject } from '@angular/core';
import type { CoinCode, NetworkName } from 'wallet-client';
import { Logger } from '../logger/logger';

/** Parts as they stand in the text: `44'`. */
interface DerivationPath {
  purpose?: string;
  coinCode?: string;
  account?: string;
}

const STRATEGIES = new Map([
  ["44'", 'BIP44'],
  ["45'", 'BIP45'],
  ["48'", 'BIP48'],
] as const);

/**
 * What may follow the purpose for each coin. `0'` and `1'` pass for every coin, so a match doesn't
 * tell coins apart.
 */
const COIN_CODES: Record<CoinCode, readonly string[]> = {
  btc: ["0'", "1'"],
  nvx: ["0'", "1'"],
  bch: ["145'", "0'", "1'"],
  eth: ["60'", "0'", "1'"],
};

type Strategy = typeof STRATEGIES extends Map<string, infer Name> ? Name : never;

/** Reads derivation paths such as `m/44'/0'/0'`. Whatever a path doesn't tell is undefined. */
@Injectable({ providedIn: 'root' })
export class DerivationPathHelperProvider {
  readonly defaultBTC = "m/44'/0'/0'";
  readonly defaultBCH = "m/44'/145'/0'";
  readonly defaultETH = "m/44'/60'/0'";
  readonly defaultMultisigBTC = "m/48'/0'/0'";
  readonly defaultMultisigBCH = "m/48'/145'/0'";
  readonly defaultTestnet = "m/44'/1'/0'";

  constructor() {
    inject(Logger).debug('DerivationPathHelperProvider initialized');
  }

  /**
   * Drops the first piece unchecked and ignores whatever follows the fourth. An empty path leaves
   * all three undefined.
   */
  parsePath(path = ''): DerivationPath {
    const [, purpose, coinCode, account] = path.split('/');
    return { purpose, coinCode, account };
  }

  getDerivationStrategy(path?: string): Strategy | undefined {
    return (STRATEGIES as Map<string | undefined, Strategy>).get(this.parsePath(path).purpose);
  }

  getNetworkName(path?: string): NetworkName | undefined {
    const { purpose, coinCode = '' } = this.parsePath(path);
    // With purpose `45'` the coin piece isn't looked at: `m/45'/1'` is livenet too.
    if (purpose === "45'" || ["0'", "145'", "60'"].includes(coinCode)) return 'livenet';
    return coinCode === "1'" ? 'testnet' : undefined;
  }

  getAccount(path?: string): number | undefined {
    const { purpose, account = '' } = this.parsePath(path);
    if (purpose === "45'") return 0;
    // The quote is required: `12'` gives 12, but `12` gives undefined.
    const digits = /(\d+)'/.exec(account)?.[1];
    return digits === undefined ? undefined : Number(digits);
  }

  isValidDerivationPathCoin(path: string, coin?: CoinCode): boolean {
    const { coinCode = '' } = this.parsePath(path);
    return path === "m/45'" || (!!coin && COIN_CODES[coin].includes(coinCode));
  }
}
