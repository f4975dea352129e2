import fastify, { type FastifyInstance } from 'fastify';
import { createTestWallet, fund, TestBed, type TestMember } from './testing';

const PAYEE = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu';

let bed: TestBed;
let payer: TestMember;
let merchant: FastifyInstance;
let payProUrl: string;
let answer: { status: number; body: unknown };
let asked: unknown;
beforeEach(async () => {
  bed = new TestBed();
  [payer] = await createTestWallet(bed);
  await fund(payer, 1_000_000n);
  merchant = fastify();
  merchant.post('/invoice', (request, reply) => {
    asked = request.body;
    return reply.status(answer.status).send(answer.body);
  });
  payProUrl = (await merchant.listen({ host: '127.0.0.1', port: 0 })) + '/invoice';
});
afterEach(async () => {
  await merchant.close();
  bed.stop();
});

async function propose() {
  const outputs = [{ toAddress: PAYEE, amount: '5000' }];
  return payer.sign(await payer.publish(await payer.create({ outputs, payProUrl })));
}

it('hands the payment to the merchant, and gives its memo', async () => {
  answer = { status: 200, body: { memo: 'Thank you' } };
  const { id } = await propose();
  const { txp, memo } = await payer.ask('broadcastTxProposal', { id });
  expect(memo).toBe('Thank you');
  const { raw } = bed.chains.of('btc', 'livenet').transaction(txp.txid!)!;
  expect(asked).toEqual({ chain: 'BTC', currency: 'BTC', transactions: [raw] });
});

it.each([
  [400, { message: 'Sold out' }, { code: 'MERCHANT_REFUSED', message: 'Sold out' }],
  [400, 'Sold out', { code: 'MERCHANT_REFUSED', message: 'Sold out' }],
  [400, { code: 'INVOICE_EXPIRED' }, { code: 'INVOICE_EXPIRED' }],
  [200, 'x'.repeat(20_000), { code: 'ERROR', message: 'The merchant gave no answer' }],
  [502, '<h1>Bad Gateway</h1>', { code: 'ERROR', message: 'The merchant gave no answer' }],
  [302, '', { code: 'ERROR', message: 'The merchant gave no answer' }],
])('pays nothing when the merchant answers %i %j', async (status, body, refusal) => {
  answer = { status, body };
  const txp = await propose();
  await expect(payer.broadcast(txp)).rejects.toMatchObject(refusal);
  expect(await payer.ask('getTx', txp)).toMatchObject({ status: 'accepted' });
  expect(await payer.ask('getBalance', {})).toMatchObject({ totalAmount: '1000000' });
  await payer.ask('removeTxProposal', txp);
});
