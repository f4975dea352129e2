/*
 * Checks how members leave a wallet, and how one that the service has lost comes back. Each test
 * starts from a wallet with three seats, created by `ann` and joined by `ben`, while `cid` and
 * `dan` stand by for the last seat. What counts is whether the wallet is complete: before that,
 * leaving frees a seat, or ends the wallet if the creator goes; afterwards nobody is lost. The
 * last group restores a complete wallet through a single request, which carries the data of all
 * members.
 */
import { randomBytes } from 'node:crypto';
import { newPrivateKey, publicKeyOf } from '../../wallet-client/signing';
import { TestBed, TestMember } from './testing';

let bed: TestBed;
let ann: TestMember;
let ben: TestMember;
let cid: TestMember;
let dan: TestMember;
let join: (member: TestMember, velker?: object) => Promise<{ status: string }>;

/** Terms of another wallet, with its key. */
function newTerms(n: number): ConstructorParameters<typeof TestMember>[1] & { key: string } {
  const key = newPrivateKey();
  return {
    id: randomBytes(16).toString('hex'),
    name: '',
    coin: 'btc',
    network: 'livenet',
    m: 1,
    n,
    addressType: 'P2SH',
    singleAddress: false,
    pubKey: publicKeyOf(key),
    key,
  };
}

beforeEach(async () => {
  bed = new TestBed();
  const { key, ...terms } = newTerms(3);
  [ann, ben, cid, dan] = [1, 2, 3, 4].map(() => new TestMember(bed, terms, key));
  // `extra` adds fields to what the member sends about itself, such as a proof that it belongs
  // here.
  join = ({ velker }, extra = {}) =>
    bed.ask('joinWallet', { walletId: terms.id, velker: { ...velker, ...extra } });
  await ann.createWallet();
  await join(ben);
});
afterEach(() => bed.stop());

const leave = (member: TestMember) => member.ask('leaveWallet', { walletId: ann.wallet.id });
const idsOf = async (member: TestMember) =>
  (await member.ask('getWallet', {})).velkers.map(({ id }) => id);

it('frees the seat of a member that leaves, and tells the others', async () => {
  // Remembers the latest news so far, so that the next question brings just what leaving has
  // caused.
  const { last } = await ann.ask('getNotifications', {});
  // Null says that the member is out. Where it has to stay, the answer is the complete wallet
  // instead.
  expect(await leave(ben)).toBeNull();
  await expect(leave(ben)).rejects.toMatchObject({ code: 'NOT_AUTHORIZED' });
  const { notifications } = await ann.ask('getNotifications', { after: last });
  expect(notifications).toMatchObject([{ type: 'VelkerLeft', creatorId: ben.id }]);
  await join(cid);
  expect(await join(dan)).toMatchObject({ status: 'complete' });
  // Members are listed in the order they joined, with the freed seat closed up.
  expect(await idsOf(ann)).toEqual([ann.id, cid.id, dan.id]);
});

it('takes no late request to join from a member that has left', async () => {
  await leave(ben);
  // The data are the same as in the first request, so this can't be told from one that was delayed
  // on its way. The `handedKey` below sets a new request apart.
  await expect(join(ben)).rejects.toMatchObject({ code: 'VELKER_REGISTERED' });
  expect(await idsOf(ann)).toEqual([ann.id]);
  // The others know its keys from another wallet.
  await join(ben, { handedKey: 'sealed' });
  expect(await idsOf(ann)).toEqual([ann.id, ben.id]);
});

it('loses nobody of a complete wallet', async () => {
  await join(cid);
  for (const member of [ann, ben, cid]) {
    // Leaving is answered without an error but changes nothing, so all three can try in turn.
    const wallet = await leave(member);
    expect(wallet).toMatchObject({ status: 'complete' });
    expect(wallet!.velkers).toHaveLength(3);
  }
});

it.each([
  ['a member', () => ben],
  ['the creator', () => ann],
])('decides in one step who is first when %s leaves and the last ones join', async (_, who) => {
  for (const order of [0, 1, 2]) {
    // With two seats taken, a single join completes the wallet. If one comes first, leaving is too
    // late and returns the wallet. If leaving comes first, `cid` and `dan` fill the seats beside
    // `ann`, or find the wallet ended when it was she who left.
    const requests = [() => join(cid), () => join(dan)];
    // Puts the leaving before, between or after the two joins, for 0, 1 and 2.
    requests.splice(order, 0, () => leave(who()) as never);
    // All are sent without waiting for each other. One join may well be refused, which must not
    // hide the other answers.
    const answers = await Promise.allSettled(requests.map((request) => request()));
    const leaving = answers[order] as PromiseFulfilledResult<{ status: string } | null>;
    const others = [ann, ben, cid, dan].filter((member) => member !== who());
    // Someone without a seat gets an error, which `String` turns into a text that equals neither
    // status looked for below.
    const statuses = await Promise.all(
      others.map((member) => member.ask('getWallet', {}).then(({ status }) => status, String)),
    );
    if (leaving.value) expect(leaving.value.status).toBe('complete');
    // The wallet lives on if it was complete before the leaving, or if the one who left wasn't its
    // creator.
    const isKept = !!leaving.value || who() === ben;
    expect(statuses.includes('complete')).toBe(isKept);
    expect(statuses.includes('ended')).toBe(!isKept);
    // The next round uses the same members and wallet id, so it needs an empty service and the
    // first two seats filled again.
    bed.forgetAll();
    await ann.createWallet();
    await join(ben);
  }
});

describe('when the creator leaves', () => {
  beforeEach(async () => {
    await leave(ann);
  });

  it('ends the wallet, for late requests too', async () => {
    const { id: walletId } = ann.wallet;
    const unknown = { code: 'WALLET_NOT_FOUND' };
    await expect(bed.ask('getInvitation', { walletId })).rejects.toMatchObject(unknown);
    await expect(join(cid)).rejects.toMatchObject(unknown);
    // For joining, the wallet is gone, yet its id stays taken, even for the one who created it.
    await expect(ann.createWallet()).rejects.toMatchObject({ code: 'WALLET_ALREADY_EXISTS' });
  });

  it('tells the others, and leaves them free to go elsewhere', async () => {
    // Who remains can still read the wallet and learns from the status that it has ended; the
    // creator is no longer listed.
    expect(await ben.ask('getWallet', {})).toMatchObject({
      status: 'ended',
      velkers: [{ id: ben.id }],
    });
    const velkers = [{ id: ben.id, signature: ben.signText('find') }];
    // The search by signature passes over the ended wallet, though `ben` is still in it.
    expect(await bed.ask('findVelkers', { text: 'find', velkers })).toEqual([]);
    const { key, ...terms } = newTerms(2);
    // Creating another wallet works without leaving the ended one first.
    expect(await ben.in(terms, key).createWallet()).toMatchObject({ id: terms.id });
  });
});

describe('a wallet that was complete before the service lost it', () => {
  // `cid` asks on behalf of all and counts as the creator; the others are given in the order they
  // shall be listed.
  const recreate = (...others: TestMember[]) => {
    const { velker, wallet } = cid;
    const termsSignature = '0'.repeat(128);
    const velkers = others.map((member) => member.velker);
    return bed.ask('createWallet', { ...wallet, termsSignature, velker, others: velkers });
  };

  const newsOf = async (member: TestMember) =>
    (await member.ask('getNotifications', { after: '0' })).notifications.map(({ type }) => type);

  it('comes back with all members or not at all', async () => {
    bed.forgetAll();
    // Has the right terms, but not the key that their `pubKey` belongs to.
    const stranger = new TestMember(bed, ann.wallet, newPrivateKey());
    await expect(recreate(ann, stranger)).rejects.toMatchObject({ code: 'VELKER_DATA_MISMATCH' });
    // One member that doesn't fit spoils the whole request: `ann`, whose data were right, has no
    // seat either.
    await expect(ann.ask('getWallet', {})).rejects.toMatchObject({ code: 'NOT_AUTHORIZED' });
    expect(await recreate(ann, ben)).toMatchObject({ status: 'complete' });
    expect(await leave(ann)).toMatchObject({ status: 'complete' });
    // Neither the return of the wallet nor the attempt to leave it is told as news.
    expect(await newsOf(ann)).toEqual(['NewBlock']);
  });

  it('comes back although a member is in another one by now, which may return later', async () => {
    bed.forgetAll();
    const { key, ...terms } = newTerms(2);
    await ben.in(terms, key).createWallet();
    expect(await recreate(ann, ben)).toMatchObject({ status: 'complete' });
    expect(await ann.ask('getWallet', {})).toMatchObject({ status: 'complete' });
    // The restored wallet has a seat for `ben`, but his own requests still lead to the one he is
    // in now.
    expect(await ben.ask('getWallet', {})).toMatchObject({ id: terms.id });
    // Even with the proof he can't take his seat while he belongs to another wallet.
    await expect(join(ben, ben.provenVelker)).rejects.toMatchObject({ code: 'VELKER_IN_WALLET' });
    // Its seat is stored under this id, and everyone knows the key.
    const stranger = Object.assign(
      new TestMember(bed, ann.wallet, newPrivateKey(), undefined, '0'.repeat(63) + '1'),
      { id: `${ben.id} ${ann.wallet.id}` },
    );
    await expect(stranger.ask('getWallet', {})).rejects.toMatchObject({ code: 'NOT_AUTHORIZED' });

    // Once he is out of the other wallet, the same request as before succeeds.
    await ben.ask('leaveWallet', { walletId: terms.id });
    await join(ben, ben.provenVelker);
    // Sorted, as this is about who is in the wallet and not about the order.
    expect((await idsOf(ben)).toSorted()).toEqual([ann.id, ben.id, cid.id].toSorted());
    expect(await newsOf(ann)).toEqual(['NewBlock']);
  });

  it('wins over what is left of it, which someone has taken for incomplete', async () => {
    await leave(ben);
    // The creator goes last, which ends the wallet but leaves its id taken.
    await leave(ann);
    // One other member is too few for three seats, and naming the same one twice doesn't fill
    // them, so the remains stay as they are.
    for (const others of [[ann], [ann, ann]]) {
      await expect(recreate(...others)).rejects.toMatchObject({ code: 'WALLET_ALREADY_EXISTS' });
    }
    expect(await recreate(ann, ben)).toMatchObject({ status: 'complete' });
    // The order is that of the new request, with `cid` first, and not that of the wallet it
    // replaces.
    expect(await idsOf(ann)).toEqual([cid.id, ann.id, ben.id]);
  });
});
