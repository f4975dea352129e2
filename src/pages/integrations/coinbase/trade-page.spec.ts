/*
 * Runs the buy and sell pages against local services and a test device, and checks what the user
 * is told and which transactions the app keeps when requests fail, the app ends or another account
 * is linked. The services start once, while each test gets its own device with ann's account
 * linked. A typical test opens a page until it has a quote, tells the services which requests to
 * fail, confirms, and then compares the told messages and the pending transactions. The variables
 * device, coinbase and told are shared by the helpers and are set anew before each test. After a
 * restart of the device, prepare() has to run before the stored transactions are read.
 */
import type { Type } from '@angular/core';
import { env } from '../../../environments/environment';
import type { Wallet } from '../../../models/wallet';
import { AppProvider } from '../../../providers/app/app.provider';
import { CoinbaseProvider } from '../../../providers/coinbase/coinbase.provider';
import type { OperationHolder } from '../../../providers/coinbase/pending-operations';
import { type CoinbaseTx, type Money, ask } from '../../../providers/coinbase/records';
import { KeyProvider } from '../../../providers/key/key.provider';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { Payments } from '../../../providers/payments/payments.provider';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { createPage } from '../../../testing/create-page';
import { TestDevice } from '../../../testing/device';
import { fundWallet } from '../../../testing/funds';
import { LocalServices } from '../../../testing/local-services';
import { BuyCoinbasePage } from './buy-coinbase/buy-coinbase.page';
import { SellCoinbasePage } from './sell-coinbase/sell-coinbase.page';

/** Bitcoin of the real exchange. */

let services: LocalServices;
let device: TestDevice;
let coinbase: CoinbaseProvider;
/** What the user was told. */
let told: string[];
/**
 * One object serves all tests, so push, whose calls one of them looks at, is cleared before each
 * test.
 */
const stack = { leave: vi.fn(), popToRoot: vi.fn(), push: vi.fn() };

beforeAll(async () => {
  services = await LocalServices.start();
  // The real function is taken before the stub replaces it. The stub would otherwise call itself
  // without end.
  const { setTimeout } = globalThis;
  // Long waits are cut to a fiftieth so that retries fit into a test: 10000 ms become 200 ms,
  // while 7999 ms stay as they are.
  vi.stubGlobal('setTimeout', (work: () => void, time = 0, ...values: []) =>
    setTimeout(work, time < 8000 ? time : time / 50, ...values),
  );
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start();
  // A test that starts with messages of the one before would fail its exact comparisons.
  told = [];
  stack.push.mockClear();
  const popup = device.get(PopupProvider);
  // Each question is answered with yes, so that approve() goes straight on to the trade.
  vi.spyOn(popup, 'showConfirm').mockResolvedValue(true);
  // Alerts are noted and count as closed at once, because showError() waits for them before it
  // gives the button back.
  vi.spyOn(popup, 'showAlert').mockImplementation((_title, text) => {
    told.push(text!);
    return Promise.resolve();
  });
  // The finish modal adds its text to the same list as the alerts, so told shows both in the order
  // they came. Its closed promise is already resolved, which lets finish() go on to the activity.
  vi.spyOn(device.get(OverlayProvider), 'openModal').mockImplementation((_name, ...[params]) => {
    told.push((params as { finishText: string }).finishText);
    return { closed: Promise.resolve({}) } as never;
  });
  // This has to come before link(), which works with the coinbase variable that is set here.
  prepare();
  await link('ann@example.com');
});
afterEach(async () => {
  // Ends the failures that a test asked for. The services outlive the test, so the next one would
  // meet them too.
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

/**
 * Fetches the provider from the device and sets it up. It is called again after each restart,
 * because coinbase would otherwise still be the instance from before, and the test would not see
 * what the restarted app has loaded.
 */
function prepare(): void {
  device.get(AppProvider).servicesInfo = env.services;
  coinbase = device.get(CoinbaseProvider);
  coinbase.setCredentials();
}

/**
 * Logs in at the exchange and trades the code for a token. The state goes back along with the
 * code. Tests call it a second time, after a logout, to put another account in place of the first.
 */
async function link(email: string): Promise<void> {
  const { code, state } = await services.logIn(coinbase.getOauthCodeUrl(), email);
  await ask((cb) => coinbase.getToken(code, state, cb));
}

/** Ends when the trade can be approved. */
async function open<Page extends BuyCoinbasePage | SellCoinbasePage>(
  type: Type<Page>,
): Promise<Page> {
  // The coins have to be there before the page is entered, since that is when it looks for
  // wallets. Each call funds again, so a test that opens two pages has two such payments.
  await fundWallet(device, services, 'btc', 10_000_000);
  const params = { amount: 50, currency: 'USD', coin: 'btc' };
  const page = createPage(device, type, stack, params).instance;
  page.ionViewWillEnter();
  // Entering the page returns before its requests are done. Confirming compares prices with the
  // quote, so the tests may not go on without one.
  await vi.waitFor(() => expect(page.quote()).toBeDefined(), 10_000);
  return page;
}

/**
 * Compares the whole list: toMatchObject() wants arrays of equal length, so one argument means
 * exactly one entry and no argument means an empty list. The list is asked for once and then
 * polled. To wait for a later state, callers wrap this in a waitFor() of their own, which asks
 * anew each time.
 */
async function expectStored(...txs: Partial<CoinbaseTx>[]): Promise<void> {
  const holder: OperationHolder = {};
  coinbase.getPendingTransactions(holder);
  await vi.waitFor(() => {
    // Without this check, a list that has not arrived yet would pass for an empty one.
    expect(holder.data).toBeDefined();
    expect(Object.values(holder.data ?? {})).toMatchObject(txs);
  });
}

it('keeps a purchase that was placed, although the exchange fails for a while', async () => {
  const page = await open(BuyCoinbasePage);
  // Both outages end after two requests, so the purchase can be told as bought only if the app
  // asks again.
  await services.fail(
    { path: '/buys/', times: 2, status: 500 },
    { path: '/transactions/', times: 2, status: 500 },
  );
  await page.buyConfirm();
  expect(told).toEqual(['Bought']);
  await expectStored({ type: 'buy' });
});

it('goes on with a purchase, though the app ends right after it was placed', async () => {
  const page = await open(BuyCoinbasePage);
  // Read before the purchase, to check that the stored entry still names this address after the
  // restart.
  const toAddr = await device.get(WalletProvider).getAddress(page.wallet!, false);
  const look = vi.spyOn(coinbase.api, 'getBuyOrder');
  // Not awaited, because the restart is to cut it off. The first look at the order shows that the
  // exchange has accepted it.
  void page.buyConfirm();
  await vi.waitFor(() => expect(look).toHaveBeenCalled(), 10_000);
  await device.restart();
  prepare();
  await expectStored({ type: 'buy', details: { title: 'Bought Bitcoin' }, toAddr });
});

it('goes on with a purchase, though the app ends before the exchange answers', async () => {
  const page = await open(BuyCoinbasePage);
  const toAddr = await device.get(WalletProvider).getAddress(page.wallet!, false);
  const before = await services.fundsOf('btc', toAddr);
  // Taken before the spy is set and bound to its object. Taken later, it would be the mock, which
  // would call itself.
  const buy = coinbase.api.buyRequest.bind(coinbase.api);
  const placed = vi.fn();
  // Quotes are answered as usual. A request with commit does reach the exchange, but its answer
  // goes to placed, so the page never learns that it bought something.
  vi.spyOn(coinbase.api, 'buyRequest').mockImplementation((token, account, request, cb) =>
    buy(token, account, request, request.commit ? placed : cb),
  );
  void page.buyConfirm();
  await vi.waitFor(() => expect(placed).toHaveBeenCalled(), 10_000);
  await device.restart();
  prepare();
  await expectStored({ type: 'buy', details: { title: 'Bought Bitcoin' }, toAddr });
  // The coins reach the wallet with this block. The stored purchase is then expected to turn into
  // a send, and the funds at the address to have grown.
  await services.mine('btc');
  await vi.waitFor(() => expectStored({ type: 'send' }), 10_000);
  expect(await services.fundsOf('btc', toAddr)).toBeGreaterThan(before);
});

it('tells that a purchase was placed, if nothing more is heard of it', async () => {
  const page = await open(BuyCoinbasePage);
  // There is no limit of times here, so each look at the order fails. The purchase itself was
  // accepted, which is why the user is told that it is being worked on and not that it failed.
  await services.fail({ path: '/buys/', status: 500 });
  await page.buyConfirm();
  expect(told).toEqual([expect.stringContaining('still working on your purchase')]);
});

it('buys nothing into a wallet that can not be paid yet', async () => {
  const page = await open(BuyCoinbasePage);
  const { keyId, id } = page.wallet!;
  await device.get(PersistenceProvider).clearLastAddress(id);
  device.get(ProfileProvider).getWalletsFromGroup({ keyId })[0].needsBackup = true;
  // The spy is set after the page got its first quote. That it is never called means that the
  // wallet is checked even before the price is asked for again.
  const buy = vi.spyOn(coinbase.api, 'buyRequest');
  await page.buyConfirm();
  expect(told).toEqual(['Wallet needs backup']);
  expect(buy).not.toHaveBeenCalled();
});

it('warns of a second purchase if the answer to the first one got lost', async () => {
  const page = await open(BuyCoinbasePage);
  // Confirming asks for a fresh quote first and then commits, both at the same path. This rule
  // lets the quote through once, so that the failure listed after it hits the commit.
  const quote = { path: '/buys', times: 1 };
  const outage = { errors: [{ id: 'internal_server_error', message: 'Down' }] };
  for (const body of ['Bad gateway', outage]) {
    told = [];
    // With afterWork the exchange places the purchase and its answer is lost afterwards. Neither a
    // plain text nor a body with a server error may be taken for a refusal.
    await services.fail(quote, { path: '/buys', status: 502, body, afterWork: true });
    await page.buyConfirm();
    expect(told).toEqual([expect.stringContaining('may have placed your purchase')]);
  }

  const refusal = { errors: [{ id: 'validation_error', message: 'Too much for today' }] };
  await services.fail(quote, { path: '/buys', status: 400, body: refusal });
  await page.buyConfirm();
  // The first message is left from the last round of the loop, hence the slice.
  expect(told.slice(1)).toEqual(['Too much for today']);
  // Three purchases were tried. The two with a lost answer are kept, as they may exist, and the
  // refused one is not.
  await expectStored({ type: 'buy' }, { type: 'buy' });
});

it('sells what was sent, though the wallet service has not told that it was', async () => {
  const page = await open(SellCoinbasePage);
  // The broadcast is done but answered with a failure, and asking for the transaction fails too.
  // The wallet service thus never confirms what happened, and the sale has to go on all the same.
  await services.fail(
    { path: 'broadcast', status: 503, afterWork: true },
    { path: 'getTx', status: 503 },
  );
  await page.sellConfirm();
  expect(told).toEqual(['Funds sent to Coinbase Account']);
  await expectStored({ type: 'send', price_sensitivity: { value: 1, name: '1%' } });
});

it('sells what was sent, though the exchange shows it late and the app has ended', async () => {
  const page = await open(SellCoinbasePage);
  // An empty list hides the incoming coins, so the entry has to be kept from what the app itself
  // knows: it is pending and its description names the wallet.
  await services.fail({ path: '/transactions', body: { data: [] } });
  await page.sellConfirm();
  expect(told).toEqual(['Funds sent to Coinbase Account']);
  await device.restart();
  prepare();
  const description = expect.stringContaining('Wallet: ') as string;
  await expectStored({ type: 'send', status: 'pending', description });
  // From here on the exchange shows the transaction, and once it is mined the entry is expected to
  // become a sale.
  await services.fail();
  await services.mine('btc');
  await vi.waitFor(() => expectStored({ type: 'sell' }), 10_000);
});

it('lists one sale, though the first try to send its coins had to be taken back', async () => {
  const page = await open(SellCoinbasePage);
  // Signing fails, and so do looking at the proposal and removing it. The first try can therefore
  // neither go on nor be taken back for now.
  const paths = ['pushSignatures', 'getTx', 'removeTxProposal'];
  await services.fail(...paths.map((path) => ({ path, status: 503 })));
  await page.sellConfirm();
  await services.fail();
  // With the services back, the payment left over from the first try is settled before the second
  // one starts.
  await device.get(Payments).settle(page['purpose']());
  // The second try sends one unit less than the first, and still a single entry is expected.
  page['toSend']!.amount -= 1;
  await page.sellConfirm();
  expect(told.slice(1)).toEqual(['Funds sent to Coinbase Account']);
  await expectStored({ type: 'send' });
});

it.each<[string, (wallet: Wallet) => void | Promise<void>]>([
  [
    'was made days ago',
    (wallet) => {
      // Two days are 2 * 86,400,000 = 172,800,000 ms. Moving the time of the wallet service ahead
      // makes the sale look old without any waiting.
      const inTwoDays = Date.now() + 2 * 86_400_000;
      vi.spyOn(wallet, 'serviceTime').mockReturnValue(inTwoDays);
    },
  ],
  [
    'came from a wallet that is deleted',
    (wallet) => device.get(ProfileProvider).deleteWalletGroup(wallet.keyId, [wallet]),
  ],
])(
  'keeps a sale whose coins are on their way, though it %s and the next fails',
  async (_name, age) => {
    // The first call does nothing, so the payment is not noted as told, just as if the app had
    // ended before that.
    vi.spyOn(device.get(Payments), 'noteTold').mockResolvedValueOnce();
    const hidden = { path: '/transactions', body: { data: [] } };
    await services.fail(hidden);
    const page = await open(SellCoinbasePage);
    const wallet = page.wallet!;
    await page.sellConfirm();
    // The id is taken before the sale is aged, and at the end the list has to hold this entry
    // alone: the failed second sale may neither push it out nor stay beside it.
    const { id } = page['sale']!.order;
    await age(wallet);
    const next = await open(SellCoinbasePage);
    await services.fail(hidden, { path: 'broadcast', status: 500 });
    await next.sellConfirm();
    expect(told).toEqual(['Funds sent to Coinbase Account', expect.any(String)]);
    await expectStored({ id });
  },
);

it('sells by what was chosen last, though an earlier try waits for its way', async () => {
  const page = await open(SellCoinbasePage);
  const paths = ['pushSignatures', 'getTx', 'removeTxProposal'];
  await services.fail(...paths.map((path) => ({ path, status: 503 })));
  await page.sellConfirm();
  await services.fail();
  const chosen = { value: 5, name: '5%' };
  // Set between the two tries. The single entry has to carry the 5% of the second try and not what
  // was chosen for the first.
  page.selectedPriceSensitivity.set(chosen);
  await page.sellConfirm();
  expect(told.slice(1)).toEqual(['Funds sent to Coinbase Account']);
  await expectStored({ price_sensitivity: chosen });
});

it('sells nothing twice if the app ended before it told of the sale', async () => {
  // The sale is made but not noted as told, so the next page meets a payment that the user may not
  // know of.
  vi.spyOn(device.get(Payments), 'noteTold').mockResolvedValueOnce();
  await (await open(SellCoinbasePage)).sellConfirm();
  await services.mine('btc');
  await vi.waitFor(() => expectStored({ type: 'sell' }), 10_000);
  const page = await open(SellCoinbasePage);
  const status = () => device.get(WalletProvider).fetchStatus(page.wallet!, { force: true });
  // The balance is fetched before and after the second confirmation. Equal totals show that no
  // coins left the wallet again.
  const { balance } = await status();
  await page.sellConfirm();
  expect((await status()).balance.totalAmount).toBe(balance.totalAmount);
  expect(told).toEqual(['Funds sent to Coinbase Account', 'Already Paid']);
  await expectStored({ type: 'sell' });
});

it('sends nothing to an account that is no longer linked', async () => {
  const page = await open(SellCoinbasePage);
  // The page stays open throughout, so what it loaded belongs to ann while the link is bob's.
  await ask((cb) => coinbase.logout(cb));
  await link('bob@example.com');
  await page.sellConfirm();
  expect(told).toEqual([expect.stringContaining('account has changed')]);
});

it('sells from the account that is linked now, whatever became of a sale from another', async () => {
  const page = await open(SellCoinbasePage);
  // The coins leave, but neither the exchange nor the wallet service tells of them. The first sale
  // thus ends in doubt, with ann as its account.
  await services.fail(
    { path: '/transactions', body: { data: [] } },
    { path: 'broadcast', status: 503, afterWork: true },
    { path: 'getTx', status: 503 },
  );
  await page.sellConfirm();
  expect(told).toEqual([expect.stringContaining('may have been sent')]);
  await services.fail();
  page.ionViewWillLeave();
  await ask((cb) => coinbase.logout(cb));
  await link('bob@example.com');
  await services.mine('btc');
  await device.get(WalletProvider).fetchStatus(page.wallet!, { force: true });

  // The page still has the quote from before. Waiting for a defined quote would end at once, so
  // the test waits for a different object.
  const earlier = page.quote();
  page.ionViewWillEnter();
  await vi.waitFor(() => expect(page.quote()).not.toBe(earlier), 10_000);
  await page.sellConfirm();
  expect(told.slice(1)).toEqual(['Funds sent to Coinbase Account']);
  await expectStored({ type: 'send' });
});

it('buys nothing that can not be kept, and keeps no purchase for the next account', async () => {
  const page = await open(BuyCoinbasePage);
  const write = vi.spyOn(device.get(PersistenceProvider), 'setCoinbaseTxs');
  write.mockRejectedValueOnce(new Error('Disk full'));
  const buy = vi.spyOn(coinbase.api, 'buyRequest');
  await page.buyConfirm();
  // Quotes may have been asked for, so only requests with commit are counted. The purchase has to
  // be written down before it is placed, and a failed write has to stop it.
  expect(buy.mock.calls.filter(([, , { commit }]) => commit)).toEqual([]);

  // Holds back the answer about the order until the returned function is called, which leaves time
  // to change the account in the middle of the purchase.
  const letOrderCome = services.hold('/buys/');
  const look = vi.spyOn(coinbase.api, 'getBuyOrder');
  // Not awaited here, as it can not end before letOrderCome() is called.
  const purchase = page.buyConfirm();
  await vi.waitFor(() => expect(look).toHaveBeenCalled(), 10_000);
  await ask((cb) => coinbase.logout(cb));
  await link('bob@example.com');
  letOrderCome();
  await purchase;
  const stays = expect.stringContaining('will stay in your Coinbase account') as string;
  expect(told).toEqual(['Disk full', stays]);
  // No argument means an empty list: bob must not find ann's purchase among his.
  await expectStored();
});

it.each([BuyCoinbasePage, SellCoinbasePage])(
  'asks again if the price has got worse: %o',
  async (type) => {
    const page = await open<BuyCoinbasePage | SellCoinbasePage>(type);
    const { amount, total } = page.quote()!;
    // Shows the user a price that is a tenth too low. If 50 is true and 45 is shown, up to 45.45
    // would pass, so the real price is refused.
    const cheaper = (money: Money) => ({ ...money, amount: String(Number(money.amount) * 0.9) });
    page.quote.update((quote) => ({ ...quote!, amount: cheaper(amount), total: cheaper(total) }));
    await page.confirm();
    // The splice empties the list as it reads it, so the message of the second confirmation can be
    // counted from zero.
    expect(told.splice(0)).toEqual([expect.stringContaining('The price has changed')]);
    expect(page.quote()).toMatchObject({ amount, total });
    // The true quote is now the one shown, so the same price passes.
    await page.confirm();
    expect(told).toHaveLength(1);
    expect(told[0]).toMatch(/^(Bought|Funds sent)/);
  },
);

it('goes on with the activity once the user comes back from another tab', async () => {
  const page = await open(SellCoinbasePage);
  const sale = page.sellConfirm();
  // The page is left while the sale runs. It has to end with its message but must not open another
  // page over the tab the user is looking at.
  page.ionViewWillLeave();
  await sale;
  expect(told).toEqual(['Funds sent to Coinbase Account']);
  expect(stack.push).not.toHaveBeenCalled();
  page.ionViewWillEnter();
  // Polled, because the page first goes back to the root and pushes after that.
  await vi.waitFor(() => expect(stack.push.mock.calls[0]?.[0]).toBe('CoinbasePage'));
});

it('can be confirmed only once the fees of the chosen payment method are shown', async () => {
  const page = await open(BuyCoinbasePage);
  expect(page.isQuoted()).toBe(true);
  const chosen = page.selectedPaymentMethodId();
  const other = page.paymentMethods().find(({ id }) => id !== chosen)!;
  // Kept as a promise, to look at the page between the choice and the new quote. The chosen id
  // changes at once, so the old fees stop counting at once.
  const choice = page.choosePaymentMethod(other.id);
  expect(page.isQuoted()).toBe(false);
  await choice;
  expect(page.isQuoted()).toBe(true);
});

it('keeps the chosen wallet while the user looks at another tab', async () => {
  const page = await open(BuyCoinbasePage);
  const wallet = await device.createWallet({ coin: 'btc' });
  page.onWalletSelect(wallet);
  page.ionViewWillLeave();
  page.ionViewWillEnter();
  // Entering looks for the wallets anew and picks the chosen one by its id, although it is not the
  // first in the list.
  expect(page.wallet).toBe(wallet);
});

it('lists no sale if the app ends while it asks for the password', async () => {
  const page = await open(SellCoinbasePage);
  device.user.password = 'secret';
  await device.get(KeyProvider).encrypt(page.wallet!.keyId);
  // The prompt never gets an answer, so the restart happens while the sale still waits for the
  // password. Nothing has been signed by then, so nothing may be listed.
  const prompt = vi.spyOn(device.user, 'showPrompt').mockReturnValue(new Promise(() => undefined));
  void page.sellConfirm();
  await vi.waitFor(() => expect(prompt).toHaveBeenCalled(), 10_000);
  await device.restart();
  prepare();
  await expectStored();
});

it('takes no coins for those of a sale that arrive while the password is typed', async () => {
  const page = await open(SellCoinbasePage);
  device.user.password = 'secret';
  await device.get(KeyProvider).encrypt(page.wallet!.keyId);
  // While the password is asked for, a payment from elsewhere brings the same amount to the same
  // deposit address, which makes it look just like the coins of the sale.
  vi.spyOn(device.user, 'showPrompt').mockImplementation(async () => {
    await services.fund('btc', page['deposit']!.address, page['toSend']!.amount);
    return 'secret';
  });
  const paths = ['pushSignatures', 'getTx', 'removeTxProposal'];
  await services.fail(...paths.map((path) => ({ path, status: 503 })));
  await page.sellConfirm();
  expect(told).toEqual([expect.stringContaining('may exist')]);
  // The entry is still an order, which shows that the foreign payment was not taken for the
  // transaction of this sale.
  await expectStored({ isOrder: true });
});

it('says that nothing was sent to who gives no password', async () => {
  const page = await open(SellCoinbasePage);
  device.user.password = 'secret';
  await device.get(KeyProvider).encrypt(page.wallet!.keyId);
  // Changed after the key was encrypted, so that encrypting works and the question during the sale
  // does not.
  device.user.password = '';
  await page.sellConfirm();
  // This is the text that explain() gives for a cancelled action, so the user reads no error about
  // it.
  expect(told).toEqual(['Nothing was sent.']);
  await expectStored();
});
