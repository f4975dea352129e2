import { addressTypeOf } from './addresses/derive';
import { type Credentials, isComplete, type RingEntry, walletKeys } from './credentials';
import { errors } from './errors';
import {
  handingKeyOf,
  openPersonal,
  openText,
  sealPersonal,
  sealText,
  sharedKeyOf,
} from './sealing';
import { publicKeyOf } from './signing';
import {
  areTermsSound,
  isRequestKeyProven,
  isVelkerSigned,
  recordText,
  signVelker,
  velkerIdOf,
  type WalletTerms,
} from './velkers';
import type { SealedText, WireVelker, WireWallet } from './wire';

/** A member with the proof that it was invited: the signature by the wallet's private key. */
export function invitedVelker(
  walletPrivKey: string,
  terms: WalletTerms,
  { xPubKey, requestPubKey, velkerName }: RingEntry,
): WireVelker {
  const name = sealText(sharedKeyOf(walletPrivKey), velkerName);
  const keys = { name, xPubKey, requestPubKey };
  return {
    id: velkerIdOf(terms.coin, terms.network, xPubKey),
    ...keys,
    signature: signVelker(walletPrivKey, terms, keys),
  };
}

/**
 * A member that this device registers, as its public keys are known. Its phrase brings it the wallet's
 * key.
 */
export function copiedVelker(
  { requestPrivKey }: Pick<Credentials, 'requestPrivKey'>,
  walletPrivKey: string,
  terms: WalletTerms,
  member: RingEntry,
): WireVelker {
  const { proof, requestPubKey } = member;
  const handingKey = requestPrivKey && handingKeyOf(requestPrivKey, requestPubKey);
  return {
    ...invitedVelker(walletPrivKey, terms, member),
    ...(proof && { proof }),
    ...(handingKey && { handedKey: sealText(handingKey, walletPrivKey) }),
  };
}

/** This device's own member, which leaves the wallet's key for the day its phrase is restored. */
export function ownVelker(credentials: Credentials): WireVelker {
  const { xPubKey, proof, requestPrivKey, velkerName = '' } = credentials;
  if (!requestPrivKey) throw new errors.MISSING_PRIVATE_KEY();
  const member = { xPubKey, requestPubKey: publicKeyOf(requestPrivKey), velkerName };
  return {
    ...invitedVelker(walletKeyOf(credentials), termsOf(credentials), member),
    ...(proof && { proof }),
    personal: personalOf(credentials, requestPrivKey),
  };
}

/** The record that this device leaves for itself. Once all have joined, it proves them too. */
export function personalOf(credentials: Credentials, requestPrivKey: string): string {
  const members = isComplete(credentials) ? credentials.publicKeyRing : [];
  const proven = recordText(termsOf(credentials), members);
  return sealPersonal(requestPrivKey, walletKeyOf(credentials), proven);
}

/** What the members of a wallet agreed on. */
export function termsOf({ walletId, coin, network, m, n, addressType }: Credentials): WalletTerms {
  if (!walletId || !m) throw new errors.WALLET_NOT_COMPLETE();
  return { id: walletId, coin, network, m, n, addressType: addressType ?? addressTypeOf(n) };
}

/**
 * The private key of the wallet, which signs its members. One who was copied into the wallet by
 * others may not have it.
 */
export function walletKeyOf({ walletPrivKey }: Credentials): string {
  if (!walletPrivKey) throw new errors.MISSING_PRIVATE_KEY('The key of the wallet is not known');
  return walletPrivKey;
}

/**
 * The credentials with all that the service tells of the wallet. Refuses a wallet that differs from
 * what was known of it, and members that no one invited.
 */
export function completeCredentials(known: Credentials, wallet: WireWallet): Credentials {
  // The account has left the known one, and another device took it to a new one.
  if (known.walletId && wallet.id !== known.walletId) throw new errors.NOT_AUTHORIZED();

  // A complete wallet loses nobody, so this answer was overtaken by a newer one.
  if (isComplete(known) && wallet.velkers.length < known.n) return known;

  const own = wallet.velkers.find(({ id }) => id === known.velkerId);
  if (!own || !isSameWallet(known, wallet) || !areMembersGenuine(known, wallet)) {
    throw new errors.SERVER_COMPROMISED();
  }
  const { walletPrivKey, sharedEncryptingKey, ...rest } = known;
  const keys =
    known.walletId && walletPrivKey
      ? { walletPrivKey, sharedEncryptingKey }
      : findWalletKeys(known, wallet, own);
  // Whoever made a single wallet has its key. What is paid to one that the service made up, the phrase
  // may find nowhere else.
  if (!known.walletId && known.n === 1 && !keys.walletPrivKey) {
    throw new errors.SERVER_COMPROMISED();
  }
  const read = (sealed: SealedText) => readText(keys.sharedEncryptingKey, sealed) ?? '';
  return {
    ...rest,
    walletId: wallet.id,
    // The name stays empty as long as the wallet's key isn't there.
    walletName: known.walletName || read(wallet.name),
    m: wallet.m,
    n: wallet.n,
    velkerName: known.velkerName || read(own.name),
    addressType: wallet.addressType,
    singleAddress: wallet.singleAddress,
    publicKeyRing: wallet.velkers.map(({ xPubKey, requestPubKey, name, proof }) => ({
      xPubKey,
      requestPubKey,
      velkerName: read(name),
      ...(proof && { proof }),
    })),
    ...keys,
  };
}

function isSameWallet(known: Credentials, wallet: WireWallet): boolean {
  const { coin, network, walletId, walletPrivKey, m, n } = known;
  if (wallet.coin !== coin || wallet.network !== network) return false;
  // Only now it becomes known which wallet it is, but never one shared with strangers.
  if (!walletId) return wallet.n > 1 === n > 1 && areTermsSound(wallet);
  const hasKey = !walletPrivKey || publicKeyOf(walletPrivKey) === wallet.pubKey;
  const isSameType = wallet.addressType === termsOf(known).addressType;
  return hasKey && isSameType && wallet.n === n && wallet.m === m;
}

function areMembersGenuine(known: Credentials, wallet: WireWallet): boolean {
  const { coin, network, pubKey, velkers, n } = wallet;
  const hasKnownOnes = known.publicKeyRing.every(({ xPubKey, requestPubKey }) => {
    const velker = velkers.find((velker) => velker.xPubKey === xPubKey);
    if (!velker) return !isComplete(known);
    // Someone else may have registered the member first, with a false key.
    return velker.requestPubKey === requestPubKey || isRequestKeyProven(velker);
  });
  return (
    hasKnownOnes &&
    velkers.length <= n &&
    new Set(velkers.map(({ id }) => id)).size === velkers.length &&
    velkers.every(
      (velker) =>
        velker.id === velkerIdOf(coin, network, velker.xPubKey) &&
        isVelkerSigned(pubKey, wallet, velker),
    )
  );
}

/**
 * Finds the keys of the wallet. Whoever has them trusts the members, so they are taken from no one
 * who isn't trusted yet.
 */
function findWalletKeys(
  known: Credentials,
  wallet: WireWallet,
  { personal, handedKey }: WireVelker,
): Partial<ReturnType<typeof walletKeys>> {
  const { pubKey, velkers, n } = wallet;
  const { requestPrivKey, walletPrivKey, areMembersConfirmed } = known;
  const left = requestPrivKey && openPersonal(requestPrivKey, personal);
  if (left && !isKeyOf(pubKey, left)) throw new errors.SERVER_COMPROMISED();
  // It could be the key of another wallet, by which someone there has signed the members of this one.
  const isProof =
    left &&
    [[], velkers].some(
      (members) => personal === sealPersonal(requestPrivKey, left, recordText(wallet, members)),
    );
  const isTrusted = isProof || areMembersConfirmed || n === 1;
  const handed =
    areMembersConfirmed && handedKey && requestPrivKey
      ? velkers
          .filter(isRequestKeyProven)
          .map(({ requestPubKey }) =>
            readText(handingKeyOf(requestPrivKey, requestPubKey), handedKey),
          )
      : [];
  const found = [isTrusted && left, walletPrivKey, ...handed].find(
    (key) => key && isKeyOf(pubKey, key),
  );
  return found ? walletKeys(found) : {};
}

/** False also for a text that is no private key: another member may have handed anything. */
function isKeyOf(pubKey: string, text: string): boolean {
  try {
    return publicKeyOf(text) === pubKey;
  } catch {
    return false;
  }
}

export function memberOf(credentials: Credentials, velkerId: string): RingEntry | undefined {
  const { coin, network, publicKeyRing } = credentials;
  return publicKeyRing.find(({ xPubKey }) => velkerIdOf(coin, network, xPubKey) === velkerId);
}

export function nameOf(credentials: Credentials, velkerId: string): string {
  return memberOf(credentials, velkerId)?.velkerName ?? '';
}

/** Undefined for a text that can't be opened: another member may have sealed anything. */
export function readText(
  key: string | undefined,
  sealed: SealedText | undefined,
): string | undefined {
  if (!key || !sealed) return undefined;
  try {
    return openText(key, sealed);
  } catch {
    return undefined;
  }
}
