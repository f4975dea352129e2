import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { isSignedBy, signText } from './signing';
import type { CoinCode, NetworkName, WireVelker, WireWallet } from './wire';

/** What all members of a wallet agree on. */
export type WalletTerms = Pick<WireWallet, 'id' | 'coin' | 'network' | 'm' | 'n' | 'addressType'>;
export type VelkerKeys = Pick<WireVelker, 'name' | 'xPubKey' | 'requestPubKey'>;

export function velkerIdOf(coin: CoinCode, network: NetworkName, xPubKey: string): string {
  return bytesToHex(sha256(utf8ToBytes([coin, network, xPubKey].join('\n'))));
}

/**
 * What the wallet's private key signs for each member. The terms are part of it, so that the service
 * can't invite someone into a 1-of-3 wallet that the others know as 2-of-3.
 */
export function velkerText(wallet: WalletTerms, velker: VelkerKeys): string {
  const { id, coin, network, m, n, addressType } = wallet;
  const { name, xPubKey, requestPubKey } = velker;
  const terms = [id, coin, network, m, n, addressType];
  return ['velker', ...terms, xPubKey, requestPubKey, name].join('\n');
}

export function signVelker(walletPrivKey: string, wallet: WalletTerms, velker: VelkerKeys): string {
  return signText(walletPrivKey, velkerText(wallet, velker));
}

/** `pubKey` is that of the wallet. */
export function isVelkerSigned(
  pubKey: string,
  wallet: WalletTerms,
  velker: VelkerKeys & Pick<WireVelker, 'signature'>,
): boolean {
  return isSignedBy(pubKey, velkerText(wallet, velker), velker.signature);
}
