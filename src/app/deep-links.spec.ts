import { TestBed } from '@angular/core/testing';
import '../platform/open-url/open-url';
import { type AppInfo, AppProvider } from '../providers/app/app.provider';
import { IncomingDataProvider } from '../providers/incoming-data/incoming-data.provider';
import { DeepLinks } from './deep-links';

afterEach(() => vi.useRealTimers());

it('follows the link that started the app once the first pages stand', () => {
  vi.useFakeTimers();
  const redir = vi.fn(() => true);
  TestBed.configureTestingModule({
    providers: [{ provide: IncomingDataProvider, useValue: { redir } }],
  });
  // The link waits here until `handleDeepLinks` takes it. It is followed after 2000 ms: not yet at
  // 1999, but one later.
  window.handleOpenURL_LastURL = 'bitcoin:A';
  TestBed.inject(DeepLinks).handleDeepLinks();
  vi.advanceTimersByTime(1999);
  expect(redir).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(redir).toHaveBeenCalledExactlyOnceWith('bitcoin:A');
});

// A row with one text expects it back unchanged. In the fourth, no colon follows `fernwick`, so
// the link begins at `NORVANE:`.
it.each([
  ['norvane:/A?label=bitcoin:/B'],
  ['norvane:A?label=bitcoin:/B'],
  ['bitcoincash:/A?label=bitcoin:/B'],
  ['fernwick --open NORVANE:/A', 'NORVANE:/A'],
  ['ethereum:/0x0?amount=1', 'ethereum:/0x0?value=1'],
  ['fernwick://coinbase?code=1'],
  ['velk:A'],
])('follows the link that the desktop hands over in %s', (text, link = text) => {
  const redir = vi.fn(() => true);
  TestBed.configureTestingModule({
    providers: [{ provide: IncomingDataProvider, useValue: { redir } }],
  });
  // The app's own name counts as a scheme beside those of the coins.
  TestBed.inject(AppProvider).info = { name: 'fernwick' } as AppInfo;
  TestBed.inject(DeepLinks).processUrl(text);
  expect(redir).toHaveBeenCalledExactlyOnceWith(link);
});
