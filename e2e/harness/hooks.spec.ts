import { expect } from '@playwright/test';
import { press, publish, test } from './harness';

test('pages hear when they are shown and left, on every stack', async ({ page }) => {
  const hooks = await page.evaluateHandle(() => {
    const hooks: string[] = [];
    for (const hook of ['WillEnter', 'DidEnter', 'WillLeave', 'DidLeave'])
      document.addEventListener(
        `ionView${hook}`,
        ({ target }) => {
          const { localName } = target as Element;
          if (!localName.endsWith('-tabs')) hooks.push(`${localName} ${hook}`);
        },
        { capture: true },
      );
    return hooks;
  });
  const expectHooks = async (...expected: string[]) => {
    await expect.poll(() => hooks.jsonValue()).toEqual(expected);
    await hooks.evaluate((heard) => heard.splice(0));
  };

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
  await expectHooks('page-wallet-details WillEnter', 'page-wallet-details DidEnter');
  await page.getByRole('tab', { name: 'Receive' }).click();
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
