/*
 * Builds payments with a hundred inputs and times how long one member takes to sign them. Keys and
 * wallet come first, then made-up transactions that fund the wallet's addresses, and then a
 * proposal in the form that the wallet service would send. The finished payment is also exported,
 * so that other measures can sign the same thing.
 */
import { bytesToHex } from '@noble/hashes/utils.js';
import { RawOldTx } from '@scure/btc-signer/script.js';
import { outputScript } from '../../wallet-client/addresses/codec';
import { deriveAddress } from '../../wallet-client/addresses/derive';
import { publicTextOf, readExtendedKey } from '../../wallet-client/addresses/public-keys';
import { type Credentials, readCredentials } from '../../wallet-client/credentials';
import { Key } from '../../wallet-client/key';
import { addressPath } from '../../wallet-client/paths';
import { toTxp, type Txp } from '../../wallet-client/proposals';
import { readTransaction } from '../../wallet-client/transactions/bitcoin';
import type { CoinCode, WireInput } from '../../wallet-client/wire';
import type { Measure } from './measure';

const INPUTS = 100;

interface Payment {
  key: Key;
  wallet: Credentials;
  txp: Txp;
}

/** A payment that nobody has signed yet. */
export function payment(coin: CoinCode, members: number): Payment {
  const keys = Array.from({ length: members }, () => Key.create());
  const wallets = keys.map((key) =>
    readCredentials(key.createCredentials(null, { coin, network: 'livenet', n: members })),
  );
  const [key] = keys;
  // The wallet as its first member sees it, but with the public keys of all, as an address depends
  // on the whole ring. For three members two signatures are needed.
  const wallet = {
    ...wallets[0],
    walletId: 'w',
    m: Math.ceil(members / 2),
    publicKeyRing: wallets.flatMap(({ publicKeyRing }) => publicKeyRing),
  };
  return { key, wallet, txp: propose(wallet) };
}

/** Signing as the app does it, the check of every input included. */
function signing(coin: CoinCode, members: number): () => void {
  // Built before the returned function runs, so that only the signing is timed.
  const { key, wallet, txp } = payment(coin, members);
  return () => key.sign(wallet.rootPath, txp);
}

function propose(wallet: Credentials & { walletId: string; m: number }): Txp {
  const { coin, network, velkerId } = wallet;
  // By other texts of the same keys, so that signing finds no address derived already.
  const publicKeyRing = wallet.publicKeyRing.map(({ xPubKey }) => ({
    xPubKey: publicTextOf(readExtendedKey(xPubKey), 'testnet'),
  }));
  // One transaction for each of the addresses 0 to 99, so that every input needs a key of its own.
  const previousTxs = Array.from({ length: INPUTS }, (_, index) => {
    const { address } = deriveAddress({ ...wallet, publicKeyRing }, addressPath(index));
    return fund(outputScript(coin, network, address));
  });
  const inputs = previousTxs.map((raw, index): WireInput => {
    // The id is worked out from the raw transaction itself, so that the two agree. Input and
    // transaction also share an index in their lists, on which callers may rely.
    const { txid } = readTransaction(raw);
    return { txid, vout: 0, amount: '10000', address: '', path: addressPath(index) };
  });
  // Index 100 is the first address that no input uses, so the wallet pays itself.
  const { address: toAddress } = deriveAddress(wallet, addressPath(INPUTS));
  // A hundred inputs of 10,000 make 1,000,000. Less the fee of 30,000 that leaves 970,000, so
  // nothing is over and no change is needed. The fee given below must stay in step.
  const amount = String(INPUTS * 10_000 - 30_000);
  return toTxp(wallet, {
    id: 'p',
    walletId: wallet.walletId,
    coin,
    network,
    creatorId: velkerId,
    createdOn: 0,
    status: 'pending',
    outputs: [{ toAddress, amount }],
    amount,
    fee: '30000',
    inputs,
    previousTxs,
    excludeUnconfirmedUtxos: false,
    hasUnconfirmedInputs: false,
    size: 0,
    requiredSignatures: wallet.m,
    actions: [],
  });
}

/** A transaction that pays 10000 to the script. */
function fund(script: Uint8Array): string {
  // The script serves as content of the input too. It only has to be encoded here, not to be valid
  // for spending.
  const input = { txid: new Uint8Array(32), index: 0, finalScriptSig: script, sequence: 0 };
  const outputs = [{ script, amount: 10_000n }];
  return bytesToHex(RawOldTx.encode({ version: 1, inputs: [input], outputs, lockTime: 0 }));
}

/**
 * Limits are in milliseconds. The shared wallet is allowed more, as its inputs involve the keys of
 * three members.
 */
export const paymentMeasures: Measure[] = [
  { name: 'a 100-input btc payment signed', limit: 120, prepare: () => signing('btc', 1) },
  { name: 'a 100-input bch payment signed', limit: 120, prepare: () => signing('bch', 1) },
  { name: 'a 100-input 2-of-3 btc payment signed', limit: 180, prepare: () => signing('btc', 3) },
];
