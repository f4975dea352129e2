import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';
import { managedNonce, randomBytes } from '@noble/ciphers/utils.js';
import { base64 } from '@scure/base';
import { Obstacle, failToStore } from '../../../models/obstacle';
import { translatable } from '../../../models/translatable';
import type { KeyVault } from '../../../platform/key-vault/key-vault';

const MARK = 'sealed:';
const KEY_LENGTH = 32;

const LOST = translatable(
  'The wallets on this device are locked: the key that protects them is missing or damaged. Nothing was changed. If the device was set up from a backup, import your recovery phrase into a new installation of the app.',
);
/** The key may be there again at the next start: nobody should give up the wallets for that. */
const REFUSED = translatable(
  'This device does not hand out the key that protects your wallets. Unlock the device and its keychain, then open the app again. Do not delete the app: your wallets are stored in it. If nothing helps, import your recovery phrase on another device.',
);

/** Where the text lies by which the vault finds the data key. */
export interface KeptText {
  read(): Promise<string | undefined>;
  write(text: string): Promise<void>;
  /** Whether there are texts that only the data key opens. */
  isNeeded(): Promise<boolean>;
}

/** Encrypts the texts that hold secrets. One random key of the installation opens them all. */
export class Seal {
  private constructor(private readonly dataKey: Uint8Array) {}

  static async open(vault: KeyVault, keptText: KeptText): Promise<Seal> {
    const kept = await keptText.read();
    if (kept) {
      const dataKey = await vault.find(kept).catch((cause) => fail(REFUSED, cause));
      return new Seal(dataKey ?? fail(LOST));
    }
    // A new key would lock out all that the lost one sealed.
    if (await keptText.isNeeded()) fail(LOST);
    const dataKey = randomBytes(KEY_LENGTH);
    const keep = async () => keptText.write(await vault.keep(dataKey));
    await keep().catch(failToStore);
    return new Seal(dataKey);
  }

  seal(key: string, text: string): string {
    return MARK + base64.encode(this.cipher(key).encrypt(new TextEncoder().encode(text)));
  }

  /**
   * Gives a text back as it is that was stored before texts were sealed, and nothing for one that is
   * damaged.
   */
  unseal(key: string, text: string): string | undefined {
    if (!isSealed(text)) return text;
    try {
      const sealed = base64.decode(text.slice(MARK.length));
      return new TextDecoder().decode(this.cipher(key).decrypt(sealed));
    } catch {
      return undefined;
    }
  }

  /** Bound to its key, so that no sealed text passes for that of another one. */
  private cipher(key: string) {
    return managedNonce(xchacha20poly1305)(this.dataKey, new TextEncoder().encode(key));
  }
}

export function isSealed(text: string): boolean {
  return text.startsWith(MARK);
}

function fail(text: string, cause?: unknown): never {
  throw new Obstacle(text, { cause });
}
