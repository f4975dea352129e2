/*
 * Checks what members are told and how often: through getNotifications, by queued pushes and by
 * queued mails. Before each test a bed is set up with a wallet of two members, either of whom can
 * sign alone. Most tests first read once to get past the earlier events, then change the wallet or
 * the simulated chain, and read again. Stops and restarts of the service between these steps show
 * that events are neither lost nor told twice.
 */
import { createHash } from 'node:crypto';
import { newPrivateKey, publicKeyOf } from '../../wallet-client/signing';
import { announce } from './notifications';
import { queuedMails, queuedPushes } from './outbox';
import { createTestWallet, fund, TestBed, TestMember } from './testing';

const PAYEE = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu';

let bed: TestBed;
let alice: TestMember;
let bob: TestMember;
beforeEach(async () => {
  bed = new TestBed();
  [alice, bob] = await createTestWallet(bed, { m: 1, n: 2 });
});
afterEach(() => bed.stop());

/** Gives the notifications since the last call. */
function reader(member: TestMember) {
  // Undefined at the first call, which therefore gives no notifications but only the place to go
  // on from. A test that forgets this first read sees nothing of what happened before it.
  let after: string | undefined;
  return async () => {
    const { notifications, last } = await member.ask('getNotifications', { after });
    after = last;
    return notifications;
  };
}

it('tells each member once what happened, in order', async () => {
  const read = reader(bob);
  expect(await read()).toEqual([]);
  // fund also creates the address that it pays to, which is why the list below begins with
  // NewAddress.
  const address = await fund(alice, 1_000_000n);
  await alice.broadcast(await alice.propose(PAYEE, 5000n));
  const news = await read();
  expect(news.map(({ type }) => type)).toEqual([
    'NewAddress',
    'NewIncomingTx',
    'NewBlock',
    'NewTxProposal',
    'TxProposalAcceptedBy',
    'NewOutgoingTx',
  ]);
  expect(news[1].data).toMatchObject({
    coin: 'btc',
    network: 'livenet',
    address,
    amount: '1000000',
  });
  // The money came from outside, so no member is named as its creator; the outgoing payment names
  // alice both beside the data and within it.
  expect(news[1]).not.toHaveProperty('creatorId');
  expect(news[5]).toMatchObject({
    creatorId: alice.id,
    data: { creatorId: alice.id, amount: '5000' },
  });
  expect(await read()).toEqual([]);
});

it('counts on from the time, so that clients hear it also after it lost all', async () => {
  const { last } = await alice.ask('getNotifications', {});
  // Ids start near the current time in milliseconds. A service that begins again with an empty
  // database thus gives out ids above those that clients remember; counting from 1 would leave the
  // clients' ids in the future.
  const begin = Number(last) / 1000;
  expect(Math.abs(begin - Date.now() / 1000)).toBeLessThan(3600);
});

it('tells of what happened on the chain while it was down, once', async () => {
  const { address } = await alice.ask('createAddress', {});
  const read = reader(alice);
  await read();
  bed.service.stop();
  const chain = bed.chains.of('btc', 'livenet');
  chain.fund(address, 7000n);
  // Two blocks lead to one NewBlock with the latest height, since a new one replaces the one
  // before.
  chain.mine();
  chain.mine();
  bed.start();
  // A second start sees the same chain again and must not repeat what the first has told.
  bed.restart();
  expect(await read()).toMatchObject([
    { type: 'NewIncomingTx', data: { address, amount: '7000' } },
    { type: 'NewBlock', data: { height: chain.height } },
  ]);
});

it('starts anew for a client whose last id comes from another service', async () => {
  // Sixteen nines exceed any id given here, so the service answers as it does to a first call.
  expect(await alice.ask('getNotifications', { after: '9'.repeat(16) })).toMatchObject({
    notifications: [],
    last: (await alice.ask('getNotifications', {})).last,
  });
});

it('tells a member once of a confirmation that it asked for', async () => {
  await fund(alice, 1_000_000n);
  const { txid = '' } = await alice.broadcast(await alice.propose(PAYEE, 5000n));
  await expect(
    alice.ask('txConfirmationSubscribe', { txid: 'a'.repeat(64) }),
  ).rejects.toMatchObject({ code: 'TX_NOT_FOUND' });
  await alice.ask('txConfirmationSubscribe', { txid });
  const [readAlice, readBob] = [reader(alice), reader(bob)];
  await Promise.all([readAlice(), readBob()]);
  // The first block confirms the payment and the second must not tell of it again. The second also
  // replaces the first NewBlock, which leaves one to read.
  bed.chains.of('btc', 'livenet').mine();
  bed.chains.of('btc', 'livenet').mine();
  // Lets the microtasks that are already queued run before the reading.
  await Promise.resolve();
  const types = async (read: typeof readAlice) => (await read()).map(({ type }) => type);
  expect(await types(readBob)).toEqual(['NewBlock']);
  expect(await types(readAlice)).toEqual(['TxConfirmation', 'NewBlock']);

  // The transaction is in a block by now, so the subscription itself leads to the notification and
  // no further block is needed.
  await bob.ask('txConfirmationSubscribe', { txid });
  expect(await types(readBob), 'confirmed already').toEqual(['TxConfirmation']);
});

it('tells the others of a block though someone who waits for it is gone', async () => {
  const { address } = await alice.ask('createAddress', {});
  const read = reader(alice);
  await read();
  const chain = bed.chains.of('btc', 'livenet');
  const txid = chain.fund(address, 7000n);
  // Written straight into the table, because txConfirmationSubscribe would store the id of the
  // member who asks. An error over this row must not cost alice her news of the block.
  bed.service.db
    .sql('INSERT INTO awaitedConfirmations VALUES (?, ?)')
    .run(txid, `${bob.id} ${alice.wallet.id}`);
  chain.mine();
  await Promise.resolve();
  expect(await read()).toMatchObject([{ type: 'NewIncomingTx' }, { type: 'NewBlock' }]);
});

it('starts on a full disk, and tells later what it could not store', async () => {
  const { address } = await alice.ask('createAddress', {});
  const read = reader(alice);
  await read();
  // From here nothing can be stored until freeDisk is called. The payment arrives while the
  // service is down, so the start finds it but can't record it.
  const freeDisk = bed.fillDisk();
  bed.service.stop();
  const chain = bed.chains.of('btc', 'livenet');
  chain.fund(address, 7000n);
  bed.start();
  freeDisk();
  // The next block makes the service catch up: the payment that it couldn't store comes first,
  // then the block.
  chain.mine();
  await Promise.resolve();
  expect(await read()).toMatchObject([{ type: 'NewIncomingTx' }, { type: 'NewBlock' }]);
});

it('sends pushes to the devices of others, and mails in the language of each', async () => {
  const phone = { token: 'phone', platform: 'ios' as const, packageName: 'org.fernwick' };
  await alice.ask('pushNotificationsSubscribe', { ...phone, token: 'own' });
  await bob.ask('pushNotificationsSubscribe', phone);
  // The same device subscribes twice and must still get each message once.
  await bob.ask('pushNotificationsSubscribe', phone);
  await bob.ask('savePreferences', { email: 'bob@example.com', language: 'de' });
  await fund(alice, 1_234_500n);
  await alice.propose(PAYEE, 5000n);

  // Pushes carry a SHA-256 hash of the wallet's id in place of the id itself.
  const walletId = createHash('sha256').update(alice.wallet.id).digest('hex');
  const received = { notification_type: 'NewIncomingTx', walletId };
  // The incoming payment goes to both members. The proposal goes to bob alone, as alice created it
  // and needs no push about her own act.
  expect(queuedPushes(bed.service)).toEqual([
    { ...phone, token: 'own', message: received },
    { ...phone, message: received },
    { ...phone, message: { notification_type: 'NewTxProposal', walletId } },
  ]);
  // Only bob has given an address, and a proposal leads to no mail. The 1234500 units read as
  // 0.012345 BTC.
  expect(queuedMails(bed.service)).toEqual([
    {
      email: 'bob@example.com',
      subject: 'Neue Zahlung erhalten',
      body: 'In Ihrem Wallet ist eine Zahlung über 0.012345 BTC eingegangen.',
    },
  ]);

  await bob.ask('pushNotificationsUnsubscribe', phone);
  await bob.ask('savePreferences', { email: null });
  await fund(alice, 1000n);
  // Three pushes from before and one more for alice's own device; bob gets neither a push nor a
  // mail any longer.
  expect(queuedPushes(bed.service)).toHaveLength(4);
  expect(queuedMails(bed.service)).toHaveLength(1);
});

it('pushes nothing of a wallet into which someone has put the member', async () => {
  await bob.ask('pushNotificationsSubscribe', { token: 'phone', platform: 'ios' });
  const walletKey = newPrivateKey();
  const terms = { ...alice.wallet, id: 'wallet-of-mallory', pubKey: publicKeyOf(walletKey) };
  const mallory = new TestMember(bed, terms, walletKey);
  const { velker } = mallory;
  // Here bob's membership is handed over by the wallet's creator, without any request from bob.
  // The phone that bob registered in the first wallet must stay silent about this one.
  const others = [bob.in(terms, walletKey).velker];
  const termsSignature = '0'.repeat(128);
  await bed.ask('createWallet', { ...terms, termsSignature, velker, others });
  await fund(mallory, 1_000_000n);
  expect(queuedPushes(bed.service)).toEqual([]);
});

/**
 * One ether in wei, the unit in which the amounts are given.
 */
const ether = 10n ** 18n;

/** Signs a payment of eth for the network, with any number. */
async function signEther(payer: TestMember, toAddress: string, amount: bigint, nonce: number) {
  const txp = await payer.create({ outputs: [{ toAddress, amount: String(amount) }] });
  // Replacing the nonce before signing allows payments to be made out of order. They go to the
  // chain directly, without a published proposal.
  return payer.toRaw({ ...txp, eth: { ...txp.eth!, nonce } });
}

it.each([
  ['once it can be made', 0],
  ['with the block that holds it', 1],
])('tells of a payment of eth %s, if an earlier one is missing', async (_, blocks) => {
  const [payer] = await createTestWallet(bed, { coin: 'eth' });
  const [payee] = await createTestWallet(bed, { coin: 'eth' });
  await fund(payer, 5n * ether);
  const { address } = await payee.ask('createAddress', {});
  await payee.ask('pushNotificationsSubscribe', { token: 'phone', platform: 'ios' });
  await payee.ask('savePreferences', { email: 'ann@example.com' });
  const read = reader(payee);
  await read();
  // An account's payments are carried out in the order of their nonces. While number 0 is missing,
  // number 1 can't be made, although the 5 ether suffice for both.
  const missing = await signEther(payer, `0x${'5a'.repeat(20)}`, 2n * ether, 0);
  const chain = bed.chains.ethereum('livenet');
  chain.broadcast(await signEther(payer, address, 2n * ether, 1));
  chain.mine();
  bed.restart();
  const history = () => payee.ask('getTxHistory', { skip: 0, limit: 1 });
  // The history shows the waiting payment already, marked by lowFees, but neither a notification
  // nor a push nor a mail tells of it, even after a block and a restart.
  expect(await history()).toMatchObject([{ action: 'received', lowFees: true }]);
  expect(await read()).toMatchObject([{ type: 'NewBlock' }]);
  expect([...queuedPushes(bed.service), ...queuedMails(bed.service)]).toEqual([]);

  // In one case the missing payment appears in a block at once; in the other it is only broadcast,
  // which is enough to make the waiting one possible.
  if (blocks) chain.mine([missing]);
  else chain.broadcast(missing);
  await Promise.resolve();
  expect((await history())[0]).not.toHaveProperty('lowFees');
  // Another block and restart must not tell of the payment again. They also renew NewBlock, which
  // therefore comes after the payment in both cases.
  chain.mine();
  bed.restart();
  const told = { type: 'NewIncomingTx', data: { address, amount: String(2n * ether) } };
  expect(await read()).toMatchObject([told, { type: 'NewBlock' }]);
  expect([queuedPushes(bed.service).length, queuedMails(bed.service).length]).toEqual([1, 1]);
});

it('tells of a payment of eth once a block has brought the funds for it', async () => {
  const [payer] = await createTestWallet(bed, { coin: 'eth' });
  const [payee] = await createTestWallet(bed, { coin: 'eth' });
  const payerAddress = await fund(payer, 5n * ether);
  const { address } = await payee.ask('createAddress', {});
  const read = reader(payee);
  await read();
  // Two payments of 3 ether from an account that holds 5: the first can be made, while the second
  // lacks funds, so one notification follows.
  const payments = [0, 1].map((nonce) => signEther(payer, address, 3n * ether, nonce));
  const chain = bed.chains.ethereum('livenet');
  for (const payment of await Promise.all(payments)) chain.broadcast(payment);
  await Promise.resolve();
  expect(await read()).toMatchObject([{ type: 'NewIncomingTx' }]);
  // The two wait for a lower price.
  const price = chain.gasPrice();
  // The raised price keeps both payments out of the next block, which brings only the funds. With
  // 10 ether the account can then pay 6 and the fees, so the second payment is told of after the
  // block, and the first isn't repeated.
  chain.gasPrice = () => 10n * price;
  chain.fund(payerAddress, 5n * ether);
  chain.mine();
  await Promise.resolve();
  expect(await read()).toMatchObject([{ type: 'NewBlock' }, { type: 'NewIncomingTx' }]);
});

it('looks once at an account whose payments of eth may never be made, however many', async () => {
  const [payer] = await createTestWallet(bed, { coin: 'eth' });
  const address = await fund(payer, ether);
  const chain = bed.chains.ethereum('livenet');
  // The nonces run from 5 to 14 on an account that has paid nothing yet, so none of these payments
  // can be made.
  const payments = Array.from({ length: 10 }, (_, i) => signEther(payer, address, 1n, 5 + i));
  // Counts the looks while the real method still runs. The broadcasts follow each other without a
  // pause, so one look has to serve all ten; otherwise a stranger's many payments would cost as
  // many looks.
  const look = vi.spyOn(chain, 'due');
  for (const payment of await Promise.all(payments)) chain.broadcast(payment);
  await Promise.resolve();
  expect(look).toHaveBeenCalledOnce();
});

it('brings a message of the operator to every wallet under one id', async () => {
  const [carol] = await createTestWallet(bed, { coin: 'eth' });
  const readers = [reader(alice), reader(carol)];
  // The first read only fixes the place to go on from; without it the message would be skipped.
  for (const read of readers) await read();
  announce(bed.service, 'Maintenance', 'Tonight');
  const [[first], [second]] = [await readers[0](), await readers[1]()];
  expect(first).toMatchObject({
    type: 'CustomMessage',
    data: { subject: 'Maintenance', message: 'Tonight', coin: 'btc' },
  });
  // Both wallets read the same row, and the coin is added for the wallet that asks.
  expect(second).toMatchObject({ id: first.id, data: { coin: 'eth' } });
});

it('tells who waits for the others that they joined', async () => {
  const walletKey = newPrivateKey();
  const terms = { ...alice.wallet, id: 'a-wallet-of-three', n: 3, pubKey: publicKeyOf(walletKey) };
  const members = [1, 2, 3].map(() => new TestMember(bed, terms, walletKey));
  await members[0].createWallet();
  const read = reader(members[0]);
  await read();
  // An unfinished wallet must answer as well, with a balance of zero.
  expect(await members[0].ask('getStatus', {})).toMatchObject({
    wallet: { status: 'pending' },
    balance: { totalAmount: '0' },
  });
  for (const { velker } of members.slice(1)) {
    await bed.ask('joinWallet', { walletId: terms.id, velker });
  }
  // The creator isn't told of its own joining, and WalletComplete comes only after the third
  // member.
  expect(await read()).toMatchObject([
    { type: 'NewVelker', creatorId: members[1].id },
    { type: 'NewVelker', creatorId: members[2].id },
    { type: 'WalletComplete' },
  ]);
});
