import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { ProfileProvider } from './profile.provider';

let services: LocalServices;

beforeAll(async () => {
  services = await LocalServices.start();
});
afterAll(() => services.leave());

it("finds a wallet of early times at m/45', where the user looks for it", async () => {
  const [ann, bob] = [await TestDevice.start(), await TestDevice.start()];
  const mnemonic = 'legal winner thank year wave sausage worth useful legal winner thank yellow';
  const early = { coin: 'btc', derivationStrategy: 'BIP45', mnemonic } as const;
  const wallet = await ann.createWallet(early);
  expect(wallet.credentials.rootPath).toBe("m/45'");
  const found = await bob.get(ProfileProvider).importWithDerivationPath(early);
  expect(found?.id).toBe(wallet.id);
  [ann, bob].forEach((device) => device.stop());
});
