import { Injectable, isDevMode } from '@angular/core';

export type LogLevel = 'error' | 'warn' | 'info' | 'debug';

export interface LevelRow {
  readonly level: LogLevel;
  readonly weight: number;
  readonly label: string;
  /** Marks the level that the session log shows first. */
  readonly def: boolean;
}

export interface LogEntry {
  readonly timestamp: string;
  readonly level: LogLevel;
  readonly msg: string;
}

const EXTENDED_PRIVATE_KEY = /[a-z]prv[1-9A-HJ-NP-Za-km-z]{100,}/gi;

/** Keeps every entry of the run for the session log. Secrets are masked on the way in. */
@Injectable({ providedIn: 'root' })
export class Logger {
  readonly levels: readonly LevelRow[] = [
    { level: 'error', weight: 1, label: 'Error', def: false },
    { level: 'warn', weight: 2, label: 'Warning', def: false },
    { level: 'info', weight: 3, label: 'Info', def: true },
    { level: 'debug', weight: 4, label: 'Debug', def: false },
  ];
  private readonly weight = new Map(this.levels.map(({ level, weight }) => [level, weight]));
  private readonly logs: LogEntry[] = [];

  error(...args: unknown[]): void {
    this.add('error', args);
  }

  warn(...args: unknown[]): void {
    this.add('warn', args);
  }

  info(...args: unknown[]): void {
    this.add('info', args);
  }

  debug(...args: unknown[]): void {
    this.add('debug', args);
  }

  /** Prints to the console only: the session log never shows these lines. */
  log(...args: unknown[]): void {
    console.log(...args);
  }

  /** The entries up to a weight, in the order of logging. */
  get(weight = Infinity): LogEntry[] {
    return this.logs.filter(({ level }) => this.weight.get(level)! <= weight);
  }

  getLevels(): readonly LevelRow[] {
    return this.levels;
  }

  /** Also takes the text of a weight, as a form field gives it. */
  getWeight(weight: number | string): LevelRow | undefined {
    return this.levels.find((row) => row.weight === Number(weight));
  }

  getDefaultWeight(): LevelRow {
    return this.levels.find((row) => row.def)!;
  }

  private add(level: LogLevel, args: unknown[]): void {
    const msg = mask(processingArgs(args));
    if (level === 'error' || isDevMode()) console[level](`[${level}] ${msg}`);
    this.logs.push({ timestamp: new Date().toISOString(), level, msg });
  }
}

function mask(text: string): string {
  return text
    .replace(/xpriv.*/g, '[...]')
    .replace(/walletPrivKey.*/g, 'walletPrivKey:[...]')
    .replace(EXTENDED_PRIVATE_KEY, '[...]');
}

function processingArgs(args: unknown[]): string {
  return args.map(getMessage).join(' ');
}

function getMessage(value: unknown): string {
  try {
    if (isErrorValue(value)) return value.message;
    const isObject = value !== null && ['object', 'function'].includes(typeof value);
    return isObject ? (JSON.stringify(value) ?? '') : String(value);
  } catch (error) {
    console.error('Error at log decorator:', error);
    return 'Unknown message';
  }
}

/** Errors of libraries need not be real ones: any object that isn't a plain record will do. */
function isErrorValue(value: unknown): value is Error {
  if (value instanceof Error) return true;
  if (typeof value !== 'object' || value === null) return false;
  if ([Object.prototype, null].includes(Object.getPrototypeOf(value) as object | null))
    return false;
  const { message, name } = value as Partial<Error>;
  return typeof message === 'string' && typeof name === 'string';
}
