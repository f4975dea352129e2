/*
 * Moves wallets between two test devices by way of a sealed backup, and checks the names of backup
 * files and the refusals. One device with a fresh wallet is started for each test, and the tests
 * of moving add a second one to import the backup. The local services are shared by all of them.
 */
import type { Wallet } from '../../models/wallet';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { ConfigProvider } from '../config/config.provider';
import { DownloadProvider } from '../download/download.provider';
import { KeyProvider } from '../key/key.provider';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TwcProvider } from '../twc/twc.provider';
import { BackupProvider, ExportOptions } from './backup.provider';

let services: LocalServices;
let device: TestDevice;
let backups: BackupProvider;
let wallet: Wallet;

/**
 * The accent and the emoji lie outside ASCII, as does the wallet name below, so the tests show
 * that such text survives sealing and opening.
 */
const addressBook = { 'bitcoin:1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8': { name: 'Zoë 🌿' } };

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  device = await TestDevice.start();
  backups = device.get(BackupProvider);
  wallet = await device.createWallet({ coin: 'btc', name: 'Sparbüchse' });
});
afterEach(() => device.stop());
afterAll(() => services.leave());

describe('gives a wallet to another device', () => {
  let other: TestDevice;
  beforeEach(async () => {
    other = await TestDevice.start();
  });
  afterEach(() => other.stop());

  // Exports on the first device and imports on the other. On the way it makes sure that a password
  // differing only in its capital doesn't open the backup.
  const move = async (opts: ExportOptions) => {
    const backup = backups.walletExport(wallet.id, opts, 'sealed')!;
    // Files are read byte by byte, and mails tell to copy what stands between the braces.
    expect(backup).toMatch(/^\{[\x20-\x7e]+\}$/);
    const { decrypt } = other.get(TwcProvider).getCryptoHelper();
    expect(() => decrypt('Sealed', backup)).toThrow();
    return (await other.get(ProfileProvider).importFile(decrypt('sealed', backup)))!;
  };

  it('with its key and the contacts', async () => {
    const moved = await move({ addressBook });
    expect(moved.credentials).toEqual(wallet.credentials);
    const [key, movedKey] = [device, other].map((at) => at.get(KeyProvider).get(wallet.keyId));
    expect(movedKey).toEqual(key);
    expect(await other.get(PersistenceProvider).getAddressBook('livenet')).toEqual(addressBook);
  });

  it('without its key', async () => {
    const moved = await move({ noSign: true });
    // Without a key id the export doesn't look for a key either, so the other device gets
    // credentials that can't sign.
    expect(moved.credentials).toEqual({ ...wallet.credentials, keyId: undefined });
    expect(moved.canSign).toBe(false);
    expect(other.get(KeyProvider).keys).toEqual([]);
    expect(await other.get(PersistenceProvider).getAddressBook('livenet')).toBeUndefined();
  });

  // With the password, the key travels in the clear inside the sealed text and arrives open.
  // Without it, the key is copied as it is and arrives locked.
  it.each([
    ['open, by the password of its key', 'secret', false],
    ['locked, without that password', undefined, true],
  ])('%s', async (_case, password, isLocked) => {
    const keys = device.get(KeyProvider);
    const key = keys.getKey(wallet.keyId)!;
    // Read before the key is locked, to compare with what arrives.
    const secrets = key.get();
    key.encrypt('secret');
    const before = key.toObj();

    const { keyId } = await move({ password });
    expect(other.get(KeyProvider).isPrivKeyEncrypted(keyId)).toBe(isLocked);
    expect(other.get(KeyProvider).get(keyId, 'secret')).toEqual(secrets);
    // Exporting must not unlock the key on the device that gives it.
    expect(key.toObj()).toEqual(before);
  });
});

it('names the file after the wallet', async () => {
  const download = vi.spyOn(device.get(DownloadProvider), 'download').mockResolvedValue();
  await backups.walletDownload(wallet.id, {}, 'sealed');
  // The alias stays set for the third download too. There the wallet's own name is empty, so its
  // id takes the place in the brackets: "Daily [id]".
  device.get(ConfigProvider).set({ aliasFor: { [wallet.id]: 'Daily' } });
  await backups.walletDownload(wallet.id, { noSign: true }, 'sealed');
  wallet.credentials.walletName = '';
  await backups.walletDownload(wallet.id, {}, 'sealed');
  expect(download.mock.calls.map(([, name]) => name)).toEqual([
    'Sparbüchse-Fernwickbackup.aes.json',
    'Daily [Sparbüchse]-noSign-Fernwickbackup.aes.json',
    `Daily [${wallet.id}]-Fernwickbackup.aes.json`,
  ]);
});

it('makes nothing without a password, or with the wrong one of the key', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device.get(KeyProvider).getKey(wallet.keyId)!.encrypt('secret');
  // Opening the key with a wrong password throws inside the export, which logs it and returns
  // nothing. An empty backup password returns nothing before that, and the download turns this
  // into an error.
  expect(backups.walletExport(wallet.id, { password: 'guess' }, 'sealed')).toBeUndefined();
  await expect(backups.walletDownload(wallet.id, {}, '')).rejects.toThrow(
    'Could not create backup',
  );
});
