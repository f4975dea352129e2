import type { CoinCode, Credentials, KeyRecord, OldCredentials } from 'wallet-client';
import { encrypt } from 'wallet-client/crypto-helper';
import { KeyProvider } from '../providers/key/key.provider';
import type { MemoryStorage } from '../providers/persistence/testing';
import { ProfileProvider } from '../providers/profile/profile.provider';
import { TwcProvider } from '../providers/twc/twc.provider';
import { WalletProvider } from '../providers/wallet/wallet.provider';
import { TestDevice, TestUser } from './device';
import { LocalServices } from './local-services';

export const COINS = ['btc', 'nvx', 'bch', 'eth'] as const;

/** Someone's address of the coin, and what it is worth to pay there. */
function payeeOf(coin: CoinCode): { toAddress: string; amount: number } {
  if (coin === 'eth')
    return { toAddress: '0x9858EfFD232B4033E47d90003D41EC34EcaEda94', amount: 1e18 };
  const isCash = coin === 'bch';
  const toAddress = isCash
    ? 'qqyx49mu0kkn9ftfj6hje6g2wfer34yfnq5tahq3q6'
    : '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';
  return { toAddress, amount: 100_000 };
}

/** Local services, and devices that end with each test. */
export function setStage() {
  const devices: TestDevice[] = [];
  const stage = {
    services: undefined as unknown as LocalServices,
    /** Starts the app with what the storage holds. */
    async start(storage?: MemoryStorage, user = new TestUser()): Promise<TestDevice> {
      const device = await TestDevice.start(user, storage);
      devices.push(device);
      return device;
    },
    /** Wallets of one phrase, with money. That of Bitcoin Cash stands where the first ones stood. */
    make: async (...coins: CoinCode[]) => makeWallets(stage.services, await stage.start(), coins),
    payFromAll,
  };
  beforeAll(async () => {
    stage.services = await LocalServices.start();
  });
  afterEach(async () => {
    await stage.services.fail();
    devices.splice(0).forEach((device) => device.stop());
  });
  afterAll(() => stage.services.leave());
  return stage;
}

/** A wallet with money, and the key that made it. */
export interface Made {
  credentials: Credentials;
  key: KeyRecord;
}

export type Texts = Record<string, unknown>;

async function makeWallets(
  services: LocalServices,
  device: TestDevice,
  coins: readonly CoinCode[],
): Promise<Made[]> {
  const mnemonic = device.get(TwcProvider).getKey().create().mnemonic;
  const made: Made[] = [];
  for (const coin of coins) {
    const useLegacyCoinType = coin === 'bch';
    const wallet = await device.createWallet({ coin, mnemonic, useLegacyCoinType });
    const address = await device.get(WalletProvider).getAddress(wallet);
    await services.fund(coin, address, 10 * payeeOf(coin).amount);
    await services.mine(coin);
    const key = device.get(KeyProvider).getKey(wallet.keyId)!.toObj();
    made.push({ credentials: wallet.credentials, key });
  }
  return made;
}

export function lock(made: readonly Made[], password: string): Made[] {
  return made.map(({ credentials, key: { mnemonic, xPrivKey, ...key } }) => {
    const mnemonicEncrypted = encrypt(password, mnemonic!);
    const xPrivKeyEncrypted = encrypt(password, xPrivKey!);
    return { credentials, key: { ...key, mnemonicEncrypted, xPrivKeyEncrypted } };
  });
}

/** The first versions kept the secrets of a key with each of its wallets, and named no path. */
export function firstForm(made: Made[]): OldCredentials[] {
  return made.map(({ credentials, key }) => {
    const { id, ...secrets } = key;
    expect(id).toBe(credentials.keyId);
    const unknown = [
      ...['keyId', 'rootPath', 'derivationStrategy', 'proof', 'account'],
      ...['addressType', 'singleAddress'],
    ];
    const known = Object.entries(credentials).filter(([name]) => !unknown.includes(name));
    return { ...Object.fromEntries(known), ...secrets };
  });
}

/** Later ones gave each key an id by chance. */
export function secondForm(made: Made[]): {
  profile: { credentials: Credentials[] };
  keys: KeyRecord[];
} {
  const idOf = (id?: string) => `by-chance-${id?.slice(0, 8)}`;
  return {
    profile: {
      credentials: made.map(({ credentials }) => ({
        ...credentials,
        keyId: idOf(credentials.keyId),
      })),
    },
    keys: [...new Map(made.map(({ key }) => [key.id, { ...key, id: idOf(key.id) }])).values()],
  };
}

/** What each earlier version has stored of wallets. */
export const FORMS: Record<string, (made: Made[]) => Texts> = {
  'the first form': (made) => ({ profile: { credentials: firstForm(made) } }),
  'the second form': (made) => {
    const { profile, keys } = secondForm(made);
    return { profile, keys: JSON.stringify(keys) };
  },
  'an upgrade that was cut off': (made) => {
    const profile = { credentials: firstForm(made) };
    return { profile, profileOld: profile, keys: secondForm(made).keys };
  },
};

/** What an earlier version has stored. */
export function leave({ earlierTexts }: MemoryStorage, texts: Texts): void {
  for (const [key, value] of Object.entries(texts)) earlierTexts.set(key, JSON.stringify(value));
}

/** Pays from each wallet that there is. */
async function payFromAll(device: TestDevice): Promise<string[]> {
  const wallets = device.get(WalletProvider);
  const paid: string[] = [];
  for (const wallet of device.get(ProfileProvider).getWallets({ showHidden: true })) {
    const outputs = [payeeOf(wallet.coin)];
    const txp = await wallets.createTx(wallet, { outputs, feeLevel: 'normal' });
    expect(await wallets.publishAndSign(wallet, txp)).toMatchObject({ status: 'broadcasted' });
    paid.push(wallet.id);
  }
  return paid.sort();
}

export const idsOf = (made: readonly Made[]) =>
  made.map(({ credentials }) => credentials.walletId).sort();
