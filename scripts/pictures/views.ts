import { type Page, expect } from '@playwright/test';
import { findBarriers, findFaults } from './faults';

/** A screen is pictured in each. */
interface View {
  name: string;
  theme: string;
  width: number;
  height: number;
  /** The root's font size in pixels, where it isn't the browser's. */
  textSize?: number;
}

const VIEWS: View[] = [
  { name: 'dark', theme: 'theme-dark', width: 390, height: 844 },
  { name: 'light', theme: 'theme-light', width: 390, height: 844 },
  { name: 'narrow', theme: 'theme-dark', width: 360, height: 640 },
  { name: 'desktop', theme: 'theme-light', width: 1280, height: 800 },
];

/** Text sizes that people set on an iPhone: the usual, the largest, and the largest for weak eyes. */
const TEXT_SIZES: View[] = [17, 23, 33].map((textSize) => ({
  name: `text-${textSize}`,
  theme: 'theme-dark',
  width: 390,
  height: 844,
  textSize,
}));
const SMALL_PHONE: View = { ...TEXT_SIZES[2], name: 'text-33-small', width: 320 };

/**
 * The screens that approve, ask for or show money, or the words that bring it back, which people must be
 * able to read in all sizes.
 */
const MONEY =
  /^(backup|pay|proposal|invoice|receive)-|^(home-(wallets|keys)|wallet-(history|special|balance)|amount-long)$/;

export function viewsOf(name: string): View[] {
  return MONEY.test(name) ? [...VIEWS, ...TEXT_SIZES, SMALL_PHONE] : VIEWS;
}

/**
 * Pictures the screen in all its views, names what is wrong with it, and leaves it as it was.
 * @param height at which all of a page that scrolls shows
 */
export async function takePictures(page: Page, screen: string, height?: number): Promise<void> {
  const viewport = page.viewportSize()!;
  const isLight = await page.locator('.theme-light').count();
  await waitForImages(page);
  expect.soft(await findBarriers(page), screen).toEqual([]);
  for (const { name, theme, width, height: usualHeight, textSize } of viewsOf(screen)) {
    await page.setViewportSize({ width, height: height ?? usualHeight });
    await setTextSize(page, textSize);
    await showTheme(page, theme);
    await page.screenshot({ path: `pictures/${screen}-${name}.png`, animations: 'disabled' });
    // The pictures are taken all the same; the run then names what to mend.
    expect.soft(await findFaults(page), `${screen}, ${name}`).toEqual([]);
  }
  await page.setViewportSize(viewport);
  await setTextSize(page);
  await showTheme(page, isLight ? 'theme-light' : 'theme-dark');
}

/** Lists and headlines come before their images. */
async function waitForImages(page: Page): Promise<void> {
  await page.waitForFunction(() =>
    Array.from(document.images).every((image) => {
      const { top, width } = image.getBoundingClientRect();
      return image.complete || !width || top > innerHeight;
    }),
  );
}

/** In pixels. Without it, the browser's. */
export function setTextSize(page: Page, size?: number): Promise<void> {
  return page.evaluate((size) => {
    document.documentElement.style.fontSize = size ? `${size}px` : '';
  }, size);
}

/** Changes the class in place, so that one way to a screen serves all its pictures. */
export async function showTheme(page: Page, theme: string): Promise<void> {
  await page.evaluate((theme) => {
    for (const element of document.querySelectorAll('.theme-dark, .theme-light')) {
      element.classList.remove('theme-dark', 'theme-light');
      element.classList.add(theme);
    }
  }, theme);
}
