/*
 * Measures three tasks of the wallet code against the same tasks done with bitcoinjs-lib and its
 * companions. Each task is a function that prepares fresh material and returns both ways of doing
 * the work, and one shared function times them in turn over several rounds. Both sides must give
 * the same texts, so a run also checks that the wallet's results are right.
 */
import { hex } from '@scure/base';
import { BIP32Factory } from 'bip32';
import { mnemonicToSeedSync } from 'bip39';
import { payments, Psbt, script } from 'bitcoinjs-lib';
import * as ecc from 'tiny-secp256k1';
import { deriveAddress } from '../../wallet-client/addresses/derive';
import { readCredentials } from '../../wallet-client/credentials';
import { Key } from '../../wallet-client/key';
import { addressPath } from '../../wallet-client/paths';
import { orderInputs } from '../../wallet-client/transactions/bitcoin';
import type { Measure } from './measure';
import { payment } from './payments';

const ROUNDS = 9;
const ADDRESSES = 200;

const bip32 = BIP32Factory(ecc);

/** The same work done by both, which must give the same texts. */
interface Work {
  ours: () => string[];
  theirs: () => string[];
}

/**
 * The time that this system takes, in percent of what bitcoinjs-lib takes in the same run: on a busy
 * machine both are slower. The curve of that one is compiled, which a wallet in JavaScript can't match.
 */
function compared(name: string, limit: number, prepare: () => Work): Measure {
  return {
    name: `${name}, against bitcoinjs-lib`,
    limit,
    unit: '%',
    measure: () => {
      const times: Record<keyof Work, number[]> = { ours: [], theirs: [] };
      for (let round = 0; round < ROUNDS; round++) {
        // Prepared anew in each round and outside the timing, so that neither side profits from
        // results kept for the keys of an earlier round.
        const work = prepare();
        const [ours, theirs] = (['ours', 'theirs'] as const).map((side) => {
          const start = performance.now();
          const texts = work[side]();
          times[side].push(performance.now() - start);
          return texts.join();
        });
        // Compared after the clocks have stopped. A faster way that gives other results is no
        // figure but an error.
        if (ours !== theirs) throw new Error(`${name}: the results differ`);
      }
      // The best round of each side is the one least disturbed by the machine. With 30 ms against
      // 20 ms the value is 150.
      return Promise.resolve({
        value: (100 * Math.min(...times.ours)) / Math.min(...times.theirs),
        memory: process.resourceUsage().maxRSS / 1024,
      });
    },
  };
}

/**
 * From a phrase to the extended private key, the slow derivation of the seed included.
 */
function phrase(): Work {
  const { mnemonic = '' } = Key.create().get();
  return {
    ours: () => [Key.fromMnemonic(mnemonic).get().xPrivKey],
    theirs: () => [bip32.fromSeed(mnemonicToSeedSync(mnemonic)).toBase58()],
  };
}

function addresses(): Work {
  const options = { coin: 'btc', network: 'livenet' } as const;
  // The credentials are those of a single owner, and deriving an address also wants the number of
  // signatures, here one.
  const wallet = { ...readCredentials(Key.create().createCredentials(null, options)), m: 1 };
  const indexes = Array.from({ length: ADDRESSES }, (_, index) => index);
  return {
    ours: () => indexes.map((index) => deriveAddress(wallet, addressPath(index)).address),
    theirs: () => {
      // The branch for receiving is derived once and shared by all the addresses, so this side
      // isn't slowed by needless work.
      const branch = bip32.fromBase58(wallet.xPubKey).derive(0);
      return indexes.map(
        (index) => payments.p2pkh({ pubkey: branch.derive(index).publicKey }).address!,
      );
    },
  };
}

function signing(): Work {
  const { key, wallet, txp } = payment('btc', 1);
  const { proposal } = txp.exact;
  const { xPrivKey } = key.get();
  // Finds the raw transaction by its id, as the inputs are put in another order below while
  // previousTxs follows the proposal.
  const previous = new Map(
    proposal.inputs.map(({ txid }, index) => [txid, hex.decode(proposal.previousTxs[index])]),
  );
  return {
    ours: () => key.sign(wallet.rootPath, txp),
    theirs: () => {
      const branch = bip32.fromBase58(xPrivKey).derivePath(wallet.rootPath).derive(0);
      const psbt = new Psbt();
      // The wallet's own order of inputs. Signatures cover all inputs in their order, so any other
      // would give different texts.
      const inputs = orderInputs(proposal.inputs);
      for (const { txid, vout } of inputs) {
        psbt.addInput({ hash: txid, index: vout, nonWitnessUtxo: previous.get(txid) });
      }
      for (const { toAddress, amount } of proposal.outputs) {
        psbt.addOutput({ address: toAddress, value: BigInt(amount) });
      }
      return inputs.map(({ path }, index) => {
        // The last part of the path is the index within the branch: for a path that ends in /7,
        // child 7 signs.
        psbt.signInput(index, branch.derive(Number(path.split('/').at(-1))));
        const [{ signature }] = psbt.data.inputs[index].partialSig!;
        // The library keeps a signature in DER with the hash type behind it. Decoding leaves the
        // bare 64 bytes, the form in which the wallet gives its own.
        return hex.encode(script.signature.decode(signature).signature);
      });
    },
  };
}

/**
 * Limits are percentages: 250 allows two and a half times what the library takes.
 */
export const comparedMeasures: Measure[] = [
  compared('a phrase read', 150, phrase),
  compared(`${ADDRESSES} addresses`, 250, addresses),
  compared('a 100-input payment signed', 250, signing),
];
