/*
 * Checks on a test device with local services that KeyBackup warns of a shared wallet only when
 * the key built from the phrase no longer finds its credentials.
 */
import { KeyProvider } from '../../providers/key/key.provider';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { KeyBackup } from './key-backup';

let services: LocalServices;

beforeAll(async () => {
  services = await LocalServices.start();
});
afterAll(() => services.leave());

it('tells of a shared wallet that its phrase does not bring back', async () => {
  const device = await TestDevice.start();
  device.user.password = 'secret';
  const { keyId } = await device.createWallet({ coin: 'btc' });
  // Belongs to the same key as the wallet above, which has one velker and is therefore passed
  // over.
  const shared = await device.createWallet({ coin: 'btc', m: 2, n: 2, keyId });
  const secrets = device.get(KeyProvider).get(keyId, 'secret');
  const backUp = () => device.get(KeyBackup).tellOfFiles(keyId, secrets);
  await backUp();
  expect(device.user.alerts).toEqual([]);
  // An earlier version has derived it otherwise.
  shared.credentials.requestPrivKey = '1'.repeat(64);
  await backUp();
  expect(device.user.alerts).toEqual(['Warning!']);
  device.stop();
});
