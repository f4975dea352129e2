import { equalBytes } from '@scure/btc-signer/utils.js';
import { deriveAddress } from './addresses/derive';
import { publicKeyAt, readExtendedKey } from './addresses/public-keys';
import { type Credentials, readCredentials } from './credentials';
import { Key } from './key';
import { addressPath } from './paths';

const PHRASE = 'abandon '.repeat(11) + 'about';
const ADDRESS = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';
const PATH = addressPath(0);

/** Whether this device makes the same keys and addresses as every other. */
export function isDeviceSound(): boolean {
  const options = { coin: 'btc', network: 'livenet' } as const;
  const credentials = readCredentials(Key.fromMnemonic(PHRASE).createCredentials(null, options));
  return deriveAddress({ ...credentials, m: 1 }, PATH).address === ADDRESS;
}

/** Whether this device's member is in the wallet, with a key that derives as it should. */
export function isDerivationSound({ xPubKey, publicKeyRing }: Credentials): boolean {
  const derived = readExtendedKey(xPubKey).derive(PATH).publicKey;
  return (
    publicKeyRing.some((member) => member.xPubKey === xPubKey) &&
    !!derived &&
    equalBytes(derived, publicKeyAt(xPubKey, PATH))
  );
}
