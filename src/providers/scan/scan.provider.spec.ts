/*
 * Drives a `ScanProvider` against a fake scanner that records the name of each method called. The
 * test bodies swap `status` and `refusal` between steps to decide how the fake answers, then
 * compare the order of calls with the capabilities the provider reports. The event
 * `scannerServiceInitialized` goes into the same list as 'told', so its place among the scanner
 * calls is checked too.
 */
import { TestBed } from '@angular/core/testing';
import { QrScanner, type ScannerStatus } from '../../platform/qr-scanner/qr-scanner';
import { EventsProvider } from '../events/events.provider';
import { ScanProvider } from './scan.provider';

describe('ScanProvider', () => {
  let calls: string[];
  let status: ScannerStatus;
  let refusal: Error | undefined;
  let scan: ScanProvider;

  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    calls = [];
    refusal = undefined;
    status = { authorized: true, canEnableLight: true };
    // Whatever method is asked for, the proxy records it and answers with the current `status`.
    // `getStatus` resolves even while `refusal` is set, because the provider falls back on it
    // after a failed `prepare`.
    const scanner = new Proxy({} as QrScanner, {
      get: (_, method: string) => () => {
        calls.push(method);
        if (method === 'getStatus' || !refusal) return Promise.resolve(status);
        return Promise.reject(refusal);
      },
    });
    TestBed.configureTestingModule({
      providers: [ScanProvider, { provide: QrScanner, useValue: scanner }],
    });
    scan = TestBed.inject(ScanProvider);
    TestBed.inject(EventsProvider).subscribe('scannerServiceInitialized', () => calls.push('told'));
  });

  it('readies the camera early only if that takes no question', async () => {
    await scan.gentleInitialize();
    expect(calls.splice(0)).toEqual(['getStatus', 'prepare', 'told']);
    status = {};
    await scan.gentleInitialize();
    // The second call returns before its status has arrived, hence the wait. No 'prepare' appears,
    // as the first call has set `initializeStarted`.
    await vi.waitFor(() => expect(calls.splice(0)).toEqual(['getStatus', 'told']));
    expect(scan.getCapabilities()).toMatchObject({ hasPermission: false, isAvailable: true });
  });

  it('tells of a camera that could not be readied, and takes it as missing from then on', async () => {
    refusal = new Error('refused');
    await scan.initialize();
    expect(calls.splice(0)).toEqual(['prepare', 'getStatus', 'told']);
    refusal = undefined;
    scan.reinitialize();
    expect(scan.isInitialized()).toBe(false);
    await vi.waitFor(() => expect(scan.isInitialized()).toBe(true));
    expect(scan.getCapabilities()).toMatchObject({ hasPermission: true, isAvailable: false });
  });

  it('switches light and camera back and forth, and leaves no light on', async () => {
    expect([await scan.toggleLight(), await scan.toggleLight()]).toEqual([true, false]);
    await scan.toggleLight();
    status = { authorized: true };
    expect(await scan.toggleCamera()).toBe(true);
    expect(scan.getCapabilities()).toMatchObject({ canEnableLight: false });
    expect(await scan.toggleCamera()).toBe(false);
    // True comes first only because changing the camera reset the light flag; it was on before.
    expect([await scan.toggleLight(), await scan.toggleLight()]).toEqual([true, false]);
    refusal = new Error('broken');
    await expect(scan.toggleLight()).rejects.toThrow('broken');
    refusal = undefined;
    expect(await scan.toggleLight()).toBe(true);
    calls = [];
    scan.deactivate();
    scan.deactivate();
    expect(calls).toEqual(['disableLight', 'hide', 'destroy', 'hide', 'destroy']);
  });
});
