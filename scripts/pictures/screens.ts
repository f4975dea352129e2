import type { Page } from '@playwright/test';
import { openModal, push } from '../../e2e/app';
import { pushPage } from '../../e2e/wallets';
import { ADD } from './add';
import { HOME } from './home';
import { INTEGRATIONS } from './integrations';
import { MARKET } from './market';
import { PAYMENTS } from './payments';
import { SETTINGS } from './settings';
import { WALLETS } from './wallets';
import { WIDGETS } from './widgets';

/** A screen to take pictures of, which no browser test reaches. */
export interface Screen {
  /** The name of its pictures. Those that begin alike stand together. */
  name: string;
  /** The way there, from the app as it is when it starts for the first time. */
  open(page: Page, services: Record<string, string>): Promise<unknown>;
  /** For a page that scrolls: the height at which all of it shows. */
  height?: number;
}

/** A new screen is a new line. Its empty, loading and failed states are screens too. */
export const SCREENS: Screen[] = [
  ...MARKET,
  ...HOME,
  ...['success', 'warning', 'danger', 'primary'].map((cssClass) => ({
    name: `finish-${cssClass}`,
    open: async (page: Page) => {
      await openModal(page, 'FinishModalPage', { cssClass, finishComment: 'It took a while.' });
      await page.locator('ion-modal .ion-page').waitFor();
    },
  })),
  { name: 'scan', open: (page) => scanPicture(page) },
  { name: 'onboarding-1-welcome', open: (page) => push(page, 'OnboardingPage') },
  { name: 'onboarding-2-email', open: (page) => push(page, 'CollectEmailPage') },
  { name: 'onboarding-3-disclaimer', open: (page) => agree(page) },
  { name: 'theme-patterns', open: (page) => openPatterns(page), height: 2400 },
  { name: 'theme-dialog', open: (page) => openPatterns(page, 'ion-alert') },
  { name: 'theme-busy', open: (page) => openPatterns(page, 'ion-loading') },
  { name: 'theme-toast', open: (page) => openPatterns(page, 'ion-toast') },
  { name: 'theme-sheet', open: (page) => openPatterns(page, '.bottom-sheet') },
  ...ADD,
  ...WALLETS,
  ...PAYMENTS,
  ...INTEGRATIONS,
  ...SETTINGS,
  ...WIDGETS,
];

async function agree(page: Page): Promise<void> {
  await push(page, 'DisclaimerPage');
  for (const box of await page.getByRole('checkbox').all()) await box.click();
  await page.getByText('agree to the Terms of Use').waitFor();
}

/** Has the camera see a bright picture: all texts have to be readable on it. */
async function scanPicture(page: Page): Promise<void> {
  await page.evaluate(() => {
    const devices = [{ kind: 'videoinput' } as MediaDeviceInfo];
    navigator.mediaDevices.enumerateDevices = () => Promise.resolve(devices);
    navigator.mediaDevices.getUserMedia = () => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 });
      const context = canvas.getContext('2d')!;
      context.fillStyle = '#e8e4da';
      context.fillRect(0, 0, canvas.width, canvas.height);
      return Promise.resolve(canvas.captureStream(10));
    };
  });
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await pushPage(page, 'ScanPage');
  await page.locator('page-scan').waitFor();
}

/** Not a screen of the app: all patterns of the style sheet, on the framework alone. */
export async function openPatterns(page: Page, overlay?: string): Promise<void> {
  await page.route('**/patterns.html', (route) =>
    route.fulfill({ path: 'scripts/pictures/patterns.html' }),
  );
  await page.route('**/ionic/*.js', (route) =>
    route.fulfill({
      path: `node_modules/@ionic/core/dist${new URL(route.request().url()).pathname}`,
    }),
  );
  await page.goto('/patterns.html');
  await page.locator('ion-skeleton-text.hydrated').last().waitFor();
  if (!overlay) return;
  await page.locator(overlay).evaluate((element) => {
    Object.assign(element, { isOpen: true });
    element.classList.add('open');
  });
}
