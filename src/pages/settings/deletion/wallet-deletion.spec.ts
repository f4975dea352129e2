import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TestDevice } from '../../../testing/device';
import { LocalServices } from '../../../testing/local-services';
import { WalletDeletion } from './wallet-deletion';

it('tells that a key could not be removed from storage, and removes it at the next try', async () => {
  const services = await LocalServices.start();
  const device = await TestDevice.start();
  const wallet = await device.createWallet({ coin: 'btc' });
  const persistence = device.get(PersistenceProvider);
  vi.spyOn(persistence, 'setKeys').mockRejectedValueOnce(new Error('Disk full'));
  const run = () =>
    device
      .get(WalletDeletion)
      .run(wallet.keyId, [wallet], () => device.get(ProfileProvider).deleteWalletClient(wallet));

  expect(await run()).toBe(false);
  expect(device.user.alerts).toEqual(['Error']);
  expect(await persistence.getKeys()).toHaveLength(1);
  expect(await run()).toBe(true);
  expect(await persistence.getKeys()).toEqual([]);

  device.stop();
  services.leave();
});
