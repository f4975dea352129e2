/*
 * Checks that a key is found again wherever it was kept, even if the credential store has come or
 * gone since.
 */
import type { KeyVault } from './key-vault';
import { DesktopKeyVault } from './desktop-key-vault';

const KEY = Uint8Array.of(1, 2, 3);
const browserVault: KeyVault = {
  keep: () => Promise.resolve('browser'),
  find: (kept) => Promise.resolve(kept === 'browser' ? KEY : undefined),
};

it.each([true, false])(
  'finds the key again that it kept with a credential store: %s',
  async (had) => {
    let hasStore = had;
    const vault = new DesktopKeyVault(
      {
        available: () => Promise.resolve(hasStore),
        seal: (text) => Promise.resolve(`(${text})`),
        unseal: (sealed) => Promise.resolve(sealed.slice(1, -1)),
      },
      browserVault,
    );
    const kept = await vault.keep(KEY);
    expect(kept === 'browser').toBe(!had);
    // Flipped so that find has to go by the kept text: asking for the store again would fail both
    // cases.
    hasStore = !had;
    expect(await vault.find(kept)).toEqual(KEY);
  },
);
