/*
 * Sends the log twice as on an Android phone, under fake timers, so that long waits pass at once.
 * Share is stubbed to succeed, and the app info holds just nameCase, the one part of it that the
 * names of the log are built from.
 */
import { TestBed } from '@angular/core/testing';
import { Share } from '../../../../platform/share/share';
import { AppInfo, AppProvider } from '../../../../providers/app/app.provider';
import { PlatformProvider } from '../../../../providers/platform/platform.provider';
import { LogExport } from './log-export';

// Gives the real clock back even after a failed test, or later tests here would run on timers that
// don't move by themselves.
afterEach(() => vi.useRealTimers());

it('leaves no shared log on the phone, but time to read it', async () => {
  vi.useFakeTimers();
  TestBed.configureTestingModule({
    providers: [{ provide: PlatformProvider, useValue: { isAndroid: true } }],
  });
  TestBed.inject(AppProvider).info = { nameCase: 'Fernwick' } as AppInfo;
  vi.spyOn(TestBed.inject(Share), 'share').mockResolvedValue();
  const logs = TestBed.inject(LogExport);
  const remove = vi.spyOn(logs as unknown as { remove(file: object): void }, 'remove');
  remove.mockReturnValue();
  await logs.sendLogs();
  vi.advanceTimersByTime(50_000);
  await logs.sendLogs();
  vi.advanceTimersByTime(50_000);
  expect(remove).not.toHaveBeenCalled();
  vi.advanceTimersByTime(10_000);
  expect(remove.mock.calls).toMatchObject([[{ name: 'Fernwick-logs.txt' }]]);
});
