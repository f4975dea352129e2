/** A key on its way to another device, which scans it. Fields between bars; most are unused. */
export interface ExportCode {
  /** '1' a recovery phrase, '2' an extended private key, '3' an extended public key. */
  type: string;
  data: string;
  /**
   * The phrase has a passphrase, which the code leaves out: without it, the phrase leads to another
   * key.
   */
  hasPassphrase: boolean;
}

export function writeExportCode(mnemonic: string, hasPassphrase: boolean): string {
  return `1|${mnemonic}|null|null|${hasPassphrase}|null`;
}

/** Gives nothing for a text without data. */
export function readExportCode(text: string): ExportCode | undefined {
  const [type, data, , , passphraseFlag] = text.split('|');
  return data ? { type, data, hasPassphrase: passphraseFlag === 'true' } : undefined;
}
