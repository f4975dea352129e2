export type DeepPartial<T> = {
  [K in keyof T]?: T[K] extends unknown[] ? T[K] : DeepPartial<T[K]>;
};

/**
 * Merges a record into another one: records within them at every depth, while any other value takes
 * the place of the earlier one. The target shares nothing with the source afterwards.
 */
export function merge(target: object, source: object): object {
  const fields = target as Record<string, unknown>;
  for (const [key, value] of Object.entries(source)) {
    // In a text from outside, this name would reach what all records have in common.
    if (value === undefined || key === '__proto__') continue;
    const earlier = Object.hasOwn(fields, key) ? fields[key] : undefined;
    if (isRecord(value)) fields[key] = merge(isRecord(earlier) ? earlier : {}, value);
    // Cloning is slow, and most values are texts and numbers, which nothing can change.
    else fields[key] = Array.isArray(value) ? structuredClone(value) : value;
  }
  return target;
}

/** A list is none. */
export function isRecord(value: unknown): value is object {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
