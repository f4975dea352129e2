import type { Page } from '@playwright/test';
import type {} from '../../e2e/test';
import type { Screen } from './screens';

interface Facts {
  /** Fields of the wallet, over those of an everyday one. */
  wallet?: object;
  isPhone?: boolean;
  address?: string;
  /** Of the fees that the balance would cost. */
  warning?: boolean;
  /** What the page hears after it has opened. */
  update?: { finished: boolean };
  history?: { finished: boolean; error?: string };
}

const DAY = 86_400;
const NOW = Math.floor(Date.now() / 1000);
const HEARD = { update: { finished: true }, history: { finished: true } };
const ADDRESS = '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8';

const STATUS = {
  wallet: {},
  totalBalanceStr: '0.12345678 BTC',
  totalBalanceAlternative: '11,234.57',
  spendableBalanceStr: '0.11345678 BTC',
  spendableBalanceAlternative: '10,324.57',
  pendingBalanceStr: '0.00 BTC',
  pendingBalanceAlternative: '0.00',
  lockedBalanceStr: '0.01 BTC',
  lockedBalanceAlternative: '910.00',
  alternativeIsoCode: 'USD',
  pendingTxps: [],
};

const ENTRIES = [
  { action: 'received', amount: 2_500_000, confirmations: 0, age: 0.001 },
  { action: 'sent', amount: 150_000, message: 'Coffee with Ann', age: 0.2 },
  { action: 'moved', amount: 90_000, age: 1.5 },
  {
    action: 'sent',
    amount: 1_234_567,
    message: 'Rent of the house by the lake, June to August',
    age: 3,
  },
  { action: 'invalid', amount: 30_000_000, age: 35 },
  { action: 'sent', amount: 8_000_000, customData: { toWalletName: 'Savings' }, age: 36 },
  { action: 'received', amount: 9_876_543_210, age: 38 },
  { action: 'sent', amount: 4_000_000, customData: { service: 'giftcards' }, age: 70 },
  { action: 'received', amount: 1_000_000, note: { body: 'Birthday' }, age: 71 },
  { action: 'received', amount: 1_000_000, age: 101 },
];

function entries(count: number): object[] {
  return Array.from({ length: count }, (_, i) => {
    const { age, ...entry } = ENTRIES[i % ENTRIES.length];
    const round = Math.floor(i / ENTRIES.length) * 120;
    return {
      confirmations: 20,
      outputs: [],
      txid: `${i}`,
      time: NOW - (age + round) * DAY,
      ...entry,
    };
  });
}

const txp = (id: string, message: string, hours: number, actions: object[] = []) => ({
  id,
  coin: 'btc',
  amount: 500_000,
  message,
  toAddress: ADDRESS,
  creatorName: 'Ann',
  createdOn: NOW - hours * 3600,
  status: 'pending',
  actions,
  wallet: { velkerId: 'me' },
});

const SHARED = {
  wallet: {
    name: 'Club',
    m: 2,
    n: 3,
    credentials: { walletId: 'w', m: 2, n: 3 },
    completeHistory: entries(3),
    cachedStatus: {
      ...STATUS,
      lockedBalanceSat: 1_000_000,
      pendingTxps: [
        txp('1', 'New boat', 2),
        txp('2', '', 30),
        txp('3', 'Signed by me', 40, [{ velkerId: 'me' }]),
      ],
    },
  },
  ...HEARD,
};

export const WALLET: Screen[] = [
  picture('wallet-history', { wallet: { completeHistory: entries(9) }, ...HEARD }),
  {
    name: 'wallet-history-long',
    open: async (page) => {
      await open(page, { wallet: { completeHistory: entries(200) }, ...HEARD });
      await page.locator('page-wallet-details history-row').nth(9).scrollIntoViewIfNeeded();
      await page.locator('history-row').nth(19).waitFor();
    },
  },
  picture('wallet-empty', {
    wallet: {
      coin: 'nvx',
      completeHistory: [],
      cachedStatus: { ...STATUS, totalBalanceStr: '0.00 NVX', totalBalanceAlternative: '0.00' },
    },
    ...HEARD,
  }),
  picture('wallet-loading', {
    wallet: {
      cachedStatus: undefined,
      lastKnownBalance: '0.12 BTC',
      lastKnownBalanceUpdatedOn: NOW - 7200,
    },
    update: { finished: false },
    address: '',
  }),
  picture('wallet-scanning', { wallet: { scanning: true }, ...HEARD }),
  picture('wallet-failed', {
    wallet: {
      cachedStatus: undefined,
      lastKnownBalance: '0.12 BTC',
      lastKnownBalanceUpdatedOn: NOW - 7200,
      error: 'Network error',
      errorObj: 'CONNECTION_ERROR',
      completeHistory: entries(4),
    },
    update: { finished: true },
    history: { finished: false, error: 'CONNECTION_ERROR' },
  }),
  picture('wallet-unknown', {
    wallet: {
      cachedStatus: undefined,
      error: 'Wallet not registered',
      errorObj: 'WALLET_NOT_REGISTERED',
    },
    update: { finished: true },
  }),
  picture('wallet-masked', {
    wallet: { coin: 'eth', balanceHidden: true, completeHistory: entries(5) },
    ...HEARD,
  }),
  picture('wallet-shared', SHARED),
  picture('wallet-special', {
    wallet: {
      name: 'Trials of the whole family for the house by the lake',
      coin: 'bch',
      network: 'testnet',
      canSign: false,
      usingCustomTWS: true,
      isPrivKeyEncrypted: true,
      cachedStatus: {
        ...STATUS,
        totalBalanceStr: '1,234,567.12345678 BCH',
        wallet: { singleAddress: true },
      },
    },
    update: { finished: false },
    warning: true,
  }),
  picture('wallet-phone', { wallet: { completeHistory: entries(5) }, ...HEARD, isPhone: true }),
  {
    name: 'wallet-phone-code',
    open: async (page) => {
      await open(page, { wallet: { completeHistory: entries(5) }, ...HEARD, isPhone: true });
      await page.locator('.slides').evaluate((slides) => slides.scrollTo({ left: 2000 }));
    },
  },
  {
    name: 'wallet-search',
    open: async (page) => {
      await open(page, { wallet: { completeHistory: entries(200) }, ...HEARD });
      await page.getByRole('button', { name: 'Search Transactions' }).click();
      await page.getByRole('searchbox').fill('a');
      await page.locator('page-search-tx-modal history-row').first().waitFor();
    },
  },
  {
    name: 'wallet-balance',
    open: async (page) => {
      await open(page, SHARED);
      await page.getByText('Total Locked Balance').click();
      await page.locator('page-wallet-balance').waitFor();
    },
    height: 1100,
  },
];

function picture(name: string, facts: Facts): Screen {
  return { name, open: (page) => open(page, facts) };
}

/** What the pictures use of the running app. */
interface App {
  navigationEvents: {
    events: {
      publish(topic: string, ...payload: object[]): void;
      unsubscribe(topic: string): void;
    };
  };
  platformProvider: { isPhoneShell: boolean };
  profile: { wallet: Map<string, object> };
}

/** Opens a wallet that no service knows, in any state. */
async function open(page: Page, { isPhone, address, ...facts }: Facts): Promise<void> {
  const wallet = {
    id: 'w',
    name: 'Personal Wallet [BTC]',
    coin: 'btc',
    network: 'livenet',
    m: 1,
    n: 1,
    credentials: { walletId: 'w', m: 1, n: 1 },
    canSign: true,
    cachedStatus: STATUS,
    ...facts.wallet,
  };
  await page.evaluate(
    ([wallet, isPhone]) => {
      const app = ng.getComponent<App>(document.querySelector('app-root'));
      const { events } = app.navigationEvents;
      // Nothing is asked of the service, which would know better.
      events.unsubscribe('Local/WalletFocus');
      app.platformProvider.isPhoneShell = isPhone;
      const shown = { ...wallet, isComplete: () => true };
      app.profile.wallet.set('w', shown);
      events.publish('OpenWallet', shown);
    },
    [wallet, !!isPhone] as const,
  );
  await page.locator('page-wallet-details ion-title').waitFor();
  await page.evaluate(
    ([{ update, history, warning }, address]) => {
      const { events } = ng.getComponent<App>(document.querySelector('app-root')).navigationEvents;
      const details = ng.getComponent<Record<string, { set(value: unknown): void }>>(
        document.querySelector('page-wallet-details'),
      );
      details['address'].set(address);
      details['qrAddress'].set(address);
      details['loading'].set(!address);
      details['lowUtxosWarning'].set(warning);
      if (update) events.publish('Local/WalletUpdate', { walletId: 'w', ...update });
      if (history) events.publish('Local/WalletHistoryUpdate', { walletId: 'w', ...history });
    },
    [facts, address ?? ADDRESS] as const,
  );
}
