/*
 * Pictures the scanner with a working camera, a refused one and none at all. The browser's camera
 * functions are replaced in the loaded document before the scan page is pushed, so the page meets
 * the replacements from its first call, and a reload would undo them.
 */
import type { Page } from '@playwright/test';
import { pushPage } from '../../e2e/wallets';
import type { Screen } from './screens';

/** The scanner, which the browser has no camera for. */
export const SCAN: Screen[] = [
  { name: 'scan', open: (page) => openScanner(page, 'a picture') },
  { name: 'scan-refused', open: (page) => openScanner(page, 'NotAllowedError') },
  { name: 'scan-no-camera', open: (page) => openScanner(page, 'NotFoundError') },
];

async function openScanner(page: Page, answer: string): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await page.evaluate((answer) => {
    navigator.mediaDevices.getUserMedia = () => {
      // The answer doubles as the name of the exception: 'NotFoundError' rejects with a
      // DOMException of that name, while 'a picture' goes on to the canvas.
      if (answer.endsWith('Error')) return Promise.reject(new DOMException('', answer));
      // A bright one: all texts have to be readable on it.
      const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 });
      const context = canvas.getContext('2d')!;
      context.fillStyle = '#e8e4da';
      context.fillRect(0, 0, canvas.width, canvas.height);
      return Promise.resolve(canvas.captureStream(10));
    };
    navigator.mediaDevices.enumerateDevices = () =>
      Promise.resolve([{ kind: 'videoinput' } as MediaDeviceInfo]);
  }, answer);
  await pushPage(page, 'ScanPage');
  await page.locator('page-scan').waitFor();
}
