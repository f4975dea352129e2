import { Capacitor } from '@capacitor/core';
import { base64 } from '@scure/base';
import type { KeyVault } from './key-vault';

/** Puts the key into the keychain or keystore. */
export class PhoneKeyVault implements KeyVault {
  async keep(key: Uint8Array): Promise<string> {
    const { SecureStorage } = await import('@aparajita/capacitor-secure-storage');
    // A name of its own: the keychain outlives the app, and nothing in it may be overwritten.
    const name = `dataKey-${crypto.randomUUID()}`;
    await SecureStorage.setItem(name, base64.encode(key));
    // Android stores it later, and tells no failure. By then, the key may have sealed all wallets.
    if (Capacitor.getPlatform() === 'android') {
      const { Disk } = await import('../files/disk');
      await Disk.flushSecrets();
    }
    return name;
  }

  async find(kept: string): Promise<Uint8Array | undefined> {
    const { SecureStorage } = await import('@aparajita/capacitor-secure-storage');
    const key = await SecureStorage.getItem(kept);
    return key === null ? undefined : base64.decode(key);
  }
}
