/*
 * Runs `decryptPaperKey` at its full cost: on known keys, on wrong input, and beside a counter
 * that shows whether other work gets its turn.
 */
import { decryptPaperKey } from './bip38';

// The vectors of BIP 38: both modes, both forms of public keys, with and without a lot number.
it.each([
  [
    '6PRVWUbkzzsbcVac2qwfssoUJAN1Xhrg6bNk8J7Nzm5H7kxEbn2Nh2ZoGg',
    'TestingOneTwoThree',
    '5KN7MzqK5wt2TP1fQCYyHBtDrXdJuXbUzm4A9rKAteGu3Qi5CVR',
  ],
  [
    '6PYNKZ1EAgYgmQfmNVamxyXVWHzK5s6DGhwP4J5o44cvXdoY7sRzhtpUeo',
    'TestingOneTwoThree',
    'L44B5gGEpqEDRS9vVPz7QT35jcBG2r3CZwSwQ4fCewXAhAhqGVpP',
  ],
  [
    '6PfQu77ygVyJLZjfvMLyhLMQbYnu5uguoJJ4kMCLqWwPEdfpwANVS76gTX',
    'TestingOneTwoThree',
    '5K4caxezwjGCGfnoPTZ8tMcJBLB7Jvyjv4xxeacadhq8nLisLR2',
  ],
  [
    '6PgGWtx25kUg8QWvwuJAgorN6k9FbE25rv5dMRwu5SKMnfpfVe5mar2ngH',
    'ΜΟΛΩΝ ΛΑΒΕ',
    '5KMKKuUmAkiNbA3DazMQiLfDq47qs8MAEThm4yL8R2PhV1ov33D',
  ],
])('opens %s', async (encrypted, passphrase, key) => {
  expect(await decryptPaperKey(encrypted, passphrase)).toBe(key);
});

// A wrong passphrase shows only after the slow derivation, when the address hash of the key
// doesn't match. The third text differs from a sound one in its last letter, so its checksum fails
// before any derivation.
it.each([
  ['6PRVWUbkzzsbcVac2qwfssoUJAN1Xhrg6bNk8J7Nzm5H7kxEbn2Nh2ZoGg', 'wrong', 'Wrong passphrase'],
  ['6PfQu77ygVyJLZjfvMLyhLMQbYnu5uguoJJ4kMCLqWwPEdfpwANVS76gTX', '', 'Wrong passphrase'],
  ['6PRVWUbkzzsbcVac2qwfssoUJAN1Xhrg6bNk8J7Nzm5H7kxEbn2Nh2ZoGh', 'x', 'Invalid private key'],
  ['', 'x', 'Invalid private key'],
])('refuses %s with "%s"', async (encrypted, passphrase, message) => {
  await expect(decryptPaperKey(encrypted, passphrase)).rejects.toThrow(message);
});

it('lets the screen go on, also with two keys at a time', async () => {
  let frames = 0;
  // Where there are no animation frames, timers stand in for them. Both need the thread to be
  // free.
  const draw = globalThis.requestAnimationFrame ?? setTimeout;
  const countFrames = () => {
    frames++;
    draw(countFrames);
  };
  draw(countFrames);
  const encrypted = '6PYNKZ1EAgYgmQfmNVamxyXVWHzK5s6DGhwP4J5o44cvXdoY7sRzhtpUeo';
  // Again and again, as a fast machine draws few frames meanwhile.
  for (let i = 0; i < 3; i++) {
    // Two derivations run side by side, so each must leave gaps that the other doesn't fill
    // entirely.
    await Promise.all([1, 2].map(() => decryptPaperKey(encrypted, 'TestingOneTwoThree')));
  }
  // Work that held the thread to its end would let the counter run only a few times between keys.
  expect(frames).toBeGreaterThan(20);
});
