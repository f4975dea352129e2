/*
 * Sends texts and a personal record through the real cipher under random keys, so the tests
 * compare round trips and refusals, not fixed ciphertexts.
 */
import { openPersonal, openText, sealPersonal, sealText, sharedKeyOf } from './sealing';
import { newPrivateKey } from './signing';

const key = sharedKeyOf(newPrivateKey());

it.each(['', 'Rent for May', 'Miete für März 🏠', 'x'.repeat(100_000)])(
  'opens its text',
  (text) => {
    const sealed = sealText(key, text);
    expect(openText(key, sealed)).toBe(text);
    // Each sealing draws a new random nonce, so equal texts don't show as equal.
    expect(sealText(key, text)).not.toBe(sealed);
  },
);

it('refuses a text that was altered or sealed with another key', () => {
  const sealed = sealText(key, 'Rent');
  // Another letter of the alphabet keeps the base64 readable, so it is the cipher's authentication
  // that has to refuse it.
  const altered = (sealed[0] === 'A' ? 'B' : 'A') + sealed.slice(1);
  const refusal = expect.objectContaining({ code: 'SERVER_COMPROMISED' }) as Error;
  expect(() => openText(key, altered)).toThrow(refusal);
  expect(() => openText(key, 'no base64!')).toThrow(refusal);
  expect(() => openText(sharedKeyOf(newPrivateKey()), sealed)).toThrow(refusal);
});

it('keeps the key of the wallet for the member alone', () => {
  const [requestPrivKey, walletPrivKey] = [newPrivateKey(), newPrivateKey()];
  const personal = sealPersonal(requestPrivKey, walletPrivKey, 'Savings');
  expect(openPersonal(requestPrivKey, personal)).toBe(walletPrivKey);
  // `openPersonal` turns the refusal of `openText` into undefined.
  expect(openPersonal(newPrivateKey(), personal)).toBeUndefined();
});
