/*
 * Follows one `AppLock` through changes of the lock method, and counts what the privacy screen is
 * asked to cover. The screen is replaced by a set, in which covering the same object twice counts
 * once.
 */
import { TestBed } from '@angular/core/testing';
import { PrivacyScreen } from '../platform/privacy-screen/privacy-screen';
import { ConfigProvider } from '../providers/config/config.provider';
import { AppLock } from './app-lock';

it('covers what it locks in the list of open apps, from the moment a PIN is set', async () => {
  const screen = TestBed.inject(PrivacyScreen);
  const covered = new Set<object>();
  vi.spyOn(screen, 'cover').mockImplementation((page) => Promise.resolve(void covered.add(page)));
  vi.spyOn(screen, 'uncover').mockImplementation((page) =>
    Promise.resolve(void covered.delete(page)),
  );
  const config = TestBed.inject(ConfigProvider);
  await config.load();
  TestBed.inject(AppLock).coverWhenLeft();
  for (const [method, count] of [
    ['disabled', 0],
    ['pin', 1],
    ['fingerprint', 1],
    ['disabled', 0],
  ] as const) {
    config.set({ lock: { method } });
    // The effect in `coverWhenLeft` runs only when Angular gets its turn.
    TestBed.tick();
    expect(covered.size).toBe(count);
  }
});
