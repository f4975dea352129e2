/*
 * Runs the app's QR scanner in a browser whose camera is replaced by a film of one address. The
 * worker fixture draws that film and launches the browser with it, so a scanner that gets the
 * camera reads the same ADDRESS in every test. From there the tests follow where the scanned text
 * goes: into a form, into the menu that asks what to do, or into a payment. Several also open the
 * scanner over a wallet or a payment, and check which pages are left afterwards.
 */
import { expect } from '@playwright/test';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { encodeQR } from 'qr';
import { browserOptions } from '../scripts/browser';
import { PROFILE, test as base } from './phone';
import { picture } from './picture';
import { holdAnswer } from './test';
import { appOf, createWallet, openFunded, openWallet, openWalletTab, pushPage } from './wallets';

/**
 * The address the film shows. No test types it, so a field that holds it was filled by the
 * scanner.
 */
const ADDRESS = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';
const ALICE = '1BoatSLRHtKNngkdXEeobR76b53LETtpyT';

/** In this browser, someone holds the code of an address before the camera. */
const test = base.extend<object, object>({
  launchOptions: [
    async ({ services }, use, { workerIndex }) => {
      // Workers run side by side, and the index gives each its own film, so none overwrites a file
      // that another browser is playing.
      const video = join(base.info().project.outputDir, `camera-${workerIndex}.y4m`);
      await writeFile(video, film(ADDRESS));
      const { args = [], ...options } = browserOptions(services);
      const camera = [
        '--use-fake-device-for-media-stream',
        // Browsers without windows ask nobody.
        '--use-fake-ui-for-media-stream',
        `--use-file-for-fake-video-capture=${video}`,
      ];
      // The flags are appended because args given here take the place of those from
      // browserOptions, which would otherwise be lost. Launch options belong to the worker, so the
      // film is written once, before its browser starts.
      await use({ ...options, args: [...args, ...camera] });
    },
    { scope: 'worker' },
  ],
});

test('fills in the address of a contact', async ({ page }) => {
  await openWalletTab(page);
  await pushPage(page, 'AddressbookAddPage');
  await page.getByRole('button', { name: 'BTC' }).click();
  await page.getByRole('button', { name: 'Scan' }).click();
  await expect(page.getByLabel('Wallet Address')).toHaveValue(ADDRESS);
  await expect(page.locator('page-scan')).toHaveCount(0);
});

test('takes no address for a key to import', async ({ page }) => {
  await openWalletTab(page);
  await pushPage(page, 'ImportWalletPage');
  await page.getByRole('button', { name: 'Scan' }).click();
  // The film holds a readable code, but an address is no recovery phrase: the scanner closes with
  // a message and the field stays empty.
  await expect(page.getByText('Invalid data')).toBeVisible();
  await expect(page.locator('page-scan')).toHaveCount(0);
  await expect(page.getByLabel('Type the recovery phrase')).toHaveValue('');
});

test('asks what to do with an address, and again after the way back', async ({ page }) => {
  await openWalletTab(page);
  await createWallet(page);
  await createWallet(page, { coin: 'nvx' });
  await pushPage(page, 'ScanPage');
  await page.getByText('Add as a contact').click();
  await expect(page.getByLabel('Name')).toBeVisible();
  await page.locator('page-addressbook-add ion-back-button').click();
  await page.getByText('Send payment to this address').click();

  // The scanner goes on after a second thought.
  const question = page.locator('ion-action-sheet');
  await expect(question).toContainText('Bitcoin or Norvane?');
  // Cancel leaves the scanner open, and it reads the film again, so the menu has to come back by
  // itself for the next click. The locator is looked up anew at each use and then finds the second
  // sheet.
  await question.getByRole('button', { name: 'Cancel' }).click();
  await page.getByText('Send payment to this address').click();
  await question.getByRole('button', { name: 'Norvane' }).click();
  await expect(page.locator('page-amount')).toContainText('NVX');
});

test('scans whom a wallet pays, and lets it back into sight', async ({ page, services }) => {
  await openWalletTab(page);
  const walletId = await openFunded(page, services);
  await page.getByRole('tab', { name: 'Send' }).click();
  await page.locator('page-send').getByRole('button', { name: 'Scan' }).last().click();
  await expect(page.locator('page-amount')).toContainText('0.25 BTC');
  await expect(page.locator('page-scan')).toHaveCount(0);

  // The widget opens it over this payment, for another one.
  const app = await appOf(page);
  await app.evaluate(({ walletModal }) => walletModal.openScanner('ScanPage'));
  await expect(page.locator('incoming-data-menu')).toContainText(ADDRESS);
  await page.locator('incoming-data-menu').getByRole('button', { name: 'Close' }).click();

  await openWallet(page, walletId, 1);
  await expect(page.locator('page-amount')).toHaveCount(0);
  await expect(page.locator('page-wallet-details .total')).toBeVisible();
  const modal = page.locator('.wallet-details-modal');
  // The wallet steps aside for the scanner, and Back must return it. It is checked as hidden
  // first, or its being visible at the end would prove nothing.
  await app.evaluate(({ events }) => events.publish('ScanFromWallet'));
  await page.locator('incoming-data-menu').getByRole('button', { name: 'Close' }).click();
  await expect(modal).toBeHidden();
  await page.locator('page-scan').getByRole('button', { name: 'Back' }).click();
  await expect(modal).toBeVisible();
  await expect(page.locator('page-scan')).toHaveCount(0);
});

test('scans whom a wallet pays into no contact that is half typed', async ({ page, services }) => {
  const contacts = page.locator('page-addressbook-add');
  const addresses = contacts.getByLabel('Wallet Address');
  const typeContact = async () => {
    await pushPage(page, 'AddressbookAddPage');
    await contacts.last().getByRole('button', { name: 'BTC' }).click();
    await contacts.last().getByLabel('Wallet Address').fill(ALICE);
  };
  await openWalletTab(page);
  // One half-typed contact lies on the main tabs, and a second, typed after openFunded, within the
  // wallet. Both must keep ALICE when the scan on the Send page goes on to the amount.
  await typeContact();
  await openFunded(page, services);
  // Links open it within the wallet.
  await typeContact();
  await page.getByRole('tab', { name: 'Send' }).click();
  await page.locator('page-send').getByRole('button', { name: 'Scan' }).last().click();
  await expect(page.locator('page-amount')).toContainText('0.25 BTC');
  for (const address of await addresses.all()) await expect(address).toHaveValue(ALICE);
});

for (const place of ['within a wallet', 'on the main tabs']) {
  test(`goes on over a payment that was being sent ${place}`, async ({ page, services }) => {
    await openWalletTab(page);
    await openFunded(page, services);
    const app = await appOf(page);
    if (place === 'on the main tabs') {
      await page.keyboard.press('Escape');
      await expect(page.locator('page-wallet-details')).toHaveCount(0);
    }
    // The answer to the broadcast is held back so that the scanner can be opened while the payment
    // is still on its way.
    const letAnswerCome = await holdAnswer(page, /broadcastTxProposal/);
    await pushPage(page, 'ConfirmPage', { coin: 'btc', toAddress: ALICE, amount: '1000000' });
    const isSending = page.waitForRequest(/broadcastTxProposal/);
    await page.getByRole('button', { name: 'Click to send' }).click();
    await page.getByRole('button', { name: 'Confirm' }).click();
    await isSending;

    // By the widget.
    await app.evaluate(({ walletModal }) => walletModal.openScanner('ScanPage'));
    const next = page.getByText('Send payment to this address');
    await expect(next).toBeVisible();
    // The payment ends while the scanner is open: 1000000 satoshis make the 0.01 BTC expected
    // below.
    await letAnswerCome();
    const finish = page.locator('page-finish');
    await expect(finish).toContainText(/Payment Sent\s*0\.01 BTC/);
    // The next payment is started before the finished one is dismissed. Closing the finish page
    // must take the old confirmation with it, yet leave the new amount page standing.
    await next.click();
    await finish.getByRole('button').click();
    await expect(page.locator('page-confirm')).toHaveCount(0);
    await expect(page.locator('page-amount')).toBeVisible();
  });
}

test('whatever comes while a wallet scans, the wallet is back in sight', async ({ page }) => {
  await openWalletTab(page);
  const { walletId } = await createWallet(page);
  await openWallet(page, walletId, 1);
  const modal = page.locator('.wallet-details-modal');
  await expect(modal).toBeVisible();
  const app = await appOf(page);

  // A link, right after the tap.
  await app.evaluate(({ events }) => {
    // Both events are published in one evaluate, so the link arrives before the scanner has had
    // time to open.
    events.publish('ScanFromWallet');
    events.publish('IncomingDataRedir', { name: 'AddWalletPage', params: { isJoin: true } });
  });
  // Waits for the scanner to appear first; a count of 0 alone would already hold before it had
  // opened.
  await expect(page.locator('page-scan')).toBeAttached();
  await expect(page.locator('page-scan')).toHaveCount(0);
  await expect(modal.locator('page-add-wallet')).toBeVisible();

  // The way back, and a second thought.
  await app.evaluate(({ events }) => events.publish('ScanFromWallet'));
  await expect(modal).toBeHidden();
  await app.evaluate(({ events, walletModal }) => {
    // Leaving and reopening happen in one go. The wallet must not come back when the first scanner
    // closes, as a second one is in use by then.
    events.publish('ExitScan');
    return walletModal.openScanner('ScanPage');
  });
  await expect(modal).toHaveClass(/scanning/);

  // A notification of a payment.
  await openWallet(page, walletId, 1);
  await expect(modal.locator('page-wallet-details')).toBeVisible();
  await expect(page.locator('page-scan')).toHaveCount(0);
});

test('tells who refused the camera how to go on', async ({ page }) => {
  await page.addInitScript(() => {
    const { mediaDevices } = navigator;
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    mediaDevices.getUserMedia = () => {
      // The original returns at the first call, so this one is refused and the retry reaches the
      // film.
      mediaDevices.getUserMedia = open;
      return Promise.reject(new DOMException('Refused', 'NotAllowedError'));
    };
  });
  await openWalletTab(page);
  await pushPage(page, 'AddressbookAddPage');
  await page.getByRole('button', { name: 'BTC' }).click();
  await page.getByRole('button', { name: 'Scan' }).click();
  await expect(page.getByText('Enable the camera to get started.')).toBeVisible();
  await picture(page, 'scan-refused');
  await page.getByRole('button', { name: 'Retry camera' }).click();
  await expect(page.getByLabel('Wallet Address')).toHaveValue(ADDRESS);
});

test('asks for a camera in engines that find none as wanted', async ({ errors, page }) => {
  await page.addInitScript(() => {
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new OverconstrainedError('width'));
  });
  await openWalletTab(page);
  await pushPage(page, 'ScanPage');
  await expect(page.getByText('Please connect a camera to get started.')).toBeVisible();
  await picture(page, 'scan-no-camera');
  expect(errors.splice(0).join()).toContain('enumerate your video-stream-enabled devices');
});

test('a phone asks for its camera once a try, and does not lock the app for that', async ({
  errors,
  page,
  phone,
}) => {
  const lock = { method: 'pin', value: '1234' };
  phone.files.set('config', JSON.stringify({ limits: {}, lock }));
  phone.files.set('profile', PROFILE);
  await page.goto('/?ionic:animated=false');
  for (const key of '1234') {
    await page.locator('pin-pad').getByRole('button', { name: key, exact: true }).click();
  }
  await expect(page.locator('lock-screen')).toBeHidden();
  await page.getByRole('tab', { name: 'Wallet' }).click();

  // The user refuses once, and thinks better of it.
  let isRefused = true;
  // Plays the system's question: the app is covered and resumed within each request for the
  // camera. isRefused is read when the page calls, so changing it below decides the next answer.
  await page.exposeFunction('askUser', async () => {
    await phone.cover();
    await phone.resume();
    return isRefused;
  });
  await page.evaluate(() => {
    const { mediaDevices } = navigator;
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    mediaDevices.getUserMedia = async (constraints) => {
      if (await askUser()) throw new DOMException('Refused', 'NotAllowedError');
      return open(constraints);
    };
  });
  await pushPage(page, 'ScanPage');
  const retry = page.getByRole('button', { name: 'Retry camera' });
  await expect(retry).toBeVisible();
  expect(errors.splice(0)).toEqual(['[error] Refused']);
  isRefused = false;
  await retry.click();
  await page.getByText('Add as a contact').click();
  await expect(page.getByLabel('Name')).toBeVisible();
  // The app has been covered and resumed for both requests by now, and still asks for no PIN.
  await expect(page.locator('lock-screen')).toBeHidden();
});

declare global {
  function askUser(): Promise<boolean>;
}

/** A still film, uncompressed, as the browser plays it in place of a camera. */
function film(text: string): Buffer {
  const [width, height] = [640, 480];
  const code = encodeQR(text, 'raw');
  // Whole pixels per module keep the edges sharp. A code of 33 modules gets floor(288 / 33) = 8
  // pixels each, 264 a side, and is centred from left 188 and top 108.
  const scale = Math.floor((height * 0.6) / code.length);
  const [left, top] = [width, height].map((side) => (side - code.length * scale) >> 1);
  // The first 640 * 480 bytes are brightness, and half as many again are the two colour planes.
  // Filling all with 128 leaves those planes neutral, which makes the picture grey.
  const frame = Buffer.alloc((width * height * 3) / 2, 128);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // Around the code the indexes are negative or too large; the lookup gives undefined there,
      // which counts as light and makes the white margin.
      const isDark = code[Math.floor((y - top) / scale)]?.[Math.floor((x - left) / scale)];
      frame[y * width + x] = isDark ? 16 : 235;
    }
  }
  const header = Buffer.from(`YUV4MPEG2 W${width} H${height} F10:1 Ip C420jpeg\n`);
  return Buffer.concat([header, Buffer.from('FRAME\n'), frame, Buffer.from('FRAME\n'), frame]);
}
