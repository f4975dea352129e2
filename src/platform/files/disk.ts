import { registerPlugin } from '@capacitor/core';

/** The phone apps bring it along: see `shells/phones/disk-plugin.ts`. */
export interface DiskPlugin {
  /** Ends when the file or folder at this address has reached the disk. */
  flush(place: { uri: string }): Promise<void>;
  /** Ends when all that was put into the keystore has reached the disk. Only Android needs it, and has it. */
  flushSecrets(): Promise<void>;
}

export const Disk = registerPlugin<DiskPlugin>('Disk');
