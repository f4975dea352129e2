import { Injectable, inject } from '@angular/core';
import { Logger } from '../logger/logger';

const DAY = 86_400_000;

/** Answers questions about times, in milliseconds, by the device's local time. */
@Injectable({ providedIn: 'root' })
export class TimeProvider {
  constructor() {
    inject(Logger).debug('TimeProvider initialized');
  }

  /** Whether no more than this age has passed since a time. False for one to come. */
  isWithin(age: number, since: number): boolean {
    const passed = Date.now() - since;
    return passed >= 0 && passed < age;
  }

  /**
   * The time of something that is done already: the clock that told it may be ahead of the
   * device's.
   */
  atMostNow(time: number): number {
    return Math.min(time, Date.now());
  }

  /** Also true of a time to come. */
  withinPastDay(time: number | Date): boolean {
    return Date.now() - Number(time) < DAY;
  }

  withinSameMonth(time1?: number | Date, time2?: number | Date): boolean {
    if (!time1 || !time2) return false;
    return this.getMonthYear(new Date(time1)) === this.getMonthYear(new Date(time2));
  }

  isDateInCurrentMonth(date: Date): boolean {
    return this.getMonthYear(date) === this.getMonthYear(new Date());
  }

  /** "5-2024" for June 2024. */
  getMonthYear(date: Date): string {
    return `${date.getMonth()}-${date.getFullYear()}`;
  }
}
