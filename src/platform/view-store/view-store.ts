import { Injectable } from '@angular/core';

/** Sets its items apart from the records in the same browser storage. */
const PREFIX = 'view:';

/** Settings of how screens look, such as the theme. Nothing here matters if it gets lost. */
@Injectable({ providedIn: 'root' })
export class ViewStore {
  get<T>(key: string): Promise<T | undefined> {
    return new Promise((resolve) => {
      const text = localStorage.getItem(PREFIX + key);
      resolve(text === null ? undefined : (JSON.parse(text) as T));
    });
  }

  set(key: string, value: unknown): Promise<void> {
    return new Promise((resolve) => {
      localStorage.setItem(PREFIX + key, JSON.stringify(value));
      resolve();
    });
  }

  remove(key: string): Promise<void> {
    return new Promise((resolve) => {
      localStorage.removeItem(PREFIX + key);
      resolve();
    });
  }
}
