/*
 * Types the same amounts into many of the app's amount entries and checks that each understands
 * the typist's marks or takes nothing. Every entry is wrapped as a `Door`: opening it builds the
 * page or component, and the function it returns types a text and reads back what was taken. Some
 * answers are read from the shared mocks `push` and `dismiss`, reset before each test, others from
 * the component itself. Rates come from a stubbed `fetch`; the later tests move the clock and
 * break that stub to see that old rates are not used.
 */
import type { ComponentFixture } from '@angular/core/testing';
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../components/page-stack/page-stack.directive';
import { ViewStore } from '../platform/view-store/view-store';
import { ConfigProvider } from '../providers/config/config.provider';
import { ErrorSheetProvider } from '../providers/error-sheet/error-sheet.provider';
import { FeeProvider } from '../providers/fee/fee.provider';
import { Overlay } from '../providers/overlay/overlay';
import { ProfileProvider } from '../providers/profile/profile.provider';
import { RateProvider, UNKNOWN_RATE } from '../providers/rate/rate.provider';
import { RateSources } from '../providers/rate/testing';
import { TwcProvider } from '../providers/twc/twc.provider';
import { ReceivePage } from './receive/receive.page';
import { AmountPage } from './send/amount/amount.page';
import { ChooseFeeLevelPage } from './send/choose-fee-level/choose-fee-level.page';
import { OrderAmount } from './trader/datafeednew/order-amount';
import { OrderAmountComponent } from './trader/datafeednew/order-amount.component';
import { WalletTabsPage } from './wallet-tabs/wallet-tabs.page';

/** Who writes so, what stands between whole and decimals, and between thousands. */
const KEYBOARDS = [
  ['de, es, it, nl, pt', ',', '.'],
  ['fr, pl, ru', ',', ' '],
  ['en, ja, ko, zh', '.', ','],
  ['ja and zh with wide keys', '．', '，'],
  ['de in Switzerland', '.', "'"],
];

/** Types a text, and tells what is taken over, in the unit that was typed. */
type Door = (text: string) => Promise<unknown>;

const push = vi.fn<(name: string, params: Record<string, unknown>) => Promise<void>>();
const dismiss = vi.fn<(answer: Record<string, unknown>) => void>();
const wallet = {
  coin: 'btc',
  network: 'livenet',
  isComplete: () => true,
  areMembersKnown: () => true,
};

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // Has to be in place before the rates are asked for at the end of this hook.
  vi.stubGlobal('fetch', new RateSources().fetch);
  // jsdom lays nothing out.
  Element.prototype.getClientRects = () => [new DOMRect()] as unknown as DOMRectList;
  // A reset drops the return value too, so the resolved promise is given anew; otherwise `push`
  // would return undefined and not a promise.
  push.mockReset().mockResolvedValue(undefined);
  dismiss.mockReset();
  TestBed.configureTestingModule({
    providers: [
      { provide: Overlay, useValue: { dismiss } },
      { provide: PageStack, useValue: { push } },
      { provide: ProfileProvider, useValue: { getWallets: () => [], getWallet: () => wallet } },
      { provide: WalletTabsPage, useValue: { walletId: () => 'w' } },
    ],
  });
  await TestBed.inject(ConfigProvider).load();
  await TestBed.inject(TwcProvider).load();
  // Awaited, so that a door opened by a test finds the rates of btc already there.
  await TestBed.inject(RateProvider).whenRatesAvailable('btc');
});

afterEach(() => {
  vi.unstubAllGlobals();
  // Without this, a clock moved ahead by one test would carry over into the next.
  vi.useRealTimers();
});

/** The amount page, in front of the one that follows. */
async function openAmount(params: object, read: () => unknown): Promise<Door> {
  await TestBed.inject(ViewStore).set('FiatConverter', true);
  const fixture = TestBed.createComponent(AmountPage);
  for (const [name, value] of Object.entries(params)) fixture.componentRef.setInput(name, value);
  await fixture.whenStable();
  // No router outlet drives the page here, so its Ionic lifecycle hooks are called by hand.
  fixture.componentInstance.ionViewWillEnter();
  return async (text) => {
    fixture.componentInstance.ionViewDidLeave();
    // One page takes many texts in a row. With the calls cleared, a refused text reads as
    // undefined and not as the answer to the text before.
    push.mockClear();
    dismiss.mockClear();
    // The keys go to the document one by one, and Enter confirms: "12,50" becomes 1, 2, comma, 5,
    // 0, Enter.
    for (const key of [...text, 'Enter']) {
      document.dispatchEvent(new KeyboardEvent('keydown', { key }));
    }
    await fixture.whenStable();
    return read();
  };
}

/** Types into a field letter by letter, as its page sees it. */
async function type(fixture: ComponentFixture<unknown>, text: string): Promise<void> {
  const field = (fixture.nativeElement as Element).querySelector<HTMLIonInputElement>(
    'ion-input[inputmode="decimal"]',
  )!;
  // Starts at length 0, so the field is emptied of the previous text first. "1.5" arrives as "",
  // "1", "1." and "1.5", and the page must bear each half-typed state.
  for (let length = 0; length <= text.length; length++) {
    field.value = text.slice(0, length);
    field.dispatchEvent(new CustomEvent('ionInput', { detail: { value: field.value } }));
    await fixture.whenStable();
  }
}

const next = () => push.mock.lastCall?.[1]['amount'];
/**
 * Reads the amount just as it is pushed to the named page, in the unit that was typed, so these
 * doors convert nothing back.
 */
const before = (nextPage: string, currency = 'USD') =>
  openAmount({ coin: 'btc', currency, fixedUnit: true, nextPage, id: 'w' }, next);

/**
 * The keys complete the names of the tests. The values are functions because nothing may be
 * created before `beforeEach` has configured the TestBed.
 */
const doors: Record<string, () => Promise<Door>> = {
  'a payment': () =>
    openAmount({ coin: 'btc', currency: 'USD' }, () => {
      // Pushed in satoshis, so it is turned back at 40,000 USD per BTC: 12.5 USD are pushed as
      // 31,250, and 31,250 / 1e8 * 40,000 is 12.5 again. Undefined is passed through, as it would
      // become NaN.
      const units = next();
      return units && (Number(units) / 1e8) * 40_000;
    }),
  'one of several recipients': () =>
    openAmount({ coin: 'btc', currency: 'USD', useAsModal: true }, () => {
      return dismiss.mock.lastCall?.[0]['fiatAmount'];
    }),
  'a request': () => before('CustomAmountPage'),
  'a top-up': () => before('QuenroCardTopUpPage'),
  'a gift card': () => before('ConfirmCardPurchasePage'),
  'a purchase at the exchange': () => before('BuyCoinbasePage'),
  'a sale at the exchange': () => before('SellCoinbasePage'),
  'a request on the receive page': async () => {
    const fixture = TestBed.createComponent(ReceivePage);
    await fixture.whenStable();
    const page = fixture.componentInstance;
    page['changeUnit']('USD');
    return async (text) => {
      await type(fixture, text);
      // `parseFloat` stops where the number ends, so a unit behind it does no harm. NaN and 0 both
      // become undefined: nothing was taken.
      return Number.parseFloat(page['amountUnitStr']()) || undefined;
    };
  },
  'a fee': async () => {
    const level = (level: string) => ({ level, feePerKb: 1_000_000, nbBlocks: 1 });
    const levels = { livenet: [level('urgent'), level('superEconomy')] };
    // Replaced before the page is created, so that it can't meet other levels first.
    vi.spyOn(TestBed.inject(FeeProvider), 'getFeeLevels').mockResolvedValue({ levels } as never);
    const fixture = TestBed.createComponent(ChooseFeeLevelPage);
    const params = { coin: 'btc', network: 'livenet', feeLevel: 'custom' };
    for (const [name, value] of Object.entries(params)) fixture.componentRef.setInput(name, value);
    await fixture.whenStable();
    return async (text) => {
      await type(fixture, text);
      // `dismiss` is not cleared in this door, so without this check a refused text could read the
      // answer to an earlier one.
      if (!fixture.componentInstance['canApply']()) return undefined;
      fixture.componentInstance['ok']();
      // The answer is per kB, a thousand times what was typed: 12500 for 12.5.
      return Number(dismiss.mock.lastCall![0]['customFeePerKB']) / 1000;
    };
  },
  'a trade to try': async () => {
    const amount = new OrderAmount(() => 2, 10_000);
    const fixture = TestBed.createComponent(OrderAmountComponent);
    fixture.componentRef.setInput('amount', amount);
    fixture.componentRef.setInput('step', 1);
    await fixture.whenStable();
    return async (text) => {
      await type(fixture, text);
      return amount.buyMoney() || undefined;
    };
  },
};

it.each(Object.keys(doors))(
  'takes for %s what is meant in every language, or nothing',
  async (name) => {
    const take = await doors[name]();
    // The same opened page takes all fifteen texts, so none may leave a trace for the next.
    for (const [languages, mark, gap] of KEYBOARDS) {
      expect(await take(`12${mark}50`), languages).toBe(12.5);
      for (const [text, meant] of [
        [`1${gap}500`, 1500],
        [`1${gap}500${mark}50`, 1500.5],
      ] as const) {
        // With thousands a refusal is fine, but a wrong number is not: "1.500" from a German
        // keyboard may give 1500 or nothing, never 1.5.
        expect([meant, undefined], `${languages}: ${text}`).toContain(await take(text));
      }
    }
  },
);

it.each<[string, () => Promise<Door>]>([
  ['a swap', () => before('ShapeshiftConfirmPage', '')],
  ['a payment', () => openAmount({ coin: 'btc' }, () => Number(next()) / 1e8)],
])('takes coins for %s with either mark, also three decimals', async (_, open) => {
  const take = await open();
  for (const [, mark] of KEYBOARDS) {
    expect(await take(`12${mark}50`)).toBe(12.5);
    // Three digits after a mark look like thousands, yet in coins they are decimals: "1,125" is
    // 1.125, not 1125.
    expect(await take(`1${mark}125`)).toBe(1.125);
  }
});

it.each(['a payment', 'one of several recipients', 'a request', 'a request on the receive page'])(
  'turns money into coins for %s by no rate of yesterday',
  async (name) => {
    const take = await doors[name]();
    vi.spyOn(TestBed.inject(ErrorSheetProvider), 'tell').mockResolvedValue(undefined);
    // The door was opened with current rates, and now a day passes. Only `Date` is faked: timers
    // stay real, so the page can settle and `waitFor` can try again.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 });
    vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
    expect(await take('100')).toBeUndefined();

    // It was asked for anew.
    vi.stubGlobal('fetch', new RateSources().fetch);
    // New rates arrive some time after they are asked for, so the amount is typed again until it
    // is taken.
    await vi.waitFor(async () => expect(await take('100')).toBe(100));
  },
);

it('asks on the receive page for money by current rates only, however long it is open', async () => {
  const fixture = TestBed.createComponent(ReceivePage);
  await fixture.whenStable();
  const page = fixture.componentInstance;
  page['receive'].mainAddress.set('1LqB');
  page['changeUnit']('USD');
  await type(fixture, '100');
  const shown = () => [page['qrAddress'](), page['refusal']()];
  // 100 USD at 40,000 USD per BTC are 0.0025 BTC.
  expect(shown()).toEqual(['bitcoin:1LqB?amount=0.00250000', '']);

  const wakeUp = () => document.dispatchEvent(new Event('visibilitychange'));
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 3_600_000 });
  wakeUp();
  // Nothing is awaited after waking up: the old amount must leave the code at once, not when the
  // request has failed.
  expect(shown()).toEqual(['1LqB', UNKNOWN_RATE]);
  await fixture.whenStable();

  vi.stubGlobal('fetch', new RateSources().fetch);
  await vi.waitFor(() => {
    // The faked clock stands still by itself. Each try moves it 30 seconds on and wakes the page
    // again, so a retry that depends on the time comes due without a real wait.
    vi.setSystemTime(Date.now() + 30_000);
    wakeUp();
    expect(shown()).toEqual(['bitcoin:1LqB?amount=0.00250000', '']);
  });
});

it('has new rates before an amount is typed', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 });
  // The rates loaded in `beforeEach` are a day old by now. Opening the page must be enough to
  // renew them, so no key is typed.
  await doors['a payment']();
  await vi.waitFor(() => expect(TestBed.inject(RateProvider).isFresh('btc')).toBe(true));
});
