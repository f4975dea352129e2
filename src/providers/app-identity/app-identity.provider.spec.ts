/*
 * Checks which identity the provider hands out when the store is empty, refuses a write, or holds
 * an incomplete or damaged record. Requests go through the provider's callback, and the store is
 * then read directly to see what was kept.
 */
import { TestBed } from '@angular/core/testing';
import { SigwellIdentity, generateSin } from '../../platform/sigwell/sigwell';
import type { Network } from '../persistence/keys';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { AppIdentityProvider } from './app-identity.provider';

describe('AppIdentityProvider', () => {
  let persistence: PersistenceProvider;

  beforeEach(() => {
    persistence = TestBed.inject(PersistenceProvider);
  });

  // Turns the callback into a promise, so that tests can await an identity or expect its error.
  const identityOf = (network: Network) =>
    new Promise<SigwellIdentity>((resolve, reject) =>
      TestBed.inject(AppIdentityProvider).getIdentity(network, (error, identity) =>
        error ? reject(error) : resolve(identity!),
      ),
    );

  it('makes one identity for each network, and keeps it', async () => {
    // Asked for at once on purpose: the requests take turns, so the second one for livenet finds
    // what the first has stored.
    const [first, second, test] = await Promise.all([
      identityOf('livenet'),
      identityOf('livenet'),
      identityOf('testnet'),
    ]);
    expect(first).toEqual(second);
    expect(first.priv).not.toBe(test.priv);
    expect(await persistence.getAppIdentity('livenet')).toEqual(first);
  });

  it('goes on with one that the device could not store at first', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    // Only the first write fails. The second request finds nothing stored, takes the identity
    // remembered in this run and stores it then.
    vi.spyOn(persistence, 'setAppIdentity').mockRejectedValueOnce(new Error('full'));
    const first = await identityOf('livenet');
    expect(await identityOf('livenet')).toEqual(first);
    expect(await persistence.getAppIdentity('livenet')).toEqual(first);
  });

  it('replaces a record without private key', async () => {
    const { pub, sin } = generateSin();
    await persistence.setAppIdentity('livenet', { pub, sin });
    expect((await identityOf('livenet')).pub).not.toBe(pub);
  });

  it('keeps a record whose private key is damaged, and does not tell the key', async () => {
    await persistence.setAppIdentity('livenet', { priv: 'zz11' });
    // The anchors match the whole message, so it can't contain the key.
    await expect(identityOf('livenet')).rejects.toThrow(/^The private key is not valid$/);
    expect(await persistence.getAppIdentity('livenet')).toEqual({ priv: 'zz11' });
  });
});
