/*
 * Checks which outputs selectInputs picks and how the rest splits into fee and change, with a dust
 * limit of 30 throughout. Inputs are compared in order, as exposed ones come first and larger ones
 * before smaller.
 */
import { selectInputs } from './coin-selection';
import type { Utxo } from './funds';

const utxosOf = (...amounts: number[]) =>
  amounts.map((amount) => ({ amount: BigInt(amount) }) as Utxo);
/** 10 an input, 5 for the rest, 5 more for change. */
const feeOf = (inputCount: number, withChange: boolean) =>
  BigInt(inputCount * 10 + (withChange ? 10 : 5));

// In the fifth case 400 falls short of 565, and two inputs must reach 575. The 175 missing is
// covered by 210 as well as by 390, so the smaller is taken.
it.each([
  ['one that fits', [100, 500, 2000], 400, [500], 20, 80],
  ['the smallest that does', [900, 3000, 1000], 850, [900], 20, 30],
  ['no change of dust', [1000], 960, [1000], 40, 0],
  ['several, the largest first', [100, 200, 300, 400], 600, [400, 300], 30, 70],
  ['a smaller one at the end', [400, 390, 210], 550, [400, 210], 30, 30],
  ['everything, to the last unit', [400, 300], 675, [400, 300], 25, 0],
])('takes %s', (_name, amounts, amount, chosen, fee, change) => {
  const selection = selectInputs(utxosOf(...amounts), BigInt(amount), feeOf, 30n)!;
  expect(selection.inputs.map((utxo) => Number(utxo.amount))).toEqual(chosen);
  expect(selection).toMatchObject({ fee: BigInt(fee), change: BigInt(change) });
});

// An exposed output is never swapped for a smaller one, and the search goes on while the next is
// exposed.
it.each([
  ['though a smaller one would do', [2000, 500], 1, [2000]],
  ['though one of it would do', [400, 300, 900], 2, [400, 300]],
  ['and what is missing', [100, 20, 900, 500], 2, [100, 20, 500]],
])('takes all that is exposed, %s', (_name, amounts, count, chosen) => {
  const utxos = utxosOf(...amounts).map((utxo, i) => ({ ...utxo, exposed: i < count }));
  const { inputs } = selectInputs(utxos, 250n, feeOf, 30n)!;
  expect(inputs.map((utxo) => Number(utxo.amount))).toEqual(chosen);
});

it('finds nothing when the fee is not covered', () => {
  // One unit more than the case above that spends everything: 676 + 25 exceeds 700.
  expect(selectInputs(utxosOf(400, 300), 676n, feeOf, 30n)).toBeUndefined();
});
