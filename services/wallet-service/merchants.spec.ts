/*
 * Plays a merchant with an HTTP server on this machine and checks what becomes of a payment
 * proposal when the merchant takes it, refuses it or leaves its fate unknown. A test sets
 * `answer`, proposes a payment to `payProUrl` and broadcasts it; the server then records the
 * request in `asked`, waits for `held` and replies. Afterwards the tests look at the proposal, the
 * balance and whether the proposal can be removed. Time passes by changing `bed.time`, in
 * milliseconds.
 */
import fastify, { type FastifyInstance } from 'fastify';
import { listedHosts } from './post-outside';
import { createTestWallet, fund, TestBed, type TestMember } from './testing';

const PAYEE = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu';

let bed: TestBed;
let payer: TestMember;
let merchant: FastifyInstance;
let payProUrl: string;
/**
 * beforeEach doesn't reset this, so a test has to set it before its first broadcast.
 */
let answer: { status: number; body: unknown };
/**
 * Request bodies in the order of arrival; the length tells how often the merchant was asked.
 */
let asked: unknown[];
/** The merchant answers when it ends. */
let held: Promise<void>;
beforeEach(async () => {
  bed = new TestBed();
  [payer] = await createTestWallet(bed);
  await fund(payer, 1_000_000n);
  merchant = fastify();
  asked = [];
  held = Promise.resolve();
  merchant.post('/invoice', async (request, reply) => {
    asked.push(request.body);
    await held;
    return reply.status(answer.status).send(answer.body);
  });
  // Port 0 lets the system choose a free port, so the address is known only once the server
  // listens.
  payProUrl = (await merchant.listen({ host: '127.0.0.1', port: 0 })) + '/invoice';
  // A loopback address isn't public, so the service would refuse it without this entry. The host
  // includes the port, which makes the entry fit this server only.
  listedHosts.add(new URL(payProUrl).host);
});
afterEach(async () => {
  await merchant.close();
  bed.stop();
});

/**
 * The payer's wallet needs one signature, so what this returns is ready to broadcast. `payProUrl`
 * is read at the call, and a test may change it before.
 */
async function propose() {
  const outputs = [{ toAddress: PAYEE, amount: '5000' }];
  return payer.sign(await payer.publish(await payer.create({ outputs, payProUrl })));
}

it('hands the payment to the merchant, and gives its memo', async () => {
  answer = { status: 200, body: { memo: 'Thank you' } };
  const { id } = await propose();
  const { txp, memo } = await payer.ask('broadcastTxProposal', { id });
  expect(memo).toBe('Thank you');
  // The merchant here only records what it gets, so finding the transaction on the chain shows
  // that the service has broadcast it as well, and in the same form.
  const { raw } = bed.chains.of('btc', 'livenet').transaction(txp.txid!)!;
  expect(asked).toEqual([{ chain: 'BTC', currency: 'BTC', transactions: [raw] }]);
});

/**
 * Expected wherever the merchant may or may not have taken the payment.
 */
const NO_ANSWER = { status: 504, code: 'ERROR', message: 'The merchant gave no answer' };

// A 4xx answer is a refusal; the merchant's message is passed on only if the body is JSON that has
// one. The 20,000 characters exceed the limit of 10,000, so reading stops with an error despite
// the status 200. The redirect has to fail in postOutside, since payMerchant itself would count a
// 302 as a refusal.
it.each([
  [400, { message: 'Sold out' }, { code: 'MERCHANT_REFUSED', message: 'Sold out' }],
  // Not the words of a merchant
  [403, 'admin', { code: 'MERCHANT_REFUSED', message: 'The merchant refused the payment' }],
  [400, { code: 'INVOICE_EXPIRED' }, { code: 'INVOICE_EXPIRED' }],
  [200, 'x'.repeat(20_000), NO_ANSWER],
  [500, { message: 'Try again later' }, NO_ANSWER],
  [502, '<h1>Bad Gateway</h1>', NO_ANSWER],
  [302, '', NO_ANSWER],
])('pays nothing when the merchant answers %i %j', async (status, body, refusal) => {
  answer = { status, body };
  const txp = await propose();
  await expect(payer.broadcast(txp)).rejects.toMatchObject(refusal);
  expect(await payer.ask('getTx', txp)).toMatchObject({ status: 'accepted' });
  expect(await payer.ask('getBalance', {})).toMatchObject({ totalAmount: '1000000' });
  // Only an unknown outcome locks the proposal; after a plain refusal the removal below works at
  // once.
  if (refusal.code === 'ERROR') {
    // They may take it yet.
    await expect(payer.ask('removeTxProposal', txp)).rejects.toMatchObject({
      code: 'TX_CANNOT_REMOVE',
    });
    // Five minutes, after which the lock is over.
    bed.time += 300_000;
  }
  await payer.ask('removeTxProposal', txp);
});

// Two transactions that spend the same coin can't both be confirmed. If the new payment reuses the
// refused inputs, the payer can't pay twice, even if the merchant broadcasts the first one later.
it('spends what a refused payment would, as the merchant may have kept it', async () => {
  answer = { status: 400, body: { message: 'Sold out' } };
  const refused = await propose();
  await expect(payer.broadcast(refused)).rejects.toMatchObject({ message: 'Sold out' });
  await payer.ask('removeTxProposal', refused);
  // On its own it would do, and leave less change.
  await fund(payer, 100_000n);
  answer = { status: 200, body: {} };
  const txp = await propose();
  expect(txp.inputs).toEqual(refused.inputs);
  await payer.broadcast(txp);
});

it('pays no merchant without what a refused payment would spend', async () => {
  answer = { status: 400, body: { message: 'Sold out' } };
  const refused = await propose();
  await expect(payer.broadcast(refused)).rejects.toMatchObject({ message: 'Sold out' });
  await fund(payer, 1_000_000n);
  const outputs = [{ toAddress: PAYEE, amount: '5000' }];
  const early = await payer.create({ outputs, payProUrl });
  // The refused proposal still exists and holds its coin, so this one had to take the other. Once
  // the refused one is removed, publishing fails, because this payment to the merchant doesn't
  // spend what the refused one would.
  expect(early.inputs).not.toEqual(refused.inputs);
  await payer.ask('removeTxProposal', refused);
  const locked = { code: 'LOCKED_FUNDS' };
  await expect(payer.publish(early)).rejects.toMatchObject(locked);

  // A payment without a merchant may take the refused coin. While it waits, the next payment to
  // the merchant can't have that coin and must fail rather than take another.
  const waiting = await payer.publish(await payer.create({ outputs }));
  expect(waiting.inputs).toEqual(refused.inputs);
  await expect(propose()).rejects.toMatchObject(locked);
  // Someone else keeps no payment.
  await payer.ask('removeTxProposal', await payer.publish(await payer.create({ outputs })));
  await payer.ask('removeTxProposal', waiting);
  // Renewing chooses the inputs again, and the refused coin is free by now, so the proposal that
  // failed above can be published.
  const renewed = await payer.publish(await payer.ask('renewTxProposal', early));
  expect(renewed.inputs).toEqual(refused.inputs);
});

it('lets whoever signs last remove what the merchant has refused', async () => {
  answer = { status: 400, body: { message: 'Sold out' } };
  const [creator, last] = await createTestWallet(bed, { m: 2, n: 2 });
  await fund(creator, 1_000_000n);
  const outputs = [{ toAddress: PAYEE, amount: '5000' }];
  const txp = await creator.publish(await creator.create({ outputs, payProUrl }));
  await creator.sign(txp);
  // The second signature completes the payment, so here a member who didn't create the proposal
  // hands it over, and must be able to remove it afterwards.
  await expect(last.broadcast(await last.sign(txp))).rejects.toMatchObject({ message: 'Sold out' });
  await last.ask('removeTxProposal', txp);
});

it('locks a payment no longer if the clock was ahead when it was handed over', async () => {
  answer = { status: 500, body: {} };
  const [creator, last] = await createTestWallet(bed, { m: 2, n: 2 });
  await fund(creator, 1_000_000n);
  // The clock runs eight hours ahead during the hand-over and is set right after it. A lock
  // counted from the wrong time alone would last eight hours and five minutes from then; the test
  // allows five minutes.
  bed.time += 8 * 3_600_000;
  const outputs = [{ toAddress: PAYEE, amount: '5000' }];
  const txp = await creator.publish(await creator.create({ outputs, payProUrl }));
  await creator.sign(txp);
  await expect(last.broadcast(await last.sign(txp))).rejects.toMatchObject(NO_ANSWER);
  bed.time -= 8 * 3_600_000;
  const remove = () => last.ask('removeTxProposal', txp);
  await expect(remove()).rejects.toMatchObject({ code: 'TX_CANNOT_REMOVE' });
  bed.time += 300_000;
  await remove();
});

it('keeps a payment that the merchant may take, though the clock was wrong for a moment', async () => {
  answer = { status: 500, body: {} };
  const txp = await propose();
  await expect(payer.broadcast(txp)).rejects.toMatchObject(NO_ANSWER);
  // The proposal is read while the clock is an hour slow. If that read cut the stored lock to five
  // minutes from the slow time, it would have ended 55 minutes ago once the clock is right again.
  bed.time -= 3_600_000;
  expect(await payer.ask('getTx', txp)).toHaveProperty('deleteLockTime');
  bed.time += 3_600_000;
  const removal = payer.ask('removeTxProposal', txp);
  await expect(removal).rejects.toMatchObject({ code: 'TX_CANNOT_REMOVE' });
});

it('hands a payment over once, and keeps it meanwhile, however many ask', async () => {
  answer = { status: 200, body: { memo: 'Thank you' } };
  let release!: () => void;
  // The promise runs its function at once, so `release` is set before anything uses it. Until it
  // is called, the merchant has the payment but doesn't answer.
  held = new Promise((resolve) => (release = resolve));
  const txp = await propose();
  const broadcasts = [1, 2].map(() => payer.ask('broadcastTxProposal', { id: txp.id }));
  // Waiting for the request makes sure that the removal is tried during the hand-over and not
  // before it.
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  const refusal = { code: 'TX_CANNOT_REMOVE' };
  await expect(payer.ask('removeTxProposal', txp)).rejects.toMatchObject(refusal);
  release();
  const memos = (await Promise.all(broadcasts)).map(({ memo }) => memo);
  expect(memos).toEqual(['Thank you', 'Thank you']);
  // Both callers got the memo, though the merchant was asked once: the second shares the outcome
  // of the first.
  expect(asked).toHaveLength(1);
});

it('asks nobody inside the network who is not listed', async () => {
  answer = { status: 200, body: {} };
  const { host, port } = new URL(payProUrl);
  listedHosts.delete(host);
  for (const name of ['127.0.0.1', 'localhost', '2130706433', '[::ffff:127.0.0.1]', '[::1]']) {
    payProUrl = `http://${name}:${port}/invoice`;
    const txp = await propose();
    await expect(payer.broadcast(txp)).rejects.toMatchObject({
      message: 'The address of the merchant is not public',
    });
    // The payer has one coin, which this proposal would keep from the next round.
    await payer.ask('removeTxProposal', txp);
  }
  expect(asked).toEqual([]);
});
