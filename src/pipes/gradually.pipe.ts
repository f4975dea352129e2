import { Pipe, PipeTransform, signal } from '@angular/core';
import { idle } from '../models/wait';

/** So many take as long as a frame or two on a slow phone. */
const ROWS = 4;

/** Gives a list's first rows at once, and the others bit by bit: all together would hold the screen up. */
@Pipe({ name: 'gradually', pure: false })
export class GraduallyPipe implements PipeTransform {
  private readonly count = signal(ROWS);
  private isWaiting = false;

  transform<T>(rows: readonly T[]): readonly T[] {
    if (rows.length <= this.count()) return rows;
    if (!this.isWaiting) void this.giveMore();
    return rows.slice(0, this.count());
  }

  private async giveMore(): Promise<void> {
    this.isWaiting = true;
    await idle();
    this.isWaiting = false;
    this.count.update((count) => count + ROWS);
  }
}
