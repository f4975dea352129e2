import type { Page } from '@playwright/test';
import type { CoinCode } from 'wallet-client';
import { appOf } from '../../e2e/wallets';

/** Lets the app know what a coin costs in dollars, and in yen, without a service that says so. */
export async function setRates(page: Page, dollars: Partial<Record<CoinCode, number>>) {
  const app = await appOf(page);
  await app.evaluate(({ rates }, dollars) => {
    for (const [name, rate] of Object.entries(dollars)) {
      const coin = name as CoinCode;
      rates['rates'][coin] = new Map([
        ['USD', rate],
        ['JPY', rate * 150],
      ]);
      rates['ratesAvailable'][coin] = true;
    }
  }, dollars);
}
