/*
 * Checks whom the wallet service answers and whom it refuses, from single signed requests to
 * joining, lost accounts, searches and malformed input. Each test gets a new TestBed, whose clock
 * is moved by hand, and a wallet in which alice and bob must both sign. A member's ask sends a
 * request in its name, while headersFor only makes the signed headers, so that a test can send
 * them twice, late or with something else through bed.ask.
 */
import { randomBytes } from 'node:crypto';
import { newPrivateKey, publicKeyOf } from '../../wallet-client/signing';
import { RequestGate } from './request-signatures';
import { createTestWallet, fund, TestBed, TestMember } from './testing';

let bed: TestBed;
let alice: TestMember;
let bob: TestMember;
beforeEach(async () => {
  bed = new TestBed();
  [alice, bob] = await createTestWallet(bed, { m: 2, n: 2 });
});
afterEach(() => bed.stop());

/**
 * Shared by the forged requests below, which must get one and the same answer, so that it doesn't
 * reveal which check they failed.
 */
const refused = { status: 401, code: 'NOT_AUTHORIZED' };

it('answers a signed request once, and has it signed anew if it comes again', async () => {
  const headers = alice.headersFor('getStatus', {});
  expect(await bed.ask('getStatus', {}, headers)).toMatchObject({
    wallet: { id: alice.wallet.id },
  });
  // The code is that of a wrong time and not of a wrong signature: the member is genuine and only
  // has to sign anew.
  await expect(bed.ask('getStatus', {}, headers)).rejects.toMatchObject({ code: 'CLOCK' });
});

it('gives nothing to a request that the member did not sign', async () => {
  // These headers are good for one operation, body, id and member. The forged requests reuse them
  // with something changed, and each refusal shows that the signature covers it.
  const headers = alice.headersFor('getTxNote', { txid: 'a'.repeat(64) });
  const stranger = new TestMember(bed, alice.wallet, newPrivateKey());
  const id = randomBytes(16).toString('hex');
  const forged: [string, Promise<unknown>][] = [
    ['unsigned', bed.ask('getTxNote', { txid: 'a'.repeat(64) })],
    ['another body', bed.ask('getTxNote', { txid: 'b'.repeat(64) }, headers)],
    ['another operation', bed.ask('getStatus', {}, headers)],
    [
      'another id',
      bed.ask('getTxNote', { txid: 'a'.repeat(64) }, { ...headers, 'x-request-id': id }),
    ],
    [
      'another member',
      bed.ask('getTxNote', { txid: 'a'.repeat(64) }, { ...headers, 'x-velker-id': bob.id }),
    ],
    ['a stranger', stranger.ask('getStatus', {})],
  ];
  for (const [name, answer] of forged) {
    await expect(answer, name).rejects.toEqual(
      expect.objectContaining({ ...refused, message: 'Not authorized' }),
    );
  }
});

// The limit is five minutes either way, or 300,000 ms. The table goes one millisecond beyond it,
// to 300,001.
it.each([
  ['late', -5 * 60_000 - 1],
  ['early', 5 * 60_000 + 1],
])('tells the time to a member whose request is too %s', async (_name, difference) => {
  const now = bed.time;
  // The clock is moved only while the request is signed and is back before it is sent, which gives
  // a member whose own clock is wrong. The answer names the time of the service, so the member can
  // correct itself.
  bed.time += difference;
  const headers = alice.headersFor('getStatus', {});
  bed.time = now;
  await expect(bed.ask('getStatus', {}, headers)).rejects.toMatchObject({
    status: 401,
    code: 'CLOCK',
    time: now,
  });
});

it('takes no request again that was signed before a restart', async () => {
  const headers = alice.headersFor('getStatus', {});
  await bed.ask('getStatus', {}, headers);
  // The restart loses the list of requests already taken, so the service has to refuse whatever
  // was signed before it started. The one millisecond puts the signature clearly before that
  // moment.
  bed.time += 1;
  bed.restart();
  await expect(bed.ask('getStatus', {}, headers)).rejects.toMatchObject({ code: 'CLOCK' });
});

it('goes by its clock when that is set back, and takes no request again', async () => {
  const headers = alice.headersFor('getStatus', {});
  await bed.ask('getStatus', {}, headers);
  // After an hour back, requests signed by the new time must pass. Once the clock returns, the
  // first request is in time again, and only the memory of it can have it refused. It must
  // therefore not be forgotten while the clock is behind.
  bed.time -= 3_600_000;
  await alice.ask('getStatus', {});
  await alice.ask('getStatus', {});
  bed.time += 3_600_000;
  await expect(bed.ask('getStatus', {}, headers)).rejects.toMatchObject({ code: 'CLOCK' });
});

it('forgets old requests also after the clock was set back', () => {
  const gate = new RequestGate(bed.service);
  const ask = () =>
    gate.memberOf('getStatus', alice.headersFor('getStatus', {}), Buffer.from('{}'));
  ask();
  bed.time -= 3_600_000;
  // Each step is a second longer than the five minutes, so every request in the loop has expired
  // when the next one comes. The first was signed an hour ahead of the loop, which covers only
  // about 25 minutes, so it stays: of six requests, two are kept.
  for (let i = 0; i < 5; i++) {
    ask();
    bed.time += 301_000;
  }
  // The one that comes too early, and the last.
  expect(gate['taken'].size).toBe(2);
});

it('keeps a member from the proposals of other wallets', async () => {
  const [carol] = await createTestWallet(bed);
  await carol.ask('createAddress', {});
  await expect(carol.ask('getTx', { id: 'x' })).rejects.toMatchObject({ code: 'TX_NOT_FOUND' });
});

describe('joining', () => {
  const walletKey = newPrivateKey();
  // Both tests below create a wallet with this id, which works because each has a new bed.
  const terms = {
    id: randomBytes(16).toString('hex'),
    name: '',
    coin: 'btc' as const,
    network: 'livenet' as const,
    m: 1,
    n: 2,
    addressType: 'P2SH' as const,
    singleAddress: false,
    pubKey: publicKeyOf(walletKey),
  };

  it('takes only those whom the wallet key signed, once, and up to n', async () => {
    // All three are signed with the wallet key, so what happens to them depends on the state of
    // the wallet alone.
    const [first, second, third] = [1, 2, 3].map(() => new TestMember(bed, terms, walletKey));
    const join = ({ velker }: TestMember) => bed.ask('joinWallet', { walletId: terms.id, velker });
    await expect(join(first)).rejects.toMatchObject({ code: 'WALLET_NOT_FOUND' });
    await first.createWallet();
    await expect(join(first)).rejects.toMatchObject({ code: 'VELKER_IN_WALLET' });
    // Alice is a genuine member elsewhere, but her entry is signed with the key of another wallet.
    await expect(join(alice)).rejects.toMatchObject({ code: 'VELKER_DATA_MISMATCH' });
    const stranger = new TestMember(bed, terms, newPrivateKey());
    await expect(join(stranger)).rejects.toMatchObject({ code: 'VELKER_DATA_MISMATCH' });
    // What they agreed to is signed as well.
    const deceived = new TestMember(bed, { ...terms, m: 2 }, walletKey);
    await expect(join(deceived)).rejects.toMatchObject({ code: 'VELKER_DATA_MISMATCH' });

    // The wallet is for two and is complete now, which shows that the refused attempts took no
    // seat. The third is properly signed and fails only because none is left.
    expect(await join(second)).toMatchObject({ status: 'complete' });
    await expect(join(third)).rejects.toMatchObject({ code: 'WALLET_FULL' });
    await expect(first.createWallet()).rejects.toMatchObject({ code: 'WALLET_ALREADY_EXISTS' });
  });

  it('refuses a key that is in a wallet of the same coin already', async () => {
    const member = new TestMember(bed, terms, walletKey);
    await member.createWallet();
    const second = { ...terms, id: randomBytes(16).toString('hex') };
    // The same member with its own keys, moved to a wallet with another id. The account counts
    // once for each coin, so btc is refused here and nvx is accepted below.
    const again = member.in(second, walletKey);
    await expect(again.createWallet()).rejects.toMatchObject({ code: 'VELKER_REGISTERED' });
    const nvx = { ...second, coin: 'nvx' as const };
    const inNvx = member.in(nvx, walletKey);
    expect(await inNvx.createWallet()).toMatchObject({
      coin: 'nvx',
    });
  });
});

describe('an account that someone else has registered with a false key', () => {
  // A function, because alice is only set before each test, and because each call must give an id
  // of its own.
  const termsOf = (walletKey: string, n: number) => ({
    ...alice.wallet,
    ...{ id: randomBytes(16).toString('hex'), n, addressType: 'P2SH' as const },
    pubKey: publicKeyOf(walletKey),
  });
  const [mallorysKey, sharedKey] = [newPrivateKey(), newPrivateKey()];

  it('goes to its owner, who joins another wallet', async () => {
    const [mallorys, shared] = [termsOf(mallorysKey, 2), termsOf(sharedKey, 2)];
    const owner = new TestMember(bed, shared, sharedKey);
    // Carries the owner's id but signs with a different key. Once it is registered, the service
    // takes its requests for the owner's, as the subscription below shows.
    const forged = owner.forge(mallorys, mallorysKey);
    const mallory = new TestMember(bed, mallorys, mallorysKey);
    await mallory.createWallet();
    await bed.ask('joinWallet', { walletId: mallorys.id, velker: forged.velker });
    await forged.ask('pushNotificationsSubscribe', { token: 'mallorys', platform: 'ios' });

    // Without a proof the id simply counts as taken, and the owner can't be told from anyone else
    // who claims it.
    await expect(owner.createWallet()).rejects.toMatchObject({ code: 'VELKER_REGISTERED' });
    // A proof for another key is none.
    const stolen = { ...forged.velker, proof: owner.provenVelker.proof };
    await expect(owner.createWallet(stolen)).rejects.toMatchObject({
      code: 'VELKER_DATA_MISMATCH',
    });
    // With its proof the owner gets the account, and with it the new wallet. The forged key loses
    // access at the same moment.
    await owner.createWallet(owner.provenVelker);
    expect(await owner.ask('getWallet', {})).toMatchObject({ id: shared.id });
    await expect(forged.ask('getWallet', {})).rejects.toMatchObject({ code: 'NOT_AUTHORIZED' });
    // Others who were lured into that wallet can still use it.
    expect(await mallory.ask('getWallet', {})).toMatchObject({
      status: 'complete',
      velkers: [{ id: mallory.id }, { id: owner.id }],
    });
    await expect(owner.in(mallorys, mallorysKey).createWallet()).rejects.toMatchObject({
      code: 'WALLET_ALREADY_EXISTS',
    });
  });

  it('goes to its owner in the wallet that both are in', async () => {
    const shared = termsOf(sharedKey, 2);
    const owner = new TestMember(bed, shared, sharedKey);
    const mallory = new TestMember(bed, shared, sharedKey);
    await mallory.createWallet();
    const forged = owner.forge(shared, sharedKey);
    const { velker } = forged;
    await bed.ask('joinWallet', { walletId: shared.id, velker });
    const toAddress = await fund(mallory, 1_000_000n);
    // The proposal reserves funds under the false key. It has to be gone, with nothing locked any
    // more, once the owner has taken the seat.
    await forged.publish(await forged.create({ outputs: [{ toAddress, amount: '5000' }] }));
    await bed.ask('joinWallet', { walletId: shared.id, velker: owner.provenVelker });
    // The owner replaces the forged entry in its seat, so there are still two members and not
    // three.
    expect((await owner.ask('getWallet', {})).velkers).toHaveLength(2);
    // Clients would refuse the whole status for a proposal that its creator's key didn't sign.
    expect(await mallory.ask('getStatus', {})).toMatchObject({
      pendingTxps: [],
      balance: { lockedAmount: '0' },
    });
    // Nobody takes it from there again.
    const again = { walletId: shared.id, velker: owner.provenVelker };
    await expect(bed.ask('joinWallet', again)).rejects.toMatchObject({ code: 'VELKER_IN_WALLET' });
    await expect(bed.ask('joinWallet', { ...again, velker })).rejects.toMatchObject({
      code: 'VELKER_IN_WALLET',
    });
  });
});

it('answers others while it looks for many members', async () => {
  const text = 'find';
  const members = await Promise.all(Array.from({ length: 60 }, () => createTestWallet(bed)));
  const velkers = members.map(([member]) => ({ id: member.id, signature: member.signText(text) }));
  const order: string[] = [];
  // The list is sent twice over, 120 entries in all, and the answer holds 60: a member named
  // repeatedly is returned once.
  const search = bed.ask('findVelkers', { text, velkers: [...velkers, ...velkers] });
  void search.then(() => order.push('search'));
  // This request is sent after the search but must be finished first. That works only if the
  // search pauses between its checks and lets others have their turn.
  await bed.ask('getInvitation', { walletId: alice.wallet.id }).then(() => order.push('other'));
  expect(await search).toHaveLength(60);
  expect(order).toEqual(['other', 'search']);
});

it('keeps what a member left for itself from the others', async () => {
  const walletKey = newPrivateKey();
  const terms = {
    ...alice.wallet,
    id: randomBytes(16).toString('hex'),
    pubKey: publicKeyOf(walletKey),
  };
  const [first, second] = [1, 2].map(() => new TestMember(bed, terms, walletKey));
  await first.createWallet({ ...first.velker, personal: 'sealed' });
  await bed.ask('joinWallet', { walletId: terms.id, velker: second.velker });
  const seenBy = async (member: TestMember) =>
    (await member.ask('getWallet', {})).velkers.map(({ personal }) => personal);
  // Each sees its own text and nothing of the other's. The second gets undefined for the first
  // member too, so it doesn't even learn that something was left there.
  expect(await seenBy(first)).toEqual(['sealed', undefined]);
  expect(await seenBy(second)).toEqual([undefined, undefined]);
});

it('finds members by their signatures only', async () => {
  const text = 'find';
  // Both entries carry alice's signature. The one with bob's id must find nothing, or anybody
  // could ask whether a member exists by its id.
  const velkers = [alice, bob].map((member) => ({
    id: member.id,
    signature: alice.signText(text),
  }));
  expect(await bed.ask('findVelkers', { text, velkers })).toEqual([{ id: alice.id, n: 2 }]);
});

it.each([
  ['no JSON', 'getInvitation', '{'],
  ['no record', 'getInvitation', '[]'],
  ['a missing field', 'getInvitation', '{}'],
  ['a foreign type', 'getInvitation', '{"walletId":{"a":1}}'],
  ['an inherited field', 'getInvitation', '{"__proto__":{"walletId":"0123456789abcdef"}}'],
  ['a text that is too long', 'getInvitation', `{"walletId":"${'a'.repeat(65)}"}`],
  ['an unknown coin', 'getFeeLevels', '{"coin":"xyz","network":"livenet"}'],
])('refuses %s', async (_name, operation, body) => {
  const answer = await bed.post(operation, body);
  expect(answer).toMatchObject({ statusCode: 400 });
  expect(answer.json()).toMatchObject({ code: 'BAD_RESPONSE_CODE' });
});

it('answers browsers of other origins, in refusals too', async () => {
  const preflight = await bed.post('getStatus', undefined, 'OPTIONS', {
    'access-control-request-headers': 'x-signature',
  });
  expect(preflight.statusCode).toBe(204);
  expect(preflight.headers).toMatchObject({
    'access-control-allow-origin': '*',
    'access-control-allow-headers': 'x-signature',
  });
  // Without this header a browser would withhold the refusal from the page, which would see a
  // failed connection instead of the error code.
  for (const operation of ['getStatus', 'unknown']) {
    const { headers } = await bed.post(operation, '{}');
    expect(headers).toMatchObject({ 'access-control-allow-origin': '*' });
  }
});
