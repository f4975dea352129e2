/*
 * Tests when a wallet makes the phone check its owner, and which outcomes let the caller go on. A
 * fake device supplies the answers, while the real configuration decides which wallets are
 * guarded. `checkWallet` resolves if no check is needed or possible, and rejects if the check is
 * cancelled or fails for another reason.
 */
import { TestBed } from '@angular/core/testing';
import type { Wallet } from '../../models/wallet';
import { Biometrics } from '../../platform/biometrics/biometrics';
import { ConfigProvider } from '../config/config.provider';
import { PlatformProvider } from '../platform/platform.provider';
import { TouchIdProvider } from './touchid.provider';

const wallet = (walletId: string) => ({ credentials: { walletId } }) as Wallet;

/**
 * Without a device the real `Biometrics` stays in place. The providers must be configured before
 * the first `inject`, which builds the injector.
 */
async function open(device?: Partial<Biometrics>, isPhoneShell = true): Promise<TouchIdProvider> {
  TestBed.configureTestingModule({
    providers: [
      device ? { provide: Biometrics, useValue: device } : [],
      { provide: PlatformProvider, useValue: { isPhoneShell } },
    ],
  });
  const config = TestBed.inject(ConfigProvider);
  await config.load();
  // A wallet that isn't listed, such as `unknown` below, counts as one that needs no check.
  config.set({ touchIdFor: { guarded: true, open: false } });
  return TestBed.inject(TouchIdProvider);
}

it('asks for wallets that need it', async () => {
  const check = vi.fn().mockResolvedValue(true);
  const touchId = await open({ isAvailable: () => Promise.resolve(true), check });
  await touchId.checkWallet(wallet('open'));
  await touchId.checkWallet(wallet('unknown'));
  expect(check).not.toHaveBeenCalled();
  await touchId.checkWallet(wallet('guarded'));
  expect(check).toHaveBeenCalledOnce();

  check.mockResolvedValue(false);
  // A string would match any part of the message; the anchors demand all of it, as callers compare
  // it whole.
  await expect(touchId.checkWallet(wallet('guarded'))).rejects.toThrow(/^FINGERPRINT_CANCELLED$/);
  check.mockRejectedValue(new Error('Too many attempts'));
  await expect(touchId.checkWallet(wallet('guarded'))).rejects.toThrow('Too many attempts');
  // Calls `check` directly, because `checkWallet` would swallow this error and let the owner pass.
  check.mockRejectedValue(Object.assign(new Error('No passcode'), { code: 'passcodeNotSet' }));
  await expect(touchId.check()).rejects.toThrow('NO_SCREEN_LOCK');
});

it('asks for the code of a phone on which no finger or face will do', async () => {
  const check = vi.fn().mockResolvedValue(false);
  const touchId = await open({
    isAvailable: () => Promise.resolve(false),
    hasCode: () => Promise.resolve(true),
    check,
  });
  expect(await touchId.isAvailable()).toBe(false);
  // No finger or face will do, but `hasCode` is true, so the check still takes place and a refusal
  // counts.
  await expect(touchId.checkWallet(wallet('guarded'))).rejects.toThrow(/^FINGERPRINT_CANCELLED$/);
  check.mockResolvedValue(true);
  await touchId.checkWallet(wallet('guarded'));
  // Android took the code of the SIM card for its own.
  check.mockRejectedValue(Object.assign(new Error('No PIN'), { code: 'noDeviceCredential' }));
  // The code `noDeviceCredential` becomes `NO_SCREEN_LOCK` in `check`, and `checkWallet` resolves
  // on that message alone.
  await touchId.checkWallet(wallet('guarded'));
});

it.each([
  ['a phone without one set up', true, () => Promise.resolve(false)],
  ['a phone that cannot tell', true, () => Promise.reject(new Error('failed'))],
  ['the other builds', false, () => Promise.resolve(true)],
])('bars nobody on %s', async (_, isPhoneShell, answer) => {
  // The device has no `check` method, so the last line would reject if the provider tried to call
  // it.
  const touchId = await open({ isAvailable: answer, hasCode: answer }, isPhoneShell);
  expect(await touchId.isAvailable()).toBe(false);
  await touchId.checkWallet(wallet('guarded'));
});

it('lets nobody pass where there is no check', async () => {
  const touchId = await open(undefined, false);
  await expect(touchId.check()).rejects.toThrow('Only phones');
});
