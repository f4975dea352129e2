/*
 * Asks questions through the app's popup service and drives its busy overlay, then checks the
 * answers and texts that come out. `ask` starts a question in the page and gives a promise that
 * settles with the answer, so each test holds on to that promise, acts on the dialog and awaits it
 * last. `process` calls the busy service by method name, and the last test calls that service
 * directly because its steps must follow each other within the page.
 */
import { Page, expect } from '@playwright/test';
import type { PopupProvider } from '../../src/providers/popup/popup.provider';
import { appOf, press, pressBack, publish, settle, test } from './harness';

/** Gives the answer of a question, as soon as there is one. */
async function ask<M extends keyof PopupProvider>(
  page: Page,
  method: M,
  ...texts: Parameters<PopupProvider[M]>
): Promise<unknown> {
  // `evaluate` waits for the promise of the popup, so awaiting the result before a button is
  // pressed would wait until the test times out.
  const app = await appOf(page);
  return app.evaluate(
    ({ popup }, [method, texts]) =>
      (popup[method] as (...texts: unknown[]) => Promise<unknown>)(...texts),
    [method, texts] as const,
  );
}

async function process(page: Page, method: 'set' | 'pause' | 'resume' | 'clear', name?: string) {
  const app = await appOf(page);
  await app.evaluate(
    ({ busy }, [method, name]) => {
      // The cast to `set` gives the four methods one signature; `name` is undefined where a test
      // passes none.
      (busy[method as 'set'] as (name?: string) => void)(name);
    },
    [method, name],
  );
}

test('a question is answered by its buttons only', async ({ page }) => {
  const dialog = page.getByRole('alertdialog', { name: 'Delete it?' });
  for (const [button, answer] of [
    ['Cancel', false],
    ['Ok', true],
  ] as const) {
    const answered = ask(page, 'showConfirm', null, 'Delete it?');
    await expect(dialog.getByRole('button')).toHaveText(['Cancel', 'Ok']);
    // Neither a tap beside the dialog nor the back button nor Escape may answer. If one did, the
    // button clicked below would be gone.
    await page.mouse.click(5, 5);
    await pressBack(page);
    await page.keyboard.press('Escape');
    await dialog.getByRole('button', { name: button }).click();
    expect(await answered).toBe(answer);
    await expect(dialog).toBeHidden();
  }
});

test('the second of two quick taps asks no second question', async ({ page }) => {
  const dialog = page.getByRole('alertdialog');
  await page.locator('page-home').getByText('Dialog').dblclick();
  await expect(dialog).toBeVisible();
  await dialog.getByRole('button').last().click();
  await expect(dialog).toHaveCount(0);
  // A second question could come up only after the first has closed, so the count is taken again
  // after a wait.
  await settle(page);
  await expect(dialog).toHaveCount(0);
});

test('a text is asked for', async ({ page }) => {
  const field = page.locator('ion-alert input');
  const password = ask(page, 'showPrompt', 'Password', null, { type: 'password' }, 'Unlock');
  await expect(field).toBeFocused();
  await expect(field).toHaveAttribute('type', 'password');
  await page.keyboard.type('secret');
  await page.keyboard.press('Enter');
  expect(await password).toBe('secret');

  // An empty field confirmed with `Ok` gives an empty string, while cancelling gives null. Callers
  // can tell the two apart.
  const empty = ask(page, 'showPrompt', 'Name', 'Of the wallet');
  await page.getByRole('button', { name: 'Ok' }).click();
  expect(await empty).toBe('');

  const cancelled = ask(page, 'showPrompt', 'Name', null, { defaultText: 'Savings' });
  await expect(field).toHaveValue('Savings');
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect(await cancelled).toBeNull();

  const left = ask(page, 'showPrompt', 'Name', null, { enableBackdropDismiss: true });
  await expect(field).toBeFocused();
  await page.mouse.click(5, 5);
  expect(await left).toBeNull();
});

test('what is asked for one page is not answered on the next', async ({ page }) => {
  const dialog = page.getByRole('alertdialog');
  // Functions, because each one has to run while its own question is open: the first opens a page
  // and the second a modal. Both have to end the question with null.
  const openers = [
    () => publish(page, 'IncomingDataRedir', { name: 'AmountPage', params: { toAddress: '' } }),
    () => press(page, 'Savings'),
  ];
  for (const open of openers) {
    const password = ask(page, 'showPrompt', 'Password', null);
    await expect(dialog).toBeVisible();
    await open();
    expect(await password).toBeNull();
    await expect(dialog).toHaveCount(0);
  }
});

test('one busy overlay tells the latest process, and makes room for a question', async ({
  page,
}) => {
  const busy = page.locator('ion-loading');
  await process(page, 'set', 'signingTx');
  await expect(busy).toHaveText('Signing transaction...');
  // The text is replaced in the same overlay; with a second `ion-loading` the locator would match
  // two elements and the check would fail.
  await process(page, 'set', 'broadcastingTx');
  await expect(busy).toHaveText('Broadcasting transaction...');

  await process(page, 'pause');
  await expect(busy).toHaveCount(0);
  await process(page, 'resume');
  await expect(busy).toHaveText('Broadcasting transaction...');

  // Clearing twice and resuming with nothing left to show must neither bring the overlay back nor
  // keep the next process from showing.
  await process(page, 'clear');
  await process(page, 'clear');
  await process(page, 'resume');
  await expect(busy).toHaveCount(0);
  await process(page, 'set', 'counting');
  await expect(busy).toHaveText('counting');
});

test('the back button ends at once what one waits for, but nothing that begins after it', async ({
  page,
}) => {
  const app = await appOf(page);
  const ended = await app.evaluate(async ({ busy }) => {
    const next = (event: string) =>
      new Promise((resolve) => addEventListener(event, resolve, { once: true }));
    const ended: string[] = [];
    busy.set('fetchingPayPro', () => ended.push('first'));
    await next('ionLoadingDidPresent');
    // Both listeners are set before the back button is sent, as an event that fires earlier would
    // be missed and the wait would never end.
    const gone = next('ionLoadingDidDismiss');
    const leaving = next('ionLoadingWillDismiss');
    document.dispatchEvent(new Event('backbutton'));
    await leaving;
    // Lets the handlers of the dismissal finish, then starts the second process while the first
    // overlay is still on its way out.
    await new Promise((resolve) => setTimeout(resolve));
    busy.set('loadingTxInfo', () => ended.push('second'));
    await gone;
    // Leaves time for a late callback: if the back button ended the second process too, `second`
    // would be in the list by now.
    await new Promise((resolve) => setTimeout(resolve));
    return ended;
  });
  expect(ended).toEqual(['first']);
  await expect(page.locator('ion-loading')).toHaveText('Loading transaction info...');
});
