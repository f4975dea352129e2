import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { readExtendedKey } from './addresses/public-keys';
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
  const { name, xPubKey, requestPubKey } = velker;
  return ['velker', ...listTerms(wallet), xPubKey, requestPubKey, name].join('\n');
}

function listTerms({ id, coin, network, m, n, addressType }: WalletTerms) {
  return [id, coin, network, m, n, addressType];
}

/**
 * Whether the wallet can be spent from, and only with as many signatures as it says. An address of eth,
 * or of the type P2PKH, belongs to a single key.
 */
export function areTermsSound({ coin, m, n, addressType }: WalletTerms): boolean {
  const hasScripts = coin !== 'eth' && addressType === 'P2SH';
  return Number.isInteger(m) && m >= 1 && m <= n && (n === 1 || hasScripts);
}

/**
 * The creator signs the terms alone as well: whoever joins signs them with the same key, and must not
 * take them from the service.
 */
export function signTerms(walletPrivKey: string, wallet: WalletTerms): string {
  return signText(walletPrivKey, termsText(wallet));
}

export function areTermsSigned(
  pubKey: string,
  wallet: WalletTerms & Pick<WireWallet, 'termsSignature'>,
): boolean {
  return isSignedBy(pubKey, termsText(wallet), wallet.termsSignature);
}

function termsText(wallet: WalletTerms): string {
  return ['terms', ...listTerms(wallet)].join('\n');
}

/**
 * What the record proves that a member leaves for itself: that it is for this wallet, as others may have
 * the same request key, and who shares it, as far as `velkers` tells.
 */
export function recordText(
  wallet: WalletTerms,
  velkers: readonly Pick<VelkerKeys, 'xPubKey'>[],
): string {
  return [termsText(wallet), ...velkers.map(({ xPubKey }) => xPubKey).toSorted()].join('\n');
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

/**
 * The account's own key vouches for the request key that it goes with, as anyone who knows the public
 * key of an account could register it with another.
 */
export function proveRequestKey(accountPrivKey: string, requestPubKey: string): string {
  return signText(accountPrivKey, proofText(requestPubKey));
}

export function isRequestKeyProven({
  xPubKey,
  requestPubKey,
  proof,
}: Pick<WireVelker, 'xPubKey' | 'requestPubKey' | 'proof'>): boolean {
  if (!proof) return false;
  const { publicKey } = readExtendedKey(xPubKey);
  return isSignedBy(bytesToHex(publicKey!), proofText(requestPubKey), proof);
}

function proofText(requestPubKey: string): string {
  return ['request key', requestPubKey].join('\n');
}
