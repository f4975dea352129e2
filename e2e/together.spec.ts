/*
 * Plays a shared wallet on three browser pages, each wrapped in a Device that clicks through the
 * app and reads what it shows. The steps build on each other: members join, are paid and pay, then
 * the service forgets the wallet twice, and the second time one device is cleared and restored as
 * well. The payments expected later include those of the earlier steps, so the order can't change.
 * From the second step on, `expectSame` waits for the devices to agree and compares all that they
 * show.
 */
import { type Locator, type Page, expect } from '@playwright/test';
import { createShared, join, openShared, PAYEE, propose, shownWallet } from './shared-wallet';
import { control, test } from './test';
import { appOf, openWallet, openWalletTab, pushPage } from './wallets';

const CHAIN = { coin: 'btc', network: 'livenet' };
/** The app asks for news every few seconds. */
const PATIENCE = { timeout: 30_000 };

/** One of the devices, with the wallet open on it. */
class Device {
  readonly activity: Locator;

  constructor(
    readonly page: Page,
    private readonly walletId: string,
  ) {
    // A locator looks its element up at each use, so this one still works after `restore` has
    // loaded the page anew.
    this.activity = page.locator('page-wallet-details');
  }

  /** Ends when the service has answered all that the screen shows. */
  async refresh(): Promise<void> {
    const app = await appOf(this.page);
    await app.evaluate(
      ({ events }, walletId) =>
        new Promise<void>((resolve) => {
          // Subscribed before the event below is published, so that no update can slip by. The
          // function has a name so that it can unsubscribe itself.
          events.subscribe('Local/WalletHistoryUpdate', function end(update) {
            // Updates of other wallets and those still under way are passed over. An error ends
            // the wait too, so a finished refresh doesn't prove that the service answered well.
            if (update.walletId !== walletId || !(update.finished || update.error)) return;
            events.unsubscribe('Local/WalletHistoryUpdate', end);
            resolve();
          });
          // Asks the app to load the wallet again, with `force`, and the listener above hears of
          // the outcome.
          events.publish('Local/WalletFocus', { walletId, force: true });
        }),
      this.walletId,
    );
  }

  address(): Promise<string> {
    return this.activity.locator('.address short-address').innerText();
  }

  /** Signs the payment that waits for it, which is then sent. */
  async approve(memo: string): Promise<void> {
    await this.refresh();
    await this.activity.locator('page-txp').getByText(memo).click();
    await this.page.getByRole('button', { name: 'Click to send' }).click();
    await this.page.locator('page-finish').getByRole('button').click();
    await expect(this.page.locator('page-txp-details')).toHaveCount(0);
  }

  async writeMemo(amount: string, memo: string): Promise<void> {
    // The text must fit a single row, as a click on several matches fails. Before the memo is
    // written the row is known by its amount, and afterwards by the memo.
    await this.activity.locator('history-row', { hasText: amount }).click();
    const details = this.page.locator('page-tx-details');
    await details.getByRole('textbox', { name: 'Memo' }).fill(memo);
    await details.locator('ion-back-button').click();
    await expect(this.activity.locator('history-row', { hasText: memo })).toBeVisible();
  }

  async recreateWallet(): Promise<void> {
    // The offer to recreate depends on what the service last answered, so the device asks again
    // before the button is looked for.
    await this.refresh();
    await this.activity.getByRole('button', { name: 'Tap to recreate' }).click();
    await expect(this.activity.locator('.recreate')).toHaveCount(0);
  }

  /**
   * Reads the phrase from the running app. It has to be fetched before `restore`, which clears the
   * device that holds it.
   */
  async phrase(): Promise<string> {
    const app = await appOf(this.page);
    return app.evaluate(({ keys, profile }, walletId) => {
      return keys.get(profile.getWallet(walletId)!.keyId).mnemonic!;
    }, this.walletId);
  }

  /** Loses all that the device has, and brings the wallet back with its recovery phrase. */
  async restore(phrase: string): Promise<void> {
    const { page } = this;
    // The app would hold on to its database.
    await page.goto('/assets/img/empty-wallet-1.svg');
    await page.evaluate(async () => {
      localStorage.clear();
      for (const { name } of await indexedDB.databases()) indexedDB.deleteDatabase(name!);
    });
    await openWalletTab(page);
    const app = await appOf(page);
    // Shows that the clearing worked. Otherwise the wallet opened at the end could be the old one,
    // and the import would prove nothing.
    expect(await app.evaluate(({ profile }) => profile.getWallets().length)).toBe(0);
    await pushPage(page, 'ImportWalletPage');
    await page.getByLabel('Type the recovery phrase').fill(phrase);
    await page.getByRole('button', { name: 'Import' }).click();
    await page.getByRole('button', { name: 'No' }).click();
    await page.getByRole('button', { name: "I'm sure" }).click();
    await expect(page.locator('page-import-wallet')).toHaveCount(0);
    // The wallet is expected back under its old id, so `walletId` stays right for this device.
    await openWallet(page, this.walletId, 1);
  }

  /** As others have recreated the wallet, nobody vouches for them on a device that was restored. */
  async compareMembers(): Promise<void> {
    await this.activity.getByRole('button', { name: 'Compare public keys' }).click();
    await this.page.getByRole('button', { name: 'Everything is the same' }).click();
    await expect(this.page.locator('page-wallet-information')).toHaveCount(0);
  }

  /** What the screen shows, and the names of the members. */
  async facts() {
    await this.refresh();
    const wallet = await shownWallet(this.page);
    return {
      balance: await this.activity.locator('.total').innerText(),
      payments: await this.activity.locator('history-row').evaluateAll((rows) =>
        rows.map((row) => {
          // The heading and the amount come in document order and make one string, such as 'Club
          // fees 0.02 BTC'. The heading is the memo, if there is one.
          const texts = [...row.querySelectorAll('h3, .amount')];
          return texts.map(({ textContent }) => textContent.trim()).join(' ');
        }),
      ),
      members: await wallet.evaluate(({ cachedStatus }) =>
        cachedStatus!.wallet!.velkers.map(({ name }) => name),
      ),
    };
  }

  /** What lies on the addresses of the wallet, whatever the service tells of it. */
  async coinsOnChain(services: Record<string, string>): Promise<number> {
    // Takes just the addresses from the wallet's cached status and leaves its amounts aside. Each
    // address is then looked up by `coinsOf`, so the sum can be held against the balance on the
    // screen.
    const wallet = await shownWallet(this.page);
    const addresses = await wallet.evaluate(({ cachedStatus }) =>
      cachedStatus!.balance!.byAddress.map(({ address }) => address),
    );
    const amounts = addresses.map((address) => coinsOf(services, address));
    // Sums of fractions differ in the last digits.
    const sum = (await Promise.all(amounts)).reduce((sum, amount) => sum + amount, 0);
    // 0.1 + 0.2 gives 0.30000000000000004, which becomes '0.30000000' and then 0.3. Going back to
    // a number drops the zeros at the end, which the text compared with the balance must not have.
    return Number(sum.toFixed(8));
  }
}

async function coinsOf(services: Record<string, string>, address: string): Promise<number> {
  const response = await fetch(`${services['wallet']}/tws/api/v1/getAddressFunds`, {
    method: 'POST',
    body: JSON.stringify({ ...CHAIN, address }),
  });
  // The amount comes as a string in the smallest unit: '2000000' gives 0.02 BTC.
  return Number(((await response.json()) as { amount: string }).amount) / 1e8;
}

test('a shared wallet holds together, whoever leaves and whatever gets lost', async ({
  browser,
  errors,
  page,
  services,
}) => {
  test.setTimeout(300_000); // Each device loads the whole app, one of them twice.
  const pages = [page, await browser.newPage(), await browser.newPage()];
  await Promise.all(pages.map(openWalletTab));
  const { walletId, invitation } = await createShared(page, 'Ann', 3);
  const [ann, ben, cleo] = pages.map((page) => new Device(page, walletId));
  // Other tests pay there as well.
  const earlierCoins = await coinsOf(services, PAYEE);

  const pay = (address: string, amount: string) =>
    control(services, '/mine', { ...CHAIN, payments: [{ address, amount }] });
  /** Gives the balance that all show. */
  const expectSame = async (payments: string[]) => {
    for (const device of [ann, ben, cleo]) {
      // `facts` refreshes the device first, so each try of the poll asks the service anew. The
      // payments are awaited one device at a time, and the full comparison follows once all have
      // them.
      await expect.poll(async () => (await device.facts()).payments, PATIENCE).toEqual(payments);
    }
    const facts = await Promise.all([ann, ben, cleo].map((device) => device.facts()));
    // The names are sorted in a copy, as the order of joining isn't fixed when two join at once.
    // The comparison below takes them unsorted, so the devices must agree on the order too.
    expect(facts[0].members.toSorted()).toEqual(['Ann', 'Ben', 'Cleo']);
    for (const others of facts) expect(others).toEqual(facts[0]);
    return facts[0].balance;
  };

  await test.step('one leaves again, and two join at once', async () => {
    await join(cleo.page, 'Cleo', invitation);
    await openWallet(cleo.page, walletId, 1);
    // Cleo gives up her place while the wallet is still incomplete. That leaves two places free,
    // which she and Ben then take at the same time with the same invitation.
    await cleo.page.getByRole('button', { name: 'Cancel' }).click();
    await cleo.page.getByRole('button', { name: 'Ok' }).click();
    await expect(cleo.page.locator('page-velkers')).toHaveCount(0);
    await Promise.all([join(ben.page, 'Ben', invitation), join(cleo.page, 'Cleo', invitation)]);
    for (const page of pages) await openShared(page, walletId);
  });

  await test.step('they are paid, pay, and write down what for', async () => {
    // 0.02 BTC, the amount by which `writeMemo` finds the row below.
    await pay(await ann.address(), '2000000');
    await ann.refresh();
    await propose(ann.page, 'New sails', { isSigned: true });
    // Ann signed when she proposed, so Ben's signature is the one after which the payment is sent.
    await ben.approve('New sails');
    await control(services, '/mine', CHAIN);
    await cleo.refresh();
    // Written on one device alone; `expectSame` then shows that the memo reaches the others.
    await cleo.writeMemo('0.02 BTC', 'Club fees');
    await expectSame(['New sails 0.0015 BTC', 'Club fees 0.02 BTC']);
  });

  // The newest comes first. The payment of 3000000 units has no memo and so is called 'Received'.
  // The two memos are still expected after the service has lost the wallet.
  const all = ['Received 0.03 BTC', 'New sails 0.0015 BTC', 'Club fees 0.02 BTC'];
  await test.step('the service loses the wallet, and someone pays to an address of before', async () => {
    // The address is taken before the loss and paid after the wallet is recreated, so the new
    // wallet has to find coins on an address that the old one gave out.
    const address = await cleo.address();
    await control(services, '/forget');
    await ann.recreateWallet();
    await pay(address, '3000000');
    await expectSame(all);
  });

  await test.step('it does so again, when one of them has nothing left but the phrase', async () => {
    const phrase = await cleo.phrase();
    await control(services, '/forget');
    // Ben recreates the wallet before Cleo types her phrase, so that the service knows it again
    // when she imports it.
    await ben.recreateWallet();
    await cleo.restore(phrase);
    await cleo.compareMembers();
    const balance = await expectSame(all);
    expect(`${await cleo.coinsOnChain(services)} BTC`).toBe(balance);
    // The payee has received 0.0015 BTC once, so losing the wallet didn't send the payment again.
    // With 8 digits, the difference must stay below half of the smallest unit.
    expect(await coinsOf(services, PAYEE)).toBeCloseTo(earlierCoins + 0.0015, 8);
  });
  // The browser reports what was asked while the service didn't know the wallet.
  expect(errors.splice(0).every((error) => error.includes('401'))).toBe(true);
});
