/*
 * Checks what a payment costs and which outputs are too small to be worth spending, with fee rates
 * and outputs made up in memory. Each test starts from a fee service out of the injector, stubs
 * the rate before asking for amounts, and passes a bare wallet that has just the fields needed
 * here.
 */
import { TestBed } from '@angular/core/testing';
import type { Balance, Utxo } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { FeeProvider } from '../fee/fee.provider';
import { FeeEstimates } from './fee-estimates';

let fees: FeeEstimates;

beforeEach(() => {
  fees = TestBed.inject(FeeEstimates);
});

/**
 * The injector hands out one shared instance, so a rate set after `fees` was made still reaches
 * it, and a later call replaces the earlier rate.
 */
const setFeePerKb = (feePerKb: number) =>
  vi.spyOn(TestBed.inject(FeeProvider), 'getFeeRate').mockResolvedValue(feePerKb);

function walletOf(addressType: string, m: number, n: number, amounts: number[] = []): Wallet {
  const utxos = amounts.map((satoshis) => ({ satoshis }) as Utxo);
  const getUtxos: Wallet['getUtxos'] = (_options, done) => done(null, utxos);
  return {
    coin: 'btc',
    network: 'livenet',
    m,
    n,
    credentials: { addressType },
    getUtxos,
  } as Wallet;
}

it.each([
  ['P2PKH', 1, 1, 246, 2460, 16_400],
  ['P2SH', 1, 1, 251, 2510, 16_733.3],
  ['P2SH', 2, 3, 398, 3980, 26_533.3],
])(
  'estimates what a payment of a %s wallet, %s of %s, costs',
  async (type, m, n, size, fee, low) => {
    // The low amount is the fee divided by 0.15: 2460 / 0.15 = 16,400.
    const wallet = walletOf(type, m, n);
    setFeePerKb(10_000);
    expect(fees.getEstimatedTxSize(wallet)).toBe(size);
    expect(await fees.getMinFee(wallet)).toBe(fee);
    expect(await fees.getLowAmount(wallet)).toBeCloseTo(low, 1);
    // 1.5 per byte is charged as 2, so 246 bytes cost 492, not 369.
    setFeePerKb(1500);
    expect(await fees.getMinFee(wallet)).toBe(2 * size);
  },
);

it.each([
  [[10, 50, 2000], 60, false],
  [[10, 50, 1400], 1460, true],
])('finds what is too small to spend among %j', async (amounts, totalLow, warning) => {
  // At 1 per byte the limit is 246 / 0.15 = 1640: 2000 lies above it, 1400 below, hence 10 + 50 +
  // 1400 = 1460.
  setFeePerKb(1000);
  const found = await fees.getLowUtxos(walletOf('P2PKH', 1, 1, amounts));
  expect(found).toMatchObject({ totalLow, warning, minFee: 511 });
  expect(found.allUtxos).toHaveLength(3);
});

it.each([
  [[10, 50, 2000], false],
  [[10, 50, 1400], true],
])('warns of %j by the balance alone, if the service tells how many', async (amounts, warning) => {
  setFeePerKb(1000);
  const wallet = walletOf('P2PKH', 1, 1, amounts);
  expect(await fees.getLowUtxosWarning(wallet)).toBe(warning);

  const totalAmount = amounts.reduce((sum, amount) => sum + amount);
  const balance = { totalAmount, utxoCount: amounts.length } as Balance;
  wallet.cachedStatus = { balance };
  // From here a fetch fails the test, so the answer must come from the cached total and count.
  wallet.getUtxos = () => expect.unreachable('The outputs were fetched');
  expect(await fees.getLowUtxosWarning(wallet)).toBe(warning);
});

it('has nothing to say of an empty wallet', async () => {
  const wallet = walletOf('P2PKH', 1, 1);
  await expect(fees.getLowUtxos(wallet)).rejects.toThrow('No UTXOs');
  wallet.cachedStatus = { balance: { totalAmount: 0, utxoCount: 0 } as Balance };
  await expect(fees.getLowUtxosWarning(wallet)).rejects.toThrow('No UTXOs');
});
