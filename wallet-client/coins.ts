import type { CoinCode, NetworkName } from './wire';

export interface CoinNetwork {
  /** Coin type in derivation paths. */
  coinType: number;
  /** What stands before the ":" of a payment link. */
  scheme: string;
  /** First bytes of addresses and private keys in Base58Check; eth has none. */
  base58?: { pubKeyHash: number; scriptHash: number; wif: number };
  /** Prefix of addresses to witness programs. */
  bech32?: string;
}

export interface Coin {
  code: CoinCode;
  name: string;
  /** Zeros between a coin and its base unit. */
  unitDigits: number;
  /** Decimals of an amount shown in full, which are more than nvx has. */
  shownDigits: number;
  /** Outputs below it are not relayed. */
  dust: bigint;
  livenet: CoinNetwork;
  testnet: CoinNetwork;
}

const bitcoinForm = { pubKeyHash: 0x00, scriptHash: 0x05, wif: 0x80 };
const testForm = { pubKeyHash: 0x6f, scriptHash: 0xc4, wif: 0xef };

/** All that is the same wherever a coin is used. The app may read this module as well. */
export const coins: Record<CoinCode, Coin> = {
  btc: {
    code: 'btc',
    name: 'Bitcoin',
    unitDigits: 8,
    shownDigits: 8,
    dust: 546n,
    livenet: { coinType: 0, scheme: 'bitcoin', base58: bitcoinForm, bech32: 'bc' },
    testnet: { coinType: 1, scheme: 'bitcoin', base58: testForm, bech32: 'tb' },
  },
  bch: {
    code: 'bch',
    name: 'Bitcoin Cash',
    unitDigits: 8,
    shownDigits: 8,
    dust: 546n,
    livenet: { coinType: 145, scheme: 'bitcoincash', base58: bitcoinForm },
    testnet: { coinType: 1, scheme: 'bchtest', base58: testForm },
  },
  nvx: {
    code: 'nvx',
    name: 'Norvane',
    unitDigits: 7,
    shownDigits: 8,
    dust: 546n,
    livenet: { coinType: 0, scheme: 'norvane', base58: bitcoinForm },
    testnet: { coinType: 1, scheme: 'norvane', base58: testForm },
  },
  eth: {
    code: 'eth',
    name: 'Ethereum',
    unitDigits: 18,
    shownDigits: 18,
    dust: 0n,
    livenet: { coinType: 60, scheme: 'ethereum' },
    testnet: { coinType: 1, scheme: 'ethereum' },
  },
};

export const coinCodes = Object.keys(coins) as CoinCode[];
export const networkNames: NetworkName[] = ['livenet', 'testnet'];

/** The coin that each scheme of payment links names. */
export const coinOfScheme: ReadonlyMap<string, CoinCode> = new Map(
  coinCodes.flatMap((code) => networkNames.map((name) => [coins[code][name].scheme, code])),
);
