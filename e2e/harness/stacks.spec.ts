/*
 * Drives the harness app through its page stacks, tabs and modals, and checks which pages are on
 * screen, which are covered and which are gone. Pages are opened from outside with `publish`, or
 * from within by tapping, and `appOf` gives a handle on the app's own objects where a test has to
 * call or replace one. A count of zero means that a page has left the document, while a hidden
 * page may still be there under another, and much of what is checked here rests on that
 * difference. The animated group at the end covers what can go wrong only while one page or modal
 * is still moving.
 */
import { expect } from '@playwright/test';
import type { WalletTabs } from './door';
import { appOf, press, pressBack, publish, test } from './harness';

/**
 * The amount of 7 marks a page opened from outside, as "7 to nvx1abc". A page reached through
 * "Change amount" shows 500 instead, so the two can be told apart.
 */
const amountPage = { name: 'AmountPage', params: { toAddress: 'nvx1abc', amount: 7 } };

test('a scanner on the root stack covers the tab bar, and gives it back', async ({ page }) => {
  const tab = page.getByRole('tab', { name: 'Wallet' });
  await publish(page, 'ScanFromWallet');
  await expect(page.locator('page-scan')).toBeVisible();
  await expect(tab).toBeHidden();

  await page.locator('page-scan ion-back-button').click();
  await expect(page.locator('page-scan')).toHaveCount(0);
  await expect(tab).toBeVisible();
});

test('pages open each other in a circle by name, then start over on a new tab bar', async ({
  page,
}) => {
  await publish(page, 'IncomingDataRedir', amountPage);
  // The wait starts before the tap, because a request that went out earlier would be missed. It
  // also makes the test fail if the tap on "Next" fetches no script.
  const loaded = page.waitForRequest('**/*.js');
  await page.locator('page-amount:visible').getByText('Next').click();
  await loaded;
  await page.locator('page-confirm:visible').getByText('Change amount').click();
  // By now there are two amount pages, the covered one with 7 and this one with 500. Without
  // `:visible` the locator would match both, and Playwright refuses to act on more than one match.
  await expect(page.locator('page-amount:visible p')).toHaveText('500 to nvx1abc');
  await page.locator('page-amount:visible').getByText('Next').click();

  await page.locator('page-confirm:visible').getByText('Start over').click();
  // Four pages were opened in the circle: amount, confirm, amount and confirm. None of them may be
  // left, not even hidden.
  await expect(page.locator('page-amount, page-confirm, page-market')).toHaveCount(0);
  await expect(page.getByRole('tab', { name: 'Wallet', selected: true })).toBeVisible();
  await expect(page.locator('page-home')).toBeVisible();
});

test('a page opened from outside goes on the selected tab of the topmost tabs', async ({
  page,
}) => {
  await publish(page, 'IncomingDataRedir', amountPage);
  await expect(page.getByRole('tabpanel', { name: 'Wallet' }).locator('page-amount p')).toHaveText(
    '7 to nvx1abc',
  );
  await press(page, 'Savings');
  await page.getByRole('tab', { name: 'Receive' }).click();
  // The same event as before, but now the wallet's tabs are on top with "Receive" selected. The
  // page on the "Wallet" tab below stays, hence two in all.
  await publish(page, 'IncomingDataRedir', amountPage);
  await expect(
    page.getByRole('tabpanel', { name: 'Receive' }).locator('page-amount'),
  ).toBeVisible();
  await expect(page.locator('page-amount')).toHaveCount(2);

  // A wallet that waits for its members has no tabs.
  await press(page, 'Club');
  await expect(page.locator('page-velkers')).toHaveText('club');
  await publish(page, 'IncomingDataRedir', amountPage);
  // The "Wallet" tab held one page since the first event, so a second one there shows that the
  // third event went past the club wallet to the tabs below.
  await expect(page.getByRole('tabpanel', { name: 'Wallet' }).locator('page-amount')).toHaveCount(
    2,
  );
});

test('a tap on the shown tab goes back to its first page', async ({ page }) => {
  // Two pages deep, so that going back by a single step would leave one and fail the count below.
  for (let i = 0; i < 2; i++) await publish(page, 'IncomingDataRedir', amountPage);
  await expect(page.locator('page-amount')).toHaveCount(2);
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await expect(page.locator('page-amount')).toHaveCount(0);
  await expect(page.locator('page-home')).toBeVisible();
});

test('a page that takes the place of another leaves the way back to the one before', async ({
  page,
}) => {
  await publish(page, 'IncomingDataRedir', amountPage);
  await page.locator('page-amount').getByText('Next').click();
  await page.locator('page-confirm').getByText('Find recipient').click();
  await expect(page.locator('page-send')).toBeVisible();
  await expect(page.locator('page-confirm')).toHaveCount(0);
  // The send page took the place of the confirm page, so the stack went from amount, confirm to
  // amount, send. One step back must therefore end on the amount page.
  await pressBack(page);
  await expect(page.locator('page-amount')).toBeVisible();
});

test('a page that is dropped tells whether it leads home, also if a scanner covers its tab', async ({
  page,
}) => {
  // `drop` needs the live element, so it is looked up inside the browser. An object with nothing
  // but `nativeElement` is enough for it, and its answer comes back to the test as a boolean.
  const drop = async () => {
    const app = await appOf(page);
    return app.evaluate(({ navigation }) =>
      navigation.tabs!.selected.drop({ nativeElement: document.querySelector('page-amount')! }),
    );
  };
  await publish(page, 'IncomingDataRedir', amountPage);
  await expect(page.locator('page-amount')).toBeVisible();
  expect(await drop()).toBe(true);
  await expect(page.locator('page-amount')).toHaveCount(0);

  await publish(page, 'IncomingDataRedir', amountPage);
  await expect(page.locator('page-amount')).toBeVisible();
  await publish(page, 'ScanFromWallet');
  // The page is removed just as before, but the scanner stays on screen, so the answer is false
  // this time.
  expect(await drop()).toBe(false);
  await expect(page.locator('page-amount')).toHaveCount(0);
  await expect(page.locator('page-scan')).toBeVisible();
});

test('the scanner shows through the wallet modal, which stays alive', async ({ page }) => {
  await press(page, 'Savings');
  await page.getByRole('tab', { name: 'Send' }).click();
  const send = page.locator('page-send');
  await send.getByText('Scan').click();
  await expect(send).toBeHidden();
  await page.locator('page-scan').getByText('Read code').click();
  await expect(send).toBeVisible();
  // The text read by the scanner arrives in the send page that was hidden meanwhile, which a page
  // destroyed and built again would not have received.
  await expect(send.locator('p')).toHaveText('To nvx1abc');
  await expect(page.locator('page-scan')).toHaveCount(0);

  await send.getByText('Scan').click();
  await expect(send).toBeHidden();
  // Leaving the scanner without reading a code must uncover the send page just the same.
  await pressBack(page);
  await expect(send).toBeVisible();
});

test('who opens a page on a wallet that closes meanwhile goes on', async ({ page }) => {
  await press(page, 'Savings');
  await expect(page.getByRole('tab', { name: 'Receive' })).toBeVisible();
  const app = await appOf(page);
  await app.evaluate(async ({ walletTabs }) => {
    const close = () => {
      document.querySelector('page-wallet-tabs')!.closest('ion-modal')!.remove();
      (document.activeElement as HTMLElement).blur();
    };
    // The first page about to enter pulls its own modal out of the document, in the middle of the
    // push. Capturing lets the document see the event even though Ionic does not let it bubble,
    // and `once` keeps later pages from calling `close`, which would find no modal.
    document.addEventListener('ionViewWillEnter', close, { capture: true, once: true });
    // The push has to settle although its modal is gone. If it never did, the test would hang here
    // until its time limit.
    await walletTabs.getTabNav()!.selected.push('SendPage');
  });
});

test('a modal answers who opened it', async ({ page }) => {
  await press(page, 'Search');
  await page.getByText('First result').click();
  await expect(page.locator('page-home output')).toHaveText('txid');
});

test('what is told to close before it is on screen never gets there', async ({ page }) => {
  const app = await appOf(page);
  await app.evaluate(async ({ overlays }) => {
    const busy = overlays.openLoading(() => '');
    document.addEventListener('ionLoadingWillPresent', () => console.error('shown'));
    void busy.dismiss();
    // `closed` has to settle even for an overlay that was dismissed before it was presented,
    // otherwise this never returns.
    await busy.closed;
  });
});

test.describe('animated', () => {
  // Otherwise a modal is gone too soon to be in the way of the next.
  test.use({ animated: true });

  test('the second of two quick taps opens nothing', async ({ page }) => {
    await publish(page, 'IncomingDataRedir', amountPage);
    await page.locator('page-amount').getByText('Next').dblclick();
    const confirm = page.locator('page-confirm');
    await expect(confirm).toBeVisible();
    await confirm.locator('ion-back-button').click();
    // One step back must be enough. Had the second tap opened another confirm page, one would
    // still be here.
    await expect(confirm).toHaveCount(0);
    await expect(page.locator('page-amount')).toBeVisible();
  });

  test('going back in two ways at once ends on the first page', async ({ page }) => {
    await publish(page, 'IncomingDataRedir', amountPage);
    const amount = page.locator('page-amount');
    await expect(amount).toBeVisible();
    await amount.locator('ion-back-button').click();
    await pressBack(page);
    await expect(amount).toHaveCount(0);
    // Opening a page again shows that the stack still works after two ways back ran into each
    // other.
    await publish(page, 'IncomingDataRedir', amountPage);
    await expect(amount).toBeVisible();
  });

  test('modals follow each other, each destroyed before the next is made', async ({ page }) => {
    const app = await appOf(page);
    // The handle keeps the list in the browser, where the functions below go on adding to it, and
    // each `jsonValue` reads its state at that moment.
    const changes = await app.evaluateHandle(({ walletTabs }) => {
      const changes: string[] = [];
      // A wallet modal hands over its tabs when it is made, and takes them back when destroyed.
      walletTabs.setTabNav = () => {
        const modal = document.querySelector('page-wallet-tabs');
        changes.push(ng.getComponent<WalletTabs>(modal).walletId());
      };
      walletTabs.clear = () => void changes.push('gone');
      document.addEventListener('ionModalWillPresent', () => changes.push('shown'));

      document.querySelector<HTMLElement>('page-home ion-item')!.click();
      return changes;
    });
    const expected = ['savings', 'shown'];
    await expect.poll(() => changes.jsonValue()).toEqual(expected);

    // A modal that is replaced before its turn came is never made.
    await page.evaluate(() => {
      const [savings, travel] = document.querySelectorAll<HTMLElement>('page-home ion-item');
      // Both clicks happen in one go, with no time for a modal to open in between. The open
      // savings modal goes, the second savings modal never reports itself, and travel follows:
      // "gone", "travel", "shown".
      for (const wallet of [savings, travel]) wallet.click();
    });
    expected.push('gone', 'travel', 'shown');
    await expect.poll(() => changes.jsonValue()).toEqual(expected);

    // The next one also waits for a modal that closes by itself.
    await page.evaluate(() => {
      document.querySelector<HTMLElement>('page-wallet-details ion-button')!.click();
      // This opens a modal without wallet tabs, so it adds only "shown". That must come after the
      // "gone" of the wallet modal closed by the click before.
      document.querySelector<HTMLElement>('page-home ion-button')!.click();
    });
    await expect.poll(() => changes.jsonValue()).toEqual([...expected, 'gone', 'shown']);
  });
});
