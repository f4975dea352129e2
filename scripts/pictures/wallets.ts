/*
 * Pictures the tabs of real wallets, which the app creates and the test services pay. open does
 * the common part: it creates the wallet, skips its backup, funds it if asked, opens it and picks
 * the tab. What can't be had that way is laid over the wallet by openAs before it opens, or set on
 * a page afterwards. Routes that hold back an answer have to be registered before the wallet
 * opens, as it may ask right then.
 */
import type { Page } from '@playwright/test';
import { playDevice, typeAmount } from '../../e2e/app';
import { appOf, createWallet, fund, openWallet, pushPage, skipBackup } from '../../e2e/wallets';
import type { CreateWalletOpts } from '../../src/models/create-wallet-opts';
import type { TxHistoryItem } from '../../src/models/wallet';
import type { WalletDetailsPage } from '../../src/pages/wallet-details/wallet-details.page';
import type { Screen } from './screens';

export const LONG_NAME = 'Savings of the whole family for the house by the lake';

type Tab = 'Receive' | 'Activity' | 'Send';

/**
 * The options go to createWallet as they are; amount and fields are taken out by open.
 */
export interface Facts extends Partial<CreateWalletOpts> {
  /** What it was paid, in base units. */
  amount?: string;
  /** What the app is to take for true of the wallet. */
  fields?: object;
}

/** The tabs of a wallet, in states that no test brings about. */
export const WALLETS: Screen[] = [
  { name: 'wallet-history', open: openHistory },
  {
    name: 'tx-invalid',
    open: async (page, services) => {
      await openHistory(page, services);
      // Picks the entry with the action 'invalid' out of HISTORY, which openHistory has just put
      // in.
      await page.locator('history-row', { hasText: 'Not paid' }).click();
      await page.getByText('Transaction ID').waitFor();
    },
  },
  {
    name: 'wallet-scanning',
    open: async (page, services) => {
      await page.route('**/getStatus', () => undefined); // Which tells that it has ended.
      await open(page, services, 'Activity', { fields: { scanning: true } });
    },
  },
  {
    name: 'wallet-special',
    open: async (page, services) => {
      // The amount is 12,345.12345678 BCH in base units, to fill the line with digits in front of
      // and behind the point.
      await open(page, services, 'Activity', {
        name: LONG_NAME,
        coin: 'bch',
        networkName: 'testnet',
        singleAddress: true,
        amount: '1234512345678',
        fields: { canSign: false, usingCustomTWS: true, isPrivKeyEncrypted: true },
      });
      await page.locator('page-wallet-details').evaluate((element) => {
        ng.getComponent<WalletDetailsPage>(element)['lowUtxosWarning'].set(true);
      });
    },
  },
  {
    name: 'wallet-phone-code',
    open: async (page, services) => {
      // Before the wallet is created and opened, so its page is built for a phone.
      await playDevice(page, { isPhoneShell: true });
      await open(page, services, 'Activity');
      await page.locator('.slides .code').waitFor();
      // Goes past the end, where a scroll stops, and so shows the last slide.
      await page.locator('.slides').evaluate((slides) => slides.scrollTo({ left: 2000 }));
    },
  },
  {
    name: 'receive-masked',
    open: (page, services) =>
      open(page, services, 'Receive', { coin: 'eth', fields: { balanceHidden: true } }),
  },
  {
    name: 'receive-waiting',
    open: async (page, services) => {
      // The request is caught and never answered, so the tab keeps waiting for its address.
      await page.route('**/createAddress', () => undefined);
      await open(page, services, 'Receive');
    },
  },
  {
    name: 'receive-key-missing',
    open: (page, services) => open(page, services, 'Receive', { fields: { isKeyMissing: true } }),
  },
  {
    name: 'receive-popover',
    open: async (page, services) => {
      const walletId = await open(page, services, 'Receive');
      await page.getByRole('button', { name: 'Close' }).click();
      const app = await appOf(page);
      // A wallet can't be sent into the browser with its methods, so only the id is, and the
      // wallet is looked up there. The call isn't awaited; the code in the popover is waited for
      // instead.
      await app.evaluate(({ overlays, profile }, id) => {
        const wallet = profile.getWallet(id)!;
        overlays.openPopover('WalletShowQrPage', { wallet }, { cssClass: 'qrPop' });
      }, walletId);
      await page.locator('page-wallet-show-qr qr-code').waitFor();
    },
  },
  {
    name: 'backup-word',
    open: async (page) => {
      const { keyId } = await createWallet(page);
      await pushPage(page, 'BackupKeyPage', { keyId });
      await page.getByRole('button', { name: 'GOT IT' }).click();
    },
  },
  {
    name: 'amount-calculation',
    open: async (page, services) => {
      await open(page, services, 'Send', { name: LONG_NAME, amount: '123450000000' });
      await pushPage(page, 'AmountPage', { showBalance: true });
      // A sum instead of a number, so the page shows the calculation: 1250 * 3 + 12 = 3762.
      await typeAmount(page, '1250*3+12');
    },
  },
  {
    name: 'amount-long',
    open: async (page, services) => {
      // Stored before the wallet and the amount page open, so that it is there when they are
      // built.
      await page.evaluate(() => localStorage.setItem('view:FiatConverter', 'true'));
      await open(page, services, 'Send', { coin: 'eth', amount: '1234500000000000000000' });
      await pushPage(page, 'AmountPage', { showBalance: true });
      // Has 18 decimals, as many as ether can have, next to a balance of 1,234.5 ETH: the longest
      // fraction that can be typed.
      await typeAmount(page, '0.123456789012345678');
    },
  },
  {
    name: 'send-all',
    open: async (page, services) => {
      // Sixteen contacts: three names and the thirteen letters that the string is spread into.
      const contacts = ['Ann', 'Bob', `${LONG_NAME}, run by Cid`, ...'DEFGHIJKLMNOP'];
      // The index, padded to 40 digits, makes each address different, and the address is also the
      // key in the book, so none replaces another.
      const book = contacts.map((name, i) => {
        const address = `eth:0x${String(i).padStart(40, '0')}`;
        return [address, { name, address }];
      });
      const app = await appOf(page);
      await app.evaluate(
        ({ persistence }, book) => persistence.setAddressBook('livenet', book),
        Object.fromEntries(book) as object,
      );
      // Makes three wallets without their backup step, then one whose backup isn't skipped, and
      // last the one to send from, which holds 12.3456 ETH.
      for (const name of ['Everyday', 'Holidays', LONG_NAME]) {
        const { keyId } = await createWallet(page, { name, coin: 'eth' });
        await skipBackup(page, keyId);
      }
      await createWallet(page, { name: 'New', coin: 'eth' });
      await open(page, services, 'Send', { coin: 'eth', amount: '12345600000000000000' });
    },
    height: 1700,
  },
];

/** Opens a new wallet on one of its tabs, with what it was paid. */
export async function open(
  page: Page,
  services: Record<string, string>,
  tab: Tab,
  { amount, fields, ...opts }: Facts = {},
): Promise<string> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  const { keyId, walletId } = await createWallet(page, opts);
  await skipBackup(page, keyId);
  // The payment is made before the wallet opens, but may still show later; see the wait for the
  // total.
  if (amount) await fund(page, services, walletId, amount);
  await openAs(page, walletId, fields);
  const total = page.locator('page-wallet-details .total');
  // Any digit but 0 means that the payment has arrived. Without an amount the total would stay at
  // zero and this would wait in vain, hence the condition.
  if (amount) await total.getByText(/[1-9]/).waitFor();
  await page.locator('page-wallet-tabs').getByRole('tab', { name: tab }).click();
  return walletId;
}

/** Opens a wallet of which the app takes this for true. */
export async function openAs(page: Page, walletId: string, fields: object = {}): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(
    ({ profile }, [id, fields]) => {
      for (const [name, value] of Object.entries(fields)) {
        // Defining the property works even where the wallet's class has only a getter, to which a
        // plain assignment would fail. It has to be writable, or the app's own assignments to it
        // would throw.
        Object.defineProperty(profile.getWallet(id)!, name, { value, writable: true });
      }
    },
    [walletId, fields] as const,
  );
  // Last, so that the page sees the changed fields from the start.
  await openWallet(page, walletId, 1);
}

/**
 * Ages are in days; openHistory turns them into times.
 */
const HISTORY = [
  { action: 'received', amount: 2_500_000, confirmations: 0, age: 0.001 },
  { action: 'sent', amount: 150_000, message: 'Coffee with Ann', age: 0.2 },
  { action: 'moved', amount: 90_000, age: 1.5 },
  { action: 'sent', amount: 1_234_567, message: 'Rent of the house by the lake, June', age: 3 },
  { action: 'invalid', amount: 30_000_000, age: 35 },
  { action: 'sent', amount: 8_000_000, customData: { toWalletName: 'Savings' }, age: 36 },
  { action: 'received', amount: 9_876_543_210, age: 38 },
  { action: 'sent', amount: 4_000_000, customData: { service: 'giftcards' }, age: 70 },
  { action: 'received', amount: 1_000_000, note: { body: 'Birthday' }, age: 71 },
];

/** Opens a wallet that has seen all kinds of payments. */
async function openHistory(page: Page, services: Record<string, string>): Promise<void> {
  // Left without an answer, so that the wallet's true history can't replace the one put in below.
  await page.route('**/getTxHistory', () => undefined);
  const walletId = await open(page, services, 'Activity', { amount: '12345678' });
  // Times are in seconds: an age of 0.001 days is some 86 seconds ago. An entry's own fields win,
  // so the first keeps its 0 confirmations instead of 20.
  const history = HISTORY.map(({ age, ...entry }, i) => ({
    ...{ txid: `${i}`, time: Date.now() / 1000 - age * 86_400, confirmations: 20, outputs: [] },
    ...entry,
  }));
  const app = await appOf(page);
  await app.evaluate(
    ({ events, profile }, [walletId, history]) => {
      // Set before the event, as the page is to find the new history when it hears of it.
      profile.getWallet(walletId)!.completeHistory = history as object[] as TxHistoryItem[];
      events.publish('Local/WalletHistoryUpdate', { walletId, finished: true });
    },
    [walletId, history] as const,
  );
}
