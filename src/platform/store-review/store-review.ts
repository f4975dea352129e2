import { Injectable } from '@angular/core';

/** Where people rate the app. */
@Injectable({ providedIn: 'root' })
export class StoreReview {
  /** Asks within the app or, where the phone can't, on the app's page in the store. */
  async ask(storePage: string): Promise<void> {
    try {
      const { InAppReview } = await import('@capacitor-community/in-app-review');
      await InAppReview.requestReview();
    } catch {
      if (storePage) window.open(storePage, '_blank', 'noopener');
    }
  }
}
