/*
 * Shows the amount page with long input, on top of the send page of a made-up wallet. openAmount
 * keeps the typed keys and the page's params for itself and hands the other facts to openSend.
 * That puts the wallet straight into the running app's profile, so its balances are whatever is
 * written here.
 */
import type { Page } from '@playwright/test';
import type { CoinCode } from 'wallet-client';
import type { PageParams } from '../../src/pages/registry';
import { appOf, openWallet, pushPage } from '../../e2e/wallets';
import type { Screen } from './screens';

interface Facts {
  coin?: CoinCode;
  name?: string;
  /** Typed by the keyboard. */
  typed?: string;
  /** Whether coins are typed. */
  inCoins?: boolean;
  params?: PageParams<'AmountPage'>;
}

const LONG_NAME = 'Savings of the whole family for the house by the lake';

export const AMOUNT: Screen[] = [
  {
    name: 'amount-calculation',
    // The keys form a calculation that comes to 3762, next to a long wallet name and the balance.
    open: (page) =>
      openAmount(page, { typed: '1250*3+12', name: LONG_NAME, params: { showBalance: true } }),
  },
  {
    name: 'amount-long',
    // Ether has 18 decimals, so this amount uses all of them.
    open: (page) => openAmount(page, { coin: 'eth', inCoins: true, typed: '0.123456789012345678' }),
  },
];

async function openAmount(page: Page, { typed = '', params = {}, ...facts }: Facts): Promise<void> {
  await openSend(page, facts);
  await pushPage(page, 'AmountPage', params);
  await page.locator('page-amount').waitFor();
  // Keys go to whatever has the focus, not to a certain field, so the page must be there first.
  await page.keyboard.type(typed);
}

/** Opens a wallet that no service knows. */
async function openSend(
  page: Page,
  { coin = 'btc', name = 'Savings', inCoins = false }: Facts,
): Promise<void> {
  const unit = coin.toUpperCase();
  const cachedStatus = {
    totalBalanceStr: `1,234.50 ${unit}`,
    spendableBalanceStr: `1,000.00 ${unit}`,
    totalBalanceSat: 2,
    spendableAmount: 1,
  };
  const wallet = { id: 'w', name, coin, network: 'livenet', credentials: { walletId: 'w' } };
  const app = await appOf(page);
  // Arguments are serialized on their way to the browser, which functions don't survive. So
  // isComplete is added inside the page. The setting and the wallet must both be in place before
  // the wallet is opened.
  await app.evaluate(
    ({ profile }, [wallet, inCoins]) => {
      localStorage.setItem('view:FiatConverter', JSON.stringify(inCoins));
      const shown = { ...wallet, isComplete: () => true };
      (profile.wallet as Map<string, unknown>).set('w', shown);
    },
    [{ ...wallet, cachedStatus }, inCoins] as const,
  );
  await openWallet(page, 'w', 2);
  await page.locator('page-send').waitFor();
}
