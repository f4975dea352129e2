/*
 * Builds checks for values that come from outside, from small ones for texts, numbers and flags up
 * to lists and records that are composed of other checks. A check returns the value with its type,
 * or throws through refuse at the first thing that doesn't fit. Lists and records extend the name
 * on the way down, so an error points at the exact spot, such as `request.items[2].amount`.
 */
import { errors } from '../../wallet-client/errors';

/** Takes a value from outside as a `T`, or refuses it. `name` tells the caller which one. */
export type Check<T> = (value: unknown, name: string) => T;

/**
 * The return type `never` lets the compiler narrow `value` after each `if` that ends here.
 */
function refuse(name: string, expected: string): never {
  throw new errors.BAD_RESPONSE_CODE(`${name}: expected ${expected}`);
}

/**
 * A pattern must not carry the g or y flag: `test` would then start where its last match ended.
 * The length is compared first, so an overlong text never reaches the pattern.
 */
export function text(maxLength: number, pattern = /^/, expected = 'a text'): Check<string> {
  return (value, name) => {
    if (typeof value !== 'string' || value.length > maxLength || !pattern.test(value)) {
      refuse(name, `${expected} of at most ${maxLength} characters`);
    }
    return value;
  };
}

/**
 * Whole bytes only: `0a` passes, while `abc`, `0A` and the empty text are refused.
 */
export const hex = (maxLength: number) =>
  text(maxLength, /^([0-9a-f]{2})+$/, 'lower-case hexadecimal');

/** Up to 10^30, far above all the coins there are. */
export const amount = text(30, /^(0|[1-9]\d*)$/, 'digits');

export const flag: Check<boolean> = (value, name) =>
  typeof value === 'boolean' ? value : refuse(name, 'true or false');

/**
 * Both ends are included; NaN, infinities and fractions fail isInteger.
 */
export function whole(min: number, max: number): Check<number> {
  return (value, name) =>
    typeof value === 'number' && Number.isInteger(value) && value >= min && value <= max
      ? value
      : refuse(name, `a whole number from ${min} to ${max}`);
}

export function oneOf<const T extends string>(...options: T[]): Check<T> {
  return (value, name) =>
    options.find((option) => option === value) ?? refuse(name, `one of ${options.join(', ')}`);
}

/**
 * Only undefined skips the check; null is still passed to it.
 */
export function optional<T>(check: Check<T>): Check<T | undefined> {
  return (value, name) => (value === undefined ? undefined : check(value, name));
}

export function nullable<T>(check: Check<T>): Check<T | null> {
  return (value, name) => (value === null ? null : check(value, name));
}

export function list<T>(check: Check<T>, maxLength: number): Check<T[]> {
  return (value, name) => {
    if (!Array.isArray(value) || value.length > maxLength) {
      refuse(name, `a list of at most ${maxLength}`);
    }
    return value.map((item, i) => check(item, `${name}[${i}]`));
  };
}

/** Takes the named fields over into a new record, and nothing else. */
export function record<T extends object>(fields: { [K in keyof T]-?: Check<T[K]> }): Check<T> {
  return (value, name) => {
    if (typeof value !== 'object' || value === null || Array.isArray(value)) {
      refuse(name, 'a record');
    }
    const result: Partial<T> = {};
    for (const key in fields) {
      // Inherited properties count as absent. An absent field is checked as undefined, so a
      // required one is refused and an optional one is left out of the result.
      const own = Object.hasOwn(value, key) ? (value as T)[key] : undefined;
      const taken = fields[key](own, `${name}.${key}`);
      if (taken !== undefined) result[key] = taken;
    }
    return result as T;
  };
}
