import { Pipe, PipeTransform } from '@angular/core';

interface Entry<T> {
  key: string;
  value: T;
  /** The field of the value that the list is to be sorted by. */
  order: unknown;
}

/** Makes a list of a record's entries. */
@Pipe({ name: 'keys' })
export class KeysPipe implements PipeTransform {
  transform<T>(record: Record<string, T> | null | undefined, orderBy?: keyof T): Entry<T>[] {
    return Object.entries(record ?? {}).map(([key, value]) => ({
      key,
      value,
      order: orderBy ? value[orderBy] : null,
    }));
  }
}
