import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import { coins, networkNames } from '../coins';
import { errors } from '../errors';
import { base58check, paperKeyText, readPaperKey } from '../private-keys';
import type { CoinCode, NetworkName } from '../wire';
import { type AddressTarget, decodeAddress, encodeAddress } from './codec';
import { type PaymentRequest, readPaymentUri } from './payment-uri';

/** An address as the libraries take it from each other. */
export type AddressRecord = AddressTarget & { network: NetworkName };

/** The addresses of one coin. `read` throws on a text that is none. */
function addressClass(coin: CoinCode, read: (text: string) => AddressRecord) {
  return class Address {
    readonly network: NetworkName;
    protected readonly record: AddressRecord;

    constructor(text: string) {
      this.record = read(text);
      this.network = this.record.network;
    }

    static isValid(text: string, network?: NetworkName): boolean {
      try {
        return [undefined, read(text).network].includes(network);
      } catch {
        return false;
      }
    }

    static fromObject<T>(this: new (text: string) => T, record: AddressRecord): T {
      return new this(encodeAddress(coin, record.network, record));
    }

    toObject(): AddressRecord {
      return { ...this.record };
    }

    toString(): string {
      return encodeAddress(coin, this.network, this.record);
    }
  };
}

/** The payment links of one coin. Amounts count 10^-8 coins. */
function uriClass<A>(coin: CoinCode, readAddress: (scheme: string, address: string) => A) {
  const schemes = networkNames.map((network) => coins[coin][network].scheme);
  return class URI implements PaymentRequest<A> {
    declare readonly address?: A;
    declare readonly amount?: number;
    declare readonly message?: string;
    declare readonly r?: string;

    constructor(text: string) {
      Object.assign(this, readPaymentUri(text, schemes, readAddress));
    }

    static isValid(text: string): boolean {
      try {
        return !!new URI(text);
      } catch {
        return false;
      }
    }
  };
}

function readOfEitherNetwork(coin: CoinCode, text: string): AddressRecord {
  for (const network of networkNames) {
    try {
      return { ...decodeAddress(coin, network, text), network };
    } catch {
      // It may be one of the other network.
    }
  }
  throw new errors.INVALID_ADDRESS();
}

class BitcoinAddress extends addressClass('btc', (text) => readOfEitherNetwork('btc', text)) {}
class NorvaneAddress extends addressClass('nvx', (text) => readOfEitherNetwork('nvx', text)) {}

class CashAddress extends addressClass('bch', readCashAddress) {
  /** With its scheme, as the checksum covers it. */
  override toString(withoutScheme = false): string {
    const address = super.toString();
    return withoutScheme ? address : `${coins.bch[this.network].scheme}:${address}`;
  }

  toCashAddress(withoutScheme = false): string {
    return this.toString(withoutScheme);
  }

  /** The form of Bitcoin. */
  toLegacyAddress(): string {
    return encodeAddress('btc', this.network, this.record);
  }
}

/** First bytes of an early form of Bitcoin Cash addresses, which begin with C, H, m or n. */
const earlyForms: Record<number, { type: 'pkh' | 'sh'; network: NetworkName } | undefined> = {
  28: { type: 'pkh', network: 'livenet' },
  40: { type: 'sh', network: 'livenet' },
  111: { type: 'pkh', network: 'testnet' },
};

/** Refuses addresses in Bitcoin's form: money sent there by mistake would be lost. */
function readCashAddress(text: string): AddressRecord {
  if (!/^[CHmn]/.test(text)) return readOfEitherNetwork('bch', text);
  try {
    const bytes = base58check.decode(text);
    const form = earlyForms[bytes[0]];
    if (form && bytes.length === 21) return { ...form, hash: bytes.slice(1) };
  } catch {
    // Refused below, without the text.
  }
  throw new errors.INVALID_ADDRESS();
}

function readAddressOfCashUri(scheme: string, text: string): CashAddress {
  const address = new CashAddress(text);
  if (coins.bch[address.network].scheme !== scheme) throw new errors.INCORRECT_ADDRESS_NETWORK();
  return address;
}

class PrivateKey {
  private readonly hex: string;

  constructor(text: string, network: NetworkName = 'livenet') {
    this.hex = bytesToHex(readPaperKey(text, network).privateKey);
  }

  /** Also reads the hex form, in which credentials keep their `walletPrivKey`. */
  static fromString(text: string): PrivateKey {
    if (!/^[0-9a-f]{64}$/.test(text)) return new PrivateKey(text);
    const key = { privateKey: hexToBytes(text), isCompressed: true };
    return new PrivateKey(paperKeyText(key, 'livenet'));
  }

  /** In hex. */
  toString(): string {
    return this.hex;
  }
}

export const Tavrin = {
  Address: BitcoinAddress,
  URI: uriClass('btc', (_, address) => new BitcoinAddress(address)),
  PrivateKey,
};

export const TavrinNorvane = {
  Address: NorvaneAddress,
  URI: uriClass('nvx', (_, address) => new NorvaneAddress(address)),
};

export const TavrinCash = {
  Address: CashAddress,
  URI: uriClass('bch', readAddressOfCashUri),
};
