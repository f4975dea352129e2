import { Injectable } from '@angular/core';
import { isPhoneShell } from '../build/build';

/**
 * What the phone itself asks the user, such as whether the app may use the camera, or whom to share
 * with. Android pauses the app meanwhile and then resumes it, as if its user had been away.
 */
@Injectable({ providedIn: 'root' })
export class SystemQuestion {
  private open = 0;
  private answeredAt = -Infinity;
  private hasLeft = false;
  private listening?: Promise<unknown>;

  /** Whether a question is, or was in the last second, all that stood in front of the app. */
  get isInFront(): boolean {
    return !this.hasLeft && (!!this.open || performance.now() - this.answeredAt < 1000);
  }

  async ask<T>(question: () => Promise<T>): Promise<T> {
    if (!isPhoneShell()) return question();
    await (this.listening ??= this.listen());
    if (!this.open++) this.hasLeft = false;
    try {
      return await question();
    } finally {
      this.open--;
      this.answeredAt = performance.now();
    }
  }

  private async listen(): Promise<void> {
    const { App } = await import('@capacitor/app');
    // Beneath a question the app stays active, but not if the user leaves without an answer.
    await App.addListener('appStateChange', ({ isActive }) => (this.hasLeft ||= !isActive));
  }
}
