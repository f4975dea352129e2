import { type Page, expect } from '@playwright/test';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { encodeQR } from 'qr';
import { browserOptions } from '../scripts/browser';
import { PROFILE, test as base } from './phone';
import { appOf, createWallet, openWallet, pushPage } from './wallets';

const ADDRESS = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';

/** In this browser, someone holds the code of an address before the camera. */
const test = base.extend<object, object>({
  launchOptions: [
    async ({ services }, use, { workerIndex }) => {
      const video = join(base.info().project.outputDir, `camera-${workerIndex}.y4m`);
      await writeFile(video, film(ADDRESS));
      const { args = [], ...options } = browserOptions(services);
      const camera = [
        '--use-fake-device-for-media-stream',
        `--use-file-for-fake-video-capture=${video}`,
      ];
      await use({ ...options, args: [...args, ...camera] });
    },
    { scope: 'worker' },
  ],
});

test('fills in the address of a contact', async ({ context, page }) => {
  await context.grantPermissions(['camera']);
  await openWalletTab(page);
  await pushPage(page, 'AddressbookAddPage');
  await page.getByRole('button', { name: 'BTC' }).click();
  await page.getByRole('button', { name: 'Scan' }).click();
  await expect(page.getByLabel('Wallet Address')).toHaveValue(ADDRESS);
  await expect(page.locator('page-scan')).toHaveCount(0);
});

test('asks what to do with an address, and again after the way back', async ({ context, page }) => {
  await context.grantPermissions(['camera']);
  await openWalletTab(page);
  await pushPage(page, 'ScanPage');
  await page.getByText('Add as a contact').click();
  await expect(page.getByLabel('Name')).toBeVisible();
  await page.locator('page-addressbook-add ion-back-button').click();
  await page.getByText('Send payment to this address').click();
  await expect(page.locator('page-amount')).toBeVisible();
});

test('scans for a wallet, which comes back into sight', async ({ context, page }) => {
  await context.grantPermissions(['camera']);
  await openWalletTab(page);
  const { walletId } = await createWallet(page);
  await openWallet(page, walletId, 2);
  const modal = page.locator('.wallet-details-modal');
  await expect(modal).toBeVisible();
  const app = await appOf(page);
  const scanned = await app.evaluateHandle(({ navigationEvents: { events } }) => {
    const texts: string[] = [];
    events.subscribe('Local/AddressScan', ({ value }) => texts.push(value));
    return texts;
  });
  const scan = (fromSend: boolean) =>
    app.evaluate(({ navigationEvents }, fromSend) => {
      navigationEvents.walletTabs.setFromPage({ fromSend });
      navigationEvents.events.publish('ScanFromWallet');
    }, fromSend);

  await scan(true);
  await expect.poll(() => scanned.jsonValue()).toEqual([ADDRESS]);
  await expect(page.locator('page-scan')).toHaveCount(0);
  await expect(modal).toBeVisible();

  await scan(false);
  await page.locator('incoming-data-menu').getByRole('button', { name: 'Close' }).click();
  await expect(modal).toBeHidden();
  await page.locator('page-scan').getByRole('button', { name: 'Back' }).click();
  await expect(modal).toBeVisible();
  await expect(page.locator('page-scan')).toHaveCount(0);
});

test('tells who refused the camera how to go on', async ({ context, page }) => {
  await openWalletTab(page);
  await pushPage(page, 'AddressbookAddPage');
  await page.getByRole('button', { name: 'BTC' }).click();
  await page.getByRole('button', { name: 'Scan' }).click();
  await expect(page.getByText('Enable the camera to get started.')).toBeVisible();
  await context.grantPermissions(['camera']);
  await page.getByRole('button', { name: 'Retry camera' }).click();
  await expect(page.getByLabel('Wallet Address')).toHaveValue(ADDRESS);
});

test('a phone asks for its camera once, and does not lock the app for that', async ({
  context,
  page,
  phone,
}) => {
  await context.grantPermissions(['camera']);
  const lock = { method: 'pin', value: '1234' };
  phone.files.set('config', JSON.stringify({ limits: {}, lock }));
  phone.files.set('profile', PROFILE);
  await page.goto('/?ionic:animated=false');
  for (const key of '1234') {
    await page.locator('pin-pad').getByRole('button', { name: key, exact: true }).click();
  }
  await expect(page.locator('lock-screen')).toBeHidden();
  await page.evaluate(() => {
    const { mediaDevices } = navigator;
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    mediaDevices.getUserMedia = async (constraints) => {
      document.dispatchEvent(new Event('pause'));
      await new Promise((resolve) => setTimeout(resolve, 100));
      document.dispatchEvent(new Event('resume'));
      return open(constraints);
    };
  });
  await pushPage(page, 'ScanPage');
  await page.getByText('Add as a contact').click();
  await expect(page.getByLabel('Name')).toBeVisible();
  await expect(page.locator('lock-screen')).toBeHidden();
});

async function openWalletTab(page: Page): Promise<void> {
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'Wallet' }).click();
}

/** A still film, uncompressed, as the browser plays it in place of a camera. */
function film(text: string): Buffer {
  const [width, height] = [640, 480];
  const code = encodeQR(text, 'raw');
  const scale = Math.floor((height * 0.6) / code.length);
  const [left, top] = [width, height].map((side) => (side - code.length * scale) >> 1);
  const frame = Buffer.alloc((width * height * 3) / 2, 128);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const isDark = code[Math.floor((y - top) / scale)]?.[Math.floor((x - left) / scale)];
      frame[y * width + x] = isDark ? 16 : 235;
    }
  }
  const header = Buffer.from(`YUV4MPEG2 W${width} H${height} F10:1 Ip C420jpeg\n`);
  return Buffer.concat([header, Buffer.from('FRAME\n'), frame, Buffer.from('FRAME\n'), frame]);
}
