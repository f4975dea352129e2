/*
 * Checks PIN matching against both stored forms, a derived verifier and the plain PIN.
 */
import { createVerifier, isPin, isVerifier } from './pin-verifier';

it('tells the PIN from others, and keeps it to itself', async () => {
  const verifier = await createVerifier('12.4');
  expect(verifier).not.toContain('12.4');
  // A fresh random salt makes each verifier differ, even for the same PIN.
  expect(await createVerifier('12.4')).not.toBe(verifier);
  expect(await isPin('12.4', verifier)).toBe(true);
  expect(await isPin('12.5', verifier)).toBe(false);
  // The stored text must not open the lock itself.
  expect(await isPin(verifier, verifier)).toBe(false);
});

it('knows a PIN that was stored as itself, and that no PIN is none', async () => {
  expect(isVerifier('1234')).toBe(false);
  expect(await isPin('1234', '1234')).toBe(true);
  expect(await isPin('', '')).toBe(false);
});
