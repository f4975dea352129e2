import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { KeyProvider } from '../key/key.provider';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { WalletProvider } from '../wallet/wallet.provider';
import { ProfileProvider } from './profile.provider';

/** What goes wrong between the wallet service, the store and the app must cost no one a key. */

let services: LocalServices;
let ann: TestDevice;
let bob: TestDevice;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  [ann, bob] = [await TestDevice.start(), await TestDevice.start()];
});
afterEach(() => [ann, bob].forEach((device) => device.stop()));
afterAll(() => services.leave());

it('brings a member back to its seat in a shared wallet', async () => {
  const wallet = await ann.createWallet({ coin: 'btc', m: 2, n: 2 });
  const { secret } = (await ann.get(WalletProvider).fetchStatus(wallet)).wallet;
  const join = () => bob.get(ProfileProvider).joinWallet(false, { secret: secret! });
  await services.fail({ path: 'joinWallet', status: 502, afterWork: true, times: 1 });
  await expect(join()).rejects.toThrow('Could not join wallet');
  await bob.restart();

  const joined = await join();
  expect(joined.isComplete()).toBe(true);
  await bob.restart();
  expect(bob.get(KeyProvider).get(joined.keyId).mnemonic).toBeTruthy();
});

it('stores the key of an import, if only the second try finds room for it', async () => {
  const { keyId } = await ann.createWallet({ coin: 'btc' });
  const { mnemonic } = ann.get(KeyProvider).get(keyId);
  const restore = () =>
    bob.get(ProfileProvider).importWithDerivationPath({ coin: 'btc', mnemonic });
  vi.spyOn(bob.get(PersistenceProvider), 'setKeys').mockRejectedValueOnce(new Error('full'));
  await expect(restore()).rejects.toThrow('full');
  await restore();

  await bob.restart();
  expect(bob.get(KeyProvider).get(keyId).mnemonic).toBe(mnemonic);
});
