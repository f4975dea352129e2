import { Injectable, inject } from '@angular/core';
import { Logger } from '../logger/logger';

/** Fills placeholders such as `{{appName}}` in texts that are translated already. */
@Injectable({ providedIn: 'root' })
export class ReplaceParametersProvider {
  constructor() {
    inject(Logger).debug('ReplaceParametersProvider initialized');
  }

  /** Those without a value stay as they are. */
  replace(text: string, params: Readonly<Record<string, string | number>> = {}): string {
    return Object.entries(params).reduce(
      // Joined, as the values may hold what `replace` would take for a pattern.
      (filled, [key, value]) =>
        filled.split(`{{${key}}}`).join(String(value)).split(`{{ ${key} }}`).join(String(value)),
      text,
    );
  }
}
