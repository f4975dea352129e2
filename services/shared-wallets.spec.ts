/*
 * Plays whole scenarios with clients and running services: members leave a wallet that is not
 * complete, a device comes back with nothing but its key, and wallets are recreated on a second
 * set of services. The first set is shared by the tests, so each test makes wallets of its own,
 * through createFor or restoreBen. What a restored device is told can be altered by tamper, which
 * replaces the global fetch until the stubs are removed.
 */
import { Client } from '../wallet-client/client';
import type { Status, TxNote } from '../wallet-client/records';
import { handingKeyOf, personalKeyOf, sealText } from '../wallet-client/sealing';
import { newPrivateKey, publicKeyOf } from '../wallet-client/signing';
import { signVelker } from '../wallet-client/velkers';
import type { WireWallet } from '../wallet-client/wire';
import type { Fault } from './fault';
import type { Services } from './start-services';
import { ask, baseUrlOf, Person, startTestServices } from './testing';

/** Who comes to a shared wallet, goes, and is brought back by a phrase. */

let services: Services;
beforeAll(async () => {
  services = await startTestServices();
});
// Without this, the altered answers of one test would reach the clients of the next.
afterEach(() => vi.unstubAllGlobals());
afterAll(() => services.stop());

const newPerson = () => new Person(services, 'btc', 2);
/**
 * Resolves to true if the member is out, and to false if the wallet was complete already and
 * leaving changed nothing.
 */
const leave = ({ client }: Person) => ask<boolean>((done) => client.leaveWallet(done));
const xPubKeysOf = ({ client }: Person) =>
  client.credentials.publicKeyRing.map(({ xPubKey }) => xPubKey);

async function fail(fault: Fault): Promise<void> {
  await fetch(`${services.addresses.control}/faults`, {
    method: 'PUT',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify([fault]),
  });
}

/**
 * Ann is a member from the start, so the secret has room for n - 1 others: one with createFor(2),
 * two with createFor(3).
 */
async function createFor(n: number): Promise<{ ann: Person; secret: string }> {
  const ann = newPerson();
  await ann.create(2, n);
  return { ann, secret: (await ann.status()).wallet.secret! };
}

describe('leaving', () => {
  it('makes room for another member, on the devices that knew the one who left too', async () => {
    const { ann, secret } = await createFor(3);
    const [ben, cid, dan] = [newPerson(), newPerson(), newPerson()];
    await ben.join(secret, 'Ben');
    // Ann's device learns of Ben here. Otherwise the test would not show that a member already
    // known is dropped again.
    await ann.status();
    expect(ann.client.credentials.publicKeyRing).toHaveLength(2);
    expect(await leave(ben)).toBe(true);
    await Promise.all([cid.join(secret, 'Cid'), dan.join(secret, 'Dan')]);

    const members = [ann, cid, dan];
    for (const member of members) await member.status();
    // The two joined at the same time, so the order of the members is not fixed and both sides are
    // sorted.
    expect(xPubKeysOf(ann).toSorted()).toEqual(
      members.map(({ client }) => client.credentials.xPubKey).toSorted(),
    );
    const address = await ann.address();
    const path = 'm/0/0';
    // One address that each of the three recognises shows that their devices agree on the keys.
    expect(members.map(({ client }) => client.isOwnAddress({ address, path }))).toEqual([
      true,
      true,
      true,
    ]);
  });

  it('is done at the second try if its answer got lost', async () => {
    const { ann, secret } = await createFor(3);
    const ben = newPerson();
    await ben.join(secret, 'Ben');
    // The work is done before the 502, and only once: Ben is out, but his device sees a failure
    // and has to ask again.
    await fail({ path: 'leaveWallet', times: 1, status: 502, afterWork: true });
    await expect(leave(ben)).rejects.toThrow('502');
    expect(await leave(ben)).toBe(true);
    expect((await ann.status()).wallet.velkers).toHaveLength(1);
  });

  it('touches no other wallet that the same account is in by now', async () => {
    const { ann, secret } = await createFor(2);
    const ben = newPerson();
    await ben.join(secret, 'Ben');
    const { ann: cid, secret: other } = await createFor(3);
    const phone = newPerson();
    await phone.join(other, 'Dan');
    expect(await leave(cid)).toBe(true);
    // The same phrase on another device finds nothing, and begins anew.
    const laptop = new Person(services, 'btc', 2, phone.key);
    // The laptop has the phone's key, so from here on the account belongs to the laptop's new
    // wallet and the phone's old credentials are refused.
    await laptop.create(2, 3);
    await expect(phone.status()).rejects.toMatchObject({ code: 'NOT_AUTHORIZED' });
    // For the phone this counts as having left. The laptop's wallet, under the same account, has
    // to stay as it is.
    expect(await leave(phone)).toBe(true);
    expect((await laptop.status()).wallet).toMatchObject({ status: 'pending' });
    expect(ann.client.isComplete()).toBe(false);
  });

  it('comes too late for a complete wallet, which the device then knows', async () => {
    const { ann, secret } = await createFor(2);
    await newPerson().join(secret, 'Ben');
    // Ann last asked for the status before Ben joined, so her device does not know yet that the
    // wallet is full.
    expect(ann.client.isComplete()).toBe(false);
    expect(await leave(ann)).toBe(false);
    expect(ann.client.isComplete()).toBe(true);
    await ann.receive('100000');
  });
});

/** The wallet of two, and Ben's phrase on a new device. */
async function restoreBen(
  change: (wallet: WireWallet, ben: Person) => void,
): Promise<Record<string, Person>> {
  const { ann, secret } = await createFor(2);
  const ben = newPerson();
  await ben.join(secret, 'Ben');
  // Puts Ben into the key ring of Ann's device before the answers are altered. The tests that
  // recreate a wallet from her credentials need both members there.
  await ann.status();
  tamper((wallet) => change(wallet, ben));
  // Has Ben's key but none of his stored credentials, so whatever it knows of the wallet comes
  // from the altered answers.
  const restored = new Person(services, 'btc', 2, ben.key);
  await restored.open();
  return { ann, ben, restored };
}

/** Lets `change` alter each wallet that the service tells of. */
function tamper(change: (wallet: WireWallet) => void): void {
  // Taken before the stub is set, as the stub calls it. After a second call of tamper this is the
  // first stub, so both changes apply, the earlier one first.
  const honestFetch = globalThis.fetch;
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const response = await honestFetch(url, init);
    // Other calls and failed answers pass untouched, so saving a record or joining still works as
    // usual.
    if (!/getWallet|getStatus/.test(url) || !response.ok) return response;
    // Reading the body uses it up, hence the new response below. The wallet is either the answer
    // itself or its `wallet` field.
    const answer = (await response.json()) as WireWallet & { wallet?: WireWallet };
    change(answer.wallet ?? answer);
    return Response.json(answer);
  });
}

const confirm = ({ client }: Person) => ask((done) => client.confirmMembers(done));
const unconfirmed = { code: 'MEMBERS_UNCONFIRMED' };

describe('a phrase that comes back without proof of its members', () => {
  it('gets no address from a dishonest service, and leaves it no proof for the next time', async () => {
    const thief = newPerson().client.credentials;
    const forger = newPrivateKey();
    const { restored } = await restoreBen((wallet) => {
      // Members stand in the order in which they joined: Ann first, then Ben, whose device is
      // being restored.
      const [other, own] = wallet.velkers;
      wallet.pubKey = publicKeyOf(forger);
      // Key, request key, id and proof come from one and the same stranger, so the false member is
      // consistent in itself.
      other.xPubKey = thief.xPubKey;
      other.requestPubKey = thief.publicKeyRing[0].requestPubKey;
      other.id = thief.velkerId;
      other.proof = thief.proof;
      delete own.personal;
      // Seals the forged wallet key for Ben in the name of the false member, whose request key now
      // stands in Ann's place.
      own.handedKey = sealText(handingKeyOf(thief.requestPrivKey!, own.requestPubKey)!, forger);
      // Signed last, when the fields are final, with the key whose public half the wallet now
      // shows.
      for (const velker of wallet.velkers) velker.signature = signVelker(forger, wallet, velker);
    });
    expect(restored.client.areMembersKnown()).toBe(false);
    // The false member did get into the ring. What holds the addresses back is that nobody has
    // confirmed the members.
    expect(xPubKeysOf(restored)).toContain(thief.xPubKey);
    await expect(restored.address()).rejects.toMatchObject(unconfirmed);
    const getAddresses = ask((done) => restored.client.getMainAddresses({}, done as never));
    await expect(getAddresses).rejects.toMatchObject(unconfirmed);

    const requests = vi.spyOn(globalThis, 'fetch');
    await restored.status();
    expect(restored.client.areMembersKnown()).toBe(false);
    // Asking for the status is the sole request. A record saved now would vouch for the false
    // member at the next restore.
    expect(requests.mock.calls).toEqual([
      [expect.stringMatching('/getStatus$'), expect.anything()],
    ]);
  });

  it('takes no key of the service for that of the wallet, once its members are confirmed', async () => {
    const [forger, request] = [newPrivateKey(), newPrivateKey()];
    const { restored } = await restoreBen((wallet) => {
      const [other, own] = wallet.velkers;
      wallet.pubKey = publicKeyOf(forger);
      delete own.personal;
      // Nobody but Ann can prove her request key.
      other.requestPubKey = publicKeyOf(request);
      // Opens for Ben under the request key that now stands for Ann's, but Ann's proof was left as
      // it is and does not cover that key.
      own.handedKey = sealText(handingKeyOf(request, own.requestPubKey)!, forger);
      for (const velker of wallet.velkers) velker.signature = signVelker(forger, wallet, velker);
    });
    await confirm(restored);
    expect(restored.client.areMembersKnown()).toBe(true);
    // Confirming the members settles who they are, and still does not make the handed key
    // acceptable.
    expect(restored.client.credentials.walletPrivKey).toBeUndefined();
  });

  it('gets its names by the record of an earlier version, and leaves one that proves these members', async () => {
    const { ben, restored } = await restoreBen(({ velkers }, { client: { credentials } }) => {
      const { requestPrivKey, walletPrivKey } = credentials;
      // This record holds the wallet's private key and nothing about the members, so it can bring
      // back the names but cannot prove who belongs to the wallet.
      velkers[1].personal = sealText(personalKeyOf(requestPrivKey!), walletPrivKey!);
    });
    expect(restored.client.areMembersKnown()).toBe(false);
    await confirm(restored);
    const { walletName, walletPrivKey } = restored.client.credentials;
    expect(walletName).toBe('Savings');
    // The first status after the confirmation leaves the new record, which isKnownAgain then
    // relies on.
    await restored.status();

    vi.unstubAllGlobals();
    // Restores one more device from Ben's key and tells whether it knows the members without
    // anybody confirming them.
    const isKnownAgain = async () => {
      const again = new Person(services, 'btc', 2, ben.key);
      await again.open();
      return again.client.areMembersKnown();
    };
    expect(await isKnownAgain()).toBe(true);
    const thief = newPerson().client.credentials;
    tamper((wallet) => {
      // Only Ann is exchanged, and the signatures are made with the true wallet key. They are
      // valid, so the difference can be told only by the members that Ben's record names.
      Object.assign(wallet.velkers[0], thief.publicKeyRing[0], { id: thief.velkerId });
      for (const velker of wallet.velkers) {
        velker.signature = signVelker(walletPrivKey!, wallet, velker);
      }
    });
    expect(await isKnownAgain()).toBe(false);
  });

  it('tells when the names come after the members were confirmed', async () => {
    const { restored } = await restoreBen(({ velkers }) => void delete velkers[1].personal);
    await confirm(restored);
    expect(restored.client.credentials.walletName).toBe('');
    const known = vi.fn();
    // Listens only after the confirmation, so the one call counted below comes from the later
    // status.
    restored.client.on('membersKnown', known);
    // The other device of this member has left the key.
    vi.unstubAllGlobals();
    await restored.status();
    expect(known).toHaveBeenCalledOnce();
    expect(restored.client.credentials.walletName).toBe('Savings');
  });

  it('sticks to the members that were confirmed', async () => {
    const thief = newPerson().client.credentials;
    const { restored } = await restoreBen(({ velkers }) => void delete velkers[1].personal);
    await confirm(restored);
    // Wraps the change made by restoreBen, which stays in force. A confirmed member that changes
    // is an error, not a return to the unconfirmed state.
    tamper((wallet) => {
      wallet.velkers[0].xPubKey = thief.xPubKey;
      wallet.velkers[0].id = thief.velkerId;
    });
    await expect(restored.status()).rejects.toMatchObject({ code: 'SERVER_COMPROMISED' });
  });
});

it('brings names and memos back to a member whom another one has recreated', async () => {
  const { ann, ben } = await restoreBen(() => undefined);
  const txid = 'a'.repeat(64);
  // These services have never heard of the wallet, so whatever they know of it comes from
  // recreateWallet.
  const other = await startTestServices();
  // The same device moved to the other services: a new client that takes over the credentials as
  // text.
  const at = ({ client }: Person, credentials = client.toString()) => {
    const there = new Client({ baseUrl: baseUrlOf(other) });
    there.fromString(credentials);
    return there;
  };
  const annThere = at(ann);
  await ask((done) => annThere.recreateWallet(done));
  await ask<TxNote>((done) => annThere.editTxNote({ txid, body: 'rent' }, done));

  const restored = new Person(other, 'btc', 2, ben.key);
  await restored.open();
  expect(restored.client.areMembersKnown()).toBe(false);
  await expect(restored.address()).rejects.toMatchObject(unconfirmed);
  const known = vi.fn();
  restored.client.on('membersKnown', known);
  await confirm(restored);
  // The confirmation itself brings the names here, so the event comes with it and not with a later
  // status.
  expect(known).toHaveBeenCalledOnce();
  expect(restored.client.credentials).toMatchObject({ walletName: 'Savings' });
  expect(restored.client.credentials.publicKeyRing[0].velkerName).toBe('Ann');
  const note = await ask<TxNote>((done) => restored.client.getTxNote({ txid }, done as never));
  expect(note.body).toBe('rent');
  await ask<TxNote>((done) => restored.client.editTxNote({ txid, body: 'paid' }, done));
  await restored.address();

  // From now on, the phrase alone proves it.
  await restored.status();
  const again = new Person(other, 'btc', 2, ben.key);
  await again.open();
  expect(again.client.areMembersKnown()).toBe(true);
  await other.stop();
});

it('recreates a wallet although the key of a member is none', async () => {
  const { ann } = await restoreBen(() => undefined);
  const other = await startTestServices();
  const { credentials } = ann.client;
  const [own, ben] = credentials.publicKeyRing;
  // No point of the curve has this x.
  const broken = { ...ben, requestPubKey: '02' + '0'.repeat(63) + '5' };
  const there = new Client({ baseUrl: baseUrlOf(other) });
  // The broken key has the form of a compressed one, 02 and 64 hex digits, so its length does not
  // give it away.
  there.fromString(JSON.stringify({ ...credentials, publicKeyRing: [own, broken] }));
  await ask((done) => there.recreateWallet(done));
  expect(there.isComplete()).toBe(true);
  await other.stop();
});

it('lets in a member whose request key was another when the others joined it', async () => {
  const { ann, ben } = await restoreBen(() => undefined);
  const other = await startTestServices();
  const [own, { xPubKey, velkerName }] = ann.client.credentials.publicKeyRing;
  // As converted records have it.
  const early = { xPubKey, velkerName, requestPubKey: publicKeyOf(newPrivateKey()) };
  const [annThere, benThere] = [1, 2].map(() => new Client({ baseUrl: baseUrlOf(other) }));
  // Ann's record has a request key for Ben that is not his, while Ben's own record has the true
  // one.
  annThere.fromString(JSON.stringify({ ...ann.client.credentials, publicKeyRing: [own, early] }));
  benThere.fromString(ben.client.toString());
  // Ann goes first, so that Ben is registered with the wrong key by the time he comes himself.
  await ask((done) => annThere.recreateWallet(done));
  await ask((done) => benThere.recreateWallet(done));
  for (const client of [annThere, benThere]) {
    // Each asks with credentials of their own, so Ben's answer shows that his true request key is
    // accepted.
    const { wallet } = await ask<Status>((done) => client.getStatus({}, done));
    expect(wallet.status).toBe('complete');
  }
  await other.stop();
});

it('recreates a wallet although a stranger has registered its members first', async () => {
  const { ann, ben } = await restoreBen(() => undefined);
  const other = await startTestServices();
  const stranger = new Person(other, 'btc', 2);
  await stranger.create(2, 3);
  const { walletId, walletPrivKey } = stranger.client.credentials;
  // The stranger's wallet has room for three, so both fit in. The private halves of their false
  // request keys are thrown away, so nobody can act with them.
  for (const { client } of [ann, ben]) {
    const falseKey = publicKeyOf(newPrivateKey());
    const { xPubKey } = client.credentials;
    await ask((done) =>
      stranger.client._doJoinWallet(walletId!, walletPrivKey!, xPubKey, falseKey, '', {}, done),
    );
  }
  const there = new Client({ baseUrl: baseUrlOf(other) });
  there.fromString(ann.client.toString());
  await ask((done) => there.recreateWallet(done));
  const restored = new Person(other, 'btc', 2, ben.key);
  await restored.open();
  // Ben's key has to lead to the wallet that Ann recreated, not to the one in which the stranger
  // had put him.
  expect(restored.client.credentials.walletId).toBe(there.credentials.walletId);
  await other.stop();
});
