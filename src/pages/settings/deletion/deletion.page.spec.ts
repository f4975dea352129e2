/*
 * Tests the two pages that delete wallets by a click on their button, with the providers of a test
 * device behind them. `open` renders a page and gives that button; the tests then look into the
 * device's own profile and keys. They are about a key that another wallet still needs: one that
 * can no longer be read, or one that came after the page was opened.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { KeyProvider } from '../../../providers/key/key.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { StoredProfile } from '../../../providers/profile/stored-profile';
import { TestDevice } from '../../../testing/device';
import { LocalServices } from '../../../testing/local-services';
import { WalletGroupDeletePage } from '../wallet-group-settings/wallet-group-delete/wallet-group-delete.page';
import { WalletDeletePage } from '../wallet-settings/wallet-delete/wallet-delete.page';
import { WalletDeletion } from './wallet-deletion';

let services: LocalServices;

beforeAll(async () => {
  services = await LocalServices.start();
});
afterAll(() => services.leave());

/** Gives the button that deletes. */
async function open(
  device: TestDevice,
  page: typeof WalletDeletePage | typeof WalletGroupDeletePage,
  inputs: Record<string, string>,
): Promise<HTMLElement> {
  // Page and test share the instances of the device, so the test sees what the page has changed.
  // The page stack is a stub, so no navigation takes place.
  TestBed.configureTestingModule({
    providers: [
      { provide: PageStack, useValue: { drop: vi.fn(), popToRoot: vi.fn() } },
      { provide: PopupProvider, useValue: device.user },
      { provide: ProfileProvider, useValue: device.get(ProfileProvider) },
      { provide: WalletDeletion, useValue: device.get(WalletDeletion) },
    ],
  });
  const fixture = TestBed.createComponent<WalletDeletePage | WalletGroupDeletePage>(page);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  await fixture.whenStable();
  return (fixture.nativeElement as HTMLElement).querySelector<HTMLElement>('.state ion-button')!;
}

it.each([
  ['keeps the key of a lost wallet when another one is deleted', WalletDeletePage, true],
  ['deletes a key with its lost wallets', WalletGroupDeletePage, false],
])('%s', async (_case, page, isKept) => {
  const device = await TestDevice.start();
  const { id: walletId, keyId } = await device.createWallet({ coin: 'btc' });
  const lost = await device.createWallet({ coin: 'nvx', keyId });
  await device.get(StoredProfile).change((profile) => {
    // A number in place of the text makes this wallet unreadable, while the first wallet of the
    // same key stays intact.
    const damaged = { ...lost.credentials, xPubKey: 5 as unknown as string };
    profile.updateWallet(damaged);
  });
  vi.spyOn(console, 'error').mockReturnValue();
  // The damage shows once the profile is read again.
  await device.restart();

  const profiles = device.get(ProfileProvider);
  // Spreading false adds nothing, so the page for a whole key gets `keyId` alone.
  const wallet = page === WalletDeletePage && { walletId };
  (await open(device, page, { keyId, ...wallet })).click();
  await vi.waitFor(() => expect(profiles.getWallet(walletId)).toBeUndefined());
  // The click does not wait for the deletion. The checks below need its end, not just the wallet
  // gone from the profile.
  await vi.waitFor(() => expect(profiles.profile.deletedWallets).toEqual([]));

  // If one wallet is deleted, the lost one still needs the key: key, mark and unreadable entry
  // stay. If the whole key is deleted, all three go.
  expect(!!device.get(KeyProvider).getKey(keyId)).toBe(isKept);
  expect(profiles.profile.lostKeys).toEqual(isKept ? [keyId] : []);
  expect(profiles.profile.unreadable).toHaveLength(isKept ? 1 : 0);
  device.stop();
});

it('keeps a key for a wallet that has come since the user was asked', async () => {
  const device = await TestDevice.start();
  const { id, keyId } = await device.createWallet({ coin: 'btc' });
  const button = await open(device, WalletGroupDeletePage, { keyId });
  // Comes after the page was rendered and before the click, so it is not among the wallets that
  // the user was asked about.
  const found = await device.createWallet({ coin: 'nvx', keyId });
  button.click();
  const profiles = device.get(ProfileProvider);
  await vi.waitFor(() => expect(profiles.getWallet(id)).toBeUndefined());
  // The same object as before: the wallet was neither deleted nor replaced.
  expect(profiles.getWallet(found.id)).toBe(found);
  expect(device.get(KeyProvider).getKey(keyId)).toBeDefined();
  device.stop();
});
