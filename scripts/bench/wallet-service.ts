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
/** As many as a transaction holds with ease. */
const RECIPIENTS = 500;

/** Wallets of btc with a hundred transactions each. */
async function createWallets(bed: TestBed): Promise<TestMember[]> {
  const [payer] = await createTestWallet(bed, { singleAddress: true });
  await fund(payer, 10n ** 14n);
  const wallets: TestMember[] = [];
  for (let i = 0; i < WALLETS; i++) wallets.push(...(await createTestWallet(bed)));

  for (let round = 0; round < ADDRESSES; round++) {
    const addresses = wallets.map(
      ({ id }) => createAddress(bed.service, findMember(bed.service, id)!).address,
    );
    for (let i = 0; i < PAYMENTS_TO_EACH; i++) {
      for (let first = 0; first < WALLETS; first += RECIPIENTS) {
        const outputs = addresses
          .slice(first, first + RECIPIENTS)
          .map((toAddress) => ({ toAddress, amount: '10000' }));
        await payer.broadcast(
          await payer.sign(await payer.publish(await payer.create({ outputs }))),
        );
      }
    }
    bed.chains.of('btc', 'livenet').mine();
  }
  return wallets;
}

export const walletServiceMeasures: Measure[] = [
  {
    name: '1,000 statuses of as many wallets',
    limit: 20_000,
    async prepare() {
      const bed = new TestBed({ onDisk: true });
      const wallets = await createWallets(bed);
      const requests = wallets.map((wallet) => wallet.headersFor('getStatus', {}));
      return async () => {
        for (const headers of requests) await bed.ask('getStatus', {}, headers);
        bed.stop();
      };
    },
  },
];
