/*
 * Shares one file name twice under fake timers, the second time in vain, to show that a failed
 * share also restarts the wait before removal.
 */
import { TestBed } from '@angular/core/testing';
import { Share } from './share';

afterEach(() => vi.useRealTimers());

it('leaves no shared file on the phone, but time to read it', async () => {
  vi.useFakeTimers();
  const share = TestBed.inject(Share);
  const phone = share as unknown as { openSheet(): Promise<void>; remove(name: string): void };
  const open = vi.spyOn(phone, 'openSheet').mockResolvedValue();
  const remove = vi.spyOn(phone, 'remove').mockReturnValue();
  const file = { name: 'gift-card.png', base64: '' };
  await share.share({ file });
  vi.advanceTimersByTime(50_000);
  // Phones also fail when the user closes the sheet.
  open.mockRejectedValue(new Error('Share canceled'));
  await expect(share.share({ file })).rejects.toThrow();
  vi.advanceTimersByTime(50_000);
  // This is 100 s in: the first share's timer was due at 60 s, but the second share moved it to
  // 110 s.
  expect(remove).not.toHaveBeenCalled();
  vi.advanceTimersByTime(10_000);
  expect(remove.mock.calls).toEqual([['gift-card.png']]);
});
