import { Injectable } from '@angular/core';

/** The clipboard of a phone. */
@Injectable({ providedIn: 'root' })
export class Clipboard {
  async read(): Promise<string> {
    const plugin = await import('@capacitor/clipboard');
    return (await plugin.Clipboard.read()).value;
  }

  async write(text: string): Promise<void> {
    const plugin = await import('@capacitor/clipboard');
    await plugin.Clipboard.write({ string: text });
  }
}
