import type { OldCredentials } from 'wallet-client';

/** The wallets of a legacy profile whose recovery phrase it holds, encrypted or plain. */
export function walletsWithPhrase(profile: unknown): OldCredentials[] {
  const { credentials = [] } = Object(profile) as { credentials?: (OldCredentials | null)[] };
  return credentials.filter((wallet) => wallet !== null).filter(hasPhrase);
}

function hasPhrase({ mnemonic, mnemonicEncrypted }: OldCredentials): boolean {
  return !!(mnemonic || mnemonicEncrypted);
}
