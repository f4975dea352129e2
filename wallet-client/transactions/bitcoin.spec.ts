import { secp256k1 } from '@noble/curves/secp256k1.js';
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import { p2ms, p2pkh, p2sh, Transaction as OtherTransaction } from '@scure/btc-signer';
import {
  joinTransaction,
  type Lock,
  orderInputs,
  orderOutputs,
  readTransaction,
  signingDigests,
} from './bitcoin';
import { estimateSize, feeOf } from './fees';

const privateKeys = [1, 2, 3].map((byte) => new Uint8Array(32).fill(byte));
const publicKeys = privateKeys.map((key) => secp256k1.getPublicKey(key));

const keyOutput = p2pkh(publicKeys[0]);
const sharedOutput = p2sh(p2ms(2, publicKeys));
const receiver = p2pkh(publicKeys[2]).script;

const wallets = [
  {
    name: 'a single key',
    output: keyOutput.script,
    lock: { script: keyOutput.script, publicKeys: publicKeys.slice(0, 1) },
    signers: privateKeys.slice(0, 1),
    size: { addressType: 'P2PKH', m: 1, n: 1 },
  },
  {
    name: '2 of 3 keys',
    output: sharedOutput.script,
    lock: { script: sharedOutput.redeemScript, publicKeys, m: 2 } as Lock,
    signers: [privateKeys[0], privateKeys[2]],
    size: { addressType: 'P2SH', m: 2, n: 3 },
  },
] as const;

/** Three payments to a wallet, each in a transaction of its own. */
function paymentsTo(output: Uint8Array): OtherTransaction[] {
  // The amounts are out of order and add up to 180,000. The index goes into the input below, so
  // that each payment gets an id of its own.
  return [70_000n, 20_000n, 90_000n].map((amount, index) => {
    const payment = new OtherTransaction({ allowUnknownInputs: true, disableScriptCheck: true });
    // Takes place 0, so that the wallet's output stands at place 1, where `spend` looks for it.
    payment.addOutput({ script: receiver, amount: 1000n });
    payment.addOutput({ script: output, amount });
    payment.addInput({ txid: new Uint8Array(32).fill(index), index, finalScriptSig: receiver });
    return payment;
  });
}

function spend(payments: OtherTransaction[], lock: Lock, cash: boolean) {
  const inputs = payments.map((payment) => {
    // The amount is read back from the encoded payment, so `readTransaction` is exercised here
    // too.
    const [, { amount }] = readTransaction(payment.hex).outputs;
    return { txid: payment.id, vout: 1, amount, lock };
  });
  // Pays out 175,000 of the 180,000, which leaves a fee of 5,000. `orderOutputs` puts the 25,000
  // first.
  const outputs = orderOutputs([
    { script: receiver, amount: 150_000n },
    { script: keyOutput.script, amount: 25_000n },
  ]);
  return { cash, inputs: orderInputs(inputs), outputs };
}

function sign(digests: Uint8Array[], signers: readonly Uint8Array[]) {
  // One map for each input, in the order of the digests, since `joinTransaction` finds an input's
  // signatures by index and then by public key in hex.
  return digests.map(
    (digest) =>
      new Map(
        signers.map((key) => [
          bytesToHex(secp256k1.getPublicKey(key)),
          secp256k1.sign(digest, key, { prehash: false }),
        ]),
      ),
  );
}

describe.each(wallets)('a transaction from $name', ({ output, lock, signers, size }) => {
  it('equals the one that another implementation signs', () => {
    const payments = paymentsTo(output);
    const transaction = spend(payments, lock, false);
    const { raw, txid } = joinTransaction(transaction, sign(signingDigests(transaction), signers));

    const other = new OtherTransaction();
    for (const { txid, vout } of transaction.inputs) {
      const payment = payments.find(({ id }) => id === txid)!;
      // For the single key both names hold the same array, so comparing references is enough. For
      // 2 of 3 the output holds only the hash of the script, and the other implementation needs
      // the script itself.
      const redeemScript = lock.script === output ? undefined : lock.script;
      other.addInput({ txid, index: vout, nonWitnessUtxo: payment.toBytes(true), redeemScript });
    }
    for (const paid of transaction.outputs) other.addOutput(paid);
    for (const key of signers) other.sign(key);
    other.finalize();
    // The bytes can be equal because ECDSA signatures are deterministic here: the same key and
    // digest give the same signature.
    expect({ raw, txid }).toEqual({ raw: other.hex, txid: other.id });
  });

  it('signs for Bitcoin Cash what covers the amounts', () => {
    const transaction = spend(paymentsTo(output), lock, true);
    const other = new OtherTransaction({ allowUnknownInputs: true, disableScriptCheck: true });
    for (const { txid, vout } of transaction.inputs) other.addInput({ txid, index: vout });
    for (const paid of transaction.outputs) other.addOutput(paid);
    // Bitcoin Cash signs the BIP 143 digest even for these plain inputs. The amount is passed for
    // each input because the digest covers it, and 0x41 is the flag that `joinTransaction`
    // appends.
    expect(signingDigests(transaction)).toEqual(
      transaction.inputs.map(({ amount }, index) =>
        other.preimageWitnessV0(index, lock.script, 0x41, amount),
      ),
    );
  });

  it('is never larger than estimated, and hardly smaller', () => {
    const transaction = spend(paymentsTo(output), lock, false);
    const { raw } = joinTransaction(transaction, sign(signingDigests(transaction), signers));
    const estimate = estimateSize(size, 3, transaction.outputs);
    // `raw` is hex, two characters to the byte.
    expect(raw.length / 2).toBeLessThanOrEqual(estimate);
    // Allows less than 6 bytes of slack for each of the three inputs: at 18 bytes below the
    // estimate the test fails.
    expect(raw.length / 2).toBeGreaterThan(estimate - 3 * 6);
  });
});

it('orders inputs by transaction and place', () => {
  const outpoints = [
    ['28e0fdd185542f2c6ea19030b0796051e7772b6026dd5ddccd7a2f93b73e6fc2', 0],
    ['0e53ec5dfb2cb8a71fec32dc9a634a35b7e24799295ddd5278217822e0b31f57', 11],
    ['0e53ec5dfb2cb8a71fec32dc9a634a35b7e24799295ddd5278217822e0b31f57', 2],
  ] as const;
  // The ids are compared as written, so 0e… comes before 28…. Within one transaction places
  // compare as numbers: 2 before 11, where text would put 11 first.
  const ordered = orderInputs(outpoints.map(([txid, vout]) => ({ txid, vout })));
  expect(ordered.map(({ vout }) => vout)).toEqual([2, 11, 0]);
});

it('orders outputs by amount and script', () => {
  const outputs = [
    [40_000_000_000n, '76a9145be32612930b8323add2212a4ec03c1562084f8488ac'],
    [400_057_456n, '76a9144a5fba237213a062f6f57978f796390bdcf8d01588ac'],
    [400_057_456n, '76a9144a5fba237213a062f6f57978f796390bdcf8d01488ac'],
  ] as const;
  // Given in exactly the reverse of the expected order. The larger amount goes last, and the two
  // equal amounts are told apart by their scripts, which first differ at …d014 and …d015.
  const ordered = orderOutputs(
    outputs.map(([amount, script]) => ({ amount, script: hexToBytes(script) })),
  );
  expect(ordered.map(({ script }) => bytesToHex(script))).toEqual(
    outputs.map(([, script]) => script).reverse(),
  );
});

it('leaves the witnesses out of the id', () => {
  // The signed example of BIP 143 with one native and one plain input.
  const raw =
    '01000000000102fff7f7881a8099afa6940d42d1e7f6362bec38171ea3edf433541db4e4ad969f00000000494830450221008b9d1dc26ba6a9cb62127b02742fa9d754cd3bebf337f7a55d114c8e5cdd30be022040529b194ba3f9281a99f2b1c0a19c0489bc22ede944ccf4ecbab4cc618ef3ed01eeffffffef51e1b804cc89d182d279655c3aa89e815b1b309fe287d9b2b55d57b90ec68a0100000000ffffffff02202cb206000000001976a9148280b37df378db99f66f85c95a783a76ac7a6d5988ac9093510d000000001976a9143bde42dbee7e4dbe6a21b2d50ce2f0167faa815988ac000247304402203609e17b84f6a7d30c80bfa610b5b4542f32a8a0d5447a12fb1366d7f01cc44a0220573a954c4518331561406f90300e8f3358f51928d43c212a8caed02de67eebee0121025476c2e83188368da1ff3e292e7acafcdb3566bb0ad253f62fc70f07aeee635711000000';
  // Hashing all the bytes of `raw` would give another id, as they include the marker and the
  // witnesses.
  expect(readTransaction(raw).txid).toBe(
    'e8151a2af31c368a35053ddd4bdb285a8595c769a3ad83e0fa02314a602d4609',
  );
});

it('rounds fees up', () => {
  // 226 × 1001 / 1000 is 226.226; a plain bigint division would drop the fraction and give 226.
  expect(feeOf(226, 1001n)).toBe(227n);
});
