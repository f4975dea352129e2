import type { Wallet } from '../../../../models/wallet';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import { EventsProvider } from '../../../../providers/events/events.provider';
import type { Invoice } from '../../../../providers/invoice/invoice.provider';
import { NavigationProvider } from '../../../../providers/navigation/navigation.provider';
import { OverlayProvider } from '../../../../providers/overlay/overlay.provider';
import { Payments } from '../../../../providers/payments/payments.provider';
import { WalletProvider } from '../../../../providers/wallet/wallet.provider';
import { createPage } from '../../../../testing/create-page';
import { TestDevice } from '../../../../testing/device';
import { type Funds, fundWallet, holdingsOf } from '../../../../testing/funds';
import { LocalServices } from '../../../../testing/local-services';
import { InvoicePayment } from '../../../payment/invoice-payment';
import { ConfirmInvoicePage } from './confirm-invoice.page';

/** Invoices of a real shop, paid at the real wallet service, with all but the screen. */

let services: LocalServices;
let device: TestDevice;
/** What sheets and the finish screen told. */
let told: unknown[];
/**
 * Shared by the tests, so its calls are cleared before each one.
 */
const root = { setRoot: vi.fn() };

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start();
  told = [];
  root.setRoot.mockReset();
  vi.spyOn(device.get(ActionSheetProvider), 'createInfoSheet').mockImplementation(
    (type, ...[params]) => {
      // A sheet may come without parameters; spreading undefined then gives an empty object. The
      // record takes the message, else the error, else the type of the sheet.
      const { msg, error } = { ...params } as Record<string, string>;
      told.push(msg ?? error ?? type);
      // Calls back at once and without an argument, so code that waits for the sheet to close goes
      // on, and nothing counts as confirmed.
      return { present: vi.fn(), onDidDismiss: (end: () => void) => end() } as never;
    },
  );
  vi.spyOn(device.get(OverlayProvider), 'openModal').mockImplementation((name) => {
    told.push(name);
    return { opened: Promise.resolve() } as never;
  });
  device.get(NavigationProvider).root = root as never;
});
afterEach(async () => {
  // Without arguments this ends the faults a test has set, so that they don't reach the next one.
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

const fund = (...funds: Funds) => fundWallet(device, services, ...funds);
const holdings = (wallet: Wallet) => holdingsOf(device, services, wallet);

function statusOf(wallet: Wallet) {
  // Forced, so that the state comes from the service and not from what the wallet has cached.
  return device.get(WalletProvider).fetchStatus(wallet, { force: true });
}

/**
 * Calls the lifecycle hooks by hand and in their usual order, as there is no navigation here to do
 * it. The page counts as being on top throughout.
 */
function open(invoiceData: Invoice): ConfirmInvoicePage {
  const stack = { isOnTop: () => Promise.resolve(true) };
  const params = { invoiceData, invoiceId: invoiceData.id };
  const page = createPage(device, ConfirmInvoicePage, stack, params).instance;
  page.ngOnInit();
  page.ionViewWillEnter();
  return page;
}

// The funds are strings because the last digit of 2000000000000000001 is lost in a JavaScript
// number, which is exact only up to about 9 * 10^15. For the same reason the balances are compared
// as BigInt.
it.each([
  ['btc', '9000007'],
  ['bch', '900000007'],
  ['eth', '2000000000000000001'],
] as const)('pays in %s what it shows, once', async (coin, funds) => {
  const wallet = await fund(coin, funds);
  wallet.cachedStatus = {}; // As right after the start
  const url = await services.createInvoice(50);
  const page = open(await services.readInvoice(url));
  // Read before the payment, so the balance is later compared with the amount that was on show.
  const amount = page.coinAmountSat()!;
  // A precision of 0 allows a difference of less than 0.5.
  expect(page.totalAmount()).toBeCloseTo(50 + 2 * page.invoiceFee(), 0);

  // Two confirmations at once and a third after success. One finish screen and one deduction from
  // the balance show that only one of them paid.
  await Promise.all([page.buyConfirm(), page.buyConfirm()]);
  await page.buyConfirm();
  expect(told).toEqual(['FinishModalPage']);
  expect(await services.isPaid(url)).toBe(true);
  const spent = BigInt(amount) + BigInt(page.networkFeeSat());
  expect(await holdings(wallet)).toBe(BigInt(funds) - spent);
});

it('offers the wallets that can pay, in the coin that the payer has chosen, if any', async () => {
  const invoice = await services.readInvoice(await services.createInvoice(50));
  const { BTC, ETH } = invoice.paymentTotals;
  open(invoice);
  // No wallet exists yet. The message comes some time after the page has opened, so it is waited
  // for.
  await vi.waitFor(() => expect(told).toEqual(['No Wallets Available']));

  const eth = await fund('eth', String(ETH! * 2));
  // Holds exactly the total, which is not enough: the page opened next picks the ETH wallet. With
  // one unit more, the later BTC wallet is offered as well.
  await fund('btc', BTC!);
  await device.createWallet({ coin: 'nvx' });
  expect(open(invoice).wallet).toBe(eth);
  const btc = await fund('btc', BTC! + 1);
  // BTC stands first although that wallet was created last. Neither the BTC wallet with the bare
  // total nor the nvx wallet is in the list.
  expect(open(invoice).wallets).toEqual([btc, eth]);
  const buyerProvidedInfo = { selectedTransactionCurrency: 'ETH' };
  // The choice is put on a copy, so the invoice itself still has none.
  expect(open({ ...invoice, buyerProvidedInfo }).wallets).toEqual([eth]);
  expect(told).toHaveLength(1);

  // Changes the invoice itself, so this has to come after all the checks that need it payable.
  invoice.supportedTransactionCurrencies = { BTC: { enabled: false } };
  expect(open(invoice).totalAmountStr()).toBeUndefined();
  expect(told[1]).toBe('Purchases with this cryptocurrency are not enabled');
  await vi.waitFor(() =>
    expect(root.setRoot).toHaveBeenCalledWith('TabsPage', { selectedTabIndex: 1 }),
  );
});

it('keeps the chosen wallet and the memo while the user looks at another tab', async () => {
  const invoice = await services.readInvoice(await services.createInvoice(50));
  await fund('btc', 9_000_000);
  // Two wallets could pay, and the second is picked by hand, so a page that chose anew on entering
  // could be noticed.
  const second = await fund('btc', 9_000_000);
  const page = open(invoice);
  page.onWalletSelect(second);
  page.message.set('Lunch');
  page.ionViewWillLeave();
  // The second entry; open has already made the first.
  page.ionViewWillEnter();
  expect(page.wallet).toBe(second);
  expect(page.message()).toBe('Lunch');
});

it('keeps the money if it can not pay, and tells why', async () => {
  const wallet = await fund('btc', 9_000_000);
  const url = await services.createInvoice(50);
  const invoice = await services.readInvoice(url);
  const late = await services.readInvoice(await services.createInvoice(50, { lifetime: -1 }));
  // The page is told one unit less than the shop asks, which must stop the payment even though the
  // difference is tiny.
  const cheap = { ...invoice, paymentTotals: { BTC: invoice.paymentTotals['BTC']! - 1 } };
  const broken = { ...invoice, paymentCodes: {} };
  // Each case holds the invoice, the fault and the expected text. In the first three the trouble
  // lies in the invoice data, so the fault is empty; in the last two a request is answered with
  // 503.
  const cases: [Invoice, object, string][] = [
    [late, {}, 'This invoice is no longer accepting payments'],
    [cheap, {}, 'The amount has changed. Please open the invoice again.'],
    [broken, {}, 'Invalid URL'],
    [invoice, { path: invoice.id, status: 503 }, 'The merchant refused the request'],
    [
      invoice,
      { path: 'createTxProposal', status: 503 },
      'The service has a problem at the moment. Please try again later.',
    ],
  ];
  for (const [data, fault, text] of cases) {
    await services.fail(fault);
    const page = open(data);
    await page.buyConfirm();
    // splice empties the record while reading it, so each round sees just its own message. A
    // second message in a round would fail the test.
    expect(told.splice(0)).toEqual([text]);
    expect(page.wallet).toBeUndefined();
  }
  await services.fail();

  // The time runs out while the payment is prepared.
  const page = open({ ...invoice, expirationTime: Date.now() - 1000 });
  await page.buyConfirm();
  expect(told.splice(0)).toEqual(['This invoice payment request has expired.']);
  expect(await holdings(wallet)).toBe(9_000_000n);
  expect(await services.isPaid(url)).toBe(false);
});

it('pays no invoice that expires while the password is typed', async () => {
  // Makes the confirmation ask for a password, which gives the test a moment between the tap and
  // the signing.
  device.user.password = 'secret';
  const wallet = await fund('btc', 9_000_000);
  const page = open(await services.readInvoice(await services.createInvoice(50)));
  vi.spyOn(device.user, 'showPrompt').mockImplementation(() => {
    // Moves the countdown to a time that has passed, just before the right password is returned.
    // The page therefore has to look at the time again after the prompt.
    page['countDown'].paymentTimeControl(Date.now() - 1000);
    return Promise.resolve('secret');
  });
  await page.buyConfirm();
  expect(told).toEqual(['This invoice payment request has expired.']);
  expect(await holdings(wallet)).toBe(9_000_000n);
});

const ONLY_PAID = {
  finishText: 'Already Paid',
  finishComment: 'This invoice is paid. Your wallet shows whether the payment came from it.',
};

// The second value tells who pays: true if another wallet does while the password is typed, false
// if the page's own payment goes through but its answer is an error. The third holds the texts for
// the finish screen.
it.each([
  ['somebody else pays it meanwhile', true, ONLY_PAID],
  ['the answer to the payment gets lost', false, {}],
])(
  'claims to have paid an invoice only if it has, though %s',
  async (_name, isElsewhere, texts) => {
    const other = await fund('btc', 9_000_000);
    device.user.password = 'secret';
    const wallet = await fund('btc', 9_000_000);
    const url = await services.createInvoice(50);
    const invoice = await services.readInvoice(url);
    const page = open(invoice);
    // Both wallets could pay, so the page is told which one to use.
    page.onWalletSelect(wallet);
    vi.spyOn(device.user, 'showPrompt').mockImplementation(async () => {
      if (isElsewhere) await payBy(other, invoice);
      else await services.fail({ path: '/i/', status: 500, afterWork: true });
      return 'secret';
    });
    await page.buyConfirm();
    expect(await services.isPaid(url)).toBe(true);
    const spent = BigInt(page.coinAmountSat()! + page.networkFeeSat());
    // If the other wallet paid, this one keeps its 9,000,000. If only the answer was lost, it has
    // paid the amount and the fee exactly once.
    expect(await holdings(wallet)).toBe(9_000_000n - (isElsewhere ? 0n : spent));
    // The method is spied on already, so this gives back the same mock with its earlier calls. The
    // second argument of the last call holds the texts.
    const openModal = vi.spyOn(device.get(OverlayProvider), 'openModal');
    expect(openModal.mock.lastCall![1]).toEqual(texts);
  },
);

/** As on another device, whose payments this one knows nothing of. */
async function payBy(wallet: Wallet, invoice: Invoice): Promise<void> {
  const payment = device.get(InvoicePayment);
  // Takes the same steps as a payment but not through the page: ask for the request, build the
  // transaction, then publish and sign it. Each step needs the result of the one before.
  const request = await payment.fetchRequest(wallet, invoice);
  const txp = await payment.createTx(wallet, request!, { message: '', bchPrefix: true });
  await device.get(Payments).publishAndSign(wallet, txp);
}

it('opens the wallet that may have paid an invoice, whichever is chosen now', async () => {
  const [other, first, second] = [
    await fund('btc', 9_000_000),
    await fund('btc', 9_000_000),
    await fund('btc', 9_000_000),
  ];
  const invoice = await services.readInvoice(await services.createInvoice(50));
  const page = open(invoice);
  page.onWalletSelect(first);
  // The signatures fail to go out, and the invoice can't be asked about either, so the page can't
  // tell whether it was paid.
  await services.fail(...['pushSignatures', '/inv'].map((path) => ({ path, status: 503 })));
  await page.buyConfirm();
  await services.fail();
  // The invoice gets paid by a third wallet, so the next confirmation finds it paid while the
  // first wallet's try is still open.
  await payBy(other, invoice);

  const opened = vi.fn();
  device.get(EventsProvider).subscribe('OpenWallet', opened);
  // Another wallet is chosen now, yet the event must name the first, as that is the one whose
  // payment was in doubt.
  page.onWalletSelect(second);
  await page.buyConfirm();
  expect(told).toEqual([expect.stringContaining('may exist'), 'FinishModalPage']);
  expect(opened).toHaveBeenCalledWith(first);
});

it('goes on with an earlier try only if that pays what is shown', async () => {
  // Two coins, so the first try can hold one and the other is left for a new payment. The next
  // test has a single coin.
  const wallet = await fund('btc', 4_000_000, 4_000_000);
  const url = await services.createInvoice(50);
  const invoice = await services.readInvoice(url);
  // With all three failing, the first try can be neither finished, looked up nor removed, and so
  // it stays behind.
  const paths = ['pushSignatures', 'getTx', 'removeTxProposal'];
  await services.fail(...paths.map((path) => ({ path, status: 503 })));
  await open(invoice).buyConfirm();
  await services.fail();
  // Reads the wallet again, so that the try left behind is known before the page opens a second
  // time.
  await statusOf(wallet);

  // One unit less than before, so the earlier try no longer matches what is shown and must not be
  // completed.
  const page = open({ ...invoice, paymentTotals: { BTC: invoice.paymentTotals['BTC']! - 1 } });
  await page.buyConfirm();
  // The first message belongs to the failed try and is skipped.
  expect(told.slice(1)).toEqual(['The amount has changed. Please open the invoice again.']);
  expect(await holdings(wallet)).toBe(8_000_000n);
  // The earlier try must be gone as well, or it would go on holding its coin.
  expect(wallet.pendingTxps).toEqual([]);
});

it('goes on with the earlier try of a wallet whose only coin that holds', async () => {
  const wallet = await fund('btc', 4_000_000);
  const url = await services.createInvoice(50);
  const invoice = await services.readInvoice(url);
  const paths = ['pushSignatures', 'getTx', 'removeTxProposal'];
  await services.fail(...paths.map((path) => ({ path, status: 503 })));
  await open(invoice).buyConfirm();
  await services.fail();
  await statusOf(wallet);

  const page = open(invoice);
  // The earlier try holds the wallet's whole 4,000,000, yet the wallet has to be offered. It is
  // chosen some time after the page opens, so the test waits.
  await vi.waitFor(() => expect(page.wallet).toBe(wallet));
  await page.buyConfirm();
  expect(told.slice(1)).toEqual(['FinishModalPage']);
  expect(await services.isPaid(url)).toBe(true);
});

// Each row gives the number of inputs, the size of each and the price. Every input makes a
// transaction longer, so 20 of 10,000 cost a higher fee than one of 200,000 would.
it.each([
  [20, 10_000, 100],
  // Little of the total, but many times what was shown
  [30, 50_000, 1000],
])('shows the fee of %d inputs of %d before it pays %d USD', async (count, size, price) => {
  const funds = BigInt(count * size);
  const wallet = await fund('btc', ...Array<number>(count).fill(size));
  const url = await services.createInvoice(price);
  const page = open(await services.readInvoice(url));
  // The first confirmation must stop at the higher fee and pay nothing; the balance below is still
  // whole.
  await page.buyConfirm();
  expect(told).toEqual(['The miner fee has risen. Please check the payment and try again.']);
  // Read after the refusal, so it is the raised fee. The second confirmation may take that and no
  // more.
  const fee = page.networkFeeSat();
  expect(await holdings(wallet)).toBe(funds);
  await page.buyConfirm();
  expect(await holdings(wallet)).toBe(funds - BigInt(page.coinAmountSat()! + fee));
});

it('expects a higher fee where several have to sign', async () => {
  const wallet = await fund('btc', 4_000_000);
  const page = open(await services.readInvoice(await services.createInvoice(50)));
  const fee = page.networkFeeSat();
  // Only the credentials are changed, to three signatures out of five keys. That is enough for the
  // estimate, as nothing is paid here.
  Object.assign(wallet.credentials, { m: 3, n: 5 });
  // Selecting the wallet again makes the page work out the fee for the new credentials.
  page.onWalletSelect(wallet);
  // 516 bytes in place of 226
  expect(page.networkFeeSat() / fee).toBeCloseTo(516 / 226, 1);
});
