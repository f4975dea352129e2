/*
 * Decodes the QR code that an element shows on the screen. The screenshot goes into the page as a
 * PNG data URL, and a canvas there turns it into pixels for the decoder.
 */
import type { Locator } from '@playwright/test';
import decodeQR from 'qr/decode.js';

/** Reads a QR code from a picture of the screen, as another wallet would. */
export async function readQr(code: Locator): Promise<string> {
  const picture = await code.screenshot();
  const { width, height, data } = await code.page().evaluate(
    async (png) => {
      const bitmap = await createImageBitmap(await (await fetch(png)).blob());
      const canvas = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!;
      canvas.drawImage(bitmap, 0, 0);
      const { width, height, data } = canvas.getImageData(0, 0, bitmap.width, bitmap.height);
      // Plain numbers for the way back; they become bytes again below.
      return { width, height, data: [...data] };
    },
    `data:image/png;base64,${picture.toString('base64')}`,
  );
  return decodeQR({ width, height, data: Uint8Array.from(data) });
}
