import { bech32 } from '@scure/base';
import { errors } from '../errors';

/** Addresses of Bitcoin Cash: 5-bit letters with a 40-bit checksum that covers the prefix. */
export interface CashAddress {
  /** "bitcoincash" or "bchtest". */
  prefix: string;
  /** 0 pays to a key, 1 to a script. */
  type: number;
  hash: Uint8Array<ArrayBuffer>;
}

const letters = 'qpzry9x8gf2tvdw0s3jn54khce6mua7l';
/** Sizes of the hash by the last three bits of the first byte. */
const hashSizes = [20, 24, 28, 32, 40, 48, 56, 64];
const checksumLength = 8;

/** The address without its prefix. */
export function encodeCashAddress({ prefix, type, hash }: CashAddress): string {
  const version = (type << 3) | hashSizes.indexOf(hash.length);
  const payload = bech32.toWords(Uint8Array.of(version, ...hash));
  const room = Array<number>(checksumLength).fill(0);
  const checksum = polymod([...prefixValues(prefix), ...payload, ...room]);
  const checksumValues = Array.from({ length: checksumLength }, (_, i) =>
    Number((checksum >> BigInt(5 * (checksumLength - 1 - i))) & 31n),
  );
  return [...payload, ...checksumValues].map((value) => letters[value]).join('');
}

/** Without a prefix in the text, the checksum tells which of `prefixes` it was made for. */
export function decodeCashAddress(text: string, prefixes: string[]): CashAddress {
  // Upper case is allowed for QR codes, a mix is not.
  if (text !== text.toLowerCase() && text !== text.toUpperCase())
    throw new errors.INVALID_ADDRESS();
  const [, given, body = ''] = /^(?:(\w+):)?(\w+)$/.exec(text.toLowerCase()) ?? [];
  const values = Array.from(body, (letter) => letters.indexOf(letter));
  if (values.length <= checksumLength || values.includes(-1)) throw new errors.INVALID_ADDRESS();

  const prefix = prefixes.find(
    (name) => (given ?? name) === name && polymod([...prefixValues(name), ...values]) === 0n,
  );
  if (!prefix) throw new errors.INVALID_ADDRESS();
  return { prefix, ...readPayload(values.slice(0, -checksumLength)) };
}

function readPayload(values: number[]): { type: number; hash: Uint8Array<ArrayBuffer> } {
  const bytes = bech32.fromWordsUnsafe(values);
  if (!bytes) throw new errors.INVALID_ADDRESS();
  const [version] = bytes;
  const hash = bytes.slice(1);
  if (version & 0x80 || hash.length !== hashSizes[version & 7]) throw new errors.INVALID_ADDRESS();
  return { type: version >> 3, hash };
}

function prefixValues(prefix: string): number[] {
  return [...Array.from(prefix, (letter) => letter.charCodeAt(0) & 31), 0];
}

const generators = [0x98f2bc8e61n, 0x79b76d99e2n, 0xf33e5fb3c4n, 0xae2eabe2a8n, 0x1e4f43e470n];
/** What to mix in, by the five bits that leave the checksum. */
const mixes = Array.from({ length: 32 }, (_, top) =>
  generators.reduce((mix, generator, i) => ((top >> i) & 1 ? mix ^ generator : mix), 0n),
);

/** The error-correcting code of the format: 0 for an address with its right checksum. */
function polymod(values: number[]): bigint {
  let checksum = 1n;
  for (const value of values) {
    const top = Number(checksum >> 35n);
    checksum = ((checksum & 0x07ffffffffn) << 5n) ^ BigInt(value) ^ mixes[top];
  }
  return checksum ^ 1n;
}
