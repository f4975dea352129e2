/*
 * Times the basic work with keys: deriving addresses, and making, locking and opening a key. Each
 * entry prepares what it needs and returns a function, and only that function is timed.
 */
import { deriveAddress } from '../../wallet-client/addresses/derive';
import { addressPath } from '../../wallet-client/paths';
import { readCredentials } from '../../wallet-client/credentials';
import { Key } from '../../wallet-client/key';
import type { CoinCode } from '../../wallet-client/wire';
import type { Measure } from './measure';

/**
 * Makes the keys of all members first and returns the loop over 1,000 addresses, so that the slow
 * making of keys stays out of the time.
 */
function addresses(coin: CoinCode, members: number): () => void {
  const publicKeyRing = Array.from({ length: members }, () => {
    const text = Key.create().createCredentials(null, { coin, network: 'livenet', n: members });
    return readCredentials(text).publicKeyRing[0];
  });
  // More than half must sign when the number is odd: one member gives 1, and three give 2.
  const wallet = { coin, network: 'livenet', m: Math.ceil(members / 2), publicKeyRing } as const;
  return () => {
    for (let index = 0; index < 1000; index++) deriveAddress(wallet, addressPath(index));
  };
}

export const keyMeasures: Measure[] = [
  { name: '1,000 btc addresses', limit: 700, prepare: () => addresses('btc', 1) },
  { name: '1,000 bch addresses', limit: 700, prepare: () => addresses('bch', 1) },
  { name: '1,000 addresses of a 2-of-3 wallet', prepare: () => addresses('btc', 3) },
  { name: 'a new key', prepare: () => () => Key.create() },
  {
    name: 'a key locked with a password',
    prepare: () => {
      const key = Key.create();
      return () => key.encrypt('password');
    },
  },
  {
    name: 'a locked key opened',
    // Locking happens in the preparation, so that the figure is that of opening alone.
    prepare: () => {
      const key = Key.create();
      key.encrypt('password');
      return () => key.get('password');
    },
  },
];
