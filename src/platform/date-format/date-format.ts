import { Injectable, inject, signal } from '@angular/core';
import { Clock } from '../clock/clock';

const UNITS = [
  ['year', 365 * 86_400],
  ['month', 30 * 86_400],
  ['day', 86_400],
  ['hour', 3_600],
  ['minute', 60],
] as const;

/** Of English days: 1st, 2nd, 3rd, 4th. */
const ENDINGS: Partial<Record<Intl.LDMLPluralRule, string>> = {
  one: 'st',
  two: 'nd',
  few: 'rd',
  other: 'th',
};
const ORDINALS = new Intl.PluralRules('en', { type: 'ordinal' });

const monthFormat = remember(Intl.DateTimeFormat);
const relativeFormat = remember(Intl.RelativeTimeFormat);

/**
 * Writes dates in local time and in the app's language, unless another one is asked for. Templates
 * call it directly: what they show follows the language and the clock.
 */
@Injectable({ providedIn: 'root' })
export class DateFormat {
  private readonly current = signal('en');
  /** What was written stays true to it, so that no screen is stale between two ticks. */
  private readonly now = inject(Clock).now;

  get language(): string {
    return this.current();
  }

  set language(language: string) {
    this.current.set(language);
  }

  /** "January" */
  month(time: number | Date, language = this.language): string {
    return monthFormat(language, { month: 'long' }).format(midMonth(time));
  }

  /** "Jan 5, 2024" */
  date(time: number | Date, language = this.language): string {
    const month = monthFormat(language, { month: 'short' }).format(midMonth(time));
    const date = new Date(time);
    return `${month} ${date.getDate()}, ${date.getFullYear()}`;
  }

  /** "01/05/2024 03:07 pm" */
  dateTime(time: number | Date): string {
    const date = new Date(time);
    const [month, day] = [date.getMonth() + 1, date.getDate()].map(twoDigits);
    return `${month}/${day}/${date.getFullYear()} ${this.time(date)}`;
  }

  /** "January 5th 2024, 03:07 pm" */
  longDateTime(time: number | Date, language = this.language): string {
    const date = new Date(time);
    const day = date.getDate();
    const ending = language === 'en' ? ENDINGS[ORDINALS.select(day)] : '';
    return `${this.month(date, language)} ${day}${ending} ${date.getFullYear()}, ${this.time(date)}`;
  }

  /** "Yesterday, 03:07 pm", "Monday, 03:07 pm", or the date if it is more than a week away. */
  calendar(time: number | Date, language = this.language): string {
    const date = new Date(time);
    const today = startOfDay(new Date(this.nowFor(Number(time))));
    const days = Math.round((startOfDay(date) - today) / 86_400_000);
    if (Math.abs(days) > 6) return this.date(date, language);
    const day =
      Math.abs(days) > 1
        ? new Intl.DateTimeFormat(language, { weekday: 'long' }).format(date)
        : relativeFormat(language, { numeric: 'auto' }).format(days, 'day');
    return `${day[0].toLocaleUpperCase(language)}${day.slice(1)}, ${this.time(date)}`;
  }

  private time(date: Date): string {
    const hours = date.getHours();
    const [hour, minute] = [hours % 12 || 12, date.getMinutes()].map(twoDigits);
    return `${hour}:${minute} ${hours < 12 ? 'am' : 'pm'}`;
  }

  /** "5 minutes ago" */
  timeAgo(time: number | Date, language = this.language): string {
    const seconds = (Number(time) - this.nowFor(Number(time))) / 1000;
    const found = UNITS.find(([, length]) => Math.abs(seconds) >= length);
    if (!found) return relativeFormat(language, { numeric: 'auto' }).format(0, 'second');
    const [unit, length] = found;
    return relativeFormat(language).format(Math.trunc(seconds / length), unit);
  }

  /** What has happened since the last tick is not in the future. */
  private nowFor(time: number): number {
    return time <= Date.now() ? Math.max(this.now(), time) : this.now();
  }

  /** "20 minutes" */
  duration(minutes: number, language = this.language): string {
    const seconds = minutes * 60;
    const [unit, length] = UNITS.find(([, length]) => seconds >= length) ?? ['second', 1];
    const options = { style: 'unit', unit, unitDisplay: 'long', maximumFractionDigits: 1 } as const;
    return new Intl.NumberFormat(language, options).format(seconds / length);
  }
}

/** Makes each format once: that takes longer than the rest of a line in a list. */
function remember<Options, Format>(
  Kind: new (language: string, options?: Options) => Format,
): (language: string, options?: Options) => Format {
  const formats = new Map<string, Format>();
  return (language, options) => {
    const key = language + JSON.stringify(options);
    const format = formats.get(key) ?? new Kind(language, options);
    formats.set(key, format);
    return format;
  };
}

/** A remembered format keeps the time zone it was made in, but no zone makes another month of this. */
function midMonth(time: number | Date): Date {
  const date = new Date(time);
  return new Date(date.getFullYear(), date.getMonth(), 15);
}

function startOfDay(date: Date): number {
  return new Date(date).setHours(0, 0, 0, 0);
}

function twoDigits(count: number): string {
  return String(count).padStart(2, '0');
}
