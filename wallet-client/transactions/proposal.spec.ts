/*
 * Takes payments through building, signing, checking and joining with keys from fixed seeds, so
 * that nothing depends on a network or on chance. Helpers make a wallet from the first accounts,
 * fund it with hand-encoded transactions and spend these in a payment that adds up; several tests
 * then change one detail and expect a refusal or another digest. Eth, which has no inputs, gets a
 * payment of its own.
 */
import { bytesToHex } from '@noble/hashes/utils.js';
import { HDKey } from '@scure/bip32';
import { RawOldTx } from '@scure/btc-signer/script.js';
import { outputScript } from '../addresses/codec';
import { type AddressSource, deriveAddress } from '../addresses/derive';
import type { CoinCode, WireProposal } from '../wire';
import { readTransaction } from './bitcoin';
import {
  areSignaturesValid,
  buildProposal,
  checkInputs,
  joinProposal,
  type ProposedPayment,
  signProposal,
} from './proposal';

type Payment = ProposedPayment & Pick<WireProposal, 'previousTxs'>;

/**
 * These master keys serve directly as account keys, so a path such as m/0/7 starts at them.
 * Account 0 is also the first entry of a wallet's publicKeyRing.
 */
const accounts = [1, 2, 3].map((byte) => HDKey.fromMasterSeed(new Uint8Array(32).fill(byte)));

function walletOf(coin: CoinCode, m: number, n: number): AddressSource {
  const publicKeyRing = accounts.slice(0, n).map((key) => ({ xPubKey: key.publicExtendedKey }));
  return { coin, network: 'livenet', m, publicKeyRing };
}

function signAs(member: number, wallet: AddressSource, payment: ProposedPayment) {
  const signatures = signProposal(buildProposal(wallet, payment), accounts[member]);
  return { xPubKey: accounts[member].publicExtendedKey, signatures };
}

/** A transaction that pays 40000 to the wallet. */
function fund(wallet: AddressSource, path: string): string {
  const { address } = deriveAddress(wallet, path);
  const script = outputScript(wallet.coin, wallet.network, address);
  const input = { txid: new Uint8Array(32), index: 0, finalScriptSig: script, sequence: 0 };
  const outputs = [{ script, amount: 40_000n }];
  return bytesToHex(RawOldTx.encode({ version: 1, inputs: [input], outputs, lockTime: 0 }));
}

/** Pays 57000 from twice 40000. */
function paymentFrom(wallet: AddressSource): Payment {
  const { coin, network } = wallet;
  const paths = ['m/0/0', 'm/0/7'];
  const previousTxs = paths.map((path) => fund(wallet, path));
  const inputs = paths.map((path, index) => {
    // The txid is read back from the encoded bytes, so that the input names the very transaction
    // in previousTxs. Its vout is 0 because fund writes a single output.
    const { txid } = readTransaction(previousTxs[index]);
    return { txid, vout: 0, amount: '40000', address: deriveAddress(wallet, path).address, path };
  });
  const outputs = ['m/0/90', 'm/0/91'].map((path, index) => ({
    toAddress: deriveAddress(walletOf(coin, 1, 1), path).address,
    amount: ['50000', '7000'][index],
  }));
  // 50000 + 7000 + 22000 + 1000 is 80000, the sum of both inputs; buildProposal throws on another
  // total.
  const change = { ...deriveAddress(wallet, 'm/1/3'), amount: '22000' };
  return { coin, network, inputs, previousTxs, outputs, change, fee: '1000' };
}

/**
 * The fee must equal gasPrice times gasLimit, here 2 × 21000 = 42000. The sender is derived from
 * the wallet, not read from `eth.from`.
 */
const ethereumPayment: ProposedPayment = {
  coin: 'eth',
  network: 'livenet',
  inputs: [],
  outputs: [{ toAddress: deriveAddress(walletOf('eth', 1, 1), 'm/0/1').address, amount: '7' }],
  fee: '42000',
  eth: { from: '', nonce: 3, gasPrice: '2', gasLimit: 21000 },
};

describe.each([
  ['btc', 1, 1],
  ['nvx', 2, 2],
  ['bch', 1, 1],
  ['bch', 2, 3],
] as const)('a %s payment that needs %i of %i members', (coin, m, n) => {
  const wallet = walletOf(coin, m, n);
  const payment = paymentFrom(wallet);
  const members = accounts.slice(0, m).map((_, index) => signAs(index, wallet, payment));

  it('becomes a transaction that pays everyone', () => {
    const { raw } = joinProposal(buildProposal(wallet, payment), members);
    const paid = [...payment.outputs, { toAddress: payment.change!.address, amount: '22000' }];
    expect(readTransaction(raw).outputs).toEqual(
      expect.arrayContaining(
        paid.map(({ toAddress, amount }) => ({
          script: outputScript(coin, 'livenet', toAddress),
          amount: BigInt(amount),
        })),
      ),
    );
  });

  it('takes a signature for this payment only', () => {
    const [member] = members;
    expect(areSignaturesValid(buildProposal(wallet, payment), member)).toBe(true);

    // The extra 1000 of fee comes out of the change, so the amounts still add up (57000 + 21000 +
    // 2000 = 80000) and building succeeds. The smaller change gives other digests, which the old
    // signatures don't fit.
    const dearer = { ...payment, fee: '2000', change: { ...payment.change!, amount: '21000' } };
    expect(areSignaturesValid(buildProposal(wallet, dearer), member)).toBe(false);
  });

  it('returns the change to the wallet, whatever address is named', () => {
    const diverted = { ...payment.change!, address: payment.outputs[0].toAddress };
    // The change script is derived from the path, so a foreign address has no effect: equal
    // digests mean that the same outputs get signed.
    const { toSign } = buildProposal(wallet, { ...payment, change: diverted });
    expect(toSign).toEqual(buildProposal(wallet, payment).toSign);
  });

  it('refuses amounts that do not add up', () => {
    expect(() => buildProposal(wallet, { ...payment, fee: '900' })).toThrow('differ');
  });
});

// Functions, because each change builds on a payment made for the coin at hand. The first input
// holds 40000 at m/0/0, so 39999 is a wrong amount and m/0/8 derives another script. Leaving out
// the second input is no reason to refuse, as checkInputs compares no totals.
it.each<[string, (payment: Payment) => Partial<Payment>]>([
  ['a smaller amount', ({ inputs }) => ({ inputs: [{ ...inputs[0], amount: '39999' }] })],
  ['an address of another', ({ inputs }) => ({ inputs: [{ ...inputs[0], path: 'm/0/8' }] })],
  ['no transaction before it', () => ({ previousTxs: [] })],
])('refuses an input with %s', (_, change) => {
  for (const coin of ['btc', 'bch'] as const) {
    const wallet = walletOf(coin, 2, 3);
    const payment = paymentFrom(wallet);
    expect(() => checkInputs(wallet, payment)).not.toThrow();
    expect(() => checkInputs(wallet, { ...payment, ...change(payment) })).toThrow(
      expect.objectContaining({ code: 'COULD_NOT_BUILD_TRANSACTION' }),
    );
  }
});

it('signs and joins an eth payment', () => {
  const wallet = walletOf('eth', 1, 1);
  const transaction = buildProposal(wallet, ethereumPayment);
  const member = signAs(0, wallet, ethereumPayment);
  expect(areSignaturesValid(transaction, member)).toBe(true);
  // joinEthereum throws unless one of the two possible senders is the wallet's address, so getting
  // a result at all shows that the right key signed.
  expect(joinProposal(transaction, [member]).raw).toMatch(/^0x/);
});

it.each([
  ['two recipients', { outputs: [...ethereumPayment.outputs, ...ethereumPayment.outputs] }],
  ['another fee than it charges', { fee: '41999' }],
])('refuses an eth payment with %s', (_, change) => {
  expect(() => buildProposal(walletOf('eth', 1, 1), { ...ethereumPayment, ...change })).toThrow(
    expect.objectContaining({ code: 'COULD_NOT_BUILD_TRANSACTION' }),
  );
});
