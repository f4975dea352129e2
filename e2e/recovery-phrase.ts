import { type Page, expect } from '@playwright/test';

/** Reads the phrase as a person does, up to the page that asks for it. */
export async function writeDown(page: Page): Promise<string[]> {
  await page.getByRole('button', { name: 'GOT IT' }).click();
  const word = page.locator('page-backup-key .word');
  const words = [await word.innerText()];
  await expect(page.getByRole('button', { name: 'Previous' })).toHaveCount(0);
  while (await page.getByRole('button', { name: 'Next' }).isVisible()) {
    await page.getByRole('button', { name: 'Next' }).click();
    await expect(page.getByText(`${words.length + 1} / 12`)).toBeVisible();
    words.push(await word.innerText());
  }
  await page.getByRole('button', { name: 'Continue' }).click();
  return words;
}

/** A word that comes twice has two buttons. */
export async function tapWords(page: Page, words: string[]): Promise<void> {
  const buttons = page.locator('page-backup-game .words ion-button');
  for (const [i, word] of words.entries()) {
    const count = words.slice(0, i).filter((earlier) => earlier === word).length;
    await buttons.getByText(word, { exact: true }).nth(count).click();
  }
}

/** Confirms the words that were tapped, with one tap too many. */
export async function finish(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Confirm' }).dblclick();
  await expect(page.getByText('Your recovery phrase is verified')).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page.locator('page-finish')).toHaveCount(0);
}
