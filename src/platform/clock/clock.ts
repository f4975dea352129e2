import { Injectable } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { fromEvent, interval, map, merge } from 'rxjs';

/** Lets screens follow the time, which by itself redraws nothing. */
@Injectable({ providedIn: 'root' })
export class Clock {
  /** Milliseconds, as of the last tick. */
  readonly now = toSignal(
    // A phone that has slept shows the app before its timers go on.
    merge(interval(30_000), fromEvent(document, 'visibilitychange')).pipe(map(() => Date.now())),
    { initialValue: Date.now() },
  );
}
