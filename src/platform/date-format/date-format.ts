import { Injectable, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { interval } from 'rxjs';

const UNITS = [
  ['year', 365 * 86_400],
  ['month', 30 * 86_400],
  ['day', 86_400],
  ['hour', 3_600],
  ['minute', 60],
] as const;

/**
 * Writes dates in local time and in the app's language, unless another one is asked for. Templates
 * call it directly: what they show follows the language and the clock.
 */
@Injectable({ providedIn: 'root' })
export class DateFormat {
  private readonly current = signal('en');
  private readonly clock = toSignal(interval(30_000));

  get language(): string {
    return this.current();
  }

  set language(language: string) {
    this.current.set(language);
  }

  /** "January" */
  month(time: number | Date, language = this.language): string {
    return new Intl.DateTimeFormat(language, { month: 'long' }).format(time);
  }

  /** "Jan 5, 2024" */
  date(time: number | Date, language = this.language): string {
    const month = new Intl.DateTimeFormat(language, { month: 'short' }).format(time);
    const date = new Date(time);
    return `${month} ${date.getDate()}, ${date.getFullYear()}`;
  }

  /** "01/05/2024 03:07 pm" */
  dateTime(time: number | Date): string {
    const date = new Date(time);
    const hours = date.getHours();
    const [month, day, hour, minute] = [
      date.getMonth() + 1,
      date.getDate(),
      hours % 12 || 12,
      date.getMinutes(),
    ].map((count) => String(count).padStart(2, '0'));
    const half = hours < 12 ? 'am' : 'pm';
    return `${month}/${day}/${date.getFullYear()} ${hour}:${minute} ${half}`;
  }

  /** "5 minutes ago" */
  timeAgo(time: number | Date, language = this.language): string {
    this.clock();
    const seconds = (Number(time) - Date.now()) / 1000;
    const found = UNITS.find(([, length]) => Math.abs(seconds) >= length);
    if (!found)
      return new Intl.RelativeTimeFormat(language, { numeric: 'auto' }).format(0, 'second');
    const [unit, length] = found;
    return new Intl.RelativeTimeFormat(language).format(Math.trunc(seconds / length), unit);
  }

  /** "20 minutes" */
  duration(minutes: number, language = this.language): string {
    const seconds = minutes * 60;
    const [unit, length] = UNITS.find(([, length]) => seconds >= length) ?? ['second', 1];
    const options = { style: 'unit', unit, unitDisplay: 'long', maximumFractionDigits: 1 } as const;
    return new Intl.NumberFormat(language, options).format(seconds / length);
  }
}
