/*
 * Tests the chains of btc, bch and nvx from outside, through fund, broadcast, mine and the
 * queries. A typical test opens a chain, funds an address from the faucet, spends that output by a
 * transaction from sign, and compares balances, history or the message of a refusal. By default
 * sign makes a valid payment, and the optional fields of Payment bend it at a chosen point. The
 * expected heights count the faucet's own block as number 1 and hold as long as no block is made
 * except by the tests.
 */
import { secp256k1 } from '@noble/curves/secp256k1.js';
import { ripemd160 } from '@noble/hashes/legacy.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { hex } from '@scure/base';
import { OutScript, p2ms, p2pkh, p2sh, p2wpkh, SigHash, Transaction } from '@scure/btc-signer';
import { RawOldTx, Script } from '@scure/btc-signer/script.js';
import { type AddressTarget, encodeAddress } from '../../wallet-client/addresses/codec';
import type { CoinCode } from '../../wallet-client/wire';
import type { Chain } from './chain';
import { openChains } from './chains';

/**
 * Fixed keys make the scripts and addresses the same in each run.
 */
const keys = [1, 2, 3].map((byte) => new Uint8Array(32).fill(byte));
const publicKeys = keys.map((key) => secp256k1.getPublicKey(key));
const single = p2pkh(publicKeys[0]).script;
/**
 * Any two of the three keys can spend this; its script holds just the hash, so the spender has to
 * show redeemScript.
 */
const shared = p2sh(p2ms(2, publicKeys));

type Coin = Exclude<CoinCode, 'eth'>;
const COINS: Coin[] = ['btc', 'bch', 'nvx'];

function addressOf(coin: Coin, script: Uint8Array): string {
  return encodeAddress(coin, 'livenet', OutScript.decode(script) as AddressTarget);
}

interface Payment {
  txid: string;
  /**
   * The first output if left out, which is where fund puts the payment, before the change.
   */
  vout?: number;
  /** Of the output that is spent. */
  amount: bigint;
  /**
   * Compared by identity: single itself means one signature and its key, and anything else is
   * spent as the shared script.
   */
  lock?: typeof single;
  /** Who signs, in this order. */
  signers?: Uint8Array[];
  outputs: { script: Uint8Array; amount: bigint }[];
  /**
   * Goes into the digest and is also the last byte of each signature.
   */
  sigHash?: number;
  /**
   * Also sets the sequence of the input to 0, as the highest sequence would switch the lock off.
   */
  lockTime?: number;
  /**
   * Gets the DER bytes before the sigHash byte is added, so a test can bend the encoding alone.
   */
  changeSignature?: (signature: Uint8Array) => Uint8Array;
}

/** A part of the library that its types leave out. */
interface LegacyDigest {
  preimageLegacy(index: number, script: Uint8Array, sigHash: number): Uint8Array;
}

/** Signs by the wallet library, not by the code that is tested. */
function sign(coin: Coin, payment: Payment): string {
  const { txid, vout = 0, amount, lock = single, outputs, lockTime } = payment;
  const { signers = lock === single ? [keys[0]] : [keys[0], keys[1]] } = payment;
  // On bch the bit 0x40 is added to the usual 0x01, which marks a signature as made for that
  // chain.
  const { sigHash = coin === 'bch' ? 0x41 : 0x01 } = payment;
  const { changeSignature = (signature: Uint8Array) => signature } = payment;
  // These options let the library build what the chain should refuse, such as an output script
  // that pays no address.
  const transaction = new Transaction({
    allowUnknownInputs: true,
    allowUnknownOutputs: true,
    disableScriptCheck: true,
    lockTime,
  });
  transaction.addInput({ txid, index: vout, sequence: lockTime ? 0 : 0xffffffff });
  for (const output of outputs) transaction.addOutput(output);
  // The signature covers the script that is run: for the shared one that is redeemScript, not the
  // output script with its hash.
  const signed = lock === single ? single : shared.redeemScript;
  // The bch digest has the form of witness version 0 and includes the amount spent; the other
  // coins use the old form without it.
  const digest =
    coin === 'bch'
      ? transaction.preimageWitnessV0(0, signed, sigHash, amount)
      : (transaction as unknown as LegacyDigest).preimageLegacy(0, signed, sigHash);
  const signatures = signers.map((key) =>
    Uint8Array.of(
      ...changeSignature(secp256k1.sign(digest, key, { prehash: false, format: 'der' })),
      sigHash,
    ),
  );
  // The 0 in front is for the multi-signature opcode, which takes one item more from the stack
  // than it uses. The script itself comes last.
  const finalScriptSig = Script.encode(
    lock === single ? [...signatures, publicKeys[0]] : [0, ...signatures, signed],
  );
  transaction.updateInput(0, { finalScriptSig }, true);
  return hex.encode(transaction.toBytes(true, false));
}

function openChain(coin: Coin): Chain {
  return openChains({ byHand: true }).of(coin, 'livenet');
}

describe.each(COINS)('%s', (coin) => {
  const address = addressOf(coin, single);
  const sharedAddress = addressOf(coin, shared.script);

  it('moves funds, from the mempool into a block', () => {
    const chain = openChain(coin);
    const funding = chain.fund(address, 100_000n);
    chain.mine();
    const raw = sign(coin, {
      txid: funding,
      amount: 100_000n,
      outputs: [
        { script: shared.script, amount: 60_000n },
        { script: single, amount: 39_000n },
      ],
    });
    const txid = chain.broadcast(raw);
    // Sending the same bytes twice gives the same id and leaves the balance as it was.
    expect(chain.broadcast(raw)).toBe(txid);
    // The funding of 100,000 is spent by a waiting transaction, so nothing confirmed is left, and
    // the change of 39,000 is in the mempool.
    expect(chain.account(address)).toMatchObject({ balance: 39_000n, confirmedBalance: 0n });
    expect(chain.unspent([sharedAddress])).toEqual([
      { txid, vout: 0, amount: 60_000n, address: sharedAddress, height: undefined },
    ]);

    chain.mine();
    const back = sign(coin, {
      txid,
      amount: 60_000n,
      lock: shared.script,
      outputs: [{ script: single, amount: 59_000n }],
    });
    chain.broadcast(back);
    // 39,000 from the block and 59,000 from the mempool make 98,000.
    expect(chain.account(address)).toMatchObject({ balance: 98_000n, confirmedBalance: 39_000n });
    // The payment back still waits and leads; the first payment is in block 3 and the funding in
    // block 2, after the faucet's block.
    expect(chain.history([address, sharedAddress]).map((entry) => entry.height)).toEqual([
      undefined,
      3,
      2,
    ]);
    // Skipping the payment back leaves the first payment, whose fee is 100,000 - 60,000 - 39,000 =
    // 1000.
    expect(chain.history([address], { skip: 1, limit: 1 })).toEqual([
      expect.objectContaining({ txid, raw, fee: 1000n, height: 3, replaced: false }),
    ]);
  });

  it('refuses what a node would refuse', () => {
    const chain = openChain(coin);
    const amount = 100_000n;
    const txid = chain.fund(address, amount);
    const sharedTxid = chain.fund(sharedAddress, amount);
    const outputs = [{ script: single, amount: 90_000n }];
    const lock = shared.script;
    // A chain whose sigHash differs: bch for btc and nvx, btc for bch.
    const other = coin === 'bch' ? 'btc' : 'bch';
    // If s fits a signature, so does the order of the curve less s. Nodes take the lower of the
    // two, so that nobody can change a transaction's id by swapping them.
    const highS = (der: Uint8Array) => {
      const { r, s } = secp256k1.Signature.fromBytes(der, 'der');
      return new secp256k1.Signature(r, secp256k1.Point.Fn.ORDER - s).toBytes('der');
    };
    // The zero in front is allowed for numbers whose first bit is set only.
    const longer = (der: Uint8Array) => {
      // In DER, byte 3 is the length of r and r starts at byte 4. One zero is added to what is
      // there: none becomes one, one becomes two. Both lengths in front are written anew, so the
      // surplus zero is the sole mistake.
      const zeros = der[4] === 0 ? 2 : 1;
      const r = [
        ...Array<number>(zeros).fill(0),
        ...der.subarray(der[4] === 0 ? 5 : 4, 4 + der[3]),
      ];
      const rest = der.subarray(4 + der[3]);
      return Uint8Array.of(0x30, 2 + r.length + rest.length, 0x02, r.length, ...r, ...rest);
    };
    // The amounts lie close to their limits: 100,001 is one more than the input holds, 545 is one
    // below the dust limit of 546 for this script, and 100,001 bytes are one too many. Cutting two
    // hex digits takes the last byte off the lock time.
    const refused: [string, string][] = [
      [sign(coin, { txid, amount, outputs, changeSignature: longer }), 'signature is wrong'],
      [sign(coin, { txid, amount, outputs, signers: [keys[1]] }), 'signature is wrong'],
      [sign(coin, { txid, amount, outputs, changeSignature: highS }), 'signature is wrong'],
      [sign(other, { txid, amount, outputs }), 'of another kind or chain'],
      [sign(coin, { txid, amount, outputs, sigHash: SigHash.NONE }), 'of another kind or chain'],
      [sign(coin, { txid: sharedTxid, amount, outputs }), 'expected the script'],
      [sign(coin, { txid, amount, outputs, lock }), 'expected a signature and the key'],
      [
        sign(coin, { txid: sharedTxid, amount, outputs, lock, signers: [keys[1], keys[0]] }),
        'out of order',
      ],
      [
        sign(coin, { txid: sharedTxid, amount, outputs, lock, signers: [keys[0], keys[0]] }),
        'out of order',
      ],
      [
        sign(coin, { txid: sharedTxid, amount, outputs, lock, signers: [keys[0]] }),
        'expected an empty item and 2 signatures',
      ],
      [sign(coin, { txid: '11'.repeat(32), amount, outputs }), 'does not exist'],
      [sign(coin, { txid, vout: 7, amount, outputs }), 'does not exist'],
      [
        sign(coin, { txid, amount, outputs: [{ script: single, amount: 100_001n }] }),
        'more is paid',
      ],
      [
        sign(coin, { txid, amount, outputs: [{ script: single, amount: 99_990n }] }),
        'the fee of 10',
      ],
      [sign(coin, { txid, amount, outputs: [{ script: single, amount: 545n }] }), 'dust'],
      [
        sign(coin, { txid, amount, outputs: [{ script: Uint8Array.of(0x51), amount: 1000n }] }),
        'pays no address',
      ],
      [sign(coin, { txid, amount, outputs, lockTime: 900_000 }), 'locked for now'],
      [sign(coin, { txid, amount, outputs }).slice(0, -2), 'not a transaction'],
      ['', 'not a transaction'],
      ['00'.repeat(100_001), 'too large'],
    ];
    for (const [raw, message] of refused) expect(() => chain.broadcast(raw)).toThrow(message);
    // None of the refused transactions may have spent the output or left a trace in the balance.
    expect(chain.account(address).balance).toBe(amount);
  });

  it('refuses a double spend, until a block holds it', () => {
    const chain = openChain(coin);
    const spent = { txid: chain.fund(address, 100_000n), amount: 100_000n };
    const first = chain.broadcast(
      sign(coin, { ...spent, outputs: [{ script: single, amount: 90_000n }] }),
    );
    const built = chain.broadcast(
      sign(coin, {
        txid: first,
        amount: 90_000n,
        outputs: [{ script: single, amount: 80_000n }],
      }),
    );
    // Spends the same output as first, on which built depends in turn.
    const rival = sign(coin, { ...spent, outputs: [{ script: shared.script, amount: 95_000n }] });
    expect(() => chain.broadcast(rival)).toThrow('double spend');

    // The block takes the rival by force: first is replaced, and built falls with it, as the
    // output it spends is gone.
    chain.mine([rival]);
    expect(chain.transaction(first)!.replaced).toBe(true);
    expect(chain.transaction(built)!.replaced).toBe(true);
    expect(chain.account(address).balance).toBe(0n);
    expect(chain.account(sharedAddress).confirmedBalance).toBe(95_000n);
    // The rival is in a block by now, so it is neither its own rival nor stored again, and the new
    // block is simply made without it.
    expect(() => chain.mine([rival])).not.toThrow();
  });
});

it('refuses to spend by a script that it cannot read', () => {
  const chain = openChain('btc');
  // It says that 11 bytes follow.
  const script = Uint8Array.of(11);
  const target: AddressTarget = { type: 'sh', hash: ripemd160(sha256(script)) };
  const txid = chain.fund(encodeAddress('btc', 'livenet', target), 100_000n);
  // Carries no signature, since the script has to be refused before any signature matters.
  const raw = RawOldTx.encode({
    version: 2,
    inputs: [
      {
        txid: hex.decode(txid),
        index: 0,
        finalScriptSig: Script.encode([0, script]),
        sequence: 0xffffffff,
      },
    ],
    outputs: [{ script: single, amount: 90_000n }],
    lockTime: 0,
  });
  expect(() => chain.broadcast(hex.encode(raw))).toThrow('only m-of-n scripts');
});

it('pays the newer address forms on btc only', () => {
  const { script } = p2wpkh(publicKeys[0]);
  const outputs = [{ script, amount: 90_000n }];
  for (const coin of COINS) {
    const chain = openChain(coin);
    const txid = chain.fund(addressOf(coin, single), 100_000n);
    // A function, as toThrow has to make the call itself.
    const pay = () => chain.broadcast(sign(coin, { txid, amount: 100_000n, outputs }));
    if (coin === 'btc') expect(pay()).toHaveLength(64);
    else expect(pay).toThrow('pays no address');
  }
});

// The amount is compared with the faucet first, then the address is read, then dust is refused. So
// 10 units pass the first two steps and fail at the third, while 10^16 is more than the 2.1 ×
// 10^15 that exist.
it.each([
  [
    'btc',
    'livenet',
    'mkpZhYtJu2r87Js3pDiWJDmPte2NRZ8bJV',
    1000n,
    'expected an address of btc livenet',
  ],
  [
    'btc',
    'testnet',
    '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA',
    1000n,
    'expected an address of btc testnet',
  ],
  ['nvx', 'livenet', '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', 10n, 'dust'],
  ['btc', 'livenet', '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', 10n ** 16n, 'holds less'],
] as const)(
  'refuses to fund an address of %s %s: %s, %s',
  (coin, network, address, amount, why) => {
    const chain = openChains({ byHand: true }).of(coin, network);
    expect(() => chain.fund(address, amount)).toThrow(why);
  },
);
