/*
 * Measures the wallet service under load: downloading one very long history, and asking for the
 * status of a thousand wallets. Each prepare() fills a test bed on disk and returns the function
 * that sends the requests and then stops the bed. That keeps the slow filling apart from the work
 * to be measured.
 */
import { createAddress } from '../../services/wallet-service/addresses';
import {
  createTestWallet,
  fund,
  TestBed,
  type TestMember,
} from '../../services/wallet-service/testing';
import { findMember } from '../../services/wallet-service/wallets';
import type { Measure } from './measure';

const WALLETS = 1000;
const ADDRESSES = 5;
const PAYMENTS_TO_EACH = 20;
/** How many recipients a transaction holds with ease. */
const RECIPIENTS = 500;

/** Wallets of btc with a hundred transactions each. */
async function createWallets(bed: TestBed): Promise<TestMember[]> {
  const [payer] = await createTestWallet(bed, { singleAddress: true });
  // The payments below add up to 1000 × 5 × 20 × 10,000 = 10^9, which leaves the rest for fees.
  await fund(payer, 10n ** 14n);
  const wallets: TestMember[] = [];
  for (let i = 0; i < WALLETS; i++) wallets.push(...(await createTestWallet(bed)));

  for (let round = 0; round < ADDRESSES; round++) {
    // Each round gives every wallet a new address, which then gets 20 payments; five rounds make
    // the hundred.
    const addresses = wallets.map(
      ({ id }) => createAddress(bed.service, findMember(bed.service, id)!, {}).address,
    );
    for (let i = 0; i < PAYMENTS_TO_EACH; i++) {
      // With 1000 wallets, `first` is 0 and then 500, so two transactions pay everybody once.
      for (let first = 0; first < WALLETS; first += RECIPIENTS) {
        const outputs = addresses
          .slice(first, first + RECIPIENTS)
          .map((toAddress) => ({ toAddress, amount: '10000' }));
        // Read from the inside: create, publish, sign, broadcast. Each step needs the result of
        // the one before, and the next payment starts only after the broadcast.
        await payer.broadcast(
          await payer.sign(await payer.publish(await payer.create({ outputs }))),
        );
      }
    }
    bed.chains.of('btc', 'livenet').mine();
  }
  return wallets;
}

const ENTRIES = 50_000;

/** A wallet of btc that was paid as often, at thousands of addresses. */
async function createBusyWallet(bed: TestBed): Promise<TestMember> {
  const [member] = await createTestWallet(bed);
  const chain = bed.chains.of('btc', 'livenet');
  // Makes 50,000 / 20 = 2500 addresses, with a block for each. ENTRIES has to be a multiple of
  // PAYMENTS_TO_EACH, or download() would find more entries than it expects.
  for (let made = 0; made < ENTRIES; made += PAYMENTS_TO_EACH) {
    const { address } = await member.ask('createAddress', {});
    for (let i = 0; i < PAYMENTS_TO_EACH; i++) chain.fund(address, 10_000n);
    chain.mine();
  }
  return member;
}

/** Page by page, as the app does. */
async function download(member: TestMember): Promise<void> {
  let entries = 0;
  // The first page has 5 entries, later ones up to 100; `skip` grows by the old limit before that
  // changes, so it goes 0, 5, 105 and so on. A page that isn't full leaves `skip` above `entries`
  // and ends the loop: the last one starts at 49,905 and brings 95.
  for (let skip = 0, limit = 5; skip <= entries; skip += limit, limit = 100) {
    entries += (await member.ask('getTxHistory', { skip, limit })).length;
  }
  // An incomplete download must not pass for a fast one.
  if (entries !== ENTRIES) throw new Error(`There are ${entries} entries`);
}

export const walletServiceMeasures: Measure[] = [
  {
    name: '50,000 history entries downloaded',
    limit: 3000,
    async prepare() {
      const bed = new TestBed({ onDisk: true });
      const member = await createBusyWallet(bed);
      return async () => {
        await download(member);
        bed.stop();
      };
    },
  },
  {
    name: '1,000 statuses of as many wallets',
    limit: 20_000,
    async prepare() {
      const bed = new TestBed({ onDisk: true });
      const wallets = await createWallets(bed);
      // Made beforehand, so that the returned function spends its time on the requests alone.
      const requests = wallets.map((wallet) => wallet.headersFor('getStatus', {}));
      return async () => {
        for (const headers of requests) await bed.ask('getStatus', {}, headers);
        bed.stop();
      };
    },
  },
];
