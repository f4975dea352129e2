/*
 * Drives the amount page as a user would, with key events on the document and taps on its buttons,
 * then checks what is shown and what is handed on. Rates come from a faked `fetch`, while the page
 * stack, the overlay, the wallets and the sheets are mocks that tests steer through the shared
 * `wallet` and `answer`. Both must be set before the step that reads them: `wallet` before `open`,
 * `answer` before the sheet appears. `beforeEach` resets this state and loads the config and rates
 * that `open` then relies on.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { UNCLEAR_AMOUNT } from '../../../models/typed-number';
import { ViewStore } from '../../../platform/view-store/view-store';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { GiftCardProvider } from '../../../providers/gift-card/gift-card.provider';
import { Overlay } from '../../../providers/overlay/overlay';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { RateProvider } from '../../../providers/rate/rate.provider';
import { RateSources } from '../../../providers/rate/testing';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import type { PageParams } from '../../registry';
import { WalletTabsPage } from '../../wallet-tabs/wallet-tabs.page';
import { AmountPage } from './amount.page';

const push = vi.fn();
const dismiss = vi.fn();
/** What the sheets told, or else their types. Each is closed by its answer. */
let sheets: string[];
/**
 * Read at the moment a sheet is created and listened to, so a test may change it between two taps.
 * Undefined stands for a sheet closed without an answer.
 */
let answer: boolean | undefined;
/** Of the modal that the page stands in, if any. */
let wallet: object | undefined;

beforeEach(async () => {
  vi.stubGlobal('fetch', new RateSources().fetch);
  // jsdom lays nothing out.
  Element.prototype.getClientRects = () => [new DOMRect()] as unknown as DOMRectList;
  localStorage.clear();
  // The page calls `finally` on what `push` returns, so after the reset it needs a promise again.
  push.mockReset().mockResolvedValue(undefined);
  dismiss.mockReset();
  sheets = [];
  answer = undefined;
  wallet = undefined;
  // The callback runs as soon as it is registered, before `present`. Whatever follows from an
  // answer has therefore already happened when the sheet is noted in `sheets`.
  const createInfoSheet = (type: string, params?: { msg?: string }) => ({
    present: () => sheets.push(params?.msg ?? type),
    onDidDismiss: (callback: (answer?: boolean) => void) => callback(answer),
  });
  // The wallet mocks look at `wallet` when they are asked, not here, which lets a test set it
  // after this hook has run.
  TestBed.configureTestingModule({
    providers: [
      { provide: ActionSheetProvider, useValue: { createInfoSheet } },
      { provide: Overlay, useValue: { dismiss } },
      { provide: PageStack, useValue: { push } },
      { provide: ProfileProvider, useValue: { getWallets: () => [], getWallet: () => wallet } },
      { provide: WalletTabsPage, useFactory: () => wallet && { walletId: () => 'w' } },
    ],
  });
  await TestBed.inject(ConfigProvider).load();
  await TestBed.inject(TwcProvider).load();
  const rates = TestBed.inject(RateProvider);
  await Promise.all([rates.whenRatesAvailable('nvx'), rates.whenRatesAvailable('eth')]);
});

afterEach(() => {
  vi.unstubAllGlobals();
});

/** The page, of which the user likes to type coins. */
async function open(params: PageParams<'AmountPage'>, prefersCoin = true) {
  await TestBed.inject(ViewStore).set('FiatConverter', prefersCoin);
  const fixture = TestBed.createComponent(AmountPage);
  // The inputs must be there before the first `whenStable`, as `ngOnInit` reads the coin, address
  // and card name just once.
  for (const [name, value] of Object.entries(params)) fixture.componentRef.setInput(name, value);
  await fixture.whenStable();
  // No Ionic outlet runs here, so the hook is called by hand. The first call applies the stored
  // preference for coins or money.
  fixture.componentInstance.ionViewWillEnter();
  await fixture.whenStable();

  const element = fixture.nativeElement as HTMLElement;
  // Gives undefined when the element is missing, which is how the tables below say that no result
  // line is shown.
  const read = (selector: string) =>
    element.querySelector(selector)?.textContent.replace(/\s+/g, ' ').trim();
  return {
    press: async (keys: string) => {
      for (const key of keys) {
        document.dispatchEvent(new KeyboardEvent('keydown', { key }));
      }
      await fixture.whenStable();
    },
    // The event's target is the document, which lies outside the page's element, so `isOnControl`
    // is false and Enter finishes the entry.
    enter: () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' })),
    tap: async (name: string) => {
      const buttons = [...element.querySelectorAll('button')];
      buttons.find(({ textContent }) => textContent.includes(name))!.click();
      await fixture.whenStable();
    },
    shown: () => ({
      typed: read('output'),
      result: read('.result'),
      converted: read('.converted'),
      canSend: !!element.querySelector('ion-button.ready'),
    }),
  };
}

// Amounts come out as whole base units: 0.5 BTC is 50000000 with 8 decimals. 1000 ETH is 10^21,
// which JavaScript would print as `1e+21`, and 0.1+0.2 must not bring along its floating-point
// error. In `05*3-` the open sign at the end is ignored, leaving 15; the second dot of `12..5` is
// dropped; and 1.5 base units round to 2.
it.each([
  ['btc', '0.5', '50000000'],
  ['nvx', '1.5', '15000000'],
  ['eth', '0.12345678901234567', '123456789012345670'],
  ['eth', '1000', '1000000000000000000000'],
  ['eth', '0.1+0.2', '300000000000000000'],
  ['btc', '05*3-', '1500000000'],
  ['btc', '12..5', '1250000000'],
  ['btc', '0.000000015', '2'],
])('hands %s %s over as %s base units', async (coin, keys, amount) => {
  const { press, enter } = await open({ coin, toAddress: 'a', name: 'Ann' });
  await press(keys);
  enter();
  enter(); // While the next page is on its way.
  // Nothing is awaited between the two presses, so `isHandingOver` is still set at the second one
  // and `push` returns early.
  expect(push).toHaveBeenCalledExactlyOnceWith(
    'ConfirmPage',
    expect.objectContaining({ toAddress: 'a', name: 'Ann', amount, coin, useSendMax: false }),
  );
});

// At 40,000 USD per BTC, 10 USD are 0.00025 BTC, or 25000 base units. In a modal the payment goes
// to `dismiss` instead of `push`, and carries the typed money along.
it('hands money over by what it is worth in coins', async () => {
  const { press, enter } = await open({ coin: 'btc', useAsModal: true }, false);
  await press('10');
  enter();
  expect(dismiss).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ amount: '25000', coin: 'btc', fiatAmount: 10, fiatCode: 'USD' }),
  );
});

// A later sign replaces an open one, a leading one is ignored, and the twentieth digit is dropped
// while the sign after it still counts. A comma is typed as a dot. Three digits after it are fine
// for BTC, but in USD `1.500` could also mean 1500, so it is refused. 0.0001 USD is a quarter of
// the smallest BTC unit, hence N/A, as for AUD, which has no rate.
it.each([
  ['btc', '', '0 BTC', undefined, '≈ 0.00 USD', false],
  ['btc', '5+3', '5+3 BTC', '= 8.00000000 BTC', '≈ 320,000 USD', true],
  ['btc', '5+', '5+ BTC', undefined, '≈ 200,000 USD', true],
  ['btc', '5+-', '5- BTC', undefined, '≈ 200,000 USD', true],
  ['btc', '5/0', '5/0 BTC', '= 0.00000000 BTC', '≈ 0.00 USD', false],
  ['btc', '1.2.3', '1.2.3 BTC', UNCLEAR_AMOUNT, '≈ 0.00 USD', false],
  ['btc', '1,125', '1.125 BTC', undefined, '≈ 45,000 USD', true],
  ['USD', '12,50', '12.50 USD', undefined, '≈ 0.00031250 BTC', true],
  ['USD', '1,500', '1.500 USD', UNCLEAR_AMOUNT, '≈ 0 BTC', false],
  ['USD', '5+1,500', '5+1.500 USD', UNCLEAR_AMOUNT, '≈ 0 BTC', false],
  ['nvx', '*1', '1 NVX', undefined, '≈ 0.80 USD', true],
  [
    'nvx',
    '12345678901234567890+',
    '1234567890123456789+ NVX',
    undefined,
    '≈ 987,654,312,098,765,400 USD',
    true,
  ],
  ['USD', '12*10', '12*10 USD', '= 120.00 USD', '≈ 0.00300000 BTC', true],
  ['USD', '0.0001', '0.0001 USD', undefined, '≈ N/A BTC', false],
  ['AUD', '10', '10 AUD', undefined, '≈ N/A BTC', false],
])('shows what is typed in %s: %j', async (unit, keys, typed, result, converted, canSend) => {
  // Units in capitals are money here. Passing one as `currency` makes the page start with it,
  // although `open` stores a preference for coins.
  const isFiat = unit === unit.toUpperCase();
  const { press, shown } = await open(isFiat ? { coin: 'btc', currency: unit } : { coin: unit });
  await press(keys);
  expect(shown()).toEqual({ typed, result, converted, canSend });
});

// Nothing typed is worth 0 at whatever rate, so N/A appears just when there is an amount to
// convert.
it('gives coins no value of 0 where their rate is missing', async () => {
  const settings = { alternativeIsoCode: 'AUD' };
  TestBed.inject(ConfigProvider).set({ wallet: { settings } });
  const { press, shown } = await open({ coin: 'btc' });
  expect(shown().converted).toBe('≈ 0.00 AUD');
  await press('1');
  expect(shown().converted).toBe('≈ N/A AUD');
});

// Does without `open`, because keys have to arrive before `ionViewWillEnter` and right after it,
// while the preference is still being applied. The listener exists from the constructor on, so
// none of the three keys may get lost.
it('keeps what is typed before the page shows, until it is left', async () => {
  await TestBed.inject(ViewStore).set('FiatConverter', false);
  const fixture = TestBed.createComponent(AmountPage);
  const page = fixture.componentInstance;
  fixture.componentRef.setInput('coin', 'btc');
  await fixture.whenStable();
  const press = (key: string) => document.dispatchEvent(new KeyboardEvent('keydown', { key }));
  press('0');
  page.ionViewWillEnter();
  press('.');
  await fixture.whenStable();
  press('5');
  const typed = async () => {
    await fixture.whenStable();
    return (fixture.nativeElement as HTMLElement).querySelector('output')!.textContent.trim();
  };
  expect(await typed()).toBe('0.5 USD');

  // A swipe back that is given up
  page.ionViewWillLeave();
  page.ionViewWillEnter();
  expect(await typed()).toBe('0.5 USD');

  // `ionViewDidLeave` is what clears the amount. The unit stays USD, as the preference is applied
  // at the first entry and not again.
  page.ionViewWillLeave();
  page.ionViewDidLeave();
  page.ionViewWillEnter();
  expect(await typed()).toBe('0.00 USD');
});

// One base unit of a coin with 7 decimals is 1e-7 as a JavaScript number, so the page has to write
// it out in full. The coin comes from the wallet, as no input names one.
it('sends all that the wallet has', async () => {
  wallet = { coin: 'nvx', cachedStatus: { availableBalanceSat: 1 } };
  const { tap, shown } = await open({});
  await tap('Send Max');
  expect(shown().typed).toBe('0.0000001 NVX');
  expect(push).toHaveBeenCalledExactlyOnceWith(
    'ConfirmPage',
    expect.objectContaining({ amount: '1', coin: 'nvx', useSendMax: true }),
  );
});

// The coins match, so it is the recipient check that makes `ngOnInit` drop the testnet wallet.
// Without a wallet, Send Max skips the balance of 5 and passes on the empty entry as 0, with
// `useSendMax` telling the next page to find the sum.
it.each([
  ['btc', '1BoatSLRHtKNngkdXEeobR76b53LETtpyT'],
  ['eth', 'ethereum:0x9858EfFD232B4033E47d90003D41EC34EcaEda94@1'],
])('sends all of no test wallet that a link to %s has opened above', async (coin, toAddress) => {
  wallet = { coin, network: 'testnet', cachedStatus: { availableBalanceSat: 5 } };
  const { tap } = await open({ coin, toAddress });
  await tap('Send Max');
  expect(push).toHaveBeenCalledExactlyOnceWith(
    'ConfirmPage',
    expect.objectContaining({ amount: '0', toAddress, useSendMax: true }),
  );
});

// `sendMax` checks for an unknown balance first, then for a missing rate, then for a balance of 0,
// where a pending amount decides which shortage is told. It refuses before it writes to the entry,
// so the placeholder stays.
it.each([
  ['a wallet with locked funds', { availableBalanceSat: 0 }, {}, '0 BTC', 'locked by pending'],
  [
    'a wallet with unconfirmed funds',
    { availableBalanceSat: 0, pendingAmount: 5 },
    {},
    '0 BTC',
    'not have enough confirmed funds',
  ],
  ['a wallet of unknown balance', {}, {}, '0 BTC', 'balance of this wallet is not known'],
  [
    'a currency without a rate',
    { availableBalanceSat: 5 },
    { currency: 'AUD' },
    '0.00 AUD',
    'exchange rate is not known',
  ],
])('sends nothing from %s, and tells why', async (_, cachedStatus, params, typed, reason) => {
  wallet = { coin: 'btc', cachedStatus };
  const { tap, shown } = await open(params);
  await tap('Send Max');
  expect(shown().typed).toBe(typed);
  expect(push).not.toHaveBeenCalled();
  expect(sheets).toEqual([expect.stringContaining(reason)]);
});

// If the refused 0.00 had been left in the entry, the digits typed next would be added to it.
it('takes an amount after it had nothing to send', async () => {
  wallet = { coin: 'btc', cachedStatus: { availableBalanceSat: 0 } };
  const { press, shown, tap } = await open({ currency: 'USD' });
  await tap('Send Max');
  await press('50');
  expect(shown().typed).toBe('50 USD');
  expect(push).not.toHaveBeenCalled();
});

it('lets the next page find out how much a card can take, which takes no less than 1', async () => {
  const params = { id: 'c', nextPage: 'QuenroCardTopUpPage', currency: 'USD' } as const;
  const { press, shown, tap } = await open(params);
  await press('0.99');
  expect(shown().canSend).toBe(false);
  await press('9');
  await press('+1');
  expect(shown().canSend).toBe(true);
  // Removes the 7 characters of `0.999+1`, since Send Max is offered just while the entry is
  // empty.
  for (let i = 0; i < 7; i++) {
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Backspace' }));
  }
  await press('');
  await tap('Send Max');
  expect(push).toHaveBeenCalledExactlyOnceWith('QuenroCardTopUpPage', {
    id: 'c',
    amount: null,
    currency: 'USD',
    useSendMax: true,
  });
});

// The card takes 1 to 500, and a fee of 5 applies from 1 to 100. So 50 brings up the fee notice
// and is pushed once that is accepted, which calls `finish` again without the notice. 150 lies
// above the fee's range and passes straight on.
it.each([
  ['0.5', undefined, 'below-minimum-gift-card-amount', 0],
  ['600', undefined, 'above-maximum-gift-card-amount', 0],
  ['50', undefined, 'activation-fee-included', 0],
  ['50', true, 'activation-fee-included', 1],
  ['150', undefined, undefined, 1],
])('buys a gift card for %s, after the answer %s, with the notice %s', async (...facts) => {
  const [keys, accepted, sheet, pushed] = facts;
  answer = accepted;
  const amountRange = { min: 1, max: 100 };
  // Has to be in place before `open`, because `ngOnInit` asks for the limits.
  vi.spyOn(TestBed.inject(GiftCardProvider), 'getCardConfig').mockResolvedValue({
    name: 'shop',
    logo: '',
    icon: '',
    cardImage: '',
    displayName: 'Shop',
    currency: 'USD',
    minAmount: 1,
    maxAmount: 500,
    activationFees: [{ type: 'fixed', amountRange, fee: 5 }],
  });
  const { press, enter } = await open({
    nextPage: 'ConfirmCardPurchasePage',
    cardName: 'shop',
    currency: 'USD',
    fixedUnit: true,
  });
  await press(keys);
  enter();
  expect(sheets).toEqual(sheet ? [sheet] : []);
  expect(push).toHaveBeenCalledTimes(pushed);
});

// Asking to change the unit empties the entry even if the answer keeps it in money: 5 USD turns
// into 0.00 USD. The notice comes once, so the second tap switches right away.
it('starts with what the user likes to type, and asks for that at the first change', async () => {
  const { press, shown, tap } = await open({ coin: 'btc' }, false);
  await press('5');
  expect(shown().typed).toBe('5 USD');

  await tap('BTC');
  expect(shown().typed).toBe('0.00 USD'); // The answer was none, which counts as money.
  expect(sheets).toEqual(['convert-to-fiat-notice']);
  await tap('BTC');
  expect(shown().typed).toBe('0 BTC');
  expect(sheets).toHaveLength(1);
});

// `doge` is not offered, and after the last coin the switch returns to the currency: four rounds
// show the whole cycle. The answer `true` accepts coins at the notice that the first tap brings.
it('offers the coins that were asked for, and the currency behind them', async () => {
  const { shown, tap } = await open({ coin: 'btc,doge,nvx', currency: 'EUR' });
  const units = [];
  for (let i = 0; i < 4; i++) {
    units.push(shown().typed?.split(' ')[1]);
    answer = true;
    await tap('EUR');
  }
  expect(units).toEqual(['EUR', 'BTC', 'NVX', 'EUR']);
});
