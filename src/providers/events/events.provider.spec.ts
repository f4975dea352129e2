/*
 * Checks that handlers run synchronously in the order they subscribed, that one failing handler
 * doesn't stop the rest, and that unsubscribing takes effect at once. Each handler writes into
 * `calls`, which is emptied before each test, so its content shows both who ran and in which
 * order.
 */
import { ErrorHandler } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { EventsProvider } from './events.provider';

describe('EventsProvider', () => {
  const handleError = vi.fn();
  let events: EventsProvider;
  let calls: string[];

  beforeEach(() => {
    // Takes the place of Angular's own handler, so that the thrown error can be counted.
    TestBed.configureTestingModule({
      providers: [{ provide: ErrorHandler, useValue: { handleError } }],
    });
    events = TestBed.inject(EventsProvider);
    calls = [];
  });

  it('calls handlers at once, in order, and whatever one of them throws', () => {
    const failure = new Error('second failed');
    events.subscribe('Local/AddressScan', ({ value }) => calls.push(`first: ${value}`));
    events.subscribe('Local/AddressScan', () => {
      throw failure;
    });
    events.subscribe('Local/AddressScan', ({ value }) => calls.push(`third: ${value}`));

    events.publish('Local/AddressScan', { value: 'nvx1abc' });
    expect(calls).toEqual(['first: nvx1abc', 'third: nvx1abc']);
    expect(handleError).toHaveBeenCalledExactlyOnceWith(failure);
  });

  it('drops one handler, or all of a topic, also while it publishes', () => {
    const second = () => calls.push('second');
    events.subscribe('ExitScan', () => {
      calls.push('first');
      // Runs in the middle of the first publish, so `second` must be skipped although it was
      // subscribed when that began.
      events.unsubscribe('ExitScan', second);
    });
    events.subscribe('ExitScan', second);
    events.subscribe('ExitScan', () => calls.push('third'));
    events.subscribe('ScanFromWallet', () => calls.push('other topic'));

    events.publish('ExitScan');
    // Without a handler the whole topic is dropped; other topics keep theirs.
    events.unsubscribe('ExitScan');
    events.publish('ExitScan');
    events.publish('ScanFromWallet');
    expect(calls).toEqual(['first', 'third', 'other topic']);
  });
});
