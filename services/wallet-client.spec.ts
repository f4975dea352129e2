/*
 * Drives the wallet client against services that are started once, before the first test, and
 * stopped after the last. The tests act mostly through Person objects, which carry a key and a
 * client, and wrap calls that take a callback in ask. Within the blocks on payments and on the
 * wallet of three, order matters: later tests use the wallets, funds and members that earlier ones
 * left behind. Two tests start a second set of services, to play a place that has never seen the
 * wallet, and stop it themselves.
 */
import { hexToBytes } from '@noble/hashes/utils.js';
import { hash160 } from '@scure/btc-signer/utils.js';
import { encodeAddress } from '../wallet-client/addresses/codec';
import { Tavrin } from '../wallet-client/addresses/tavrin';
import { Client, type PaperTx } from '../wallet-client/client';
import { type RingEntry, walletKeys } from '../wallet-client/credentials';
import { errors } from '../wallet-client/errors';
import { Key, newKey, readPrivateKey } from '../wallet-client/key';
import { invitedVelker, termsOf } from '../wallet-client/members';
import { paperKeyText, paperPublicKey } from '../wallet-client/private-keys';
import type { TxpRequest } from '../wallet-client/proposals';
import type { Notification, SendMaxInfo, Status } from '../wallet-client/records';
import { handingKeyOf, sealText } from '../wallet-client/sealing';
import { newPrivateKey, publicKeyOf } from '../wallet-client/signing';
import type { WireVelker } from '../wallet-client/wire';
import { toNumber } from '../wallet-client/wire-amounts';
import type { Fault } from './fault';
import type { Services } from './start-services';
import { ask, baseUrlOf, Person, startTestServices } from './testing';

/**
 * Set only when the hook below has run. Hooks and tests may read it, but the bodies of describe
 * blocks run earlier, which is why each Person is made inside a hook or a test.
 */
let services: Services;

beforeAll(async () => {
  services = await startTestServices();
});

afterAll(() => services.stop());

/**
 * Hands the running services a list of one fault, through their control address. The parameter
 * hides the outer variable of the same name, so that a test can aim a fault at the second set of
 * services that it has started.
 */
async function fail({ addresses }: Services, fault: Fault): Promise<void> {
  await fetch(`${addresses.control}/faults`, {
    method: 'PUT',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify([fault]),
  });
}

// Funds are texts because 1234567890123456789 is far beyond 2^53, where numbers stop holding each
// whole value. The amount of 1e17 is beyond it too but has an exact float, so BigInt(amount) loses
// nothing further down.
describe.each([
  ['btc', '5000000', 1_000_000],
  ['bch', '5000000', 1_000_000],
  ['nvx', '5000000', 1_000_000],
  ['eth', '1234567890123456789', 1e17],
] as const)('a %s wallet', (coin, funds, amount) => {
  let payer: Person;
  let payee: Person;

  // Both tests of the block share these wallets. The payer is funded once: the first test spends a
  // part, and the second sends away what remains, so the second can't stand for itself without
  // this funding.
  beforeAll(async () => {
    payer = new Person(services, coin);
    payee = new Person(services, coin);
    await payer.create();
    await payee.create();
    await payer.receive(funds);
  });

  it('pays, and shows what is left and the memo', async () => {
    const toAddress = await payee.address();
    const request: TxpRequest = {
      outputs: [{ toAddress, amount, message: 'rent' }],
      feeLevel: 'normal',
      message: 'rent',
      customData: { toWalletName: 'Bob' },
    };
    // The dry run only yields a quote. The proposal published next must cost exactly that fee, or
    // the app would have shown a price that doesn't hold.
    const quote = await payer.createProposal({ ...request, dryRun: true });
    const published = await payer.propose(request);
    expect(published).toMatchObject({ status: 'pending', fee: quote.fee, amount, message: 'rent' });

    // The app hands back what it has decorated.
    Object.assign(published, { wallet: payer.client, toAddress: 'bitcoin:', amount: 0 });
    // Signing has to go by what was proposed, not by the fields just overwritten. If the amount of
    // 0 or the useless address got through, the payee's balance checked below would not equal the
    // amount.
    const accepted = await payer.sign(published);
    expect(accepted.status).toBe('accepted');
    const sent = await payer.send(accepted);
    expect(sent).toMatchObject({ status: 'broadcasted', txid: expect.any(String) as string });

    const { balance } = await payer.status();
    // Counted in whole numbers: the fee changes by the hour, and numbers round the last digits of eth.
    const left = BigInt(funds) - BigInt(amount) - BigInt(sent.exact.proposal.fee);
    // The exact remainder becomes a number only at the end. With a fee of 1,000, for instance, a
    // btc payer would keep 5,000,000 - 1,000,000 - 1,000 = 3,999,000.
    expect(balance.totalAmount).toBe(toNumber(String(left)));
    expect((await payee.status()).balance.totalAmount).toBe(amount);
    // The funding came before this payment, so finding the payment at index 0 also shows that the
    // history starts with the newest entry.
    expect((await payer.history())[0]).toMatchObject({
      txid: sent.txid,
      action: 'sent',
      message: 'rent',
      customData: { toWalletName: 'Bob' },
      outputs: [{ toAddress, amount }],
    });
  });

  it('sends all that it has', async () => {
    // Amount, inputs and fee are worked out together and belong together, so they go into the
    // proposal unchanged, with the fee itself in place of a fee level. The amount here hides the
    // one from the table.
    const { amount, inputs, fee } = await ask<SendMaxInfo>((done) =>
      payer.client.getSendMaxInfo({ feePerKb: coin === 'eth' ? 9e9 : 5000 }, done),
    );
    const toAddress = await payee.address();
    const txp = await payer.propose({ outputs: [{ toAddress, amount }], inputs, fee });
    expect(txp.fee).toBe(fee);
    await payer.send(await payer.sign(txp));
    // ETH amounts are finer than the floats that the app holds.
    expect((await payer.status()).balance.totalAmount).toBeLessThan(1000);
  });
});

it('pays from two devices at once, as long as there are other funds', async () => {
  const phone = new Person(services, 'btc');
  // The desktop is given the phone's key, so it is the same member on a second client. It opens
  // the wallet instead of creating it, as the phone has registered it already.
  const desktop = new Person(services, 'btc', 1, phone.key);
  await phone.create();
  await desktop.open();
  // Two separate payments are needed: a proposal takes its inputs as a whole, so with a single
  // payment nothing would be left for the second device to turn to.
  for (let i = 0; i < 2; i++) await phone.receive('1000000');
  const outputs = [{ toAddress: '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu', amount: 5000 }];
  const request: TxpRequest = { outputs, feeLevel: 'normal' };
  const [first, second] = [
    await phone.createProposal(request),
    await desktop.createProposal(request),
  ];
  // Neither proposal is published yet, so nothing is reserved and both pick the same inputs. This
  // sets up the clash that the rest of the test is about.
  expect(second.exact.proposal.inputs).toEqual(first.exact.proposal.inputs);
  await phone.publish(first);
  const published = await desktop.publish(second);
  // The first proposal has taken the shared input by now, so this one can only go through with the
  // other payment of 1,000,000. Its id and fee must stay what the desktop was shown, and sending
  // it afterwards proves that the signatures fit the new input.
  expect(published).toMatchObject({ id: second.id, fee: second.fee });
  await desktop.send(await desktop.sign(published));
});

/** Someone's wallet, as it looks for itself at another service. */
function movedTo(services: Services, { client }: Person): Client {
  // The credentials travel as text, so the copy shares no objects with the person's own client,
  // and what it does at the other service leaves that client as it was.
  const moved = new Client({ baseUrl: baseUrlOf(services) });
  moved.fromString(client.toString());
  return moved;
}

describe('a wallet of three, two of whom must sign', () => {
  let ann: Person;
  let bob: Person;
  let cid: Person;

  beforeAll(() => {
    ann = new Person(services, 'btc', 3);
    bob = new Person(services, 'btc', 3);
    cid = new Person(services, 'btc', 3);
  });

  it('is complete for everyone once all have joined', async () => {
    const completed = vi.fn();
    // Records what isComplete() says at the moment of the event. The calls are compared with
    // [[true]] later, which shows that the event came once and that the client already knew of the
    // completion when it fired.
    ann.client.on('walletCompleted', () => void completed(ann.client.isComplete()));
    await ann.create(2, 3);
    const { secret = '' } = (await ann.status()).wallet;
    await bob.join(secret, 'Bob');
    // Two of three have joined, so opening the wallet here must not announce it as complete.
    await ann.open();
    expect(completed).not.toHaveBeenCalled();

    await cid.join(secret, 'Cid');
    // A second client with Cid's key joins with the same secret, as another device of his would.
    // It must neither be refused for a full wallet nor add a fourth member, which the list of
    // names below checks.
    await new Person(services, 'btc', 3, cid.key).join(secret, 'Cid');
    expect(cid.client.isComplete()).toBe(true);
    const { wallet } = await ann.status();
    expect(wallet).toMatchObject({ status: 'complete', secret });
    expect(wallet.velkers.map(({ name }) => name)).toEqual(['Ann', 'Bob', 'Cid']);
    expect(completed.mock.calls).toEqual([[true]]);
    await bob.open();
    // Bob joined before Cid, so his client can learn of the third member only afterwards, when it
    // opens the wallet. His ring must then equal Ann's, order included.
    expect(bob.client.credentials).toMatchObject({
      walletName: 'Savings',
      publicKeyRing: ann.client.credentials.publicKeyRing,
    });
  });

  it('pays what two of them signed', async () => {
    await ann.receive('900000');
    const payee = new Person(services, 'btc');
    await payee.create();
    const outputs = [{ toAddress: await payee.address(), amount: 50_000 }];
    const proposed = await ann.propose({ outputs, feeLevel: 'normal', message: 'boat' });
    expect((await ann.sign(proposed)).status).toBe('pending');

    // Bob works with the proposal as the service gives it to him, not with Ann's object, so what
    // he signs has made the whole way through the service.
    const [seen] = (await bob.status()).pendingTxps;
    expect(seen).toMatchObject({ creatorName: 'Ann', message: 'boat', requiredSignatures: 2 });
    expect(seen.actions).toMatchObject([{ type: 'accept', velkerName: 'Ann' }]);
    expect((await bob.sign(seen)).status).toBe('accepted');

    const [accepted] = (await cid.status()).pendingTxps;
    // Cid has signed nothing. Two signatures are enough, and a member who gave neither of them can
    // still send the payment.
    await cid.send(accepted);
    expect((await cid.history())[0]).toMatchObject({ action: 'sent', amount: 50_000 });
  });

  it('is found again by the phrase of each member', async () => {
    const { key, clients } = await importWallets(bob.key.get().mnemonic!);
    expect(key.id).toBe(bob.key.id);
    // String() turns a client into its credentials as text. Comparing the whole of them shows that
    // the phrase alone brings back everything Bob's client holds, the ring of all three members
    // included.
    expect(clients.map(String).map((text) => JSON.parse(text) as unknown)).toEqual([
      bob.client.credentials,
    ]);
  });

  it('is registered anew at a service that does not know it', async () => {
    const other = await startTestServices();
    const [annThere, bobThere] = [ann, bob].map((person) => movedTo(other, person));
    const status = () => ask<Status>((done) => annThere.getStatus({}, done));
    // Ann's credentials are in order, but this service has never seen them, so it can't tell her
    // from a stranger and the error is the one for a missing authorization.
    await expect(status()).rejects.toBeInstanceOf(errors.NOT_AUTHORIZED);

    // An earlier version of the app, which was closed in between, has left half of it.
    const { publicKeyRing } = ann.client.credentials;
    // A ring cut to its first entry makes the client register a wallet that lacks two of its three
    // members. The status must go on failing for the client that knows all three, until the wallet
    // has been registered in full.
    const half = new Client({ baseUrl: baseUrlOf(other) });
    half.fromString(
      JSON.stringify({ ...ann.client.credentials, publicKeyRing: publicKeyRing.slice(0, 1) }),
    );
    await ask((done) => half.recreateWallet(done));
    await expect(status(), 'half of it').rejects.toBeInstanceOf(errors.NOT_AUTHORIZED);
    // The fault lasts for one call. The error has to reach the caller, and the next attempt must
    // succeed in spite of what the half registration and the failed one left behind.
    await fail(other, { path: 'createWallet', times: 1, status: 500 });
    await expect(ask((done) => annThere.recreateWallet(done))).rejects.toThrow('500');

    await ask((done) => annThere.recreateWallet(done));
    // Bob's device does the same after Ann's has finished. Members can't know who comes first, so
    // repeating the registration must do no harm.
    await ask((done) => bobThere.recreateWallet(done));
    expect((await status()).wallet).toMatchObject({ status: 'complete' });
    // Registering anew must not touch the credentials: with a changed key or id, the client at the
    // first service and this one would no longer hold the same wallet.
    expect(annThere.credentials).toEqual(ann.client.credentials);

    await ask<Status>((done) => bobThere.getStatus({}, done));
    const { clients } = await importWallets(bob.key.get().mnemonic!, other);
    // The import must yield the very wallet key that Ann holds, not merely a wallet with the right
    // members.
    expect(clients[0].credentials.walletPrivKey).toBe(ann.client.credentials.walletPrivKey);
    await other.stop();
  });
});

it('says so when the account of a lost wallet is in another one by now', async () => {
  const [ann, bob] = [new Person(services, 'btc', 2), new Person(services, 'btc', 2)];
  await ann.create(2, 2);
  await bob.join((await ann.status()).wallet.secret!, 'Bob');
  await ann.open();

  const other = await startTestServices();
  // Ann's key now has an account at the other service, but in a different wallet from the one that
  // her old credentials name. The two errors below depend on this.
  await new Person(other, 'btc', 2, ann.key).create(2, 2);
  const [annThere, bobThere] = [ann, bob].map((person) => movedTo(other, person));
  const open = ask((done) => annThere.openWallet(done));
  // The service knows Ann's account, so this is not a missing authorization: it is her old wallet
  // that can't be found there.
  await expect(open).rejects.toBeInstanceOf(errors.WALLET_NOT_FOUND);
  const recreate = (client: Client) => ask((done) => client.recreateWallet(done));
  await expect(recreate(annThere)).rejects.toBeInstanceOf(errors.VELKER_REGISTERED);
  // Bob's account is free, so he can bring the old wallet back. That doesn't help Ann, whose
  // account stays bound to the other wallet, and her next attempt fails with the same error.
  await recreate(bobThere);
  await expect(recreate(annThere)).rejects.toBeInstanceOf(errors.VELKER_REGISTERED);
  await other.stop();
});

/**
 * Turns a callback with three arguments into one promise. A phrase without wallets is no error and
 * resolves to an empty list of clients. The default for the last parameter is read at each call,
 * when the services have been started.
 */
function importWallets(words: string, at = services): Promise<{ key: Key; clients: Client[] }> {
  return new Promise((resolve, reject) =>
    Client.serverAssistedImport(
      { words, passphrase: null },
      { baseUrl: baseUrlOf(at) },
      (error, key, clients) => (error ? reject(error) : resolve({ key, clients })),
    ),
  );
}

it('copies the members into a duplicate for another coin', async () => {
  const ann = new Person(services, 'btc', 2);
  const bob = new Person(services, 'btc', 2);
  await ann.create(2, 2);
  await bob.join((await ann.status()).wallet.secret!, 'Bob');
  await ann.open();

  const duplicate = new Person(services, 'nvx', 2, ann.key);
  const { walletPrivKey, publicKeyRing } = ann.client.credentials;
  // The duplicate gets the wallet key of the original, so entries for the other members can be
  // made with a key that Ann already has.
  await ask((done) => duplicate.client.createWallet('Copy', 'Ann', 2, 2, { walletPrivKey }, done));
  const { walletId } = duplicate.client.credentials;
  const key = Tavrin.PrivateKey.fromString(walletPrivKey!);
  // The ring holds Ann as well, who is in the duplicate since she created it. Her entry is bound
  // to be refused while Bob's goes through, so allSettled is used: Promise.all would reject at the
  // first refusal. The results keep the order of the ring.
  const copied = await Promise.allSettled(
    publicKeyRing.map(({ xPubKey, requestPubKey, velkerName }) =>
      ask((done) =>
        duplicate.client._doJoinWallet(
          walletId!,
          key,
          xPubKey,
          requestPubKey,
          velkerName,
          { coin: 'nvx' },
          done,
        ),
      ),
    ),
  );
  expect(copied).toMatchObject([
    { reason: expect.any(errors.VELKER_IN_WALLET) as unknown },
    { status: 'fulfilled' },
  ]);
  expect(duplicate.client.isComplete()).toBe(true);

  // Bob did nothing for the nvx wallet himself, yet his phrase finds it, because Ann entered his
  // public keys there.
  const { clients } = await importWallets(bob.key.get().mnemonic!);
  expect(clients.map(({ credentials: { coin, n } }) => [coin, n])).toEqual([
    ['btc', 2],
    ['nvx', 2],
  ]);
  // Only public keys were copied for Bob, so the duplicate comes back to him without the
  // sharedEncryptingKey.
  expect(clients[1].credentials.sharedEncryptingKey).toBeUndefined();
});

describe('importing', () => {
  it('finds all wallets of a phrase, also those at the paths of earlier versions', async () => {
    const legacy = { useLegacyCoinType: true };
    const key = Key.create();
    const words = key.get().mnemonic!;
    expect((await importWallets(words)).clients).toEqual([]);

    // BCH has the coin type 145 of its own, but the legacy option puts it at Bitcoin's 0. The
    // import must look there too, and the key that it returns must remember this through
    // use0forBCH.
    await new Person(services, 'bch', 1, Key.fromMnemonic(words, legacy)).create();
    const old = await importWallets(words);
    expect(old.clients.map((client) => client.getRootPath())).toEqual(["m/44'/0'/0'"]);
    expect(old.key.use0forBCH).toBe(true);

    for (const coin of ['eth', 'nvx', 'btc'] as const)
      await new Person(services, coin, 1, key).create();
    const { key: found, clients } = await importWallets(words);
    const credentials = clients.map((client) => client.credentials);
    // The wallets were created as bch, eth, nvx and btc, so the list has an order of its own and
    // doesn't follow the creation. The legacy wallet comes last and still belongs to the same key
    // as the others.
    expect(credentials.map(({ coin }) => coin)).toEqual(['btc', 'nvx', 'eth', 'bch']);
    expect(credentials.every(({ keyId }) => keyId === found.id)).toBe(true);
    expect(credentials[3].rootPath).toBe("m/44'/0'/0'");
  });

  it('finds the wallets of an early key on every earlier path, beside a newer one', async () => {
    // The master key begins with a zero, which early versions left out.
    const earlyPhrase = 'ability ' + 'abandon '.repeat(10) + 'room';
    const ways = [
      ['nvx', 1, {}],
      ['bch', 1, { useLegacyCoinType: true }],
      ['btc', 2, { useLegacyPurpose: true }],
      ['bch', 2, { BIP45: true }],
    ] as const;
    // The first wallet uses the derivation of today and the ones added in the loop use the early
    // one. Both start from one phrase but lead to different keys, so an import that tried a single
    // derivation would miss some.
    const made = [new Person(services, 'btc', 1, Key.fromMnemonic(earlyPhrase))];
    for (const [coin, n, legacy] of ways) {
      const early = Key.fromMnemonic(earlyPhrase, { ...legacy, compliantDerivation: false });
      made.push(new Person(services, coin, n, early));
    }
    // One signature is required in each, and n comes from the client. The wallets for two keep an
    // empty seat, and must be found nevertheless.
    for (const owner of made) await owner.create(1, owner.client.credentials.n);

    const { key, clients } = await importWallets(earlyPhrase);
    // Both lists are sorted because only the set of wallets matters here, not the order in which
    // the search comes upon them.
    const ids = clients.map(({ credentials }) => credentials.walletId).sort();
    expect(ids).toEqual(made.map(({ client }) => client.credentials.walletId).sort());
    expect(clients.every(({ credentials }) => key.owns(credentials))).toBe(true);
  });

  it.each([
    [{ BIP45: true }, 'abandon '.repeat(11) + 'about'],
    [{ compliantDerivation: false }, 'access parade ' + 'abandon '.repeat(9) + 'absorb'],
  ])('finds the wallet of an early key: %j', async (way, words) => {
    const today = Key.fromMnemonic(words);
    // Keeps the private key and the other properties of the key, and changes just the flag from
    // the table. This stands for a key that an early version had stored.
    const early = newKey(readPrivateKey(today.xPrivKey!), { ...today.toObj(), ...way });
    const owner = new Person(services, 'btc', 1, early);
    await owner.create();
    const { key, clients } = await importWallets(words);
    // The import has to return the flags of the early key as well. With those of today, the same
    // private key would lead to other paths or other child keys than the wallet was made with.
    expect(key.toObj()).toEqual(early.toObj());
    const ids = clients.map(({ credentials }) => credentials.walletId);
    expect(ids).toEqual([owner.client.credentials.walletId]);
  });

  it.each([
    ['btc', 'P2SH'],
    ['eth', 'P2PKH'],
  ] as const)(
    'finds an upgraded %s wallet with the addresses and the key that it always had',
    async (coin, addressType) => {
      const { client, key } = new Person(services, coin);
      const old = { walletId: `single-before-2020-${coin}`, walletName: '', m: 1, addressType };
      // Later spreads win: the old id and address type replace those of the new client, and the
      // wallet key is a fresh one that has nothing to do with the phrase. The import can therefore
      // only get it from what recreateWallet left at the service.
      const credentials = { ...client.credentials, ...old, ...walletKeys(newPrivateKey()) };
      client.fromString(JSON.stringify(credentials));
      await ask((done) => client.recreateWallet(done));
      const { clients } = await importWallets(key.get().mnemonic!);
      expect(clients.map((found) => found.credentials)).toMatchObject([credentials]);
    },
  );

  it('finds no second wallet after the answer to the creation got lost', async () => {
    // The service does its work and answers 500 all the same. The client must get over this and
    // settle on the wallet that exists by now, instead of making another under a new id.
    await fail(services, { path: 'createWallet', times: 1, status: 500, afterWork: true });
    const owner = new Person(services, 'btc');
    await owner.create();
    const { clients } = await importWallets(owner.key.get().mnemonic!);
    expect(clients.map(({ credentials }) => credentials.walletId)).toEqual([
      owner.client.credentials.walletId,
    ]);
  });

  it('tells an unknown wallet apart', async () => {
    await expect(new Person(services, 'btc').open()).rejects.toThrow(/.not found/);
  });
});

/** Registers someone else in a wallet, as everyone can who has its key. */
async function fillSeat(
  { client: { credentials } }: Person,
  member: RingEntry,
  left: Pick<WireVelker, 'personal' | 'handedKey'> = {},
): Promise<void> {
  // The entry is signed with the wallet key, and what is in left is laid over it afterwards. The
  // request itself carries no signature of the member, so whoever has the wallet key can take a
  // seat for someone else.
  const velker = invitedVelker(credentials.walletPrivKey!, termsOf(credentials), member);
  const { ok } = await fetch(`${baseUrlOf(services)}/v1/joinWallet`, {
    method: 'POST',
    body: JSON.stringify({ walletId: credentials.walletId, velker: { ...velker, ...left } }),
  });
  expect(ok).toBe(true);
}

it('finds a wallet by the phrase of a member whom someone has registered with junk', async () => {
  const [ann, bob] = [new Person(services, 'btc', 2), new Person(services, 'btc', 2)];
  await ann.create(2, 2);
  const [member] = bob.client.credentials.publicKeyRing;
  // The key is made from Ann's private and Bob's public request key, so the junk arrives properly
  // sealed and it is the content that turns out to be useless.
  const handingKey = handingKeyOf(ann.client.credentials.requestPrivKey!, member.requestPubKey)!;
  await fillSeat(ann, member, { personal: 'AAAA', handedKey: sealText(handingKey, 'junk') });
  const find = async () => (await importWallets(bob.key.get().mnemonic!)).clients[0];
  const restored = await find();
  // Junk must not hide the wallet from Bob, but its members count as unknown until he confirms
  // them.
  expect(restored.areMembersKnown()).toBe(false);
  await ask((done) => restored.confirmMembers(done));
  expect(restored.areMembersKnown()).toBe(true);

  // The member's own device leaves the key of the wallet.
  await bob.join((await ann.status()).wallet.secret!, 'Bob');
  await bob.status();
  // Searches once more from the phrase alone, so the wallet key comes from the service and not
  // from the client restored before.
  expect((await find()).credentials.walletPrivKey).toBe(ann.client.credentials.walletPrivKey);
});

it('gives a member its seat back that someone has filled in its name', async () => {
  const [ann, bob] = [new Person(services, 'btc', 2), new Person(services, 'btc', 2)];
  await ann.create(1, 2);
  const [member] = bob.client.credentials.publicKeyRing;
  // The entry is Bob's except for the request key, which belongs to someone else. The seat is
  // taken in his name, and the wallet looks complete without him.
  await fillSeat(ann, { ...member, requestPubKey: publicKeyOf(newPrivateKey()) });
  const { secret = '', status } = (await ann.status()).wallet;
  expect(status).toBe('complete');

  await bob.join(secret, 'Bob');
  await ann.status();
  // Bob's entry replaces the false one at index 1 rather than being added, and Ann's client takes
  // over the change with her next status.
  expect(ann.client.credentials.publicKeyRing[1]).toMatchObject({
    requestPubKey: member.requestPubKey,
    velkerName: 'Bob',
  });
});

it('reads the status of a shared wallet whose id is of an earlier kind', async () => {
  const ann = new Person(services, 'btc', 2);
  const old = { walletId: 'an-id-of-before-2020', walletName: '', m: 2, velkerName: 'Ann' };
  const credentials = { ...ann.client.credentials, ...old, ...walletKeys(newPrivateKey()) };
  ann.client.fromString(JSON.stringify(credentials));
  await ask((done) => ann.client.recreateWallet(done));
  // One of two members is there, so the wallet is pending. An id of this kind yields no secret to
  // invite the other with, and the status must say so with undefined instead of failing.
  expect((await ann.status()).wallet).toMatchObject({ status: 'pending', secret: undefined });
});

it.each(['btc', 'bch'] as const)('sweeps a %s paper wallet', async (coin) => {
  const key = 'L44B5gGEpqEDRS9vVPz7QT35jcBG2r3CZwSwQ4fCewXAhAhqGVpP';
  const payer = new Person(services, coin);
  const { client } = payer;
  // The address is taken apart to its hash and written again in the form of each coin, so the same
  // key can be swept for btc and for bch.
  const hash = new Tavrin.Address('164MQi977u9GUteHr4EPH27VkkdxmfCvGW').toObject();
  const address = encodeAddress(coin, 'livenet', hash);
  for (const amount of ['30000', '20000']) await payer.fund(address, amount);

  const held = await ask<number>((done) => client.getBalanceFromPrivateKey(key, coin, done));
  expect(held).toBe(50_000);
  const owner = new Person(services, coin);
  await owner.create();
  const toAddress = await owner.address();
  const build = (fee: number) =>
    ask<{ serialize(): string }>((done) =>
      client.buildTxFromPrivateKey(key, toAddress, { coin, fee }, done),
    );
  // The paper holds 30,000 + 20,000 = 50,000. A fee of 25,000 is refused although it doesn't
  // exceed the funds, while one of 700 passes and leaves 49,300.
  await expect(build(25_000)).rejects.toMatchObject({ code: 'INSUFFICIENT_FUNDS_FOR_FEE' });
  const rawTx = (await build(700)).serialize();
  await ask<string>((done) => client.broadcastRawTx({ rawTx, network: 'livenet', coin }, done));
  expect((await owner.status()).balance.totalAmount).toBe(49_300);
});

// An uncompressed public key takes 65 bytes instead of 33, which makes an input about 180 bytes
// long instead of 148, so fewer fit into one transaction. The first step takes 675 or 555
// payments: 675 × 148 and 555 × 180 both come to 99,900 bytes.
it.each([
  { isCompressed: true, left: 25 },
  { isCompressed: false, left: 145 },
])('sweeps 700 payments to a paper wallet in two steps: %j', async ({ isCompressed, left }) => {
  const coin = 'bch';
  const paper = { privateKey: hexToBytes(newPrivateKey()), isCompressed };
  const hash = hash160(paperPublicKey(paper));
  const toAddress = encodeAddress(coin, 'livenet', { type: 'pkh', hash });
  const payer = new Person(services, coin);
  await payer.create();
  await payer.receive('100000000');
  // The amounts rise by one, from 10,000 to 10,699, so each payment can be told from the others
  // and the smallest are the first in the list.
  const outputs = Array.from({ length: 700 }, (_, i) => ({ toAddress, amount: 10_000 + i }));
  await payer.send(await payer.sign(await payer.propose({ outputs, feePerKb: 2000 })));

  const { client } = payer;
  const key = paperKeyText(paper, 'livenet');
  const sweep = async (fee: number) => {
    const address = await payer.address();
    const tx = await ask<PaperTx>((done) =>
      client.buildTxFromPrivateKey(key, address, { coin, fee }, done),
    );
    const request = { rawTx: tx.serialize(), network: 'livenet', coin } as const;
    // Without the broadcast the payments would count as unspent, and the second sweep would find
    // all 700 again instead of the rest.
    await ask<string>((done) => client.broadcastRawTx(request, done));
    return tx;
  };
  // The smallest ones.
  const amountAboveMaxSize = outputs.slice(0, left).reduce((sum, { amount }) => sum + amount, 0);
  // The larger payments go first. With 25 left, those are 10,000 to 10,024, or 250,300 together,
  // and the second step pays out 250,300 - 30,000 = 220,300.
  expect(await sweep(100_000)).toMatchObject({ utxosAboveMaxSize: left, amountAboveMaxSize });
  const fee = 30_000;
  expect(await sweep(fee)).toMatchObject({
    amount: amountAboveMaxSize - fee,
    amountAboveMaxSize: 0,
  });
});

it('tells of payments from now on, in order and once', async () => {
  const owner = new Person(services, 'btc');
  await owner.create();
  // Comes before the client starts to listen, so it must not turn up among the notifications.
  await owner.receive('10000');
  const seen: Notification[] = [];
  const patience = 10_000;
  owner.client.on('notification', (notification) => seen.push(notification));
  await ask((done) => owner.client.initialize({ notificationIncludeOwn: true }, done));
  owner.client.setNotificationsInterval(0.05);
  // Waits until the client has fixed the point from which it reports. An address made sooner could
  // fall before that point and would then be missing from the list.
  await vi.waitFor(() => expect(owner.client.lastNotificationId).toBeDefined(), patience);

  const address = await owner.address();
  await owner.fund(address, '20000');
  await vi.waitFor(() => expect(seen.map(({ type }) => type)).toContain('NewIncomingTx'), patience);
  owner.client.removeAllListeners();
  // The lists must be of equal length, so a notification that came twice, or the early payment of
  // 10,000, would fail the test. The address is the owner's own doing and appears because its own
  // notifications were asked for.
  expect(seen).toMatchObject([
    { type: 'NewAddress', creatorId: owner.client.credentials.velkerId },
    { type: 'NewIncomingTx', data: { address, amount: 20_000, coin: 'btc', network: 'livenet' } },
  ]);
});
