/*
 * Changes settings and uses the pages around them, then checks the effect where it arrives: on the
 * page, at the wallet service, after a reload, in a saved log or in what the phone was told to
 * open. `inBrowser` runs the app as a web page, while `test` can put it on a `Phone`, whose fields
 * hold what the app sent out. Tests that provoke errors take them out of `errors` with `splice(0)`
 * and compare them. After a change of language, English labels no longer find much, so tags,
 * positions or the new words do.
 */
import { type Locator, type Page, expect } from '@playwright/test';
import { readFile } from 'node:fs/promises';
import { PROFILE, test } from './phone';
import { picture } from './picture';
import { control, test as inBrowser } from './test';
import { appOf, createWallet, fund, openWalletTab, pushPage } from './wallets';

const settings = (page: Page) => page.locator('page-settings');

/**
 * The tab is found by position, but the button by its English name, so this has to be called
 * before the language changes.
 */
async function openSettings(page: Page): Promise<void> {
  await page.getByRole('tab').nth(1).click();
  const button = page.locator('page-home').getByRole('button', { name: 'Settings', exact: true });
  await button.click();
  await expect(settings(page)).toBeVisible();
}

/** What the wallet service keeps for a wallet. */
async function readPreferences(page: Page, walletId: string): Promise<object | undefined> {
  const app = await appOf(page);
  // The function runs in the page, so `walletId` must be passed along. `getStatus` answers by
  // callback; its error is dropped, and without a status the result is undefined, which lets a
  // poll go on.
  return app.evaluate(
    ({ profile }, walletId) =>
      new Promise<object | undefined>((resolve) =>
        profile.getWallet(walletId)!.getStatus({}, (_, status) => resolve(status?.preferences)),
      ),
    walletId,
  );
}

inBrowser(
  'another currency and language hold at once, at the wallet service and after a restart',
  async ({ page, services }) => {
    await openWalletTab(page);
    const { walletId } = await createWallet(page);
    await fund(page, services, walletId, '50000000');
    await openSettings(page);

    await settings(page).getByText('Currency', { exact: true }).click();
    const currencies = page.locator('page-alt-currency');
    await expect(currencies.getByText('Afghan Afghani')).toBeVisible();
    await currencies.getByPlaceholder('Search your currency').fill('EUR');
    await currencies.getByText('Euro').click();
    await expect(settings(page)).toContainText('Euro');

    await settings(page).getByText('Language').click();
    await page.locator('page-language').getByText('Deutsch').click();
    await expect(settings(page)).toContainText('Deutsch');
    // Saving may go on after the settings page has changed, hence the poll. Fields not named here
    // are ignored.
    await expect
      .poll(() => readPreferences(page, walletId))
      .toMatchObject({ language: 'de', unit: 'btc' });

    const home = page.locator('page-home');
    await settings(page).locator('ion-back-button').click();
    // Such as €1,234.50: the currency changes, but the English separators stay, even in German.
    await expect(home.locator('.total')).toHaveText(/^€[\d,]+\.\d\d$/);
    // Drops what the page has in memory, so what shows afterwards was stored. The German name of
    // the tab tells that the app is up again and translated.
    await page.reload();
    await page.getByRole('tab', { name: 'Handel' }).waitFor();
    await page.getByRole('tab').nth(1).click();
    await expect(home.locator('.total')).toHaveText(/^€[\d,]+\.\d\d$/);

    await pushPage(page, 'AltCurrencyPage');
    await expect(currencies.locator('ion-item').first()).toContainText('Euro');
  },
);

inBrowser(
  'a choice holds though the wallet service refuses it',
  async ({ errors, page, services }) => {
    const setFaults = (...faults: object[]) => control(services, '/faults', faults);
    await openWalletTab(page);
    await createWallet(page);
    await createWallet(page);
    await openSettings(page);
    await settings(page).getByText('Currency', { exact: true }).click();
    const lines = page.locator('page-alt-currency ion-item');
    await expect(lines).toHaveCount(20);
    await lines.last().scrollIntoViewIfNeeded();
    await expect(lines).toHaveCount(30);

    await lines.last().click();
    await expect(settings(page)).not.toContainText('US Dollar');

    await setFaults({ path: 'savePreferences', status: 403 });
    await settings(page).getByText('Language').click();
    await page.getByRole('radio', { name: 'Deutsch' }).click();
    const alert = page.getByRole('alertdialog');
    // Both wallets are refused, yet the user is told once, and no other alert is left when this
    // one is closed.
    await expect(alert).toHaveCount(1);
    await alert.getByRole('button', { name: 'Ok' }).click();
    await expect(alert).toHaveCount(0);
    await expect(page.locator('html')).toHaveAttribute('lang', 'de');
    // One refusal for each wallet, and for what was chosen before if that comes late.
    expect(errors.length).toBeGreaterThan(1);
    expect(errors.splice(0).filter((error) => !error.includes('403'))).toEqual([]);

    await setFaults();
    // Listens before the reload, or the request might be over before anyone waits. What was
    // refused is sent again when the app starts.
    const saved = page.waitForRequest(/savePreferences/);
    await page.reload();
    expect((await saved).postData()).toContain('"language":"de"');
  },
);

inBrowser('keys lead to a language without choosing those before it', async ({ page }) => {
  await openWalletTab(page);
  await pushPage(page, 'LanguagePage');
  await page.getByRole('radio', { name: 'English' }).focus();
  // In a plain radio group an arrow also selects. Here selecting closes the page, so the arrows
  // must move the focus alone until Space is pressed.
  for (const key of ['ArrowUp', 'ArrowDown', 'ArrowDown', 'ArrowDown']) {
    await page.keyboard.press(key);
  }
  await expect(page.getByRole('radio', { name: 'Français' })).toBeFocused();
  await expect(page.getByRole('radio', { name: 'English' })).toBeChecked();
  await page.keyboard.press('Space');
  await expect(page.locator('page-language')).toHaveCount(0);
  await expect(page.locator('html')).toHaveAttribute('lang', 'fr');
});

inBrowser('the log is filtered, and saved without secrets', async ({ page }) => {
  await openWalletTab(page);
  const { keyId } = await createWallet(page);
  const app = await appOf(page);
  const secrets = await app.evaluate(({ keys }, keyId) => {
    const { mnemonic, xPrivKey } = keys.get(keyId);
    return [mnemonic!, xPrivKey];
  }, keyId);
  await openSettings(page);
  await settings(page).getByText('About').click();
  await page.getByText('Session log').click();

  const log = page.locator('page-session-log');
  await expect(log).toContainText('[info] Loaded: SessionLogPage');
  await expect(log).not.toContainText('[debug]');
  await log.getByRole('slider').press('ArrowRight');
  await expect(log).toContainText('[debug]');
  // One step right of the start showed the debug entries; three back lead past the start, to a
  // level with nothing logged.
  for (let i = 0; i < 3; i++) await log.getByRole('slider').press('ArrowLeft');
  await expect(log).toContainText('No entries for this log level.');
  await picture(page, 'preferences-log-empty');

  await log.getByRole('button', { name: 'Options' }).click();
  const save = page.getByRole('button', { name: 'Download logs' });
  await save.click({ trial: true }); // Waits until it has slid in.
  await picture(page, 'preferences-log-menu');
  await save.click();
  const saving = page.waitForEvent('download');
  await page.getByRole('button', { name: 'I understand' }).click();
  const file = await saving;
  expect(file.suggestedFilename()).toMatch(/^Fernwick-logs .*\.txt$/);
  const text = await readFile(await file.path(), 'utf8');
  // A title, a warning and three blank lines, then the entries: an ISO time of 24 characters, the
  // level and the text, without the space that the page shows.
  expect(text).toMatch(/^Session Logs\.\nBe careful, .*\n\n\n\n\[[\dTZ:.-]{24}\]\[\w+\]\w/);
  // The slider still stands at the empty level: the file also holds entries that the page filters
  // out.
  expect(text).toContain('[info]Loaded: SessionLogPage\n');
  for (const secret of secrets) expect(text).not.toContain(secret);
});

test('a phone mails the log, or shares it as a file', async ({ page, phone }) => {
  phone.files.set('profile', PROFILE);
  await openWalletTab(page);
  await pushPage(page, 'SessionLogPage');
  const send = async () => {
    await page.getByRole('button', { name: 'Options' }).click();
    await page.getByRole('button', { name: 'Share logs' }).click();
    await page.getByRole('button', { name: 'I understand' }).click();
  };
  await send();
  // `phone.mail` starts as an empty object, so the poll goes on until the app opens a draft.
  await expect.poll(() => phone.mail?.['subject']).toMatch(/^Fernwick-logs 2/);
  // `Options` claims strings throughout, hence the cast. Despite its name, `path` holds the
  // content itself in Base64.
  const [file] = phone.mail!['attachments'] as unknown as { name: string; path: string }[];
  expect(file.name).toBe('Fernwick-logs.txt');
  expect(Buffer.from(file.path, 'base64').toString()).toContain('Loaded: SessionLogPage');

  // Without a mail program, the app writes a file to the phone and shares its address.
  phone.mail = null;
  await send();
  await expect.poll(() => phone.shared['files']).toEqual(['file:///Fernwick-logs.txt']);
  expect(phone.files.get('Fernwick-logs.txt')).toContain('sharing via email is possible');
});

test('invitations go through the apps that a phone has', async ({ errors, page, phone }) => {
  phone.files.set('profile', PROFILE);
  // Apps are looked up by scheme, the part of a link before the colon. Twitter's is left out,
  // which leads to the error and the alert below.
  phone.apps.push('tg', 'whatsapp');
  await openWalletTab(page);
  await pushPage(page, 'SharePage');
  const share = page.locator('page-share');
  await expect.poll(() => errors.splice(0)).toEqual([expect.stringContaining('twitter error')]);
  await share.getByText('Telegram').click();
  await share.getByText('WhatsApp').click();
  await expect
    .poll(() => phone.opened)
    .toEqual([
      expect.stringMatching(/^tg:.*url=http.*&text=Everything%20you%20need/),
      expect.stringMatching(/^whatsapp:\/\/send\?text=http[^ ]*$/),
    ]);
  await share.getByText('Twitter').click();
  await expect(page.getByRole('alertdialog')).toContainText('not available for your device');
  await page.getByRole('button', { name: 'Ok' }).click();
  await share.getByText('More').click();
  await expect.poll(() => phone.shared['text']).toContain('Download Fernwick Wallet Now');
});

inBrowser(
  'the support chat fills its tab, and the page that help leads to',
  async ({ errors, page }) => {
    await page.goto('/?ionic:animated=false');
    await page.getByRole('tab', { name: 'Chat' }).click();
    // `boundingBox` measures once, so `toPass` repeats both measurements until the frame has the
    // place and size of the content area.
    const expectFilled = async (chat: Locator) => {
      await expect(chat.frameLocator('iframe').getByRole('heading')).toHaveText('Support chat');
      await expect(async () => {
        const room = await chat.locator('ion-content').boundingBox();
        expect(await chat.locator('iframe').boundingBox()).toEqual(room);
      }).toPass();
    };
    const chat = page.locator('page-live-chat');
    await chat.waitFor();

    await test.step('also for who looked elsewhere while it opened', async () => {
      await page.getByRole('tab', { name: 'Wallet' }).click();
      await expect(chat.locator('iframe')).toHaveAttribute('style', /height/);
      await page.getByRole('tab', { name: 'Chat' }).click();
    });
    await expectFilled(chat);
    await picture(page, 'tabs-chat');

    await test.step("and can't put another page in the place of the app", async () => {
      const text = chat.frameLocator('iframe').locator('p');
      // With `_top` the link aims at the whole tab, not the frame. The frame's sandbox blocks
      // that, and the browser reports it as an error.
      await text.evaluate((text) => (text.innerHTML = '<a href="/chat" target="_top">Help</a>'));
      await text.getByText('Help').click();
      await expect.poll(() => errors.splice(0).join()).toContain('sandboxed');
    });
    await openSettings(page);
    await settings(page).getByText('Help & support').click();
    // The tab's own chat may still be in the DOM, so the class picks the page that was pushed from
    // the settings.
    const pushed = page.locator('page-live-chat.can-go-back');
    await expectFilled(pushed);
    await pushed.locator('ion-back-button').click();
    await expect(pushed).toHaveCount(0);
  },
);
