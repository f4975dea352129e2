import { addr, Transaction } from 'micro-eth-signer';
import { ChainError } from './chain';
import { openChains } from './chains';

const GWEI = 10n ** 9n;
const ETHER = 10n ** 18n;
const FEE = 21_000n * GWEI;
const [alice, bob] = [1, 2].map((byte) => new Uint8Array(32).fill(byte));
const [aliceAddress, bobAddress] = [alice, bob].map((key) => addr.fromPrivateKey(key));

function sign(key: Uint8Array, fields: Partial<Parameters<typeof prepare>[0]> = {}): string {
  return prepare({ to: bobAddress, value: ETHER, nonce: 0n, ...fields })
    .signBy(key, false)
    .toHex();
}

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
    { type: 'legacy', chainId: 1n, gasPrice: GWEI, gasLimit: 21_000n, data: '', ...fields },
    false,
  );
}

function openChain() {
  return openChains({ byHand: true }).of('eth', 'livenet');
}

it('moves funds, from the mempool into a block', () => {
  const chain = openChain();
  chain.fund(aliceAddress, 2n * ETHER);
  expect(chain.account(aliceAddress)).toEqual({
    balance: 2n * ETHER,
    confirmedBalance: 0n,
    nonce: 0,
  });
  chain.mine();
  const raw = sign(alice, { gasLimit: 50_000n });
  const txid = chain.broadcast(raw);
  expect(chain.broadcast(raw)).toBe(txid);
  const rest = ETHER - FEE;
  expect(chain.account(aliceAddress)).toEqual({ balance: rest, confirmedBalance: rest, nonce: 1 });
  chain.broadcast(sign(bob, { to: aliceAddress.toLowerCase(), value: ETHER / 2n }));
  expect(chain.account(aliceAddress)).toMatchObject({
    balance: rest + ETHER / 2n,
    confirmedBalance: rest,
  });
  expect(chain.account(bobAddress).balance).toBe(ETHER / 2n - FEE);
  expect(chain.history([bobAddress])).toHaveLength(2);
  expect(chain.transaction(txid)).toMatchObject({
    fee: FEE,
    inputs: [{ address: aliceAddress, amount: ETHER + FEE }],
    outputs: [{ address: bobAddress, amount: ETHER }],
  });
});

it.each([
  ['another chain', { chainId: 11155111n }, 'for another chain'],
  ['no chain', { chainId: undefined }, 'for another chain'],
  ['a used nonce', { nonce: 0n, value: 1n }, 'nonce 0 is used'],
  ['a nonce out of order', { nonce: 2n }, 'earlier payment'],
  ['too little gas', { nonce: 1n, gasLimit: 20_999n }, 'below the 21000'],
  ['too little gas for its data', { nonce: 1n, data: '0x00ff' }, 'below the 21050'],
  ['a gas price that nobody takes', { nonce: 1n, gasPrice: 1n }, 'below the minimum'],
  ['more than the balance', { nonce: 1n, value: ETHER - FEE }, 'the balance'],
  ['a new program', { nonce: 1n, to: '0x', data: '0x60', gasLimit: 90_000n }, 'no programs'],
])('refuses %s', (_name, fields, message) => {
  const chain = openChain();
  chain.fund(aliceAddress, 2n * ETHER);
  chain.broadcast(sign(alice));
  expect(() => chain.broadcast(sign(alice, fields))).toThrow(message);
});

it('refuses what is no payment', () => {
  const chain = openChain();
  chain.fund(aliceAddress, 2n * ETHER);
  const unsigned = prepare({ to: bobAddress, value: 1n, nonce: 0n }).toHex();
  for (const raw of ['', 'abc', '0x00', unsigned])
    expect(() => chain.broadcast(raw)).toThrow(ChainError);
  const forged = sign(alice).replace(/.{64}$/, 'f'.repeat(64));
  expect(() => chain.broadcast(forged)).toThrow(ChainError);
  expect(() => chain.fund(aliceAddress.slice(0, -1), 1n)).toThrow('expected an address');
});

it('replaces what a block contradicts, with all that was built on it', () => {
  const chain = openChain();
  chain.fund(aliceAddress, 2n * ETHER);
  chain.mine();
  const first = chain.broadcast(sign(alice));
  const second = chain.broadcast(sign(alice, { nonce: 1n, value: 1n }));
  const built = chain.broadcast(sign(bob, { to: aliceAddress, value: ETHER / 2n }));
  chain.mine([sign(alice, { to: aliceAddress, value: 1n })]);
  for (const txid of [first, second, built]) {
    expect(chain.transaction(txid)).toMatchObject({ replaced: true, height: undefined });
  }
  expect(chain.account(aliceAddress)).toMatchObject({ balance: 2n * ETHER - FEE, nonce: 1 });
  expect(chain.account(bobAddress)).toMatchObject({ balance: 0n, nonce: 0 });

  expect(chain.broadcast(sign(alice, { nonce: 1n, value: 1n }))).toBe(second);
  expect(chain.transaction(second)!.replaced).toBe(false);
});
