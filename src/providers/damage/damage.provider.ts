import { Injectable, signal } from '@angular/core';

/** Collects what could not be read on this device, for `DamageNotice` to tell. */
@Injectable({ providedIn: 'root' })
export class DamageProvider {
  private readonly noted = signal<readonly string[]>([]);

  /** English titles of records, and names that the user gave. */
  readonly titles = this.noted.asReadonly();

  /** Once in each run. */
  note(title: string): void {
    this.noted.update((titles) => (titles.includes(title) ? titles : [...titles, title]));
  }
}
