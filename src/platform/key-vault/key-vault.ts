/** Keeps a key where the device keeps keys. */
export interface KeyVault {
  /** The text that it gives back finds the key again, and may be stored in the open. */
  keep(key: Uint8Array): Promise<string>;

  /** Gives nothing if the device has lost the key. Fails if it doesn't hand the key out, perhaps for now. */
  find(kept: string): Promise<Uint8Array | undefined>;
}
