/*
 * Moves known odd amounts between single and shared wallets, and checks that what the addresses
 * hold in the end equals what came in less the fees paid. The wallets pay only each other, so the
 * fees are all that may go missing. Helpers build the wallets, pay and return the fee as a bigint,
 * and sum up the holdings from the wallet service.
 */
import type { Txp } from '../wallet-client/proposals';
import type { CoinCode, Operations } from '../wallet-client/wire';
import type { Services } from './start-services';
import { ask, Person, startTestServices } from './testing';

/** What people do with their wallets, in every coin, until each base unit is accounted for. */

let services: Services;
beforeAll(async () => {
  services = await startTestServices();
});
afterAll(() => services.stop());

async function createSingle(coin: CoinCode): Promise<Person> {
  const person = new Person(services, coin);
  await person.create();
  return person;
}

/**
 * Needs two signatures of three. The secret exists once ann has created the wallet, and the wallet
 * is complete when the third member has joined, so it is opened after that.
 */
async function createShared(coin: CoinCode): Promise<[Person, Person, Person]> {
  const [ann, bob, carol] = [1, 2, 3].map(() => new Person(services, coin, 3));
  await ann.create(2, 3);
  const { secret } = (await ann.status()).wallet;
  await bob.join(secret!, 'Bob');
  await carol.join(secret!, 'Carol');
  for (const member of [ann, bob, carol]) {
    expect((await member.status()).wallet).toMatchObject({ status: 'complete' });
    await ask((done) => member.client.openWallet(done));
  }
  return [ann, bob, carol];
}

/** Asked in digits, as amounts of eth are finer than the floats of the client. */
async function holdings(...people: Person[]): Promise<bigint> {
  let total = 0n;
  for (const person of people) {
    const { byAddress } = (await person.status()).balance;
    for (const { address } of byAddress) {
      const { coin } = person;
      const response = await fetch(`${services.addresses.wallet}/tws/api/v1/getAddressFunds`, {
        method: 'POST',
        body: JSON.stringify({ coin, network: 'livenet', address }),
      });
      const { amount } = (await response.json()) as Operations['getAddressFunds']['answer'];
      total += BigInt(amount);
    }
  }
  return total;
}

/**
 * The creator signs first, and each further member signs what the one before got back. The last
 * signer sends, which is the creator if there are no others.
 */
async function pay([creator, ...others]: Person[], payee: Person, amount: number): Promise<bigint> {
  const outputs = [{ toAddress: await payee.address(), amount }];
  let txp = await creator.sign(await creator.propose({ outputs, feeLevel: 'normal' }));
  for (const member of others) txp = await member.sign(txp);
  const { exact } = await [creator, ...others].at(-1)!.send(txp);
  return BigInt(exact.proposal.fee);
}

it.each(['btc', 'bch', 'nvx'] as const)('2-of-3 and single wallets of %s add up', async (coin) => {
  const single = await createSingle(coin);
  const [ann, bob, carol] = await createShared(coin);
  await single.receive('3000001');
  await ann.receive('7000003');
  await bob.receive('20011');

  let fees = await pay([ann, carol], single, 6_543_217);
  // More than the 3_000_001 that single received at first, so it must also spend from what ann and
  // carol have just paid.
  fees += await pay([single], bob, 5_000_000);

  const outputs = [{ toAddress: await single.address(), amount: 1_000_000 }];
  const unwanted = await ann.propose({ outputs, feeLevel: 'economy' });
  // One refusal still leaves two members who could sign. The second leaves ann alone, below the
  // two that are needed, so the proposal is rejected.
  await ask<Txp>((done) => bob.client.rejectTxProposal(unwanted, null, done));
  const rejected = await ask<Txp>((done) => carol.client.rejectTxProposal(unwanted, null, done));
  expect(rejected).toMatchObject({ status: 'rejected' });

  const mistaken = await carol.propose({ outputs, feeLevel: 'urgent' });
  // The rejected proposal is no longer among the pending, or there would be two.
  expect((await ann.status()).pendingTxps).toMatchObject([{ id: mistaken.id }]);
  await ask((done) => carol.client.removeTxProposal(mistaken, done));

  await ann.mine();
  const { balance, pendingTxps } = await ann.status();
  expect(pendingTxps).toEqual([]);
  expect(balance).toMatchObject({
    lockedAmount: 0,
    totalConfirmedAmount: balance.totalAmount,
    availableAmount: balance.totalAmount,
  });
  // Ann stands for the shared wallet. Adding bob or carol would count the same addresses again.
  expect(await holdings(single, ann)).toBe(3_000_001n + 7_000_003n + 20_011n - fees);
  expect((await ann.history()).map(({ action }) => action)).toEqual([
    'received',
    'sent',
    'received',
    'received',
  ]);
});

it('single wallets of eth add up', async () => {
  const [first, second] = [await createSingle('eth'), await createSingle('eth')];
  // Too fine for a float, which would lose the last 1. So it is given as text and compared as a
  // bigint.
  await first.receive('1000000000000000001');
  let fees = await pay([first], second, 5e17);
  await first.mine();
  fees += await pay([second], first, 1e17);
  expect(await holdings(first, second)).toBe(1_000_000_000_000_000_001n - fees);
});
