/*
 * Hands texts, as a scanner, a link or an input may deliver them, to the provider and checks where
 * each one leads. Pages and errors are recorded from events, menus and info sheets from a stubbed
 * action sheet, all in the shared `led`. `coins` and `keyIds` decide which wallets the stubbed
 * profile gives; they are read at each call, so a test may change them late. Payment requests run
 * against a replaced `fetch`, whose answers must be queued in the order in which they are asked
 * for.
 */
import { TestBed } from '@angular/core/testing';
import type { CoinCode } from 'wallet-client';
import type { MenuRequest } from '../../components/incoming-data-menu/incoming-data-menu.component';
import type { Wallet } from '../../models/wallet';
import { ActionSheetProvider, MenuResult } from '../action-sheet/action-sheet.provider';
import { AppInfo, AppProvider } from '../app/app.provider';
import { EmailNotificationsProvider } from '../email-notifications/email-notifications.provider';
import { EventsProvider } from '../events/events.provider';
import { ExternalLinkProvider } from '../external-link/external-link.provider';
import { OnGoingProcessProvider } from '../on-going-process/on-going-process.provider';
import { ProfileProvider } from '../profile/profile.provider';
import type { WalletFilter } from '../profile/wallet-filter';
import { TwcProvider } from '../twc/twc.provider';
import { IncomingDataProvider, RedirParams } from './incoming-data.provider';

/**
 * Valid for btc and for nvx alike: the scheme of a link or the coin of the open wallet decides
 * which one is meant.
 */
const BTC = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';
/**
 * Stands without its prefix; the cases put `bitcoincash:` before it where they need it.
 */
const BCH = 'qqyx49mu0kkn9ftfj6hje6g2wfer34yfnq5tahq3q6';
/** The Bitcoin Cash address of the key behind `BTC`. */
const BCH_OF_BTC = 'bitcoincash:qrvcdmgpk73zyfd8pmdl9wnuld36zh9n4gms8s0u59';
const SEGWIT = 'bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4';
const ETH = '0x9858EfFD232B4033E47d90003D41EC34EcaEda94';
const KEY = 'L4rK1yDtCWekvXuE6oXD9jCYfFNV2cWRpVuPLBcCU2z8TrisoyY1';
/**
 * 75 characters. Cut to 69, it is no longer taken for an invitation.
 */
const JOIN_CODE = 'Ab3'.repeat(25);
const INVOICE = 'http://localhost:3234/i/aBc1';

/**
 * From this page a plain address opens a menu, where without it the same address leads to the
 * amount page. Even an unknown text gets a menu then, instead of being refused.
 */
const SCAN: RedirParams = { activePage: 'ScanPage' };

/** Where a text has led to: a page with its params, a menu, or an error. */
let led: unknown[];
/**
 * The dismiss callback of the last menu. Calling it plays the user's choice, and it may be called
 * again without opening another menu.
 */
let closeMenu: (choice?: MenuResult) => void;
/**
 * One wallet for each entry, given when no coin is asked for. A repeated id means two wallets of
 * the same key.
 */
let keyIds: string[];
/** The user has wallets of these. */
let coins: CoinCode[];
const openLink = vi.fn();
const setBusy = vi.fn<OnGoingProcessProvider['set']>();

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  led = [];
  keyIds = [];
  coins = ['btc', 'bch', 'eth'];
  // A menu is recorded as its bare request, a page as a pair of name and params, and an info sheet
  // as a pair of type and message, so a single comparison also tells which of them opened.
  const createIncomingDataMenu = ({ data }: { data: MenuRequest }) => {
    led.push(data);
    return { present: vi.fn(), onDidDismiss: (callback: never) => (closeMenu = callback) };
  };
  const createInfoSheet = (type: string, { msg }: { msg: string }) => {
    led.push([type, msg]);
    return { present: vi.fn(), onDidDismiss: vi.fn() };
  };
  // Asked for a coin, it gives a wallet only if `coins` has that coin, and the coin code then
  // stands in as the key id. Asked without one, it gives the wallets of `keyIds`.
  const getWallets = ({ coin }: WalletFilter) =>
    (coin ? coins.filter((owned) => owned === coin) : keyIds).map(
      (keyId) => ({ credentials: { keyId } }) as Wallet,
    );
  TestBed.configureTestingModule({
    providers: [
      { provide: ActionSheetProvider, useValue: { createIncomingDataMenu, createInfoSheet } },
      { provide: EmailNotificationsProvider, useValue: {} },
      { provide: ExternalLinkProvider, useValue: { open: openLink.mockReset() } },
      // The real one may still be opening when a test ends.
      { provide: OnGoingProcessProvider, useValue: { set: setBusy, clear: vi.fn() } },
      { provide: ProfileProvider, useValue: { getWallets } },
    ],
  });
  TestBed.inject(AppProvider).info = {
    name: 'fernwick',
    _enabledExtensions: { debitcard: false },
  } as AppInfo;
  // A listener for `incomingDataError` has to exist, or a failure would come as an info sheet
  // instead of the error itself. One test below unsubscribes to see just that.
  const events = TestBed.inject(EventsProvider);
  events.subscribe('IncomingDataRedir', ({ name, params }) => led.push([name, params]));
  events.subscribe('incomingDataError', (error) => led.push(error));
  await TestBed.inject(TwcProvider).load();
});

/**
 * Amounts are in the smallest unit of the coin: `0,5` bitcoin, with a comma too, becomes 50000000,
 * and 1.5 nvx becomes 15000000. Those from ethereum links are strings: 2.014e18 lies above 2^53,
 * where numbers stop being exact for each integer.
 */
const confirm = (params: object) => ['ConfirmPage', params];
/**
 * Reached when no usable amount is known. `amount=0` counts as none for bitcoin, and so does
 * `amount=1.5` for ethereum, whereas `gas=21000&amount=0` there goes to the confirm page with '0'.
 */
const amount = (params: object) => ['AmountPage', params];

it.each<[string, string | undefined, unknown, RedirParams?]>([
  [`bitcoin:${BTC}`, 'Bitcoin URI', amount({ toAddress: BTC, coin: 'btc' })],
  [
    `bitcoin:${BTC}?amount=0,5&message=Two%20teas`,
    'Bitcoin URI',
    confirm({ toAddress: BTC, coin: 'btc', amount: 50_000_000, description: 'Two teas' }),
  ],
  [`bitcoin:${BTC}?amount=0`, 'Bitcoin URI', amount({ toAddress: BTC, coin: 'btc' })],
  [
    `norvane:${BTC}?amount=1.5`,
    'Norvane URI',
    confirm({ toAddress: BTC, coin: 'nvx', amount: 15_000_000 }),
  ],
  [
    `norvane:${BTC}`,
    'Norvane URI',
    confirm({ toAddress: BTC, coin: 'nvx', amount: 7 }),
    { amount: 7 },
  ],
  [
    `bitcoincash:${BCH}?amount=1`,
    'Bitcoin Cash URI',
    confirm({ toAddress: `bitcoincash:${BCH}`, coin: 'bch', amount: 100_000_000 }),
  ],
  [
    `bitcoincash:${BTC}?amount=1`,
    'Bitcoin Cash URI',
    confirm({ toAddress: BCH_OF_BTC, coin: 'bch', amount: 100_000_000 }),
  ],
  [
    `ethereum:/${ETH}?value=1&gasPrice=20`,
    'Ethereum URI',
    confirm({ toAddress: ETH, coin: 'eth', amount: '1', description: '', requiredFeeRate: '20' }),
  ],
  [
    `ethereum:pay-${ETH}@1?value=2.014e18&label=Shop`,
    'Ethereum URI',
    confirm({
      ...{ toAddress: `ethereum:${ETH}@1`, coin: 'eth', description: '' },
      amount: '2014000000000000000',
    }),
  ],
  [
    `ethereum:${ETH}@1`,
    'Ethereum URI',
    amount({ toAddress: `ethereum:${ETH}@1`, coin: 'eth', showBalance: false }),
  ],
  [
    `ethereum:${ETH}?amount=1.5`,
    'Ethereum URI',
    amount({ toAddress: ETH, coin: 'eth', showBalance: false }),
  ],
  [`ethereum:${ETH}@3?value=1`, undefined, undefined],
  [
    `ethereum:${ETH}?gas=21000&amount=0`,
    'Ethereum URI',
    confirm({ toAddress: ETH, coin: 'eth', amount: '0', description: '' }),
  ],
  [
    `ethereum:${ETH}?gas=21000`,
    'Ethereum URI',
    { type: 'ethereumAddress', data: ETH, coin: 'eth' },
    SCAN,
  ],
  [BTC, 'Bitcoin Address', amount({ toAddress: BTC, coin: 'btc', showBalance: true })],
  // Typed in a wallet that can pay it, too
  [
    BTC,
    'Bitcoin Address',
    amount({ toAddress: BTC, coin: 'nvx', showBalance: true }),
    { coin: 'nvx' },
  ],
  // A link names its coin, whichever wallet is open
  [`bitcoin:${BTC}`, 'Bitcoin URI', amount({ toAddress: BTC, coin: 'btc' }), { coin: 'nvx' }],
  [`norvane:${BTC}`, 'Norvane URI', amount({ toAddress: BTC, coin: 'nvx' }), { coin: 'btc' }],
  [
    BTC,
    'Bitcoin Address',
    confirm({ toAddress: BTC, coin: 'btc', amount: 5, description: '' }),
    { amount: 5 },
  ],
  [
    BTC,
    'Bitcoin Address',
    { type: 'bitcoinAddress', data: BTC, coin: 'btc' },
    { ...SCAN, amount: 5 },
  ],
  [BCH, 'Bitcoin Cash Address', { type: 'bitcoinAddress', data: BCH, coin: 'bch' }, SCAN],
  [ETH, 'Ethereum Address', amount({ toAddress: ETH, coin: 'eth', showBalance: false })],
  [
    ETH,
    'Ethereum Address',
    amount({ toAddress: ETH, coin: 'eth', showBalance: true }),
    { showBalance: true, coin: 'eth' },
  ],
  // As chats and web pages hand them over
  [
    `\u2068${BTC.slice(0, 9)}\u00ad\u200b\n${BTC.slice(9)}\u2069\r\n`,
    'Bitcoin Address',
    { type: 'bitcoinAddress', data: BTC, coin: 'btc' },
    SCAN,
  ],
  [
    ` \u200ebitcoin:${BTC}?message=Tea 👩\u200d🌾&amount=1\u200b `,
    'Bitcoin URI',
    confirm({ toAddress: BTC, coin: 'btc', amount: 1e8, description: 'Tea 👩\u200d🌾' }),
  ],
  [
    '1|abandon\nable about|',
    'Import Words',
    ['ImportWalletPage', { code: '1|abandon\nable about|' }],
  ],
  ['https://example.org/?a=1', 'Plain URL', { type: 'url', data: 'https://example.org/?a=1' }],
  ['HTTPS://example.org', undefined, undefined],
  [
    'fernwick://coinbase?code=a%20b+c&state=s',
    'Coinbase URI',
    ['CoinbasePage', { code: 'a b c', state: 's' }],
  ],
  ['fernwick://shapeshift?code=%', undefined, ['ShapeshiftPage', { code: '%', state: null }]],
  ['quenro://quenro?secret=1', 'Quenro Card URI', undefined],
  ['quenro://quenro', 'Quenro Card URI', { type: 'text', data: 'quenro://quenro' }, SCAN],
  [JOIN_CODE, 'Invitation Code', ['JoinWalletPage', { url: JOIN_CODE }]],
  [JOIN_CODE.slice(0, 69), undefined, undefined],
  [
    KEY,
    'Private Key',
    { type: 'privateKey', data: KEY, fromHomeCard: true },
    { fromHomeCard: true },
  ],
  ['6Pfoo', 'Private Key', { type: 'privateKey', data: '6Pfoo', fromHomeCard: false }, SCAN],
  [KEY.replace('K', 'k'), undefined, undefined],
  ['2|words', 'Import Words', ['ImportWalletPage', { code: '2|words' }]],
  ['a1'.repeat(32), undefined, { type: 'text', data: 'a1'.repeat(32) }, SCAN],
  ['', undefined, undefined],
  // Bitcoin Cash has no such addresses.
  [`bitcoincash:${SEGWIT}`, undefined, { type: 'text', data: `bitcoincash:${SEGWIT}` }, SCAN],
  [`bitcoincash:${SEGWIT}`, undefined, undefined],
])('leads "%s" to its place', async (text, title, place, redirParams) => {
  // The usual list has no nvx, so it is swapped for these links.
  if (text.startsWith('norvane:')) coins = ['nvx'];
  const incomingData = TestBed.inject(IncomingDataProvider);
  const parsed = incomingData.parseData(text);
  expect(parsed?.title).toBe(title);
  // Parsing alone must not open anything; that is left to `redir`.
  expect(led).toEqual([]);
  // The result tells whether the text was taken, which also holds for one without a title that
  // still leads somewhere.
  expect(incomingData.redir(text, redirParams)).toBe(!!(title ?? place));
  // Some places are reached only after pending promises. A timer fires after those that are
  // already settled, so this also catches a page that should not have opened.
  await new Promise((resolve) => setTimeout(resolve));
  expect(led).toEqual(place ? [place] : []);
});

// Crosses 7 schemes, 11 bodies and 6 queries into 462 texts, many of them malformed. Each must be
// taken and lead to exactly one outcome: with none, the scanner would wait for nothing.
it('answers the scanner whatever it reads', async () => {
  const incomingData = TestBed.inject(IncomingDataProvider);
  const schemes = ['', 'bitcoin:', 'bitcoincash:', 'bchtest:', 'norvane:', 'ethereum:', 'velk:'];
  const bodies = [
    BTC,
    BCH,
    SEGWIT,
    ETH,
    KEY,
    JOIN_CODE,
    '',
    '//',
    '%',
    '\0\u202e',
    '9'.repeat(5000),
  ];
  // As a number, `1e999` is Infinity; `%E0%A4%A` is cut short, so `decodeURIComponent` throws on
  // it; and `__proto__` is a key that plain objects treat specially.
  const queries = [
    '',
    '?amount=1e999',
    '?amount=-1',
    '?message=%E0%A4%A',
    '?req-x=1',
    '?__proto__=1',
  ];
  const texts = schemes.flatMap((scheme) =>
    bodies.flatMap((body) => queries.map((query) => scheme + body + query)),
  );
  for (const text of texts) {
    led = [];
    const isKnown = incomingData.redir(text, SCAN);
    // Waits only if nothing came at once, which spares the other texts a timer.
    if (!led.length) await new Promise((resolve) => setTimeout(resolve));
    expect([isKnown, led.length]).toEqual([true, 1]);
  }
});

it('asks for the key of a shared wallet when there are several', () => {
  const incomingData = TestBed.inject(IncomingDataProvider);
  const url = `velk:${JOIN_CODE}`;
  // Keys count here, not wallets: two wallets of key `a` leave nothing to choose, so the join page
  // gets that key. With `a` and `b` the user is sent to another page first, without a key.
  keyIds = ['a', 'a'];
  incomingData.redir(url);
  keyIds = ['a', 'b'];
  incomingData.redir(url);
  expect(led).toEqual([
    ['JoinWalletPage', { keyId: 'a', url }],
    ['AddWalletPage', { url, isJoin: true }],
  ]);
});

it('follows the choice from the menu when no scanner does', async () => {
  const incomingData = TestBed.inject(IncomingDataProvider);
  const events = TestBed.inject(EventsProvider);
  // Opens the menu only to get hold of its callback. The menu's own entry is then dropped from
  // `led`.
  incomingData.redir(KEY);
  led = [];
  closeMenu({ redirTo: 'PaperWalletPage', value: KEY });
  closeMenu({ redirTo: 'AddressBookPage', value: ETH, coin: 'eth' });
  closeMenu({ redirTo: 'OpenExternalLink', value: 'https://example.org' });
  // Neither an empty choice nor a menu closed without one leads anywhere, so only two pages are
  // recorded.
  closeMenu({ redirTo: null, value: null });
  closeMenu();
  expect(openLink).toHaveBeenCalledExactlyOnceWith('https://example.org');
  // `splice(0)` empties the list while reading it, so the last check sees only what was added
  // afterwards.
  expect(led.splice(0)).toEqual([
    ['PaperWalletPage', { privateKey: KEY }],
    ['AddressbookAddPage', { addressbookEntry: ETH }],
  ]);

  const scanner = vi.fn();
  // From now on somebody listens, so choices are passed on as events and the provider opens no
  // page itself.
  events.subscribe('finishIncomingDataMenuEvent', scanner);
  // The choice names no coin; the event carries `btc`, found from the address. It arrives later,
  // hence the wait before the menu is closed again, which keeps the two calls in order.
  closeMenu({ redirTo: 'AmountPage', value: BTC });
  await vi.waitFor(() => expect(scanner).toHaveBeenCalled());
  closeMenu();
  expect(scanner.mock.calls).toEqual([
    [{ redirTo: 'AmountPage', value: BTC, coin: 'btc' }],
    [{ redirTo: null, value: null }],
  ]);
  expect(led).toEqual([]);
});

describe('a payment request', () => {
  const PAYMENT_URL = 'https://shop.example/pay?id=1';
  const details = { amount: 5000, toAddress: BTC, network: 'livenet', memo: 'Tea' };
  const request = vi.fn<typeof fetch>();

  // Runs after the outer hook, so this list replaces the one set there.
  beforeEach(() => {
    vi.stubGlobal('fetch', request.mockReset());
    coins = ['btc', 'nvx', 'bch', 'eth'];
  });
  afterEach(() => vi.unstubAllGlobals());

  // Serves a single `fetch`. Queue one for each request that a text causes: an invoice whose coin
  // is already chosen takes two.
  function answer(body: unknown, status = 200): void {
    request.mockResolvedValueOnce(new Response(JSON.stringify(body), { status }));
  }

  // The text must be taken at once, although its page or error comes later. Gives that one
  // outcome, whichever kind it is.
  async function follow(text: string): Promise<unknown> {
    led = [];
    expect(TestBed.inject(IncomingDataProvider).redir(text)).toBe(true);
    await vi.waitFor(() => expect(led).toHaveLength(1));
    return led[0];
  }

  // Amount, address and description come from the answer, not from the link: the `amount=7` in the
  // last row gives way to 5000. Except for ethereum, the fee rate is multiplied by 1024 and
  // rounded up, so 1.001 becomes 1025.024 and then 1026; 0 counts as no rate. A link without a
  // scheme is taken for bitcoin, and `r` may be encoded or not.
  it.each([
    [`bitcoin:?r=${encodeURIComponent(PAYMENT_URL)}`, 'btc', BTC, 1.001, 1026],
    [`:?r=${encodeURIComponent(PAYMENT_URL)}`, 'btc', BTC, 0, undefined],
    [`bchtest:?r=${PAYMENT_URL}`, 'bch', BCH, undefined, undefined],
    [`ethereum:?r=${PAYMENT_URL}`, 'eth', ETH, 1.001, 1.001],
    [`norvane:?r=${encodeURIComponent(PAYMENT_URL)}`, 'nvx', BTC, 1, 1024],
    [`bitcoin:${BTC}?amount=7&r=${encodeURIComponent(PAYMENT_URL)}`, 'btc', BTC, 1, 1024],
  ])('is fetched for %s', async (text, coin, toAddress, requiredFeeRate, feeRate) => {
    answer({ ...details, toAddress, requiredFeeRate });
    const paypro = expect.objectContaining({ payProUrl: PAYMENT_URL }) as object;
    expect(await follow(text)).toEqual([
      'ConfirmPage',
      {
        ...{ amount: 5000, toAddress, description: 'Tea', coin, paypro },
        ...{ payProUrl: PAYMENT_URL, requiredFeeRate: feeRate },
      },
    ]);
    // The address goes out decoded, and the coin in capitals is sent both as chain and as
    // currency.
    const [url, { body } = {}] = request.mock.calls[0];
    expect(url).toBe(PAYMENT_URL);
    const currency = coin.toUpperCase();
    expect(JSON.parse(body as string)).toEqual({ chain: currency, currency });
  });

  it('tells why it leads nowhere', async () => {
    answer(null);
    expect(await follow('bitcoin:?r=a')).toMatchObject({ message: 'No wallets available' });
    // The request itself succeeds here; what is missing is a wallet of its coin, which the message
    // names.
    coins = ['nvx'];
    answer(details);
    const message = 'You have no Bitcoin wallet to pay this with.';
    expect(await follow(`bitcoin:?r=${PAYMENT_URL}`)).toMatchObject({ message });
    // What the service says is passed on as it is. The lone `%` in the link must not stop it from
    // being followed.
    answer({ message: 'Sold out' }, 400);
    expect(await follow('bitcoin:?r=a%')).toMatchObject({ message: 'Sold out' });
    answer({ message: 'No such invoice' }, 404);
    expect(await follow(INVOICE)).toMatchObject({ message: 'No such invoice' });
    // An answer without an invoice and no answer at all end in the same message.
    answer({});
    expect(await follow(INVOICE)).toMatchObject({ message: 'CONNECTION_ERROR' });
    request.mockRejectedValueOnce(new TypeError('No network'));
    expect(await follow(INVOICE)).toMatchObject({ message: 'CONNECTION_ERROR' });

    // Without a scanner in sight, nobody else would tell.
    TestBed.inject(EventsProvider).unsubscribe('incomingDataError');
    answer({ message: 'Sold out' }, 400);
    expect(await follow('bitcoin:?r=a')).toEqual(['default-error', 'Sold out']);
  });

  it('opens no page after another text was followed', async () => {
    // A promise runs its executor at once, so `answer` is already assigned when the function that
    // calls it is returned. This lets the test settle the two requests in an order of its choice.
    const answers = ['Tea', 'Coffee'].map((memo) => {
      let answer!: (response: Response) => void;
      request.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
      return () => answer(new Response(JSON.stringify({ ...details, memo })));
    });
    const incomingData = TestBed.inject(IncomingDataProvider);
    incomingData.redir(`bitcoin:?r=${PAYMENT_URL}`);
    incomingData.redir(`bitcoin:?r=${PAYMENT_URL}`);
    // Coffee, asked for last, is answered first. The answer for Tea comes after it and must be
    // dropped, since a newer text has been followed.
    for (const answer of answers.reverse()) answer();
    await vi.waitFor(() => expect(led).toMatchObject([['ConfirmPage', { description: 'Coffee' }]]));
    // The same holds for a failure: the plain address that follows replaces this request, so its
    // error must not show up.
    request.mockRejectedValueOnce(new TypeError('No network'));
    incomingData.redir(`bitcoin:?r=${PAYMENT_URL}`);
    incomingData.redir(`bitcoin:${BTC}`);
    // Gives a late error time to appear. The comparison below also checks the length of the list,
    // so an extra entry would fail it.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(led).toMatchObject([
      ['ConfirmPage', {}],
      ['AmountPage', {}],
    ]);
  });

  it('may be given up', async () => {
    const scanner = vi.fn();
    TestBed.inject(EventsProvider).subscribe('finishIncomingDataMenuEvent', scanner);
    // Never answers; it only fails once its signal is aborted, as a real `fetch` would.
    request.mockImplementationOnce(
      (_url, init) =>
        new Promise((_resolve, reject) =>
          init!.signal!.addEventListener('abort', () => reject(new Error('Aborted'))),
        ),
    );
    TestBed.inject(IncomingDataProvider).redir(`bitcoin:?r=${PAYMENT_URL}`);
    // The second argument of the busy indicator's `set` is the function that gives up the request.
    // The scanner is then told that nothing was chosen, and no error is shown.
    const [, leave] = setBusy.mock.lastCall!;
    leave!();
    await vi.waitFor(() => expect(scanner).toHaveBeenCalledWith({ redirTo: null, value: null }));
    expect(led).toEqual([]);
  });

  it('comes from an invoice once its coin is chosen', async () => {
    const invoice = { id: 'aBc1', price: 5, currency: 'USD', expirationTime: 1_800_000_000_000 };
    answer({ data: invoice });
    const link = 'http://www.test.localhost:3234/i/aBc1/../../gift-cards?v=1';
    const invoiceId = 'aBc1/../../gift-cards?v=1';
    const invoiceData = expect.objectContaining(invoice) as object;
    expect(await follow(link)).toEqual(['ConfirmInvoicePage', { invoiceData, invoiceId }]);
    expect(request.mock.calls[0][0]).toBe(
      'http://test.localhost:3234/invoices/aBc1%2F..%2F..%2Fgift-cards?v=1',
    );

    // With a coin chosen, the invoice page is skipped. The invoice is read first, then its own
    // address is asked as a payment request, so two answers are queued in that order.
    answer({
      data: { ...invoice, buyerProvidedInfo: { selectedTransactionCurrency: 'BTC' } },
    });
    answer(details);
    expect(await follow(INVOICE)).toMatchObject(['ConfirmPage', { coin: 'btc', amount: 5000 }]);
    // Leaves out the request of the first link, which was checked above.
    expect(request.mock.calls.slice(1).map(([url]) => url)).toEqual([
      'http://localhost:3234/invoices/aBc1',
      INVOICE,
    ]);
  });
});
