import type { Page } from '@playwright/test';
import { appOf } from '../../e2e/wallets';
import type { PlatformProvider } from '../../src/providers/platform/platform.provider';

/** Pages that open from now on take the browser for another device. */
export async function playDevice(
  page: Page,
  facts: Partial<Pick<PlatformProvider, 'isIOS' | 'isPhoneShell'>>,
): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(({ platform }, facts) => void Object.assign(platform, facts), facts);
}
