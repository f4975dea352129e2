/*
 * Makes wallets on one test device and looks for them on another that has just the recovery phrase
 * and what the user enters, to show that the search also reaches wallets of early versions and
 * those of another kind than expected. The devices meet at local services, which start once for
 * the whole run, while a test starts devices of its own and stops them at its end. The last table
 * checks which message a mistyped secret gives.
 */
import type { CreateWalletOpts } from '../../models/create-wallet-opts';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { TranslateProvider } from '../translate/translate.provider';
import { TwcProvider } from '../twc/twc.provider';
import { WalletProvider } from '../wallet/wallet.provider';
import { ProfileProvider } from './profile.provider';

/**
 * The phrase of the first table with `thank` as its last word in place of `yellow`. The twelve are
 * still words of the list, so it is the checksum that gives the mistake away.
 */
const MISTYPED = 'legal winner thank year wave sausage worth useful legal winner thank thank';

let services: LocalServices;

beforeAll(async () => {
  services = await LocalServices.start();
});
afterAll(() => services.leave());

it.each([
  {
    path: "m/45'",
    typed: {
      mnemonic: 'legal winner thank year wave sausage worth useful legal winner thank yellow',
      derivationStrategy: 'BIP45',
    },
  },
  {
    // The master key begins with a zero, which early versions left out.
    path: "m/44'/0'/0'",
    typed: { mnemonic: 'access parade ' + 'abandon '.repeat(9) + 'absorb' },
    compliantDerivation: false,
  },
])('finds a wallet of early times at $path, where the user looks for it', async (early) => {
  const { path, typed, compliantDerivation } = early;
  const [ann, bob] = [await TestDevice.start(), await TestDevice.start()];
  const wallet = await ann.createWallet({ coin: 'btc', compliantDerivation, ...typed });
  expect(wallet.credentials.rootPath).toBe(path);
  // `compliantDerivation` is held back here, though the second wallet was made with `false`.
  // `openAs` leaves it undefined at first and tries again with `false` when the service answers
  // WALLET_NOT_FOUND.
  const found = await bob.get(ProfileProvider).importWithDerivationPath({ coin: 'btc', ...typed });
  expect(found?.id).toBe(wallet.id);
  [ann, bob].forEach((device) => device.stop());
});

// A row holds the wallet as it was made, then what the user enters, with the wrong `n`.
// `otherKindOf` turns the `n` of 1 in the second row into 2 with `useLegacyPurpose` true, and the
// 2 in the third into 1 with it false, which is how those wallets were made.
it.each<[string, CreateWalletOpts, typed: Partial<CreateWalletOpts>]>([
  [
    "a shared wallet at m/45'",
    { coin: 'btc', m: 2, n: 2, derivationStrategy: 'BIP45' },
    { n: 1, derivationStrategy: 'BIP45' },
  ],
  [
    "a shared wallet at m/44'/145'/0'",
    { coin: 'bch', m: 2, n: 2, useLegacyPurpose: true },
    { n: 1, derivationStrategy: 'BIP44' },
  ],
  [
    'a wallet of its own where a shared one is expected',
    { coin: 'eth' },
    { n: 2, derivationStrategy: 'BIP44', useLegacyPurpose: true },
  ],
])('finds %s', async (_case, made, typed) => {
  const [ann, bob] = [await TestDevice.start(), await TestDevice.start()];
  const { mnemonic } = ann.get(TwcProvider).getKey().create();
  const { id, keyId } = await ann.createWallet({ ...made, mnemonic });
  const path = { coin: made.coin, mnemonic, ...typed };
  expect(await bob.get(ProfileProvider).importWithDerivationPath(path)).toMatchObject({
    id,
    keyId,
  });
  [ann, bob].forEach((device) => device.stop());
});

it("finds a shared wallet of early times by its member's phrase alone", async () => {
  const [ann, bob, later] = await Promise.all([1, 2, 3].map(() => TestDevice.start()));
  const mnemonic =
    'letter advice cage absurd amount doctor acoustic avoid letter advice cage above';
  const early = { coin: 'btc', derivationStrategy: 'BIP45', mnemonic, m: 2, n: 2 } as const;
  const wallet = await ann.createWallet(early);
  const { secret } = (await ann.get(WalletProvider).fetchStatus(wallet)).wallet;
  await bob.get(ProfileProvider).joinWallet(false, { secret: secret! });
  const [found] = await later.get(ProfileProvider).importMnemonic(mnemonic);
  expect(found).toMatchObject({ id: wallet.id, credentials: { rootPath: "m/45'" } });
  // With what the other member has brought, it makes their addresses.
  expect(found.credentials.publicKeyRing).toHaveLength(2);
  [ann, bob, later].forEach((device) => device.stop());
});

it.each<[string, (profiles: ProfileProvider) => Promise<unknown>, string]>([
  ['a phrase', (profiles) => profiles.importMnemonic(MISTYPED), 'Invalid wallet recovery phrase'],
  [
    'a phrase and a path',
    (profiles) => profiles.importWithDerivationPath({ coin: 'btc', mnemonic: MISTYPED }),
    'Invalid wallet recovery phrase',
  ],
  [
    'an extended private key',
    (profiles) => profiles.importExtendedPrivateKey('xprv9s21'),
    'the specified extended private key',
  ],
])("tells in the user's language that %s is mistyped", async (_secret, bring, text) => {
  const device = await TestDevice.start();
  const translated = vi.spyOn(device.get(TranslateProvider), 'instant');
  translated.mockImplementation((text) => `übersetzt: ${text}`);
  // The pattern is anchored at both ends, so the whole message must have come out of `instant`. In
  // "übersetzt: Could not create: Invalid wallet recovery phrase", `.*` takes up "Could not
  // create: ".
  await expect(bring(device.get(ProfileProvider))).rejects.toThrow(
    new RegExp(`^übersetzt: .*${text}$`),
  );
  device.stop();
});
