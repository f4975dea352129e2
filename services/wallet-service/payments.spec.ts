/*
 * Tests payments from proposal to broadcast against simulated chains, first for bitcoin, then for
 * eth. Each test gets a fresh bed and a funded wallet, and drives the service through a test
 * member that creates, publishes, signs and broadcasts. Many tests stop halfway or repeat a step,
 * to pin down which error code the service gives and what state it leaves behind.
 */
import { proposalText } from '../../wallet-client/transactions/proposal';
import { SAFE, SALE } from '../chains/contracts';
import { createTestWallet, fund, TestBed, type TestMember } from './testing';

const BITCOIN = 100_000_000n;
const PAYEE = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu';
const ETH_PAYEE = '0x9858EfFD232B4033E47d90003D41EC34EcaEda94';
const ETHER = 10n ** 18n;

let bed: TestBed;
let payer: TestMember;
beforeEach(async () => {
  bed = new TestBed();
  [payer] = await createTestWallet(bed);
});
afterEach(() => bed.stop());

const to = (toAddress: string, amount: bigint) => ({ toAddress, amount: String(amount) });

// The outputs add up to 3600. The fee is charged on top of them, so the wallet keeps 100000000 -
// 3600 - fee, all of it on the first change address.
it('pays several recipients in full, with the fee on top and the change back', async () => {
  await fund(payer, BITCOIN);
  const outputs = [
    to(PAYEE, 1000n),
    to(PAYEE, 2000n),
    to('3CWFddi6m4ndiGyKqzYvsFYagqDLPVMTzC', 600n),
  ];
  const txp = await payer.sign(await payer.publish(await payer.create({ outputs })));
  expect(txp).toMatchObject({ status: 'accepted', amount: '3600', outputs });
  const sent = await payer.broadcast(txp);
  const left = String(BITCOIN - 3600n - BigInt(txp.fee));
  const balance = await payer.ask('getBalance', {});
  expect(balance).toMatchObject({ totalAmount: left, availableAmount: left, lockedAmount: '0' });
  expect(balance.byAddress).toMatchObject([{ path: 'm/1/0', amount: left }]);
  const chain = bed.chains.of('btc', 'livenet');
  const paid = chain.transaction(sent.txid!)!.outputs.filter(({ address }) => address === PAYEE);
  expect(paid.map(({ amount }) => amount)).toEqual([1000n, 2000n]);
});

// The last three rows depend on the setup in the body: two coins of 1 BTC, one of them locked by a
// proposal. 2 BTC + 1 exceeds the total, 2 BTC equals it but leaves no fee, and 1 BTC plus its fee
// could be paid only with the locked coin.
it.each([
  [
    'an address of another network',
    'mkpZhYtJu2r87Js3pDiWJDmPte2NRZ8bJV',
    1000n,
    'INCORRECT_ADDRESS_NETWORK',
  ],
  ['no address', '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggx', 1000n, 'INVALID_ADDRESS'],
  ['dust', PAYEE, 545n, 'DUST_AMOUNT'],
  ['more than there is', PAYEE, 2n * BITCOIN + 1n, 'INSUFFICIENT_FUNDS'],
  ['all without the fee', PAYEE, 2n * BITCOIN, 'INSUFFICIENT_FUNDS_FOR_FEE'],
  ['what another proposal holds', PAYEE, BITCOIN, 'LOCKED_FUNDS'],
])('refuses to pay %s', async (_name, address, amount, code) => {
  await fund(payer, BITCOIN);
  await fund(payer, BITCOIN);
  await payer.propose(PAYEE, 5000n);
  await expect(payer.create({ outputs: [to(address, amount)] })).rejects.toMatchObject({ code });
});

// 900 per 1000 bytes is 0.9 a byte, below the least of 1 a byte that planBitcoin demands.
it('refuses a fee that the network would not take', async () => {
  await fund(payer, BITCOIN);
  await expect(
    payer.create({ outputs: [to(PAYEE, 1000n)], feePerKb: '900' }),
  ).rejects.toMatchObject({ code: 'FEE_TOO_LOW' });
});

it('spends unconfirmed funds last, and not at all when told so', async () => {
  await fund(payer, BITCOIN);
  await fund(payer, BITCOIN, false);
  const create = (amount: bigint, excludeUnconfirmedUtxos = false) =>
    payer.create({ outputs: [to(PAYEE, amount)], excludeUnconfirmedUtxos, dryRun: true });
  // The confirmed coin covers 1000 and the fee alone, so the unconfirmed one stays untouched.
  expect(await create(1000n)).toMatchObject({ hasUnconfirmedInputs: false });
  // The confirmed coin equals the amount but can't pay the fee as well, so the second coin has to
  // join.
  expect(await create(BITCOIN)).toMatchObject({ hasUnconfirmedInputs: true });
  // Not INSUFFICIENT_FUNDS_FOR_FEE, though only the fee is lacking: this code tells the app that
  // unconfirmed funds would help.
  await expect(create(BITCOIN, true)).rejects.toMatchObject({
    code: 'INSUFFICIENT_FUNDS',
    message: 'Insufficient funds',
  });
});

it('leaves nothing behind after a dry run, and forgets what was never published', async () => {
  await fund(payer, BITCOIN);
  const outputs = [to(PAYEE, 1000n)];
  const trial = await payer.create({ outputs, dryRun: true });
  await expect(payer.ask('getTx', trial)).rejects.toMatchObject({
    code: 'TX_NOT_FOUND',
    message: 'Transaction proposal not found',
  });
  // Stored this time, but an unpublished proposal neither shows as pending nor locks funds.
  const txp = await payer.create({ outputs });
  expect(await payer.ask('getStatus', {})).toMatchObject({
    pendingTxps: [],
    balance: { lockedAmount: '0' },
  });
  // Moves the clock on until the unpublished proposal has lapsed.
  bed.time += 901_000;
  await expect(payer.publish(txp)).rejects.toMatchObject({ code: 'TX_NOT_FOUND' });
});

it('publishes no second proposal on the same funds', async () => {
  await fund(payer, BITCOIN);
  const outputs = [to(PAYEE, 1000n)];
  // Both can be created on the one coin, since only publishing locks it.
  const [first, second] = [await payer.create({ outputs }), await payer.create({ outputs })];
  const published = await payer.publish(first);
  // Publishing is repeatable: a client that missed the answer may ask again and gets the same
  // proposal.
  expect(await payer.publish(first), 'asked again').toEqual(published);
  await expect(payer.publish(second)).rejects.toMatchObject({ code: 'LOCKED_FUNDS' });
  // The whole coin is locked, not just the 1000 that is paid, because an input can't be spent in
  // part.
  expect(await payer.ask('getBalance', {})).toMatchObject({
    lockedAmount: String(BITCOIN),
    availableAmount: '0',
  });
  await payer.broadcast(await payer.sign(published));
  // Once the first is broadcast, the coin is spent and no longer locked, so the code changes.
  await expect(payer.publish(second)).rejects.toMatchObject({ code: 'INSUFFICIENT_FUNDS' });
});

describe('send max', () => {
  it('empties the wallet, but for what costs more than it holds', async () => {
    await fund(payer, BITCOIN);
    await fund(payer, BITCOIN);
    await fund(payer, 1000n);
    const facts = await payer.ask('getSendMaxInfo', { feePerKb: '10000' });
    // At 10 satoshis a byte, an input of more than 100 bytes costs more than the 1000 it would
    // bring, so that coin is left out.
    expect(facts).toMatchObject({ utxosBelowFee: 1, amountBelowFee: '1000', utxosAboveMaxSize: 0 });
    expect(BigInt(facts.amount) + BigInt(facts.fee)).toBe(2n * BITCOIN);

    const { amount, fee, inputs } = facts;
    const outputs = [{ toAddress: PAYEE, amount }];
    // Amount, inputs and fee go back exactly as given. Amount and fee use up the inputs, so no
    // change output appears.
    const txp = await payer.create({ outputs, inputs, fee });
    expect(txp).toMatchObject({ amount, fee });
    expect(txp).not.toHaveProperty('change');
    await payer.broadcast(await payer.sign(await payer.publish(txp)));
    expect(await payer.ask('getBalance', {})).toMatchObject({ totalAmount: '1000' });
  });

  // The fee was worked out for emptying the wallet, but stays as given when only 5000 is paid.
  // What remains of the coin comes back as change.
  it('charges the given fee when less is paid', async () => {
    await fund(payer, BITCOIN);
    const { fee, inputs } = await payer.ask('getSendMaxInfo', { feePerKb: '10000' });
    const txp = await payer.create({ outputs: [to(PAYEE, 5000n)], inputs, fee });
    const change = String(BITCOIN - 5000n - BigInt(fee));
    expect(txp).toMatchObject({ fee, change: { amount: change } });
  });

  // A wallet that can't even pay the fee gets an answer with amount 0, not an error.
  it('gives 0 where the fee takes all', async () => {
    await fund(payer, 1000n);
    expect(await payer.ask('getSendMaxInfo', { feePerKb: '10000' })).toMatchObject({ amount: '0' });
  });
});

describe('eth', () => {
  // Runs after the outer setup and replaces its bitcoin payer with an eth one in the same bed.
  beforeEach(async () => {
    [payer] = await createTestWallet(bed, { coin: 'eth' });
    await fund(payer, 3n * ETHER);
  });

  // Compares an error by its code alone, so wording and other fields may change.
  const code = (code: string) => expect.objectContaining({ code }) as Error;
  const publish = async (amount: bigint) =>
    payer.publish(await payer.create({ outputs: [to(ETH_PAYEE, amount)] }));

  it('gives a payment its number when it is signed', async () => {
    const [first, second] = [await publish(ETHER), await publish(ETHER)];
    // Publishing reserves no number: both proposals carry 0, and the one that is signed first
    // takes it.
    expect([first, second].map(({ eth }) => eth!.nonce)).toEqual([0, 0]);
    await payer.broadcast(await payer.sign(second));
    // Number 0 is used up by the second payment, so signatures made for it are refused until the
    // proposal is renewed.
    await expect(payer.sign(first)).rejects.toEqual(code('TX_OUTDATED'));

    const renewed = await payer.ask('renewTxProposal', first);
    expect(renewed).toMatchObject({ id: first.id, eth: { nonce: 1 } });
    // Renewing only offers a new version. The stored proposal stays as it was until signatures for
    // the new one arrive.
    expect(await payer.ask('getTx', first), 'until it is signed').toEqual(first);
    const { txid, fee } = await payer.broadcast(await payer.sign(renewed));
    // Of 3 ether, two payments of 1 ether and two equal fees are gone.
    expect(await payer.ask('getBalance', {})).toMatchObject({
      totalAmount: String(ETHER - 2n * BigInt(fee)),
    });
    expect(await payer.ask('getTxHistory', { skip: 0, limit: 1 })).toMatchObject([
      { txid, action: 'sent', amount: String(ETHER), fees: fee },
    ]);
  });

  it('takes no number but the next one, whatever else fits', async () => {
    const txp = await publish(ETHER);
    for (const nonce of [1, 7]) {
      // The member signs the altered proposal, so the signatures match it and only the number is
      // wrong: the next one is 0.
      const early = { ...txp, eth: { ...txp.eth!, nonce } };
      await expect(payer.sign(early)).rejects.toEqual(code('TX_OUTDATED'));
    }
    const signatures = ['a'.repeat(128)];
    // Here the proposal text is properly signed, while the transaction signature is filler of 128
    // characters.
    const signature = payer.signText(proposalText(txp));
    await expect(
      payer.ask('pushSignatures', { id: txp.id, signatures, signature }),
    ).rejects.toEqual(code('BAD_SIGNATURES'));
    // Refused signatures must leave the stored proposal as it was.
    expect(await payer.ask('getTx', txp)).toEqual(txp);
  });

  it('signs nothing before a signed payment is sent or deleted', async () => {
    const [first, second] = [await publish(ETHER), await publish(ETHER / 2n)];
    await payer.sign(first);
    const unsent = code('EARLIER_TX_UNSENT');
    await expect(payer.sign(second)).rejects.toEqual(unsent);
    // Refused already when the proposal is created, before it comes to publishing.
    await expect(publish(1n)).rejects.toEqual(unsent);
    // The block has to survive a restart, so it must rest on stored proposals and not on memory.
    bed.restart();
    await expect(payer.sign(second)).rejects.toEqual(unsent);
    // Deleting the signed payment frees its number, so the second can be signed with it.
    await payer.ask('removeTxProposal', first);
    await payer.broadcast(await payer.sign(second));
    await expect(payer.ask('removeTxProposal', second)).rejects.toEqual(
      code('TX_ALREADY_BROADCASTED'),
    );
  });

  it('sends nothing that has come too late', async () => {
    const chain = bed.chains.ethereum('livenet');
    // Signed for the same number as the next payment, but kept from the service, which would
    // otherwise refuse to sign another.
    const rival = await payer.toRaw(await publish(ETHER));
    const txp = await payer.sign(await publish(ETHER / 2n));
    // Kept both to restore it and to let the override call it without calling itself.
    const { gasPrice } = chain;
    chain.gasPrice = () => 10n * gasPrice();
    await expect(payer.broadcast(txp)).rejects.toEqual(code('FEE_TOO_LOW'));
    chain.gasPrice = gasPrice;
    // With the rival mined, the account's next number is 1, so a payment numbered 0 can no longer
    // be made.
    chain.mine([rival]);
    await expect(payer.broadcast(txp)).rejects.toEqual(code('TX_REPLACED'));
  });

  it('knows a payment as sent that was replaced while the service was down', async () => {
    const chain = bed.chains.ethereum('livenet');
    const rival = await payer.toRaw(await publish(ETHER));
    const txp = await payer.sign(await publish(ETHER / 2n));
    // The rival was never handed in, so just one proposal holds a raw transaction.
    const { rawTx } = bed.service.db.sql(`SELECT rawTx FROM proposals WHERE rawTx NOT NULL`).get()!;
    bed.service.stop();
    // Goes straight to the chain while the service is stopped, so the service must find out about
    // it on its next start.
    chain.broadcast(rawTx as string);
    chain.mine([rival]);
    bed.start();
    expect(await payer.ask('getTx', txp)).toMatchObject({ status: 'broadcasted' });
    // Newest first: the rival went through, and the service's own payment is listed as invalid.
    expect(await payer.ask('getTxHistory', { skip: 0, limit: 2 })).toMatchObject([
      { action: 'sent' },
      { action: 'invalid', amount: txp.amount },
    ]);
    // Succeeds only if the replaced payment no longer counts as signed and unsent.
    await publish(1n);
  });

  it.each(['removeTxProposal', 'broadcastTxProposal'] as const)(
    'knows a payment as sent though the disk was full when the network took it: %s',
    async (operation) => {
      const txp = await payer.sign(await publish(ETHER));
      const freeDisk = bed.fillDisk();
      // The first call reaches the network but can't record the result. The second asks for the
      // tested operation while the disk is still full, and must fail too instead of acting on
      // stale state.
      for (const ask of [() => payer.broadcast(txp), () => payer.ask(operation, txp)]) {
        await expect(ask()).rejects.toMatchObject({ status: 500 });
      }
      freeDisk();
      await expect(payer.ask(operation, txp)).rejects.toEqual(code('TX_ALREADY_BROADCASTED'));
    },
  );

  it('asks for the price of now, but never changes one that was set', async () => {
    const outputs = [to(ETH_PAYEE, 1n)];
    const byLevel = await payer.publish(await payer.create({ outputs }));
    // The same price as the first proposal has, but named by the sender. The two differ only in
    // who chose it.
    const price = { feePerKb: byLevel.eth!.gasPrice };
    const bySender = await payer.publish(await payer.create({ outputs, ...price }));
    const { gasPrice } = bed.chains.ethereum('livenet');
    bed.chains.ethereum('livenet').gasPrice = () => 3n * gasPrice();
    const renewed = await payer.ask('renewTxProposal', byLevel);
    // The gas is unchanged, so three times the price gives three times the fee.
    expect(renewed.fee).toBe(String(3n * BigInt(byLevel.fee)));
    // A price that the sender named is kept on renewal, and is now too low to be accepted.
    await expect(payer.ask('renewTxProposal', bySender)).rejects.toEqual(code('FEE_TOO_LOW'));
    await expect(payer.create({ outputs, ...price })).rejects.toEqual(code('FEE_TOO_LOW'));
  });

  it('pays a program the gas that it takes, and none that refuses', async () => {
    const { fee } = await payer.create({ outputs: [to(SAFE, 1n)], feePerKb: '9000000000' });
    // A program takes more gas than a plain account: 44000 at 9000000000 wei each makes
    // 396000000000000 wei.
    expect(fee).toBe(String(44_000n * 9_000_000_000n));
    const outputs = [to(SALE, 2n * ETHER)];
    // 2 of the 3 ether would be affordable, so the refusal comes from the program and not from the
    // balance.
    await expect(payer.create({ outputs })).rejects.toEqual(code('PAYMENT_REFUSED'));
  });

  it('spends nothing that is not confirmed', async () => {
    await fund(payer, ETHER, false);
    const outputs = [to(ETH_PAYEE, 3n * ETHER)];
    // The total is 4 ether, enough for 3 and the fee, but only 3 are confirmed.
    await expect(payer.create({ outputs })).rejects.toEqual(code('INSUFFICIENT_FUNDS'));
    bed.chains.ethereum('livenet').mine();
    await payer.create({ outputs });
  });

  it.each([ETH_PAYEE, SAFE])('empties the account into %s', async (toAddress) => {
    // The recipient is part of the question because a program may take more gas than a plain
    // account, which changes what can be sent.
    const choice = { feeLevel: 'normal', toAddress };
    const { amount, fee, inputs } = await payer.ask('getSendMaxInfo', choice);
    // The inputs of an eth wallet mean nothing to the plan, but a given fee is accepted only
    // together with them.
    const txp = await payer.create({ outputs: [{ toAddress, amount }], inputs, fee });
    await payer.broadcast(await payer.sign(await payer.publish(txp)));
    expect(await payer.ask('getBalance', {})).toMatchObject({ totalAmount: '0' });
  });

  // The wallet holds 3 ether, so 4 fails on the amount and 3 only on the fee. Zero falls under the
  // least amount of 1 wei.
  it.each([
    ['two recipients', [ETHER, ETHER], 'COULD_NOT_BUILD_TRANSACTION'],
    ['nothing', [0n], 'DUST_AMOUNT'],
    ['more than there is', [4n * ETHER], 'INSUFFICIENT_FUNDS'],
    ['all without the fee', [3n * ETHER], 'INSUFFICIENT_FUNDS_FOR_FEE'],
  ])('refuses to pay %s', async (_name, amounts, code) => {
    const outputs = amounts.map((amount) => to(ETH_PAYEE, amount));
    await expect(payer.create({ outputs })).rejects.toMatchObject({ code });
  });
});
