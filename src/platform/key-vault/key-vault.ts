/** Keeps a key where the device keeps keys. */
export interface KeyVault {
  /** The text that it gives back finds the key again, and may be stored in the open. */
  keep(key: Uint8Array): Promise<string>;

  /** Fails, or gives nothing, if the device has lost the key. */
  find(kept: string): Promise<Uint8Array | undefined>;
}
