/*
 * Renders the wallet line once for each row of a table and compares its visible text with one
 * string. A row names only the facts that differ from a plain, complete wallet.
 */
import { TestBed } from '@angular/core/testing';
import { WalletItemContent } from './wallet-item-content';

const STATUS = {
  totalBalanceStr: '1.50 BTC',
  totalBalanceSat: 150000000,
  totalBalanceAlternative: '90,000.00',
  alternativeIsoCode: 'USD',
};

// The component strips " BTC" from the balance and the unit is drawn apart, so '0.25 BTC' reads
// '0.25BTC'. In the row of the first payment, the total of 150000000 must win over the last known
// '0.00 BTC', or the wallet would pass for empty.
it.each([
  ['the last balance known', { cachedStatus: {}, lastKnownBalance: '0.25 BTC' }, '0.25BTC'],
  ['no balance known', { lastKnownBalance: null }, 'BTC'],
  ['an empty wallet of the last run', { lastKnownBalance: '0.00 BTC' }, '0 BTC'],
  [
    'its first payment',
    { cachedStatus: STATUS, lastKnownBalance: '0.00 BTC' },
    '1.50BTC 90,000.00 USD',
  ],
  ['a status', { cachedStatus: STATUS }, '1.50BTC 90,000.00 USD'],
  ['no rates', { cachedStatus: { ...STATUS, totalBalanceAlternative: undefined } }, '1.50BTC USD'],
  ['nothing', { cachedStatus: { ...STATUS, totalBalanceSat: 0 } }, '0 BTC 0 USD'],
  [
    'locked coins',
    { cachedStatus: { ...STATUS, availableBalanceSat: 0 } },
    '1.50BTC 90,000.00 USD',
  ],
  [
    'a service that has lost it',
    { cachedStatus: STATUS, notAuthorized: true },
    'Wallet not registered 1.50BTC 90,000.00 USD',
  ],
  ['a search for its funds', { scanning: true }, '[Scanning Funds] BTC'],
  ['a hidden balance', { cachedStatus: STATUS, balanceHidden: true }, '***'],
  [
    'velkers to come',
    { credentials: { m: 2, n: 3 }, isComplete: () => false, balanceHidden: true },
    '(2/3) - Incomplete ***',
  ],
])('shows a wallet with %s', async (_, facts, text) => {
  const wallet = {
    name: '',
    coin: 'btc',
    credentials: { m: 1, n: 1 },
    // The facts are spread last, so a row can replace this as well as the credentials.
    isComplete: () => true,
    ...facts,
  };
  const fixture = TestBed.createComponent(WalletItemContent);
  fixture.componentRef.setInput('wallet', wallet);
  await fixture.whenStable();
  // The parts come in the order of the page, whatever the order of the selectors.
  const parts = (fixture.nativeElement as Element).querySelectorAll('h2, p, .amount');
  const shown = [...parts].map((part) => part.textContent.replace(/\s+/g, ' ').trim());
  // Parts without text drop out, so they leave no double space in the joined line.
  expect(shown.filter(Boolean).join(' ')).toBe(text);
});
