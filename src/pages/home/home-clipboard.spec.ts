/*
 * Runs `HomeClipboard` against stubs for the clipboard, the parser and the invoices. A test puts a
 * text on the clipboard through `check` and then reads the signals that the card shows. Payment
 * requests stay open until the test answers them, so answers can arrive in another order than the
 * requests.
 */
import { TestBed } from '@angular/core/testing';
import { Platform } from '@ionic/angular';
import { AppProvider } from '../../providers/app/app.provider';
import { ClipboardProvider } from '../../providers/clipboard/clipboard.provider';
import { IncomingDataProvider } from '../../providers/incoming-data/incoming-data.provider';
import { type Invoice, InvoiceProvider } from '../../providers/invoice/invoice.provider';
import { TwcProvider } from '../../providers/twc/twc.provider';
import { HomeClipboard } from './home-clipboard';

let text: string;
/** Answers to the requests so far. */
let answers: ((answer: unknown) => void)[];
let home: HomeClipboard;
/**
 * Reads `text` at the time of the call, so a test changes the clipboard by assigning the variable.
 */
const getData = vi.fn(() => Promise.resolve(text));
const getQuenroInvoice = vi.fn<(id: string) => Promise<Partial<Invoice>>>();

// Just `Date` is faked. `check` waits for the pause before the card slides, and would hang if
// timeouts stood still as well.
beforeEach(async () => {
  // A full second: the countdown shows whole ones.
  vi.useFakeTimers({ toFake: ['Date'], now: 1_800_000_000_000 });
  answers = [];
  getData.mockClear();
  // The first word of the text serves as its type: "PayPro a" is of type "PayPro". An empty text
  // comes back as it is, which counts as nothing found.
  const parseData = (data: string) => data && { data, type: data.split(' ')[0], title: '' };
  // Keeps the request open and stores its resolver, so `answers[1]` settles the second request.
  const getPayProDetails = () => new Promise((resolve) => answers.push(resolve));
  const incomingData = { parseData, getPayProDetails, getCoinFromUri: () => 'btc' };
  const invoices = { getQuenroInvoice: getQuenroInvoice.mockReset(), idOfLink: () => 'id' };
  TestBed.configureTestingModule({
    providers: [
      HomeClipboard,
      { provide: ClipboardProvider, useValue: { getData } },
      { provide: IncomingDataProvider, useValue: incomingData },
      { provide: InvoiceProvider, useValue: invoices },
    ],
  });
  await TestBed.inject(TwcProvider).load();
  home = TestBed.inject(HomeClipboard);
});

afterEach(() => vi.useRealTimers());

async function check(copied: string): Promise<void> {
  text = copied;
  await home.checkClipboard();
}

it('shows no request with the details of another', async () => {
  const request = { amount: 1, payProUrl: 'https://shop.example:8000/pay', verified: true };
  await check('PayPro a');
  await check('PayPro b');
  // The later request is answered first. Its 90,000 ms until expiry show as 01:30.
  answers[1]({ ...request, amount: 2, expires: Date.now() + 90_000 });
  await vi.waitFor(() => expect(home.remainingTimeStr()).toMatch(/01:30/));
  // This answer belongs to "PayPro a", but "PayPro b" is the current text by now, so it must be
  // dropped.
  answers[0](request);
  await Promise.resolve();
  const details = { amount: 2, coin: 'btc', host: 'shop.example:8000', verified: true };
  expect(home.payProDetailsData()).toEqual(details);

  // The same text is requested again as the third request, and the known details stay while it is
  // open.
  await check('PayPro b');
  expect(home.payProDetailsData()).toEqual(details);
  await check('PayPro c');
  expect(home.payProDetailsData()).toBeUndefined();
  // Index 3, as the repeated "PayPro b" took index 2. An empty answer becomes an error on the
  // card.
  answers[3](undefined);
  await vi.waitFor(() =>
    expect(home.payProDetailsData()).toEqual({ error: 'No wallets available' }),
  );
});

it('looks when the app comes back, but not from beneath the lock screen', async () => {
  const app = TestBed.inject(AppProvider);
  TestBed.inject(Platform).resume.next();
  // Nobody has seen the page yet.
  expect(getData).not.toHaveBeenCalled();
  // The first look subscribes to `resume`, and the empty text leaves no card behind.
  await check('');
  text = 'JoinWallet';
  for (const locked of [true, false]) {
    app.isLockModalOpen = locked;
    TestBed.inject(Platform).resume.next();
    // A real timeout lets the clipboard read that `resume` started finish first.
    await new Promise((resolve) => setTimeout(resolve));
    expect(!home.validDataFromClipboard()).toBe(locked);
  }
});

it('ignores what is copied for many reasons', async () => {
  // Puts a card there first, so that the loop shows it going away.
  await check('JoinWallet');
  expect(home.validDataFromClipboard()).toBeDefined();
  for (const copied of [
    'BitcoinAddress',
    'BitcoinCashAddress',
    'EthereumAddress',
    'PlainUrl',
    '',
  ]) {
    await check(copied);
    expect(home.validDataFromClipboard()).toBeUndefined();
  }
});

// The rows follow the choice of price. Without a chosen coin, USD is no known coin and stays fiat,
// while 0.5 BTC becomes 50,000,000 units. A chosen ETH takes its total of 7. XYZ has a total of 8
// but is no known coin, so the shop's 5 EUR are shown.
it.each([
  [
    { currency: 'USD', price: 5 },
    { amount: 5, coin: 'USD', isFiat: true },
  ],
  [
    { currency: 'BTC', price: 0.5 },
    { amount: 50_000_000, coin: 'btc' },
  ],
  [
    { currency: 'USD', buyerProvidedInfo: { selectedTransactionCurrency: 'ETH' } },
    { amount: 7, coin: 'eth' },
  ],
  [
    { currency: 'EUR', price: 5, buyerProvidedInfo: { selectedTransactionCurrency: 'XYZ' } },
    { amount: 5, coin: 'EUR', isFiat: true },
  ],
])('shows the price of the invoice %j', async (invoice, price) => {
  getQuenroInvoice.mockResolvedValue({ paymentTotals: { ETH: 7, XYZ: 8 }, ...invoice });
  await check('InvoiceUri');
  expect(home.payProDetailsData()).toEqual({ ...price, host: 'Quenro', verified: true });
});
