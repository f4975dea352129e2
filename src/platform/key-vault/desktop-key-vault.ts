/*
 * Seals a key through the desktop bridge, or leaves it to the browser's vault where there is no
 * credential store. The kept text itself tells find which of them to use.
 */
import { base64 } from '@scure/base';
import type { DesktopBridge } from '../../../shells/desktop/bridge';
import type { KeyVault } from './key-vault';

/**
 * Base 64 has no colon, so no text of BrowserKeyVault can begin like this.
 */
const MARK = 'desktop:';

/** Seals the key by the system's credential store. */
export class DesktopKeyVault implements KeyVault {
  constructor(
    private readonly secrets: DesktopBridge['secrets'],
    private readonly browserVault: KeyVault,
  ) {}

  async keep(key: Uint8Array): Promise<string> {
    // Some Linux desktops have no credential store.
    if (!(await this.secrets.available())) return this.browserVault.keep(key);
    return MARK + (await this.secrets.seal(base64.encode(key)));
  }

  async find(kept: string): Promise<Uint8Array | undefined> {
    if (!kept.startsWith(MARK)) return this.browserVault.find(kept);
    return base64.decode(await this.secrets.unseal(kept.slice(MARK.length)));
  }
}
