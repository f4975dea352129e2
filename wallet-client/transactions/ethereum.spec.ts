/*
 * Holds the digest and the signed encoding of an Ethereum payment against the published example of
 * EIP-155, then checks that a signature by a key other than the sender's is refused. Both tests
 * share `payment` and `privateKey`.
 */
import { secp256k1 } from '@noble/curves/secp256k1.js';
import { bytesToHex } from '@noble/hashes/utils.js';
import { addr } from 'micro-eth-signer';
import { ethereumDigest, type EthereumPayment, joinEthereum } from './ethereum';

const privateKey = new Uint8Array(32).fill(0x46);

/** The example of EIP-155. */
const payment: EthereumPayment = {
  network: 'livenet',
  from: addr.fromPrivateKey(privateKey),
  to: '0x3535353535353535353535353535353535353535',
  amount: 10n ** 18n,
  nonce: 9,
  gasPrice: 20n * 10n ** 9n,
  gasLimit: 21000,
};

it('signs what the standard says', () => {
  const digest = ethereumDigest(payment);
  expect(bytesToHex(digest)).toBe(
    'daf5a779ae972f972197303d7b574746c7ef83eadac0f2791ad23db92e4c8e53',
  );
  // The digest is signed as it is, without another hash.
  const signature = secp256k1.sign(digest, privateKey, { prehash: false });
  expect(joinEthereum(payment, signature).raw).toBe(
    '0xf86c098504a817c800825208943535353535353535353535353535353535353535880de0b6b3a76400008025a028ef61340bd939bc2195fe537567866003e1a15d3c71ff63e1590620aa636276a067cbe9d8997f761aecb703304b3800ccf555c9f3dc64214b297fb1966a3b6d83',
  );
});

it('refuses a signature by another key', () => {
  // `fill` overwrites the shared key in place, so this test has to come after the one that signs
  // with it. `payment.from` was derived when the file loaded and still names the old key's
  // address.
  const signature = secp256k1.sign(ethereumDigest(payment), privateKey.fill(1), { prehash: false });
  expect(() => joinEthereum(payment, signature)).toThrow('another key');
});
