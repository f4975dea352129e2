import { isRecord } from '../../models/merge';

/** Whether a value from a service is what the app takes it for. */
export type Check = (value: unknown) => boolean;
type Checks<T> = { readonly [Name in keyof T]?: Check };

export const isText: Check = (value) => typeof value === 'string';
export const isNumber: Check = (value) => Number.isFinite(value);
export const isDate: Check = (value) => typeof value === 'string' && !isNaN(Date.parse(value));
/** Also lets pass what is missing or null. */
export const maybe = (check: Check): Check => {
  return (value) => value === undefined || value === null || check(value);
};
export const isListOf = (check: Check): Check => {
  return (value) => Array.isArray(value) && value.every(check);
};
export const isRecordOf = <T extends object>(fields: Checks<T>): Check => {
  return (value) =>
    isRecord(value) &&
    Object.entries<Check | undefined>(fields).every(([name, check]) =>
      check!((value as Record<string, unknown>)[name]),
    );
};

/**
 * The records of a service's list that hold what their screens rely on: `validRecords<Coin>(answer,
 * { Symbol: isText })`. An odd one takes none of the others from the screen. Fails where there is no
 * list.
 */
export function validRecords<T extends object>(list: unknown, fields: Checks<T>): T[] {
  if (!Array.isArray(list)) throw new Error('The service gave no list');
  return list.filter(isRecordOf(fields)) as T[];
}
