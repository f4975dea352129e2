/*
 * Pictures the page of a wallet in states made up of plain facts. open puts such a wallet in the
 * profile, has the app open it by an event, fills in what the service would have told and then
 * publishes the updates that the page listens for. The steps can't change places: the wallet has
 * to be in the profile before the app is told to open it, and the page has to be there before it
 * can hear an update.
 */
import type { Page } from '@playwright/test';
import { appOf } from '../../e2e/wallets';
import type { Wallet } from '../../src/models/wallet';
import type { WalletDetailsPage } from '../../src/pages/wallet-details/wallet-details.page';
import { playDevice } from './device';
import type { Screen } from './screens';

interface Facts {
  /** Fields of the wallet, over those of an everyday one. */
  wallet?: object;
  isPhone?: boolean;
  /** Of the fees that the balance would cost. */
  warning?: boolean;
  /** What the page hears after it has opened. */
  update?: { finished: boolean };
  /**
   * Without it, the page isn't told of any history.
   */
  history?: { finished: boolean };
}

const DAY = 86_400;
const NOW = Math.floor(Date.now() / 1000);
/**
 * For a page that has heard all it waits for, so neither update is still under way.
 */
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

/**
 * The age is in days, so that the entries fall under different dates and months whenever the
 * pictures are taken.
 */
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

/**
 * Repeats the ten entries as often as needed, each round 120 days older than the last. That is
 * more than the greatest age of 101, so the times keep falling. Index 12 is the third entry in the
 * second round: 1.5 + 120 = 121.5 days ago.
 */
function entries(count: number): object[] {
  return Array.from({ length: count }, (_, i) => {
    const { age, ...entry } = ENTRIES[i % ENTRIES.length];
    const round = Math.floor(i / ENTRIES.length) * 120;
    // The entry is spread last, so its own confirmations win over the 20: the first one stays at
    // 0.
    return {
      confirmations: 20,
      outputs: [],
      txid: `${i}`,
      time: NOW - (age + round) * DAY,
      ...entry,
    };
  });
}

/**
 * A proposal made the given number of hours ago. Its wallet has the velkerId 'me', so an action by
 * 'me' counts as one's own, as in the third proposal of SHARED.
 */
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
  picture('wallet-scanning', { wallet: { scanning: true }, ...HEARD }),
  picture('wallet-unknown-members', { wallet: { hasUnknownMembers: true }, ...HEARD }),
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
  {
    name: 'wallet-phone-code',
    open: async (page) => {
      await open(page, { wallet: { completeHistory: entries(5) }, ...HEARD, isPhone: true });
      // A scroll stops at the end, so a large number does for the exact width of the slides.
      await page.locator('.slides').evaluate((slides) => slides.scrollTo({ left: 2000 }));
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

/**
 * For screens that need nothing but facts. It gives no height, so each view uses its own.
 */
function picture(name: string, facts: Facts): Screen {
  return { name, open: (page) => open(page, facts) };
}

/** Opens a wallet that no service knows, in any state. */
async function open(page: Page, { isPhone, ...facts }: Facts): Promise<void> {
  // The fields replace whole values, nested ones too, which is why a cachedStatus of one's own has
  // to spread STATUS itself.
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
  // Comes before the wallet is opened, so that its page is built as on a phone.
  if (isPhone) await playDevice(page, { isPhoneShell: true });
  const app = await appOf(page);
  await app.evaluate(({ events, profile }, wallet) => {
    // Nothing is asked of the service, which would know better.
    events.unsubscribe('Local/WalletFocus');
    // Looks only for the key, so even a false value would make the members unknown.
    const areMembersKnown = () => !('hasUnknownMembers' in wallet);
    const shown = { ...wallet, isComplete: () => true, areMembersKnown } as object as Wallet;
    profile.wallet.set('w', shown);
    events.publish('OpenWallet', shown);
  }, wallet);
  const details = page.locator('page-wallet-details');
  await details.locator('ion-title').waitFor();
  // Set by hand, as the service has no address for this wallet: both fields get the same one, and
  // loading ends. Without a warning in the facts, it is set to false.
  await details.evaluate(
    (element, [address, warning]) => {
      const details = ng.getComponent<WalletDetailsPage>(element);
      details['address'].set(address);
      details['qrAddress'].set(address);
      details['loading'].set(false);
      details['lowUtxosWarning'].set(!!warning);
    },
    [ADDRESS, facts.warning] as const,
  );
  // An update that the facts leave out isn't published at all. 'wallet-special' sends one with
  // finished: false and no history, so its page still takes the update to be under way.
  await app.evaluate(({ events }, { update, history }) => {
    if (update) events.publish('Local/WalletUpdate', { walletId: 'w', ...update });
    if (history) events.publish('Local/WalletHistoryUpdate', { walletId: 'w', ...history });
  }, facts);
}
