/*
 * Follows gift cards through the phone's screens, from the catalogue to the archive. The first
 * test pays for a card from a funded wallet and waits for its code. The second walks through the
 * buying pages without paying, then stores cards directly through `own` and uses, archives and
 * restores them. Its steps build on each other: the sums, lists and headings checked later depend
 * on which cards were put away before. Both begin with `start`, which has to run before anything
 * else touches the app.
 */
import { type Page, expect } from '@playwright/test';
import type { PrintableCardComponent } from '../src/pages/integrations/gift-cards/card-details/printable-card/printable-card';
import type { HomeGiftCards } from '../src/pages/integrations/gift-cards/home-gift-cards/home-gift-cards';
import type { PurchasedCardsPage } from '../src/pages/integrations/gift-cards/purchased-cards/purchased-cards.page';
import type { GiftCard } from '../src/providers/gift-card/gift-card';
import { offer, typeAmount } from './app';
import { slideToAccept } from './finger';
import { PROFILE, type Phone, test } from './phone';
import { picture } from './picture';
import { createWallet, openFunded, openWalletTab, skipBackup } from './wallets';

/** With gift cards, which the build leaves out. */
async function start(page: Page, phone: Phone): Promise<void> {
  // The offer and the profile are laid out before the app is opened, so that it finds them when it
  // starts.
  await offer(page, 'giftcards');
  phone.files.set('profile', PROFILE);
  await openWalletTab(page);
}

/** Keeps cards as if they had been bought. */
async function own(page: Page, ...cards: Partial<GiftCard>[]): Promise<void> {
  // Defaults come first and the card's own fields last, so a card may replace any of them, as the
  // one in EUR does. Each card is dated an hour before the one in front of it, which makes the
  // first the newest.
  const bought = cards.map((card, index) => ({
    ...{ invoiceId: `i${index}`, currency: 'USD', uuid: 'w', status: 'SUCCESS' },
    ...{ date: Date.now() - index * 3_600_000, invoiceUrl: 'http://localhost:3234/i/i' },
    ...card,
  })) as GiftCard[];
  // The function runs in the page and cannot see the test's variables, so the cards are handed in
  // as an argument. The component must be on screen, as its own provider does the saving, one card
  // at a time.
  await page.locator('gift-cards').evaluate(async (element, cards) => {
    const giftCards = ng.getComponent<HomeGiftCards>(element)['giftCards'];
    for (const card of cards) await giftCards.saveGiftCard(card);
  }, bought);
}

test('a card is bought from a wallet and delivered', async ({ page, phone, services }) => {
  await start(page, phone);
  await openFunded(page, services);
  await page.keyboard.press('Escape');

  const home = page.locator('page-home');
  await home.getByRole('button', { name: 'Buy Gift Cards' }).click();
  await page.locator('card-catalog-page').getByText('Quillmoor').click();
  const enterAmount = page.getByRole('button', { name: 'Enter Amount' });
  await enterAmount.waitFor();
  await picture(page, 'gift-cards-buy-range');
  await enterAmount.click();
  await typeAmount(page, '40');
  await page.keyboard.press('Enter');
  const payer = page.locator('wallet-selector').getByText('Savings');
  await payer.click({ trial: true }); // Waits until it has slid in.
  await picture(page, 'gift-cards-confirm-choose', 1000);
  await payer.click();
  const confirm = page.locator('confirm-card-purchase-page');
  await expect(confirm).toContainText(/Quillmoor Gift Card\s*\$40\.00/);
  // Five percent off 40 dollars makes 2.00. The total is checked by its form alone, two digits and
  // cents.
  await expect(confirm).toContainText(/Discount\s*-2\.00 USD/);
  await expect(confirm).toContainText(/Total\s*\d\d\.\d\d USD/);
  await picture(page, 'gift-cards-confirm-ready', 1000);
  await slideToAccept(page);
  await expect(page.getByText('Gift card generated and ready to use.')).toBeVisible();
  await page.getByRole('button', { name: 'OK', exact: true }).click();

  const details = page.locator('card-details-page');
  await expect(details).toContainText('$40.00');
  // Four groups of four capitals or digits, joined by hyphens. The code is made on delivery, so no
  // fixed one can be expected.
  await expect(details).toContainText(/[A-Z\d]{4}(-[A-Z\d]{4}){3}/);
  await picture(page, 'gift-cards-card-code', 1000);
  await details.locator('ion-back-button').click();
  await expect(home.locator('gift-card-item')).toContainText('$40.00');
});

test('gift cards are chosen, spent and put away', async ({ page, phone }) => {
  await start(page, phone);
  await skipBackup(page, (await createWallet(page)).keyId);

  const home = page.locator('gift-cards');
  await expect(home).toContainText('Save 5% off Quillmoor');
  await picture(page, 'gift-cards-home-none', 1300);
  await home.getByText('Buy Gift Cards').click();
  const catalogue = page.locator('card-catalog-page');
  await expect(catalogue.locator('card-list-item').first()).toContainText(
    /Quillmoor\s*\$5 — \$500\s*Save 5%/,
  );
  await picture(page, 'gift-cards-catalogue', 1000);
  // Typed in capitals although the brand is written 'Norrfell', so the search must not depend on
  // case.
  await catalogue.getByRole('searchbox').fill('NORR');
  await expect(catalogue.locator('card-list-item')).toHaveCount(1);
  await catalogue.getByText('Norrfell Outdoor').click();
  const understood = page.getByRole('button', { name: 'GOT IT' });
  // A trial click waits until the button could be pressed but does not press it. The picture thus
  // shows the sheet at rest, and the real click follows.
  await understood.click({ trial: true });
  await picture(page, 'gift-cards-buy-print');
  await understood.click();
  await page.getByRole('button', { name: 'Enter Amount' }).click();
  await expect(page.locator('info-sheet')).toHaveCount(0);
  await expect(page.locator('page-amount')).toContainText('USD');
  await typeAmount(page, '50');
  await page.keyboard.press('Enter');
  await expect(page.locator('info-sheet.open')).toContainText('activation fee of 1.5 USD');
  // Three steps back to the catalogue: the first closes the sheet, the next two leave the amount
  // and the brand.
  await phone.pressBack();
  await page.locator('page-amount ion-back-button').click();
  await page.locator('buy-card-page ion-back-button').click();

  // The search is still set from before and would hide the next brand.
  await catalogue.getByRole('searchbox').fill('');
  await catalogue.getByText('Tavrello').click();
  const brand = page.locator('buy-card-page');
  await expect(brand.locator('.total')).toHaveText('$50');
  await picture(page, 'gift-cards-buy-fixed');
  // This brand has fixed amounts. After the step from $50 to $100 there is no larger one, so the
  // button has to go.
  await brand.getByRole('button', { name: 'Larger amount' }).click();
  await expect(brand.locator('.total')).toHaveText('$100');
  await expect(brand.getByRole('button', { name: 'Larger amount' })).toBeHidden();
  await brand.locator('ion-back-button').click();
  await catalogue.locator('ion-back-button').click();

  // Two cards of one brand and one of another, to see them summed up by brand. The third has a
  // link in place of a code, and another currency.
  await own(
    page,
    { name: 'Quillmoor', amount: 25, claimCode: 'AAAA-1111', pin: '4821' },
    { name: 'Quillmoor', amount: 10, claimCode: 'BBBB-2222' },
    { name: 'Zelquist', amount: 20, currency: 'EUR', claimLink: 'http://localhost:3234/c' },
  );
  // The brand's cards are added up: 25 and 10 make 35 dollars.
  const brandAtHome = home.getByRole('button', { name: /Quillmoor.*\$35\.00/s });
  await brandAtHome.waitFor();
  await picture(page, 'gift-cards-home-owned', 1300);
  await brandAtHome.click();
  const list = page.locator('purchased-cards-page');
  await list.getByText('$25.00').waitFor();
  await picture(page, 'gift-cards-purchased');
  await list.getByText('$25.00').click();
  const card = page.locator('card-details-page');
  await card.getByRole('button', { name: /^Claim Code/ }).click();
  // Polled, because the copy may reach the clipboard only some time after the click.
  await expect.poll(() => phone.clipboard).toBe('AAAA-1111');
  await expect(page.locator('info-sheet.open')).toContainText(
    /Copied: AAAA-1111.*Paste this code on quillmoor/s,
  );
  await page.getByRole('button', { name: 'GOT IT' }).click();
  // Pictures from elsewhere must not keep it from being drawn.
  const printed = await page
    .locator('printable-card')
    .evaluate((element) => ng.getComponent<PrintableCardComponent>(element).getPrintableImage());
  expect(printed.length).toBeGreaterThan(10_000);
  await card.getByRole('button', { name: "I've used this card" }).click();
  await page.getByRole('button', { name: 'YES' }).click();

  // With one card left, its list is of no use on the way back.
  await expect(list.locator('card-list-item')).toHaveCount(1);
  // But who goes back at once comes back to it.
  await list.evaluate((element) => {
    const page = ng.getComponent<PurchasedCardsPage>(element);
    // Opening and going back start in the same turn, before either is done, which is quicker than
    // separate clicks could be. `Promise.all` then waits for both.
    const opened = page['goToCardDetails'](page.currentGiftCards()[0]);
    return Promise.all([opened, page['stack'].pop()]);
  });
  await list.getByText('$10.00').click();
  // This time the card has opened undisturbed, so the list behind it is taken away and one step
  // back leads home.
  await expect(list).toHaveCount(0);
  await card.locator('ion-back-button').click();
  await expect(home.getByRole('button', { name: /Quillmoor.*\$10\.00/s })).toBeVisible();

  const line = home.locator('gift-card-item', { hasText: '€20.00' });
  // Opens the row by the element's own method instead of a swipe. Ionic shows the options on the
  // 'end' side.
  const open = (element: Element) => (element as HTMLIonItemSlidingElement).open('end');
  await line.locator('ion-item-sliding').evaluate(open);
  await line.getByText('Archive?').click();
  await page.getByRole('button', { name: 'YES' }).click();
  // Of the three cards, one was marked as used and one has just been archived. The $10 card keeps
  // the last line.
  await expect(home.locator('gift-card-item')).toHaveCount(1);

  await page.locator('page-home').getByRole('button', { name: 'Settings', exact: true }).click();
  await page.locator('page-settings').getByText('Gift Cards').click();
  const brandInSettings = page.locator('gift-cards-settings-page').getByText('Quillmoor');
  await brandInSettings.waitFor();
  await picture(page, 'gift-cards-settings');
  await brandInSettings.click();
  const settings = page.locator('gift-card-settings-page');
  // The $25 card that was marked as used earlier is listed here as archived, next to the $10 card
  // that is still current.
  await expect(settings).toContainText(/Current Cards.*\$10\.00.*Archived Cards.*\$25\.00/s);
  await picture(page, 'gift-cards-settings-brand');
  await settings.getByText('$25.00').click();
  await card.getByRole('button', { name: 'More' }).click();
  await page.getByRole('button', { name: 'Unarchive Card' }).click();
  await expect(card.getByRole('button', { name: "I've used this card" })).toBeVisible();
  await card.locator('ion-back-button').click();
  // It was the brand's only archived card, so the heading has to disappear along with it.
  await expect(settings).not.toContainText('Archived Cards');
});
