/*
 * Exercises the password envelope end to end: most tests seal a text with `encrypt` or
 * `encryptSecrets`, alter the envelope or the password, and check what `decrypt` gives back or
 * throws.
 */
import { decrypt, encrypt, encryptSecrets, sha256 } from './crypto-helper';

it.each(['', 'plain', '{"name":"Ünïcödé 🌲"}'])('gives "%s" back', (text) => {
  const envelope = encrypt('password', text, { iter: 10_000 });
  // Backup files are read one byte a character.
  expect(envelope).toMatch(/^\{[\x20-\x7e]*\}$/);
  expect(decrypt('password', envelope)).toBe(text);
});

it.each(['\n', '\r\n', ' ', '\u00a0'])('opens a backup that was wrapped by %j', (blank) => {
  // `$&` puts back the twenty characters matched, so blanks land inside the salt and the data too,
  // not just between fields.
  const wrapped = encrypt('password', 'secret').replace(/.{20}/g, `$&${blank}`);
  expect(decrypt('password', wrapped)).toBe('secret');
});

it('takes a password however its letters were composed, and an empty one', () => {
  expect(decrypt('café'.normalize('NFD'), encrypt('café'.normalize('NFC'), 'x'))).toBe('x');
  expect(decrypt('', encrypt('', 'x'))).toBe('x');
  expect(() => decrypt('', encrypt('y', 'x'))).toThrow();
});

// The last two rows mark the border between the codes: `*` is no base64 and fails while the
// envelope is read, whereas a swapped letter still decodes and fails only at the cipher's tag.
it.each<[string, (envelope: string) => string, string]>([
  ['a cut text', (text) => text.slice(0, -9), 'ERROR'],
  ['no envelope', () => 'hello', 'ERROR'],
  ['another JSON text', () => '[1]', 'ERROR'],
  ['a cost that would freeze the app', (text) => text.replace('10000', '10000000000'), 'ERROR'],
  ['changed data', (text) => text.replace(/"data":"./, '"data":"*'), 'ERROR'],
  [
    'changed letters',
    (text) => text.replace(/(?<=data":")./, (a) => (a === 'A' ? 'B' : 'A')),
    'WRONG_PASSWORD',
  ],
])('refuses %s', (_, damage, code) => {
  // The default cost, 10000, is the number that the row about cost replaces.
  const envelope = encrypt('password', 'secret');
  expect(() => decrypt('password', damage(envelope))).toThrow(expect.objectContaining({ code }));
});

it('opens the secrets of keys one by one', () => {
  const [first, second] = encryptSecrets('password', ['one', 'two']);
  expect([decrypt('password', first), decrypt('password', second)]).toEqual(['one', 'two']);
});

it('digests', () => {
  expect(sha256('abc')).toBe('ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad');
});
