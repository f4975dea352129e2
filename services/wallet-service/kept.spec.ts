/*
 * Checks that lists kept between requests show the same as lists worked out anew. The first test
 * lets random things happen to three kinds of wallets and after each step compares two readings,
 * one through small `Kept` stores and one through stores that hold nothing. The others pin down
 * single rules: what is kept of a lost wallet must go with it, and the list asked for longest ago
 * makes room first. Losing wallets goes through the forget route, which leaves the chains as they
 * are.
 */
import fastify from 'fastify';
import { newPrivateKey, publicKeyOf } from '../../wallet-client/signing';
import { addForgetRoute } from './forget';
import { getBalance, getUtxos, sumOf } from './funds';
import { getTxHistory } from './history';
import { Kept } from './kept';
import type { Service } from './service';
import { createTestWallet, fund, TestBed, TestMember } from './testing';
import { findMember } from './wallets';

const PAYEE = { btc: '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu', eth: `0x${'5a'.repeat(20)}` };

let bed: TestBed;
beforeEach(() => {
  bed = new TestBed();
});
afterEach(() => bed.stop());

/**
 * The route runs on a server of its own and looks up `histories` and `balances` at each request,
 * so it also clears the stores that a test has put into the service.
 */
async function loseAllWallets(): Promise<void> {
  const control = fastify();
  addForgetRoute(control, bed.service);
  await control.inject({ method: 'POST', url: '/forget' });
}

/** All that a member sees of the payments, page by page. */
function read(service: Service, { id }: TestMember) {
  // The functions are called directly and not by request, so that a test can pass in another
  // service than the bed's.
  const member = findMember(service, id)!;
  // Four pages of four, which together must equal the first 16 entries of the whole list.
  const pages = [0, 4, 8, 12].map((skip) => getTxHistory(service, member, { skip, limit: 4 }));
  return {
    start: pages.flat(),
    all: getTxHistory(service, member, { skip: 0, limit: 1000 }),
    balance: getBalance(service, member),
  };
}

it('gives what would be worked out anew, whatever happens', async () => {
  // Too little for all wallets, so that some are forgotten in between.
  Object.assign(bed.service, { histories: new Kept(60), balances: new Kept(50) });
  // Each list takes 10 besides its entries. The three histories thus fit into 60 while they have
  // at most 30 entries together; beyond that they push each other out.
  const members = (
    await Promise.all([
      createTestWallet(bed),
      createTestWallet(bed, { singleAddress: true }),
      createTestWallet(bed, { coin: 'eth' }),
    ])
  ).flat();

  const chainOf = ({ wallet }: TestMember) => bed.chains.of(wallet.coin, wallet.network);
  const anyOf = <T>(list: readonly T[]) => list[Math.floor(Math.random() * list.length)];
  // Either a stranger's address or the wallet's own, so that payments are both sent and moved.
  const payeeOf = async (member: TestMember) => {
    const [own] = await member.ask('getMainAddresses', { reverse: true, limit: 1 });
    return anyOf([PAYEE[member.wallet.coin as 'btc' | 'eth'], own.address]);
  };
  // One that can fail has to return a promise that rejects: the loop below calls it before there
  // is a promise to catch from, so a plain throw would end the test.
  const happenings: Record<string, (member: TestMember) => unknown> = {
    receive: (member) => fund(member, 1_000_000n, false),
    block: (member) => chainOf(member).mine(),
    pay: async (member) => member.broadcast(await member.propose(await payeeOf(member), 5000n)),
    promise: async (member) => member.propose(await payeeOf(member), 6000n),
    remove: async (member) => {
      const { pendingTxps } = await member.ask('getStatus', {});
      for (const { id } of pendingTxps) await member.ask('removeTxProposal', { id });
    },
    replace: async (member) => {
      const outputs = [{ toAddress: await payeeOf(member), amount: '900000' }];
      const rival = await member.toRaw(await member.create({ outputs }));
      // The rival is made before this payment, while the funds are free, and mined after it. In
      // this order both can spend the same output, and the block overturns a payment already
      // broadcast.
      await happenings['pay'](member);
      chainOf(member).mine([rival]);
    },
    note: async (member) => {
      const [{ txid }] = await member.ask('getTxHistory', { skip: 0, limit: 1 });
      await member.ask('editTxNote', { txid, body: String(Math.random()) });
    },
    scan: (member) => member.ask('startScan', {}),
    forget: async () => {
      // Waits until no scan is running, so that the tables aren't emptied in the middle of one.
      const scans = bed.service.db.sql(`SELECT 1 FROM wallets WHERE scanStatus = 'running'`);
      await vi.waitUntil(() => scans.all().length === 0);
      await loseAllWallets();
      // Every wallet was lost, not just that of the chosen member, so all are created again under
      // their old ids.
      for (const member of members) await member.createWallet();
    },
  };

  // The steps are random, so a failing check prints all that led up to it.
  const log: string[] = [];
  for (let step = 0; step < 250; step++) {
    const name = anyOf(Object.keys(happenings));
    const member = anyOf(members);
    // Some can't happen now, for want of funds for example.
    const outcome = await Promise.resolve(happenings[name](member)).then(
      () => 'done',
      () => 'refused',
    );
    log.push(`${name} by ${members.indexOf(member)}: ${outcome}`);

    // Chosen apart from the member that acted, so that a kept list may have gone unread through
    // several changes.
    const reader = anyOf(members);
    const kept = read(bed.service, reader);
    // With a limit of 0 a list is dropped as soon as it is stored, as even an empty one takes 10,
    // so everything is worked out anew. Database and chains are shared with the bed's service.
    const fresh = { ...bed.service, histories: new Kept<never>(0), balances: new Kept<never>(0) };
    expect(kept, log.join('\n')).toEqual(read(fresh, reader));
    expect(kept.start).toEqual(kept.all.slice(0, 16));
    if (reader.wallet.coin === 'eth') continue;
    // Reaches the balance by a second way, adding up single outputs instead of the chain's sums by
    // address.
    const utxos = getUtxos(bed.service, findMember(bed.service, reader.id)!).map((utxo) => ({
      ...utxo,
      amount: BigInt(utxo.amount),
    }));
    const confirmed = utxos.filter(({ confirmations }) => confirmations > 0);
    expect(kept.balance).toMatchObject({
      totalAmount: String(sumOf(utxos)),
      lockedAmount: String(sumOf(utxos.filter(({ locked }) => locked))),
      totalConfirmedAmount: String(sumOf(confirmed)),
      lockedConfirmedAmount: String(sumOf(confirmed.filter(({ locked }) => locked))),
      utxoCount: utxos.length,
    });
  }
});

it('shows the payments of a lost wallet to nobody who takes its id', async () => {
  const [alice] = await createTestWallet(bed);
  await fund(alice, 1_000_000n);
  // This reading also fills the kept lists, without which nothing could be left over for the next
  // owner of the id.
  expect(read(bed.service, alice).all).toHaveLength(1);
  await loseAllWallets();

  const key = newPrivateKey();
  // Same wallet id but another key, and so other addresses. The payment to the old ones is still
  // on the chain.
  const eve = new TestMember(bed, { ...alice.wallet, pubKey: publicKeyOf(key) }, key);
  await eve.createWallet();
  await eve.ask('createAddress', {});
  expect(read(bed.service, eve)).toMatchObject({ all: [], balance: { totalAmount: '0' } });
});

it('keeps nothing of a wallet that was lost, though it comes back with as many addresses', async () => {
  const [alice] = await createTestWallet(bed);
  // In both rounds the wallet has as many addresses and the chain stands still, so the state alone
  // could look unchanged. The second call of `make` shows that the list went with the wallet.
  const make = vi.fn(() => []);
  for (const times of [1, 2]) {
    await alice.ask('createAddress', {});
    bed.service.histories.listOf(bed.service, findMember(bed.service, alice.id)!.wallet, make);
    expect(make).toHaveBeenCalledTimes(times);
    await loseAllWallets();
    await alice.createWallet();
  }
});

it('keeps what was asked for last, as far as there is room', async () => {
  const members = [1, 2, 3].map(() => createTestWallet(bed));
  const wallets = (await Promise.all(members)).map(
    ([{ id }]) => findMember(bed.service, id)!.wallet,
  );
  // A list of 100 takes 110, so two fit with 220 and a third, at 330, doesn't.
  const kept = new Kept<number>(250);
  const made: number[] = [];
  // 0 and 1 are made, and asking for 0 again moves it behind 1. So 2 pushes out 1, 0 is still
  // there, and 1 has to be made a second time.
  for (const index of [0, 1, 0, 2, 0, 1]) {
    kept.listOf(bed.service, wallets[index], () => {
      made.push(index);
      return Array<number>(100).fill(index);
    });
  }
  expect(made).toEqual([0, 1, 2, 1]);
});
