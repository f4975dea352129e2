/*
 * Runs wallet operations on an app whose storage dies after a set number of writes, restarts it
 * from the texts left behind and compares what the user saw with what is there now. The keys and
 * credentials are made once and come from no service, since the calls that would ask one are
 * mocked. The operations and checks reach providers through the global TestBed, so the run they
 * work on must be the one started last. After a kill, the restarted app has to show either the
 * state at the moment of death or the one that the finished operation leads to.
 */
import { TestBed } from '@angular/core/testing';
import type { Credentials, Key, KeyRecord } from 'wallet-client';
import { READ_ONLY, type Wallet } from '../../models/wallet';
import { ActionSheetProvider } from '../action-sheet/action-sheet.provider';
import { ConfigProvider } from '../config/config.provider';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { MemoryPersistence, MemoryStorage } from '../persistence/testing';
import { PlatformProvider } from '../platform/platform.provider';
import { PopupProvider } from '../popup/popup.provider';
import { TwcProvider } from '../twc/twc.provider';
import { ProfileProvider } from './profile.provider';
import { ServiceNotifications } from './service-notifications.provider';
import { WalletSource } from './wallet-source.provider';

const KILLS = 1000;

/** What the wallet service has made of a key. */
interface Made {
  key: KeyRecord;
  credentials: Credentials[];
}

interface Run {
  profiles: ProfileProvider;
  storage: MemoryStorage;
}

let made: Made[];

beforeAll(async () => {
  const twc = TestBed.inject(TwcProvider);
  await twc.load();
  // Three keys with two accounts each give the wallet ids 0.0, 0.1, 1.0, 1.1, 2.0 and 2.1. The
  // keys are kept as plain objects, because each start of the app builds its own key instances
  // from them.
  made = Array.from({ length: 3 }, (_, k) => {
    const key = twc.getKey().create();
    const credentials = [0, 1].map((account) => credentialsOf(key, `${k}.${account}`, account));
    return { key: key.toObj(), credentials };
  });
  shareDerivation(twc.getKey().prototype);
});

/** It takes long, and each start of the app would do the same again. */
function shareDerivation(keys: Key): void {
  const answers = new Map<string, boolean>();
  const derive = Reflect.get<Key, 'owns'>(keys, 'owns');
  // The spy sits on the prototype, so it also serves the instances that later starts create.
  // Answers are filed under the texts of both keys, not under the object, and ?? keeps a stored
  // false from being derived again.
  vi.spyOn(keys, 'owns').mockImplementation(function (this: Key, wallet) {
    const question = `${this.xPrivKey} ${wallet.xPubKey}`;
    const answer = answers.get(question) ?? derive.call(this, wallet);
    answers.set(question, answer);
    return answer;
  });
}

function credentialsOf(key: Key, walletId: string, account: number): Credentials {
  const text = key.createCredentials(null, { coin: 'btc', network: 'livenet', account });
  // Overriding the id, the name and m makes the credentials look like those of a finished wallet
  // without asking a service.
  return { ...(JSON.parse(text) as Credentials), walletId, walletName: walletId, m: 1 };
}

/** Starts the app with what an earlier run has left. */
async function start(texts = new Map<string, string>()): Promise<Run> {
  TestBed.resetTestingModule();
  // Every dialog is closed by the button that leads on.
  const sheet = { present: () => Promise.resolve(), onDidDismiss: (close: () => void) => close() };
  TestBed.configureTestingModule({
    providers: [
      { provide: ActionSheetProvider, useValue: { createInfoSheet: () => sheet } },
      {
        provide: PopupProvider,
        useValue: { showConfirm: (title: string) => Promise.resolve(title === 'Are you sure?') },
      },
      { provide: PlatformProvider, useValue: { isIOS: true } },
      {
        provide: ServiceNotifications,
        useValue: { askForNews: () => undefined, listenTo: () => Promise.resolve() },
      },
    ],
  });
  // The texts are copied, so that the new run does not write into the map of the run before it.
  // The storage has to be in place before the providers load, since they read from it.
  const storage = new MemoryStorage(TestBed.inject(Logger), new Map(texts));
  (TestBed.inject(PersistenceProvider) as MemoryPersistence).storage = storage;
  await TestBed.inject(ConfigProvider).load();
  await TestBed.inject(KeyProvider).load();
  const profiles = TestBed.inject(ProfileProvider);
  // An empty storage has no profile to bind, so one is made.
  if (!(await profiles.loadAndBindProfile())) profiles.createProfile();
  return { profiles, storage };
}

/** All that the user sees of the wallets. */
function look({ profiles }: Run): string[] {
  return profiles
    .getWallets({ showHidden: true })
    .map(({ id, name, walletGroupName, needsBackup, hidden, balanceHidden, order }) =>
      [id, name, walletGroupName, needsBackup, hidden, balanceHidden, order].join(),
    );
}

/** What users do with wallets, each with a key of the list and, if there is one, a wallet of it. */
const OPERATIONS: ((profiles: ProfileProvider, made: Made, wallet?: Wallet) => unknown)[] = [
  (profiles, { credentials, key }) => {
    const source = TestBed.inject(WalletSource);
    // Takes the first of the two wallets that is not in the profile yet. If both are, the
    // operation writes nothing and counts as done.
    const fresh = credentials.find(({ walletId }) => !profiles.getWallet(walletId!));
    if (!fresh) return undefined;
    const walletClient = source.getClient(undefined, JSON.stringify(fresh));
    const created = { walletClient, key: TestBed.inject(TwcProvider).getKey().fromObj(key) };
    vi.spyOn(source, 'create').mockResolvedValue(created);
    return profiles.createWallet(false, { coin: 'btc' });
  },
  (profiles, { credentials, key }) => {
    const source = TestBed.inject(WalletSource);
    const walletClients = credentials.map((wallet) =>
      source.getClient(undefined, JSON.stringify(wallet)),
    );
    const found = { walletClients, key: TestBed.inject(TwcProvider).getKey().fromObj(key) };
    vi.spyOn(source, 'serverAssistedImport').mockResolvedValue(found);
    return profiles.importMnemonic('');
  },
  (profiles, { credentials: [credentials], key }) =>
    profiles.importFile(JSON.stringify({ credentials, key })),
  (profiles, { credentials: [, credentials] }) =>
    profiles.importFile(JSON.stringify({ credentials: { ...credentials, keyId: undefined } })),
  (profiles, _, wallet) => wallet && profiles.setWalletName(wallet.id, `${wallet.name}'`),
  (profiles, _, wallet) =>
    wallet && profiles.setWalletGroupName(wallet.keyId, `${wallet.walletGroupName}'`),
  (profiles, _, wallet) => wallet?.canSign && profiles.toggleHideWalletFlag(wallet.id),
  (profiles, _, wallet) => wallet && profiles.toggleHideBalanceFlag(wallet.id),
  (profiles, _, wallet) => wallet && profiles.setWalletOrder(wallet.id, 7),
  async (profiles, _, wallet) => {
    if (!wallet || wallet.keyId === READ_ONLY) return;
    const { keyId } = wallet;
    await profiles.setBackupGroupFlag(keyId);
    for (const { id } of profiles.getWalletsFromGroup({ keyId, showHidden: true })) {
      profiles.setWalletBackup(id);
    }
  },
  (profiles, _, wallet) => wallet && profiles.deleteWalletGroup(wallet.keyId, [wallet]),
  (profiles, _, wallet) => {
    if (!wallet) return undefined;
    const { keyId } = wallet;
    const wallets = profiles.getWalletsFromGroup({ keyId, showHidden: true });
    return profiles.deleteWalletGroup(keyId, wallets);
  },
];

/** The same for the same number and the same wallets. */
async function operate({ profiles }: Run, number: number): Promise<true> {
  // Multiplying by a large odd constant scatters neighbouring numbers, and the shift leaves a
  // non-negative integer. Number 0 gives 10368889, which modulo 3 picks the second key. The same
  // number must pick the same key again, because the test repeats an operation from its earlier
  // state to compare the results.
  const random = Math.imul(number + 1, 2654435761) >>> 8;
  const ofKey = made[random % made.length];
  const ids = ofKey.credentials.map(({ walletId }) => walletId!);
  const here = ids.filter((id) => profiles.getWallet(id));
  // With no wallet of the key in the profile the divisor is 1 instead of 0, so the index is 0 and
  // the id is undefined.
  const wallet = profiles.getWallet(here[random % (here.length || 1)]);
  await OPERATIONS[number % OPERATIONS.length](profiles, ofKey, wallet);
  return true;
}

/** The wallets have their keys, and of others there is nothing left. */
function expectKeys({ profiles, storage }: Run): void {
  const { keys } = TestBed.inject(KeyProvider);
  // Credentials without a keyId, as the import of a file without a key leaves them, add nothing to
  // the set.
  const used = profiles.profile.credentials.flatMap(({ keyId }) => keyId ?? []);
  expect(new Set(keys.map(({ id }) => id))).toEqual(new Set(used));
  const secrets = new Map(made.map(({ key }) => [key.id, key.mnemonic]));
  for (const { id, mnemonic } of keys) expect(mnemonic).toBe(secrets.get(id));
  for (const name of storage.texts.keys()) {
    // A text named order-2.1 must belong to a wallet that is still there, and one named
    // walletGroupBackup- plus an id to a key still in use. Other names give an empty match and are
    // passed over.
    const [, mark, id] = /^(order|walletGroupBackup)-(.*)/.exec(name) ?? [];
    if (mark) expect(mark === 'order' ? profiles.getWallet(id) : used.includes(id)).toBeTruthy();
  }
}

it('keeps all that it has shown, and no key without wallets, whenever the app is killed', async () => {
  /** How many writes the app lives to see of each operation: one more each time, until it is done. */
  const writes = OPERATIONS.map(() => 0);
  let run = await start();
  for (let number = 0, kills = 0; kills < KILLS; number++) {
    const before = new Map(run.storage.texts);
    // There are twelve operations, so numbers 0, 12 and 24 run the first one with 0, 1 and 2
    // writes, as long as it gets killed each time. Once it gets through, its count starts from 0
    // again.
    run.storage.writesToLive = writes[number % OPERATIONS.length]++;
    const isDone = await Promise.race([operate(run, number), run.storage.death]);
    if (isDone) {
      writes[number % OPERATIONS.length] = 0;
      continue;
    }
    kills++;
    // Taken from the dead run before the restart, as this is the last the user has seen.
    const shown = look(run);
    run = await start(run.storage.texts);
    expectKeys(run);
    const found = look(run);
    if (found.join() === shown.join()) continue;
    // The operation had come so far that the next start has ended it.
    const { texts } = run.storage;
    // Repeats the operation from the state before it, this time without a limit on writes. A
    // half-done result matches neither this nor what was shown, and fails.
    const whole = await start(before);
    await operate(whole, number);
    expect(found).toEqual(look(whole));
    // The comparison has replaced the app in TestBed, so the run goes on in a new one with the
    // texts of the restarted app.
    run = await start(texts);
  }
}, 120_000);
