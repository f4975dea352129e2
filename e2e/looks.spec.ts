/*
 * Measures what the screens look like to someone who has to read and tap them: contrast, names,
 * target sizes and text that is cut off. Some tests let findFaults go over the page, others
 * compare the edges of text with the screen or its neighbours. The wallet tests create and fund a
 * wallet first, and then make the screen narrow and the text large, where long amounts and German
 * words are most likely to run out of room.
 */
import { type Locator, expect } from '@playwright/test';
import { findFaults } from '../scripts/pictures/faults';
import { openPatterns } from '../scripts/pictures/screens';
import { setTextSize, showTheme } from '../scripts/pictures/views';
import { openModal, typeAmount } from './app';
import { propose } from './shared-wallet';
import { test } from './test';
import {
  appOf,
  createWallet,
  fund,
  openWallet,
  openWalletTab,
  pushPage,
  skipBackup,
} from './wallets';

// Registers one test per theme, so a fault in one does not hide those in the other.
for (const theme of ['theme-dark', 'theme-light']) {
  test(`every pattern can be read, named and hit in ${theme}`, async ({ page }) => {
    await openPatterns(page);
    await showTheme(page, theme);
    // Colours take a moment to change.
    await expect.poll(() => findFaults(page)).toEqual([]);
  });
}

// Tests the finder itself, as an empty list elsewhere means little unless faults are found here.
test('finds what is hard to read, to name and to hit', async ({ page }) => {
  await page.setContent(`
    <p style="background: #fff; color: #888">Grey</p>
    <button style="width: 80px; height: 30px">Flat</button>
    <button style="width: 50px; height: 50px"></button>
  `);
  // Grey #888 on white has a contrast of about 3.5 to 1, below the 4.5 that WCAG asks of normal
  // text. The second button is wide enough but only 30 high. The third is large enough, but has no
  // text to be named by.
  expect(await findFaults(page)).toEqual([
    'contrast 3.5: Grey',
    'target 80 x 30: Flat',
    'no name: - button',
  ]);
});

test('a million coins are shown whole on a small phone with the largest text', async ({
  page,
  services,
}) => {
  await openWalletTab(page);
  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  // In satoshis: divided by 100,000,000 this is 1,234,567.89012345 BTC, with every decimal place
  // in use.
  await fund(page, services, walletId, '123456789012345');
  await openWalletTab(page);
  // All of a page shows, as what is out of sight is not drawn.
  await page.setViewportSize({ width: 320, height: 2000 });
  await setTextSize(page, 33);
  const expectWhole = async (element: string, text: string) => {
    // Checks the content, which is there even when it is cut off; the poll below then checks that
    // nothing is cut. `last()` picks the latest when several such elements are in the document.
    await expect(page.locator(element).last()).toContainText(text);
    // The page may still come in from the side.
    await expect
      .poll(async () => (await findFaults(page)).filter((fault) => fault.startsWith('cut')))
      .toEqual([]);
  };
  await expectWhole('page-home .balance', '1,234,567.89012345BTC');

  await openWallet(page, walletId, 1);
  // The history shows six decimals: .89012345 becomes .890123.
  await expectWhole('history-row', '1,234,567.890123 BTC');
  // This amount is 1,234,567.12345678 BTC. With six decimals it is rounded up to .123457 and not
  // cut to .123456.
  await propose(page, 'A house', { amounts: [123_456_712_345_678] });
  await expectWhole('page-txp', '1,234,567.123457 BTC');
  await page.getByText('Total Locked Balance').click();
  await expectWhole('page-wallet-balance', '1,234,567.89012345 BTC');
  await page.locator('page-wallet-balance ion-back-button').click();
  await page.locator('page-txp').click();
  await expectWhole('page-txp-details .total', '1,234,567.123457 BTC');
});

test('long German words have room on a small phone with large text', async ({ page, services }) => {
  await page.setViewportSize({ width: 360, height: 640 });
  await openWalletTab(page);
  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  await fund(page, services, walletId, '19995452431');
  const app = await appOf(page);
  // From here on the texts and names that are looked for are German, such as "Senden" and
  // "Abbrechen".
  await app.evaluate(({ language }) => language.set('de'));
  await setTextSize(page, 20);

  await pushPage(page, 'ImportWalletPage');
  const tabs = page.locator('page-import-wallet ion-segment-button');
  await expect(tabs).toHaveText([/phrase$/, 'Datei/Text']);
  const bar = await edgesOf(page.locator('page-import-wallet ion-segment'));
  // The text is measured and not the button, because a word that is too long sticks out of a
  // button that itself still fits.
  expect((await edgesOf(tabs.first(), 'text')).left).toBeGreaterThan(bar.left);
  expect((await edgesOf(tabs.last(), 'text')).right).toBeLessThan(bar.right);

  await openWallet(page, walletId, 1);
  await expect(page.locator('page-wallet-details .total')).toHaveText('199.95452431 BTC');
  await page.getByRole('tab', { name: 'Senden' }).click();
  await page.locator('page-send input').fill('1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8');
  await expect(page.locator('page-amount .balance')).toContainText('199.95452431 BTC');
  const keys = page.locator('page-amount pin-pad button');
  // A ratio of 1 asks for the whole last key; without it, a single visible pixel would do.
  await expect(keys.last()).toBeInViewport({ ratio: 1 });

  await typeAmount(page, '312');
  await page.keyboard.press('Enter');
  const title = page.locator('page-confirm ion-title');
  await expect(title).toHaveText('Bestätigen');
  const cancel = await edgesOf(page.locator('page-confirm').getByText('Abbrechen'));
  // Title and button share a bar, so the title has to end before "Abbrechen" begins.
  expect((await edgesOf(title, 'text')).right).toBeLessThan(cancel.left);

  const finishText = 'Deine Wiederherstellungsphrase ist überprüft';
  await openModal(page, 'FinishModalPage', { finishText });
  const { left, right } = await edgesOf(page.getByRole('heading', { name: finishText }), 'text');
  // A heading that is too wide can stick out on either side, so both are checked against the width
  // of 360.
  expect(left).toBeGreaterThan(0);
  expect(right).toBeLessThan(360);
});

/** Of an element, or of the text in it, which may be wider. */
function edgesOf(element: Locator, of?: 'text'): Promise<{ left: number; right: number }> {
  // `of` is passed along because the function runs in the browser.
  return element.evaluate((element, of) => {
    const range = document.createRange();
    // A range around the contents gives the box of the text itself, while the element's own box
    // may be narrower than what overflows it.
    range.selectNodeContents(element);
    const { left, right } = (of ? range : element).getBoundingClientRect();
    return { left, right };
  }, of);
}

test('the longest recovery words are shown whole on a small phone with the largest text', async ({
  page,
}) => {
  await openWalletTab(page);
  const mnemonic = 'scheme spot photo card baby mountain device kick cradle pact join borrow';
  const { keyId } = await createWallet(page, { mnemonic });
  await pushPage(page, 'BackupKeyPage', { keyId });
  await page.getByRole('button', { name: 'GOT IT' }).click();
  // The first word shows at the start, so five steps lead to the sixth, "mountain". With eight
  // letters it is the longest of the twelve.
  for (let i = 0; i < 5; i++) await page.getByRole('button', { name: 'Next' }).click();
  const word = page.locator('page-backup-key .word');
  await expect(word).toHaveText('mountain');

  await page.setViewportSize({ width: 320, height: 640 });
  await setTextSize(page, 33);
  const { x, width } = (await word.boundingBox())!;
  expect(x).toBeGreaterThanOrEqual(0);
  expect(x + width).toBeLessThanOrEqual(320);
});

test('all that explains a key can be reached with the largest text', async ({ page }) => {
  await openWalletTab(page);
  await page.setViewportSize({ width: 390, height: 844 });
  await setTextSize(page, 33);
  const app = await appOf(page);
  // evaluate waits for a promise that is returned to it. `void` returns nothing, so the test can
  // go on while the modal is open.
  await app.evaluate(({ overlays }) => void overlays.openModal('WalletGroupOnboardingPage'));
  await page.getByRole('button', { name: 'Next' }).click();
  const slide = page.locator('page-wallet-group-onboarding .state').nth(1);
  await expect(slide).toBeInViewport({ ratio: 1 });

  const foot = await page.locator('page-wallet-group-onboarding ion-footer').boundingBox();
  // How many pixels of the paragraph lie below the top of the footer. A paragraph from 500 to 800
  // over a footer at 740 gives 60; one that ends higher gives 0.
  const belowFoot = async () => {
    const { y, height } = (await slide.locator('p').boundingBox())!;
    return Math.max(0, y + height - foot!.y);
  };
  // Makes sure that there is something to scroll to; if all fitted at once, the last check would
  // prove nothing.
  expect(await belowFoot()).toBeGreaterThan(0);
  // The wheel acts on what is under the mouse, so the mouse has to be over the slide first.
  await page.mouse.move(195, 300);
  await page.mouse.wheel(0, 2000);
  await expect.poll(belowFoot).toBe(0);
});
