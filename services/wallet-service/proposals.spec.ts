/*
 * Runs payment proposals through a test service, from creation and publication to votes, broadcast
 * or removal, and checks the status or error code at each step. Every test gets a fresh service
 * and a funded wallet, so no proposals or clock changes carry over. The members act on the same
 * wallet, and what one does decides what the next may do, so the order of calls matters.
 */
import { createTestWallet, fund, TestBed, type TestMember } from './testing';

const PAYEE = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu';

let bed: TestBed;
let alice: TestMember;
let bob: TestMember;
let carol: TestMember;
beforeEach(async () => {
  bed = new TestBed();
  // Two of three must sign, so a single rejection isn't final. The wait after vain proposals also
  // needs such a wallet: it is skipped where m is 1 or equals n.
  [alice, bob, carol] = await createTestWallet(bed, { m: 2, n: 3 });
  await fund(alice, 1_000_000n);
});
afterEach(() => bed.stop());

const code = (code: string) => expect.objectContaining({ code }) as Error;

it('needs the signatures of two members, once each', async () => {
  const txp = await alice.propose(PAYEE, 5000n);
  expect(txp).toMatchObject({ status: 'pending', requiredSignatures: 2 });
  await expect(alice.broadcast(txp)).rejects.toEqual(code('TX_NOT_ACCEPTED'));
  // Proposing already recorded her acceptance, so this would be a second vote.
  await expect(alice.sign(txp)).rejects.toEqual(code('VELKER_VOTED'));
  const { signatures } = { signatures: txp.inputs.map(() => 'a'.repeat(128)) };
  await expect(bob.ask('pushSignatures', { id: txp.id, signatures })).rejects.toEqual(
    code('BAD_SIGNATURES'),
  );

  const accepted = await carol.sign(txp);
  expect(accepted).toMatchObject({
    status: 'accepted',
    actions: [
      { type: 'accept', velkerId: alice.id },
      { type: 'accept', velkerId: carol.id },
    ],
  });
  // The status is checked before the votes: bob hasn't voted, yet the second signature has closed
  // the voting.
  await expect(bob.sign(txp)).rejects.toEqual(code('TX_NOT_PENDING'));
  expect(await bob.broadcast(txp)).toMatchObject({ status: 'broadcasted' });
  await expect(alice.broadcast(txp)).rejects.toEqual(code('TX_ALREADY_BROADCASTED'));
  await expect(alice.ask('removeTxProposal', txp)).rejects.toEqual(code('TX_ALREADY_BROADCASTED'));
});

it('is rejected once too few are left to sign it', async () => {
  const txp = await alice.propose(PAYEE, 5000n);
  // With n - m = 1, one rejection is not more than 1, but carol's makes 2 > 1.
  expect(await bob.ask('rejectTxProposal', txp)).toMatchObject({ status: 'pending' });
  expect(await carol.ask('rejectTxProposal', txp)).toMatchObject({ status: 'rejected' });
  expect(await alice.ask('getStatus', {})).toMatchObject({
    pendingTxps: [],
    balance: { lockedAmount: '0' },
  });
});

it('lets nobody keep the others from paying by one proposal after the other', async () => {
  const claimAll = async () => {
    const { amount, inputs, fee } = await alice.ask('getSendMaxInfo', { feeLevel: 'normal' });
    return alice.create({ outputs: [{ toAddress: PAYEE, amount }], inputs, fee });
  };
  // Both ways to fail count: rejected by two, or removed by its creator, whom bob's rejection
  // doesn't hinder. These five reach the limit.
  for (const isRejected of [true, false, true, false, true]) {
    const txp = await alice.publish(await claimAll());
    await expect(bob.propose(PAYEE, 5000n)).rejects.toEqual(code('LOCKED_FUNDS'));
    await bob.ask('rejectTxProposal', txp);
    if (isRejected) await carol.ask('rejectTxProposal', txp);
    else await alice.ask('removeTxProposal', txp);
  }
  const next = await claimAll();
  await expect(alice.publish(next)).rejects.toEqual(code('TX_CANNOT_CREATE'));
  // The clock was ahead until now.
  bed.time -= 3_600_000;
  // An hour back, the five failures lie in the future and aren't counted.
  await alice.ask('removeTxProposal', await alice.publish(next));
  bed.time += 3_600_000;
  await carol.sign(await bob.propose(PAYEE, 5000n));
  // The last failures are now 3600 seconds old, more than the wait of 300, so alice may publish
  // again. Bob's accepted proposal still locks its funds, hence the new ones.
  bed.time += 3_600_000;
  await fund(bob, 1_000_000n);
  await alice.propose(PAYEE, 5000n);
});

it('shows others a proposal from its publication on', async () => {
  const txp = await alice.create({ outputs: [{ toAddress: PAYEE, amount: '5000' }] });
  await expect(bob.ask('getTx', txp)).rejects.toEqual(code('TX_NOT_FOUND'));
  await expect(bob.publish(txp)).rejects.toEqual(code('TX_NOT_FOUND'));
  await expect(
    alice.ask('publishTxProposal', { id: txp.id, signature: 'a'.repeat(128) }),
  ).rejects.toEqual(code('BAD_SIGNATURES'));
  const published = await alice.publish(txp);
  const [seen] = (await bob.ask('getStatus', {})).pendingTxps;
  // Only bob's view has the lock: alice, as creator, could remove it at once.
  expect(seen).toEqual({ ...published, deleteLockTime: published.createdOn + 600 });
});

it('is removed by its creator before others sign, and by anyone after ten minutes', async () => {
  const first = await alice.propose(PAYEE, 5000n);
  await expect(bob.ask('removeTxProposal', first)).rejects.toEqual(code('TX_CANNOT_REMOVE'));
  await alice.ask('removeTxProposal', first);
  await expect(alice.ask('getTx', first)).rejects.toEqual(code('TX_NOT_FOUND'));

  const second = await alice.propose(PAYEE, 5000n);
  await bob.sign(second);
  await expect(alice.ask('removeTxProposal', second)).rejects.toEqual(code('TX_CANNOT_REMOVE'));
  // Exactly the 600 seconds of the lock, in milliseconds: it ends once that second is reached,
  // even for an accepted proposal.
  bed.time += 600_000;
  await carol.ask('removeTxProposal', second);
  expect(await alice.ask('getStatus', {})).toMatchObject({ pendingTxps: [] });
});

it('finds a payment again that reached the chain before the service died', async () => {
  const txp = await alice.propose(PAYEE, 5000n);
  await bob.sign(txp);
  const { rawTx } = bed.service.db.sql('SELECT rawTx FROM proposals').get()!;
  bed.service.stop();
  // Sent past the service, whose row still says 'accepted'. The txid stored with the last
  // signature lets it recognise the payment.
  const txid = bed.chains.of('btc', 'livenet').broadcast(rawTx as string);
  bed.start();
  expect(await alice.ask('getTx', txp)).toMatchObject({ status: 'broadcasted', txid });
  await expect(alice.broadcast(txp)).rejects.toEqual(code('TX_ALREADY_BROADCASTED'));
});
