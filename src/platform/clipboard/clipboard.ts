import { Injectable } from '@angular/core';
import { Capacitor } from '@capacitor/core';

/** In ms. */
const PATIENCE = 1000;

/** The clipboard of a phone. */
@Injectable({ providedIn: 'root' })
export class Clipboard {
  /** Empty if it holds no text. */
  async read(): Promise<string> {
    const plugin = await import('@capacitor/clipboard');
    if (Capacitor.getPlatform() === 'android') await untilFocused();
    try {
      const { type, value } = await plugin.Clipboard.read();
      return type === 'text/plain' ? value : '';
    } catch (error) {
      // For the phone, that's a failure.
      if ((error as Error).message === 'There is no data on the clipboard') return '';
      throw error;
    }
  }

  async write(text: string): Promise<void> {
    const plugin = await import('@capacitor/clipboard');
    await plugin.Clipboard.write({ string: text });
  }
}

/** An app that comes back gets the focus a moment later. Until then, Android shows it no clipboard. */
async function untilFocused(): Promise<void> {
  if (document.hasFocus()) return;
  await new Promise<unknown>((resolve) => {
    addEventListener('focus', resolve, { once: true });
    setTimeout(resolve, PATIENCE);
  });
}
