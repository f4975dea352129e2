/*
 * Checks the payment history and the notes as a member gets them through requests, with a new test
 * bed for each test. Payments go the whole way from creation to broadcast, and blocks are mined by
 * hand, so that the confirmations are known numbers. The tests of notes work with the bed's clock,
 * which counts milliseconds where notes count seconds.
 */
import { createTestWallet, fund, TestBed, type TestMember } from './testing';

const PAYEE = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu';

let bed: TestBed;
let alice: TestMember;
beforeEach(async () => {
  bed = new TestBed();
  [alice] = await createTestWallet(bed);
});
afterEach(() => bed.stop());

const history = (skip = 0, limit = 10) => alice.ask('getTxHistory', { skip, limit });

it('tells what was received, sent and moved, newest first', async () => {
  const address = await fund(alice, 1_000_000n);
  const create = (toAddress: string, message?: string) =>
    alice.create({
      outputs: [{ toAddress, amount: '5000', message }],
      message,
      customData: 'sealed',
    });
  const send = async (txp: ReturnType<typeof create>) =>
    alice.broadcast(await alice.sign(await alice.publish(await txp)));
  const sent = await send(create(PAYEE, 'memo'));
  // Gives the funding its second confirmation and the sent payment its first. The payment to the
  // wallet's own address comes after it and stays at 0.
  bed.chains.of('btc', 'livenet').mine();
  await send(create(address));

  const entries = await history();
  expect(entries).toMatchObject([
    { action: 'moved', amount: '5000', outputs: [{ address, amount: '5000' }], confirmations: 0 },
    {
      action: 'sent',
      txid: sent.txid,
      amount: '5000',
      fees: sent.fee,
      outputs: [{ address: PAYEE, amount: '5000', message: 'memo' }],
      confirmations: 1,
      proposal: {
        message: 'memo',
        customData: 'sealed',
        creatorId: alice.id,
        actions: [{ type: 'accept', velkerId: alice.id }],
      },
    },
    { action: 'received', amount: '1000000', outputs: [{ address }], confirmations: 2 },
  ]);
  // Pages of two over three entries: the first is full, the second has one, and the third lies
  // past the end and must be empty.
  expect([...(await history(0, 2)), ...(await history(2, 2)), ...(await history(4, 2))]).toEqual(
    entries,
  );
});

it('shows a payment as invalid when another one took its funds', async () => {
  await fund(alice, 1_000_000n);
  // Created but not published, so it locks nothing, and the next payment has to spend the same
  // single output.
  const rival = await alice.create({ outputs: [{ toAddress: PAYEE, amount: '900000' }] });
  const { txid } = await alice.broadcast(await alice.propose(PAYEE, 5000n));
  // The rival goes straight into a block without a broadcast. The payment that lost to it gets a
  // height as well, hence its one confirmation below.
  bed.chains.of('btc', 'livenet').mine([await alice.toRaw(rival)]);
  expect(await history()).toMatchObject([
    { action: 'sent', amount: '900000', confirmations: 1 },
    { txid, action: 'invalid', amount: '5000', outputs: [{ address: PAYEE }], confirmations: 1 },
    { action: 'received' },
  ]);
  expect((await alice.ask('getNotifications', { after: '0' })).notifications).toContainEqual(
    expect.objectContaining({ type: 'UpdateTx' }),
  );
});

it('keeps notes for all members, and the emptied ones too', async () => {
  const txid = 'a'.repeat(64);
  expect(await alice.ask('getTxNote', { txid })).toBeNull();
  await alice.ask('editTxNote', { txid, body: 'sealed' });
  // Five seconds ahead of the clock, so the first note is too old for it. After the clock has
  // moved by 5000 ms the emptied note is dated exactly `since`, which shows that `minTs` includes
  // its own second.
  const since = Math.floor(bed.time / 1000) + 5;
  expect(await alice.ask('getTxNotes', { minTs: since })).toEqual([]);
  bed.time += 5000;
  await alice.ask('editTxNote', { txid, body: '' });
  const note = { txid, body: '', editedBy: alice.id, editedOn: since };
  expect(await alice.ask('getTxNotes', { minTs: since })).toEqual([note]);
  expect(await alice.ask('getTxNote', { txid })).toEqual(note);
});

it('takes notes back that it has lost, but none over a newer one', async () => {
  const txid = 'a'.repeat(64);
  const now = Math.floor(bed.time / 1000);
  const tell = (body: string, editedOn?: number) =>
    alice.ask('editTxNote', { txid, body, editedOn });
  // A date in the past is taken over as it is while there is no other note.
  expect(await tell('lost', now - 900)).toMatchObject({ body: 'lost', editedOn: now - 900 });
  // Whoever asks for what is new gets it too.
  expect(await alice.ask('getTxNotes', { minTs: now })).toMatchObject([{ body: 'lost' }]);
  // One second older than the stored note, so that one stands and is given as the answer, without
  // an error.
  expect(await tell('older', now - 901)).toMatchObject({ body: 'lost' });
  // A date in the future is cut back to the present, or it would win over later edits.
  expect(await tell('newer', now + 900)).toMatchObject({ body: 'newer', editedOn: now });
  // Without a date the text replaces the note, though that one already bears the present second.
  expect(await tell('typed')).toMatchObject({ body: 'typed' });
});
