/*
 * Checks which pages hear Ionic's enter and leave hooks, and in what order, on the root stack, in
 * the wallet modal and across its tabs. A list inside the page records the hooks; each check waits
 * until it equals the expected one and then empties it, so a hook too many fails as surely as a
 * missing one. Tests must therefore account for everything since their last check.
 */
import { type Page, expect } from '@playwright/test';
import { drag } from '../finger';
import { press, publish, test } from './harness';

/** Gives a check that all pages have heard since the last one. */
async function listen(page: Page): Promise<(...expected: string[]) => Promise<void>> {
  // The handle points to the live array, so later hooks show up in it without another listener.
  const hooks = await page.evaluateHandle(() => {
    const hooks: string[] = [];
    for (const hook of ['WillEnter', 'DidEnter', 'WillLeave', 'DidLeave'])
      document.addEventListener(
        `ionView${hook}`,
        ({ target }) => {
          const { localName } = target as Element;
          // Leaves out the elements that only hold tabs, such as page-tabs and page-wallet-tabs,
          // whose own hooks would mix with those of the pages.
          if (!localName.endsWith('-tabs')) hooks.push(`${localName} ${hook}`);
        },
        { capture: true },
      );
    return hooks;
  });
  return async (...expected) => {
    // jsonValue copies the list afresh at each poll, which gives transitions time to finish.
    await expect.poll(() => hooks.jsonValue()).toEqual(expected);
    await hooks.evaluate((heard) => heard.splice(0));
  };
}

test('pages hear when they are shown and left, on every stack', async ({ page }) => {
  const expectHooks = await listen(page);
  await publish(page, 'ScanFromWallet');
  await expectHooks(
    'page-home WillLeave',
    'page-scan WillEnter',
    'page-scan DidEnter',
    'page-home DidLeave',
  );
  await page.locator('page-scan ion-back-button').click();
  await expectHooks(
    'page-scan WillLeave',
    'page-home WillEnter',
    'page-home DidEnter',
    'page-scan DidLeave',
  );
  await press(page, 'Savings');
  // Nothing from page-home: a modal that opens over it does not count as leaving it.
  await expectHooks('page-wallet-details WillEnter', 'page-wallet-details DidEnter');
  await page.getByRole('tab', { name: 'Receive' }).click();
  // Between tabs the old page has left before the new one enters, whereas on a stack, as above,
  // the two overlap.
  await expectHooks(
    'page-wallet-details WillLeave',
    'page-wallet-details DidLeave',
    'page-receive WillEnter',
    'page-receive DidEnter',
  );
  await page.getByRole('tab', { name: 'Activity' }).click();
  await expectHooks(
    'page-receive WillLeave',
    'page-receive DidLeave',
    'page-wallet-details WillEnter',
    'page-wallet-details DidEnter',
  );
  await page.keyboard.press('Escape');
  await expectHooks('page-wallet-details WillLeave', 'page-wallet-details DidLeave');
});

test('a first page enters when its tab is shown, be it built ahead or late', async ({ page }) => {
  await press(page, 'Savings');
  await expect(page.locator('page-wallet-details')).toBeVisible();
  const expectHooks = await listen(page);
  await page
    .locator('ion-modal ion-tabs')
    .evaluate((tabs) =>
      ng.getComponent<{ prepare(index: number): Promise<void> }>(tabs).prepare(0),
    );
  await expect(page.locator('page-receive')).toBeAttached();

  let bring!: () => void;
  // The promise runs its function at once, so bring is set before anything can call it.
  const isBrought = new Promise<void>((resolve) => (bring = resolve));
  // Holds back scripts until bring is called, so the Send page arrives after its tab has been left
  // again. Later requests pass straight through.
  await page.route('**/*.js', (route) => isBrought.then(() => route.continue()));
  await page.getByRole('tab', { name: 'Send' }).click();
  await page.getByRole('tab', { name: 'Activity' }).click();
  bring();
  await expect(page.locator('page-send')).toBeAttached();
  // Only the Activity page reports, leaving and entering again; page-send is attached by now but
  // has not been shown.
  await expectHooks(
    'page-wallet-details WillLeave',
    'page-wallet-details DidLeave',
    'page-wallet-details WillEnter',
    'page-wallet-details DidEnter',
  );

  await page.getByRole('tab', { name: 'Send' }).click();
  await page.getByRole('tab', { name: 'Receive' }).click();
  // Now both pages are shown for the first time, and each gets its enter hooks, though one was
  // built ahead and the other late.
  await expectHooks(
    'page-wallet-details WillLeave',
    'page-wallet-details DidLeave',
    'page-send WillEnter',
    'page-send DidEnter',
    'page-send WillLeave',
    'page-send DidLeave',
    'page-receive WillEnter',
    'page-receive DidEnter',
  );
});

test.describe('with animations', () => {
  // Makes the harness start with ionic:animated=true in its address.
  test.use({ animated: true });

  test('a page goes on after a swipe back that was given up', async ({ page }) => {
    await publish(page, 'IncomingDataRedir', {
      name: 'AmountPage',
      params: { toAddress: 'nvx1abc' },
    });
    const amount = page.locator('page-amount');
    // A trial click waits until the button is still and can be hit, but does not press it.
    // Listening earlier could catch hooks of the page's own entrance.
    await amount.getByText('Next').click({ trial: true });
    const expectHooks = await listen(page);
    // Climbs to 120 and returns to 20, so the swipe is given up: home starts to enter, then
    // leaves, and the amount page enters again. The next drag goes on to 380 and completes the way
    // back.
    await drag(page, 400, 5, 60, 120, 90, 40, 20);
    await expectHooks(
      'page-amount WillLeave',
      'page-home WillEnter',
      'page-home WillLeave',
      'page-home DidLeave',
      'page-amount WillEnter',
      'page-amount DidEnter',
    );
    await drag(page, 400, 5, 120, 250, 380);
    await expectHooks(
      'page-amount WillLeave',
      'page-home WillEnter',
      'page-home DidEnter',
      'page-amount DidLeave',
    );
    await expect(amount).toHaveCount(0);
  });

  test('a page that comes back while its tab is left hears of both', async ({ page }) => {
    await press(page, 'Savings');
    // Visits Receive first, so that its page is already built when the tab changes during the
    // transition.
    await page.getByRole('tab', { name: 'Receive' }).click();
    await page.getByRole('tab', { name: 'Activity' }).click();
    await publish(page, 'IncomingDataRedir', {
      name: 'AmountPage',
      params: { toAddress: 'nvx1abc' },
    });
    const back = page.locator('page-amount ion-back-button');
    await back.click({ trial: true });
    const expectHooks = await listen(page);
    await page.getByRole('tab', { name: 'Receive' }).evaluate((tab: HTMLElement) => {
      // The timeout moves the click out of the hook into a later task, after the way back has
      // begun. With once, the WillEnter of page-receive does not click again.
      const leave = () => setTimeout(() => tab.click());
      document.addEventListener('ionViewWillEnter', leave, { capture: true, once: true });
    });
    await back.click();
    // The details page gets its DidEnter even though Receive is already shown, and only then its
    // two leave hooks, so no enter is left without a leave.
    await expectHooks(
      'page-amount WillLeave',
      'page-wallet-details WillEnter',
      'page-receive WillEnter',
      'page-receive DidEnter',
      'page-wallet-details DidEnter',
      'page-amount DidLeave',
      'page-wallet-details WillLeave',
      'page-wallet-details DidLeave',
    );
  });
});
