/*
 * Checks against local services that what a device has to tell them arrives in the end, through
 * failed requests, lost answers, restarts and deleted wallets. The first tests follow the mail
 * address in the preferences, the next ones the search for funds of typed recovery words, and the
 * last ones two devices that share a wallet. The services run for the whole file, while each test
 * gets a new device with a started outbox. Rules given to services.fail() break chosen requests; a
 * call without rules makes them work again.
 */
import type { CoinCode, Credentials, Key, Status } from 'wallet-client';
import { deriveAddress } from 'wallet-client/addresses/derive';
import type { Wallet } from '../../models/wallet';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { ConfigProvider } from '../config/config.provider';
import { KeyProvider } from '../key/key.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { StoredProfile } from '../profile/stored-profile';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';
import { WalletProvider } from '../wallet/wallet.provider';
import { Outbox } from './outbox.provider';

let services: LocalServices;
let device: TestDevice;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  device = await TestDevice.start();
  startOutbox();
});
afterEach(async () => {
  // The services outlive the test, so a rule left behind would break requests of the next one.
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

function startOutbox(on = device): void {
  // Has something to tell.
  on.get(WalletProvider);
  on.get(Outbox).start();
}

/**
 * Tests call this where work that is still open should be taken up by the next start.
 */
async function restart(): Promise<void> {
  await device.restart();
  startOutbox();
}

/**
 * Looked up on each call, so that after a restart or an import it is the wallet the profile holds
 * now.
 */
const wallet = (on = device) => on.get(ProfileProvider).getWallets()[0];

/**
 * Null stands for no mails; the service then holds an empty string.
 */
const setEmail = (email: string | null) =>
  device.get(ConfigProvider).set({ emailNotifications: { email } });

/** What the service has in the end. */
async function expectPreferences(expected: object, on = device): Promise<void> {
  // Asks again in each round, as the outbox works in the background. Preferences other than the
  // expected ones are ignored.
  const fetch = () => on.get(WalletProvider).fetchStatus(wallet(on), { force: true });
  await vi.waitFor(async () => expect((await fetch()).preferences).toMatchObject(expected), 10_000);
}

const expectEmail = (email: string, on?: TestDevice) => expectPreferences({ email }, on);

it('tells at the next start what the service has not heard', async () => {
  await device.createWallet({ coin: 'btc' });
  // Waits for the first preferences to arrive, so that the address is what remains to be told.
  await expectPreferences({ unit: 'btc' });
  setEmail('ann@example.org');
  await restart();
  await expectEmail('ann@example.org');

  // Fails once only: the call below uses that up, and the restart meets a working service.
  await services.fail({ path: 'savePreferences', status: 503, times: 1 });
  setEmail(null);
  await expect(device.get(WalletProvider).updateRemotePreferences()).rejects.toThrow('503');
  await restart();
  await expectEmail('');
});

it('leaves the latest at the service, however late an earlier one gets there', async () => {
  await device.createWallet({ coin: 'btc' });
  await expectPreferences({ unit: 'btc' });
  const tell = (email: string | null) => {
    setEmail(email);
    return device.get(WalletProvider).updateRemotePreferences();
  };
  // Holds back just the first request by 500 ms. If the second were sent without regard to it, the
  // address would arrive last and stay.
  await services.fail({ path: 'savePreferences', delay: 500, times: 1 });
  const request = vi.spyOn(wallet(), 'savePreferences');
  const early = tell('ann@example.org');
  // The second change must come while the first is under way, or the two would not compete.
  await vi.waitFor(() => expect(request).toHaveBeenCalled());
  await Promise.all([early, tell(null)]);
  await expectEmail('');

  // The service has heard of it, though its answer got lost.
  await services.fail({ path: 'savePreferences', status: 502, afterWork: true, times: 1 });
  // The service has saved the address, but the device sees an error. It must send the empty one
  // next, even though that is the last value it knows to be confirmed.
  await expect(tell('ann@example.org')).rejects.toThrow('502');
  await tell(null);
  await expectEmail('');
});

it('ends the mails about a wallet that is deleted before the service has heard of their end', async () => {
  // Kept to ask the service later, when the profile no longer has the wallet.
  const client = await device.createWallet({ coin: 'btc' });
  setEmail('ann@example.org');
  await device.get(WalletProvider).updateRemotePreferences();
  // Without a number of times, the rule holds until services.fail() is called below, so neither
  // the restart nor the deletion gets through.
  await services.fail({ path: 'savePreferences', status: 503 });
  setEmail(null);
  await restart();
  await device.get(ProfileProvider).deleteWalletGroup(wallet().keyId, [wallet()]);
  await services.fail();
  await restart();
  await vi.waitFor(async () => {
    // Asks through the client, because expectPreferences() needs a wallet in the profile.
    const { preferences } = await answerOf<Status>((done) => client.getStatus({}, done));
    expect(preferences.email).toBe('');
  }, 10_000);
});

/** Pays a key of which the service knows nothing. */
async function fundKey(key: Key, coin: CoinCode): Promise<void> {
  const text = key.createCredentials(null, { coin, network: 'livenet' });
  const credentials = { ...(JSON.parse(text) as Credentials), m: 1 };
  // Pays to index 7 rather than to the first address, so that the money lies where a new wallet
  // has not yet handed out addresses.
  await services.fund(coin, deriveAddress(credentials, 'm/0/7').address, 70_000);
  await services.mine(coin);
}

/**
 * Takes a function, not a wallet, so that each attempt can look it up anew.
 */
async function expectFunds(wallet: () => Wallet): Promise<void> {
  await vi.waitFor(async () => {
    const { balance } = await device.get(WalletProvider).fetchStatus(wallet(), { force: true });
    expect(balance.totalAmount).toBe(70_000);
  });
}

it('has typed words searched for funds, also if that fails at first', async () => {
  const key = device.get(TwcProvider).getKey().create();
  await fundKey(key, 'btc');
  vi.spyOn(console, 'error').mockReturnValue();
  await services.fail({ path: 'startScan', status: 503, times: 1 });
  await device.createWallet({ coin: 'btc', mnemonic: key.mnemonic });
  // The first search must have ended, with its failure, before the restart. The funds can then
  // come only from a later search.
  await vi.waitFor(() => expect(wallet().scanning).toBe(false));
  await restart();
  await expectFunds(wallet);
});

it('has typed words searched for funds, also if nobody heard that their wallet was made', async () => {
  const key = device.get(TwcProvider).getKey().create();
  await fundKey(key, 'btc');
  // The wallet is made but the answer is lost, and asking for the wallet fails too. Creation is
  // therefore reported as failed although the service has the wallet.
  await services.fail(
    { path: 'createWallet', status: 502, afterWork: true, times: 1 },
    { path: 'getWallet', status: 502 },
  );
  const creating = device.createWallet({ coin: 'btc', mnemonic: key.mnemonic });
  await expect(creating).rejects.toThrow('Error creating wallet');
  await services.fail();
  // The import meets a wallet that exists but was never searched, and has to make up for that.
  await device.get(ProfileProvider).importMnemonic(key.mnemonic!);
  await expectFunds(wallet);
});

/**
 * Lets another device make the wallet first, so that the import here finds it at the service.
 */
async function findWallet(words: string): Promise<Wallet> {
  const other = await TestDevice.start();
  await other.createWallet({ coin: 'btc', mnemonic: words });
  other.stop();
  const [found] = await device.get(ProfileProvider).importMnemonic(words);
  return found;
}

// Each row brings the words onto the device in its own way and gives a wallet, whose key the test
// then uses for a second coin.
it.each([
  [
    'that the service has no wallet of',
    (words: string) => device.createWallet({ coin: 'btc', mnemonic: words }),
  ],
  ['that the service has found a wallet of', findWallet],
  [
    'that an earlier version has imported',
    async (words: string) => {
      // Takes typedKeys out of the stored profile, so that the next start has to manage without
      // it.
      const found = await findWallet(words);
      await device.get(StoredProfile).change((profile) => {
        Object.assign(profile, { typedKeys: undefined, dirty: true });
      });
      return found;
    },
  ],
  [
    'that came in a backup file',
    async (words: string) => {
      // The file carries the key object itself, so the words are not typed on this device.
      const other = await TestDevice.start();
      const { credentials, keyId } = await other.createWallet({ coin: 'btc', mnemonic: words });
      const key = other.get(KeyProvider).getKey(keyId)!.toObj();
      other.stop();
      const file = JSON.stringify({ credentials, key });
      return (await device.get(ProfileProvider).importFile(file))!;
    },
  ],
])('searches a second coin of typed words %s', async (_case, type) => {
  const key = device.get(TwcProvider).getKey().create();
  // Only the second coin is funded, so the wallet of the first cannot account for the money.
  await fundKey(key, 'nvx');
  const { keyId } = await type(key.mnemonic!);
  // What is known of the key has to survive in storage, as the second wallet is made from its
  // keyId alone.
  await restart();
  const second = await device.createWallet({ coin: 'nvx', keyId });
  await expectFunds(() => second);
});

describe('of mails about a wallet on two devices', () => {
  const EMAIL = 'ann@example.org';
  let other: TestDevice;
  let words: string;

  /** The other one has nothing to tell but its language. */
  beforeEach(async () => {
    const { keyId } = await device.createWallet({ coin: 'btc' });
    words = device.get(KeyProvider).get(keyId).mnemonic!;
    // The address is told before the other device joins, whose own preferences contain none and
    // must not wipe it out.
    setEmail(EMAIL);
    await device.get(WalletProvider).updateRemotePreferences();
    other = await TestDevice.start();
    startOutbox(other);
    await other.get(ProfileProvider).importMnemonic(words);
    await other.get(WalletProvider).updateRemotePreferences();
  });
  afterEach(() => other.stop());

  const deleteWallet = (on: TestDevice) =>
    on.get(ProfileProvider).deleteWalletGroup(wallet(on).keyId, [wallet(on)]);

  it('has them go on until no device wants them', async () => {
    await expectEmail(EMAIL, other);
    // The deletion clears the address at the service at first. The device that still wants mails
    // then has to put it back.
    await deleteWallet(other);
    await expectEmail('');
    await expectEmail(EMAIL);

    // The last device fails to tell of its deletion and has to do so after the restart.
    await services.fail({ path: 'savePreferences', status: 503, times: 1 });
    await deleteWallet(device);
    await restart();
    // Brings the wallet back on the other device, because the first one has none left to look
    // with.
    await other.get(ProfileProvider).importMnemonic(words);
    await expectEmail('', other);
    const left = () => device.get(ProfileProvider).getLeftWallets();
    // Once the service has been told, the deleted wallet is no longer kept in the list.
    await vi.waitFor(() => expect(left()).toEqual([]), 10_000);
  });

  it('has them go on after the other one has recreated the wallet', async () => {
    // Lets the search that follows the import finish first, so that it does not run into the loss
    // of the wallets.
    await vi.waitFor(async () => {
      const status = await other.get(WalletProvider).fetchStatus(wallet(other), { force: true });
      expect(status.wallet.scanStatus).toBe('success');
    });
    await services.loseWallets();
    // Recreated by the device without an address, so the first one has to tell the service its own
    // again.
    await other.get(WalletProvider).recreate(wallet(other));
    await expectEmail(EMAIL);
  });
});
