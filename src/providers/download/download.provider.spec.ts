/*
 * Runs downloads on fake timers, because the provider waits a second before it makes the file. The
 * link click and the object URL are replaced, so that a test sees what would be saved without
 * saving it.
 */
import { TestBed } from '@angular/core/testing';
import { DownloadProvider } from './download.provider';

describe('DownloadProvider', () => {
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  const createObjectURL = vi.fn<typeof URL.createObjectURL>(() => 'blob:file');

  beforeEach(() => {
    vi.useFakeTimers();
    vi.clearAllMocks();
    Object.assign(URL, { createObjectURL, revokeObjectURL: vi.fn() });
  });

  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });

  it('hands the file over after a second', async () => {
    const done = TestBed.inject(DownloadProvider).download('', 'logs.txt');
    await vi.advanceTimersByTimeAsync(999);
    expect(click).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    await done;
    expect(click.mock.contexts[0]).toMatchObject({ download: 'logs.txt', href: 'blob:file' });
    // An empty text still makes a Blob, of size 0, and counts as a file.
    expect(createObjectURL.mock.calls[0][0]).toMatchObject({ size: 0 });
  });

  it.each(['InvalidStateError', 'TypeError'])('fails if there is no file: %s', async (name) => {
    // After `InvalidStateError` the second try throws out of `newBlob`; after `TypeError` it gives
    // undefined and `download` throws.
    vi.stubGlobal('Blob', function () {
      throw new DOMException('', name);
    });
    vi.spyOn(console, 'error').mockReturnValue();
    const done = TestBed.inject(DownloadProvider).download('backup', 'backup.aes.json');
    // The expectation is attached before the clock moves, or the rejection would go unhandled.
    await Promise.all([expect(done).rejects.toThrow(), vi.advanceTimersByTimeAsync(1000)]);
    expect(click).not.toHaveBeenCalled();
  });
});
