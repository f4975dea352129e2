import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, hexToBytes, randomBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { base58 } from '@scure/base';
import { coinCodes } from './coins';
import { errors } from './errors';
import type { CoinCode, NetworkName } from './wire';

/** What it takes to join a shared wallet. Whoever has it can join. */
export interface Invitation {
  walletId: string;
  network: NetworkName;
  coin: CoinCode;
  walletPrivKey: string;
}

// Network letter, coin, wallet id (16 bytes), private key (32 bytes), checksum.
const layout = /^([LT])([a-z]{3})(\w{22})(\w{44})(\w{4})$/;

export function newWalletId(): string {
  return bytesToHex(randomBytes(16));
}

/** Wallets of earlier versions may have ids that no invitation can carry. */
export function isInvitable(walletId: string): boolean {
  return /^[0-9a-f]{32}$/.test(walletId);
}

/** 74 letters and digits that can't be confused with each other. */
export function invitationCode({ walletId, network, coin, walletPrivKey }: Invitation): string {
  const code =
    (network === 'testnet' ? 'T' : 'L') + coin + encode(walletId, 22) + encode(walletPrivKey, 44);
  return code + checksumOf(code);
}

export function readInvitation(code: string): Invitation {
  const [, letter, coin, id, key, checksum] = layout.exec(code) ?? [];
  if (!coinCodes.includes(coin as CoinCode) || checksum !== checksumOf(code.slice(0, -4))) {
    throw new errors.ERROR('The invitation code is invalid');
  }
  return {
    walletId: decode(id, 16),
    network: letter === 'T' ? 'testnet' : 'livenet',
    coin: coin as CoinCode,
    walletPrivKey: decode(key, 32),
  };
}

/** What an invitation tells before anyone joins. Throws on a text that is none. */
export function parseSecret(code: string): Omit<Invitation, 'walletPrivKey'> {
  const { walletId, network, coin } = readInvitation(code);
  return { walletId, network, coin };
}

/** In base 58, which has no "0": that fills up to a fixed length. */
function encode(hex: string, length: number): string {
  return base58.encode(hexToBytes(hex)).padStart(length, '0');
}

function decode(text: string, bytes: number): string {
  const decoded = base58.decode(text.replace(/^0+/, ''));
  if (decoded.length !== bytes) throw new errors.ERROR('The invitation code is invalid');
  return bytesToHex(decoded);
}

function checksumOf(code: string): string {
  return base58.encode(sha256(utf8ToBytes(code)).subarray(0, 4)).slice(-4);
}
