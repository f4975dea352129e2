import { Pipe, PipeTransform } from '@angular/core';

/**
 * Sorts a list in place: `contacts | orderBy: ['name']`, `swaps | orderBy: ['-order']`, or by several
 * fields in turn, `orderBy: [['status', '-title']]`. A "+" or "-" alone sorts plain values.
 */
@Pipe({
  name: 'orderBy',
  // The list may have changed inside.
  pure: false,
})
export class OrderByPipe implements PipeTransform {
  transform<T>(list: T, [order = '+']: readonly (string | readonly string[])[]): T {
    if (!Array.isArray(list)) return list;
    const keys = typeof order === 'string' ? [order] : order;
    if (keys.length === 1 && ['', '+', '-'].includes(keys[0])) {
      list.sort();
      return (keys[0] === '-' ? list.reverse() : list) as T;
    }
    return list.sort((a: Fields, b: Fields) => {
      for (const key of keys) {
        const field = key.replace(/^[+-]/, '');
        const difference = compare(a[field], b[field]);
        if (difference) return key.startsWith('-') ? -difference : difference;
      }
      return 0;
    }) as T;
  }
}

type Fields = Readonly<Record<string, unknown>>;

/** By size if both read as numbers, else as texts, whatever their case. */
function compare(a: unknown, b: unknown): number {
  const [x, y] = isNumeric(a) && isNumeric(b) ? [Number(a), Number(b)] : [lower(a), lower(b)];
  return x < y ? -1 : x > y ? 1 : 0;
}

function isNumeric(value: unknown): boolean {
  const isText = typeof value === 'string' && value.trim() !== '';
  return (isText || typeof value === 'number') && Number.isFinite(Number(value));
}

function lower(value: unknown): string {
  return String((value as string | undefined) ?? '').toLowerCase();
}
