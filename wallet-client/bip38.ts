import { ecb } from '@noble/ciphers/aes.js';
import { secp256k1 } from '@noble/curves/secp256k1.js';
import { scryptAsync } from '@noble/hashes/scrypt.js';
import { concatBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { equalBytes, hash160, sha256x2 } from '@scure/btc-signer/utils.js';
import { encodeAddress } from './addresses/codec';
import { errors } from './errors';
import { base58check, type PaperKey, paperKeyText, paperPublicKey } from './private-keys';

const { Fn, BASE } = secp256k1.Point;

/** The key is sealed by a passphrase, or was made from one that its printer never saw. */
const plainMode = 0x0142;
const multiplyMode = 0x0143;
const compressedFlag = 0x20;
const lotFlag = 0x04;

/**
 * Opens a paper wallet's "6P..." text and gives its private key as text. It takes about a second and
 * lets the screen go on meanwhile.
 */
export async function decryptPaperKey(encrypted: string, passphrase: string): Promise<string> {
  const sealed = readSealedKey(encrypted);
  const secret = utf8ToBytes((passphrase ?? '').normalize('NFC'));
  const open = sealed.mode === multiplyMode ? openMultiplied : openPlain;
  const key = { privateKey: await open(sealed, secret), isCompressed: sealed.isCompressed };
  if (!equalBytes(addressHashOf(key), sealed.addressHash)) {
    throw new errors.WRONG_PASSWORD('Wrong passphrase');
  }
  return paperKeyText(key, 'livenet');
}

type SealedKey = ReturnType<typeof readSealedKey>;

function readSealedKey(text: string) {
  let bytes: Uint8Array = new Uint8Array();
  try {
    bytes = base58check.decode(text);
  } catch {
    // Refused below, without the text.
  }
  const mode = bytes.length === 39 ? (bytes[0] << 8) | bytes[1] : 0;
  if (mode !== plainMode && mode !== multiplyMode) throw new errors.ERROR('Invalid private key');
  return {
    mode,
    isCompressed: (bytes[2] & compressedFlag) !== 0,
    hasLot: (bytes[2] & lotFlag) !== 0,
    addressHash: bytes.slice(3, 7),
    payload: bytes.slice(7),
  };
}

async function openPlain({ addressHash, payload }: SealedKey, secret: Uint8Array) {
  const derived = await harden(secret, addressHash, 64);
  return unseal(payload, derived);
}

async function openMultiplied(sealed: SealedKey, secret: Uint8Array) {
  const { addressHash, payload, hasLot } = sealed;
  const ownerEntropy = payload.slice(0, 8);
  const salt = hasLot ? ownerEntropy.slice(0, 4) : ownerEntropy;
  const ownerKey = await harden(secret, salt, 32);
  const ownerFactor = Fn.fromBytes(
    hasLot ? sha256x2(concatBytes(ownerKey, ownerEntropy)) : ownerKey,
  );

  const ownerPoint = BASE.multiply(ownerFactor).toBytes();
  const derived = await scryptAsync(ownerPoint, concatBytes(addressHash, ownerEntropy), {
    N: 1024,
    r: 1,
    p: 1,
    dkLen: 64,
  });
  // The second half holds the end of the first, which is sealed once more.
  const end = unseal(payload.slice(16), derived, 16);
  const start = unseal(concatBytes(payload.slice(8, 16), end.slice(0, 8)), derived);
  const printerFactor = Fn.fromBytes(sha256x2(concatBytes(start, end.slice(8))));
  return Fn.toBytes(Fn.mul(ownerFactor, printerFactor));
}

/** Works in slices, and where the browser lets it, behind whatever the screen has to do. */
function harden(secret: Uint8Array, salt: Uint8Array, dkLen: number): Promise<Uint8Array> {
  const work = () => scryptAsync(secret, salt, { N: 16384, r: 8, p: 8, dkLen });
  return globalThis.scheduler?.postTask(work, { priority: 'background' }) ?? work();
}

/** The second half of `derived` opens the block, the first half masks it. */
function unseal(block: Uint8Array, derived: Uint8Array, maskStart = 0): Uint8Array {
  const opened = ecb(derived.slice(32), { disablePadding: true }).decrypt(block);
  return opened.map((byte, i) => byte ^ derived[maskStart + i]);
}

/** The text names the address that the key must have, which tells a wrong passphrase. */
function addressHashOf(key: PaperKey): Uint8Array {
  const hash = hash160(paperPublicKey(key));
  const address = encodeAddress('btc', 'livenet', { type: 'pkh', hash });
  return sha256x2(utf8ToBytes(address)).slice(0, 4);
}
