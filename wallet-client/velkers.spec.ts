/*
 * Checks that a wallet key's signature holds only for the terms and member keys it was made over,
 * by testing one signature against changed input.
 */
import { newPrivateKey, publicKeyOf } from './signing';
import { isVelkerSigned, signVelker } from './velkers';

const walletPrivKey = newPrivateKey();
const terms = {
  id: 'w1',
  coin: 'btc',
  network: 'livenet',
  m: 2,
  n: 3,
  addressType: 'P2SH',
} as const;
const velker = { name: 'sealed', xPubKey: 'xpub1', requestPubKey: '02aa' };
const signature = signVelker(walletPrivKey, terms, velker);

it('knows a member that was invited', () => {
  expect(isVelkerSigned(publicKeyOf(walletPrivKey), terms, { ...velker, signature })).toBe(true);
});

// Each row changes one signed field and keeps the signature, so a field left out of the signed
// text would make its row fail.
it.each([
  ['other terms', { ...terms, m: 1 }, velker],
  ['another wallet', { ...terms, id: 'w2' }, velker],
  ['another key', terms, { ...velker, xPubKey: 'xpub2' }],
  ['another request key', terms, { ...velker, requestPubKey: '02bb' }],
])('refuses a member with %s', (_, wallet, keys) => {
  expect(isVelkerSigned(publicKeyOf(walletPrivKey), wallet, { ...keys, signature })).toBe(false);
});

it('refuses signatures that are none, and those of others', () => {
  const pubKey = publicKeyOf(newPrivateKey());
  expect(isVelkerSigned(pubKey, terms, { ...velker, signature })).toBe(false);
  // Text that is no signature has to give false; an exception would fail the test.
  expect(isVelkerSigned(pubKey, terms, { ...velker, signature: 'x' })).toBe(false);
});
