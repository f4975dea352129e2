/*
 * Tries out the simulated eth chain from outside: payments are signed with fixed keys, broadcast
 * and put into blocks by hand, then accounts and transactions are read back. All tests but the
 * last start from `openChain`, where Alice's funds are confirmed already. What is expected follows
 * from the order of nonces, the price of gas and the funds as of the last block, since a broadcast
 * alone moves nothing.
 */
import { addr, Transaction } from 'micro-eth-signer';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Database } from '../database';
import { ACCOUNT_CHAIN_TABLES, AccountChain } from './account-chain';
import { ChainError } from './chain';
import { openChains } from './chains';
import { SAFE, SALE } from './contracts';

const GWEI = 10n ** 9n;
const ETHER = 10n ** 18n;
const PRICE = 8n * GWEI;
/**
 * 21,000 gas at 8 gwei are 168,000 gwei. `PRICE` lies above the 6.4 gwei that the chain asks by
 * default, so the next block takes such a payment.
 */
const FEE = 21_000n * PRICE;
const [alice, bob] = [1, 2].map((byte) => new Uint8Array(32).fill(byte));
const [aliceAddress, bobAddress] = [alice, bob].map((key) => addr.fromPrivateKey(key));

/**
 * `false` leaves out extra entropy, so equal fields give equal bytes and the same txid.
 */
function sign(key: Uint8Array, fields: Partial<Parameters<typeof prepare>[0]> = {}): string {
  return prepare({ to: bobAddress, value: ETHER, nonce: 0n, ...fields })
    .signBy(key, false)
    .toHex();
}

/**
 * `fields` come last and win over the defaults, even an explicit `chainId: undefined`. The
 * library's strict checks are off, so that bad payments reach the chain, which has to refuse them.
 */
function prepare(fields: {
  to: string;
  value: bigint;
  nonce: bigint;
  gasLimit?: bigint;
  gasPrice?: bigint;
  chainId?: bigint;
  data?: string;
}) {
  return Transaction.prepare(
    { type: 'legacy', chainId: 1n, gasPrice: PRICE, gasLimit: 21_000n, data: '', ...fields },
    false,
  );
}

/** Alice has 2 ETH. */
function openChain() {
  const chain = openChains({ byHand: true }).ethereum('livenet');
  chain.fund(aliceAddress, 2n * ETHER);
  // Without this block Alice could send nothing: a payment is checked against confirmed funds.
  chain.mine();
  return chain;
}

it('moves funds by blocks, and lets nobody spend them before', () => {
  const chain = openChain();
  // The funds must cover the whole limit, but the fee counts only the 21,000 gas needed. So `rest`
  // is 2 ETH less 1 ETH and `FEE`.
  const raw = sign(alice, { gasLimit: 50_000n });
  const txid = chain.broadcast(raw);
  expect(chain.broadcast(raw)).toBe(txid);
  const rest = ETHER - FEE;
  expect(chain.account(aliceAddress)).toEqual({ balance: rest, confirmedBalance: rest, nonce: 1 });
  expect(chain.account(bobAddress)).toEqual({ balance: ETHER, confirmedBalance: 0n, nonce: 0 });
  // Bob's balance shows 1 ETH already, but his confirmed one is 0 until the block. The address in
  // lower case must still lead to Alice's one account.
  const onwards = sign(bob, { to: aliceAddress.toLowerCase(), value: ETHER / 2n });
  expect(() => chain.broadcast(onwards)).toThrow('the confirmed balance');

  chain.mine();
  chain.broadcast(onwards);
  expect(chain.account(aliceAddress)).toEqual({
    balance: rest + ETHER / 2n,
    confirmedBalance: rest,
    nonce: 1,
  });
  expect(chain.account(bobAddress).balance).toBe(ETHER / 2n - FEE);
  expect(chain.history([bobAddress])).toHaveLength(2);
  expect(chain.transaction(txid)).toMatchObject({
    fee: FEE,
    inputs: [{ address: aliceAddress, amount: ETHER + FEE }],
    outputs: [{ address: bobAddress, amount: ETHER }],
  });
});

// Nonce 0 is in a block and nonce 1 waits when each of these comes. Data costs 10 gas for a zero
// byte and 40 for another, so `0x00ff` needs 21,050. The waiting payment isn't deducted from the
// balance: `ETHER - FEE` is too much because its own fee comes on top.
it.each([
  ['another chain', { chainId: 11155111n }, 'for another chain'],
  ['no chain', { chainId: undefined }, 'for another chain'],
  ['a used nonce', { nonce: 0n, value: 1n }, 'nonce 0 is used'],
  ['a nonce that waits, at no higher price', { nonce: 1n, value: 2n }, 'offers as much'],
  ['too little gas', { nonce: 2n, gasLimit: 20_999n }, 'below the 21000'],
  ['too little gas for its data', { nonce: 2n, data: '0x00ff' }, 'below the 21050'],
  ['a gas price that nobody takes', { nonce: 2n, gasPrice: 1n }, 'below the minimum'],
  ['more than the balance', { nonce: 2n, value: ETHER - FEE }, 'the confirmed balance'],
  ['a new program', { nonce: 2n, to: '0x', data: '0x60', gasLimit: 90_000n }, 'no new programs'],
])('refuses %s', (_name, fields, message) => {
  const chain = openChain();
  chain.broadcast(sign(alice));
  chain.mine();
  chain.broadcast(sign(alice, { nonce: 1n, value: 1n }));
  expect(() => chain.broadcast(sign(alice, fields))).toThrow(message);
});

it('refuses what is no payment', () => {
  const chain = openChain();
  const unsigned = prepare({ to: bobAddress, value: 1n, nonce: 0n }).toHex();
  for (const raw of ['', 'abc', '0x00', unsigned])
    expect(() => chain.broadcast(raw)).toThrow(ChainError);
  // The last 64 digits belong to the signature. Whether decoding or finding the sender fails, it
  // must end in a `ChainError`.
  const forged = sign(alice).replace(/.{64}$/, 'f'.repeat(64));
  expect(() => chain.broadcast(forged)).toThrow(ChainError);
  expect(() => chain.fund(aliceAddress.slice(0, -1), 1n)).toThrow('expected an address');
});

it('keeps a payment whose number comes too early until the gap is filled', () => {
  const chain = openChain();
  const early = chain.broadcast(sign(alice, { nonce: 1n }));
  // The next nonce is the lowest free one, so it stays 0 although 1 is taken.
  expect(chain.account(aliceAddress).nonce).toBe(0);
  expect(chain.account(bobAddress).balance).toBe(0n);
  chain.mine();
  expect(chain.transaction(early)!.height).toBeUndefined();

  // Nonce 0 makes both payments due at once, and one block takes them in the order of their
  // numbers.
  chain.broadcast(sign(alice, { value: 1n }));
  expect(chain.account(aliceAddress).nonce).toBe(2);
  expect(chain.account(bobAddress).balance).toBe(ETHER + 1n);
  chain.mine();
  expect(chain.transaction(early)!.height).toBe(chain.height);
  expect(chain.account(bobAddress).confirmedBalance).toBe(ETHER + 1n);
});

it('lets wait what the price has outrun, with all that comes after it', () => {
  const chain = openChain();
  // The first offers 8 gwei, the second 72. At 16 gwei the second would pay enough, but it can't
  // go before the first, so it counts as outpriced too.
  const txids = [PRICE, 9n * PRICE].map((gasPrice, index) =>
    chain.broadcast(sign(alice, { nonce: BigInt(index), value: 1n, gasPrice })),
  );
  chain.gasPrice = () => 2n * PRICE;
  chain.mine();
  const read = () => txids.map((txid) => chain.transaction(txid)!);
  expect(read().map(({ height }) => height)).toEqual([undefined, undefined]);
  expect(read().map((payment) => chain.isOutpriced(payment))).toEqual([true, true]);
  // An offer equal to the price is enough.
  chain.gasPrice = () => PRICE;
  chain.mine();
  expect(read().map(({ height }) => height)).toEqual([chain.height, chain.height]);
});

describe('a payment that takes the place of another', () => {
  it.each([
    ['by a higher price', true],
    ['in a block', false],
  ])('%s leaves those after it', (_name, isSeen) => {
    const chain = openChain();
    const first = chain.broadcast(sign(alice));
    const second = chain.broadcast(sign(alice, { nonce: 1n, value: 1n }));
    // A seen rival must offer at least a tenth more, and this one offers double. It pays Alice
    // herself, so only its fee of `2 * FEE` is lost. With the second payment she is down by `3 *
    // FEE + 1`.
    const rival = sign(alice, { to: aliceAddress, value: 1n, gasPrice: 2n * PRICE });
    if (isSeen) chain.broadcast(rival);
    chain.mine(isSeen ? [] : [rival]);
    // A height alone doesn't mean that a payment was made: a replaced one has it too.
    expect(chain.transaction(first)).toMatchObject({ replaced: true, height: chain.height });
    expect(chain.transaction(second)).toMatchObject({ replaced: false, height: chain.height });
    expect(chain.account(aliceAddress)).toMatchObject({ balance: 2n * ETHER - 3n * FEE - 1n });
    expect(chain.account(bobAddress)).toMatchObject({ balance: 1n });
    expect(() => chain.broadcast(sign(alice))).toThrow('nonce 0 is used');
  });

  it('drops one that can not be paid any more', () => {
    const chain = openChain();
    chain.broadcast(sign(alice, { value: 1n }));
    const second = chain.broadcast(sign(alice, { nonce: 1n }));
    expect(chain.account(aliceAddress).balance).toBe(ETHER - 2n * FEE - 1n);
    // This costs exactly the 2 ETH that Alice has. The second payment then has the right nonce but
    // no funds, and is dropped as replaced though nothing else took its number.
    chain.mine([sign(alice, { value: 2n * ETHER - FEE })]);
    expect(chain.transaction(second)).toMatchObject({ replaced: true });
    expect(chain.account(aliceAddress)).toEqual({ balance: 0n, confirmedBalance: 0n, nonce: 1 });
  });
});

describe('a program', () => {
  const price = { gasPrice: PRICE, data: '' };

  it('takes more gas than a plain payment, and nothing without it', () => {
    const chain = openChain();
    // 21,000 for any payment and 23,000 for this recipient. The program is found by its
    // checksummed address, so lower case must be converted first.
    const gasLimit = chain.estimateGas({ to: SAFE.toLowerCase(), amount: 1n });
    expect(gasLimit).toBe(44_000n);
    // A broadcast demands only the 21,000, so the short one is accepted and fails in the block. It
    // still uses up its nonce, which lets the second follow, and together they burn 65,000 gas.
    const [short, enough] = [21_000n, gasLimit].map((gasLimit, index) =>
      chain.broadcast(
        sign(alice, { ...price, to: SAFE, value: 5n, nonce: BigInt(index), gasLimit }),
      ),
    );
    chain.mine();
    expect(chain.transaction(short)).toMatchObject({ failed: true, fee: FEE });
    expect(chain.transaction(enough)).toMatchObject({ failed: false, fee: 44_000n * PRICE });
    expect(chain.account(SAFE).balance).toBe(5n);
    expect(chain.account(aliceAddress).balance).toBe(2n * ETHER - 5n - 65_000n * PRICE);
  });

  it('may refuse a payment, which costs the fee', () => {
    const chain = openChain();
    const estimate = (amount: bigint) => chain.estimateGas({ to: SALE, amount });
    expect(() => estimate(ETHER + 1n)).toThrow('refuses');
    const gasLimit = estimate(ETHER);
    // The program takes up to 1 ETH per block. Each 0.6 ETH passes alone, but the second would
    // make it 1.2, so it fails and costs only its fee.
    const [first, second] = [0n, 1n].map((nonce) =>
      chain.broadcast(sign(alice, { to: SALE, value: (ETHER * 6n) / 10n, nonce, gasLimit })),
    );
    chain.mine();
    expect(chain.transaction(first)).toMatchObject({ failed: false });
    expect(chain.transaction(second)).toMatchObject({ failed: true, height: chain.height });
    expect(chain.account(aliceAddress).balance).toBe((ETHER * 14n) / 10n - 2n * gasLimit * PRICE);
  });
});

// The old tables counted the mempool in `accounts`. The waiting payment must therefore move into
// the last block, or its 7 would be due a second time.
it('takes over the accounts of an earlier version, which held the mempool too', () => {
  const folder = mkdtempSync(join(tmpdir(), 'chain-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'eth.sqlite');
  // Only the first step of the tables, so that opening the file again has the second left to run.
  const old = new Database(file, ACCOUNT_CHAIN_TABLES.slice(0, 1));
  old.sql('INSERT INTO events (height) VALUES (1)').run();
  // With a key stored, the chain neither funds a new faucet nor mines a block for it, and the
  // height stays 1.
  old.sql('INSERT INTO faucet VALUES (?)').run(bob);
  old.sql(`INSERT INTO accounts VALUES (?, '7', 0)`).run(aliceAddress);
  const outputs = JSON.stringify([{ address: aliceAddress, amount: '7' }]);
  old
    .sql(
      `INSERT INTO transactions (txid, time, size, fee, inputs, outputs, raw)
       VALUES ('a', 0, 0, '0', '[]', ?, x'')`,
    )
    .run(outputs);
  old.close();

  const database = new Database(file, ACCOUNT_CHAIN_TABLES);
  onTestFinished(() => database.close());
  const chain = new AccountChain('livenet', database);
  expect(chain.transaction('a')).toMatchObject({ height: 1 });
  expect(chain.account(aliceAddress)).toMatchObject({ balance: 7n, confirmedBalance: 7n });
});
