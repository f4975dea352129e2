/*
 * These tests mount TxpDetailsPage in Angular's TestBed with a payment as its input and put small
 * fakes in place of the providers that would reach the service. Each one loads TwcProvider and
 * ConfigProvider before it creates the component, as the page reads the config while it is
 * constructed. What counts is mostly the rendered text; where that says too little, a test reads
 * the page's protected members by bracket access. Promises that a test settles by hand, or never
 * settles, fix the order in which answers reach the page.
 */
import { TestBed } from '@angular/core/testing';
import type { Notification, Txp } from 'wallet-client';
import { toNumber } from 'wallet-client/wire-amounts';
import type { Wallet } from '../../models/wallet';
import { ConfigProvider } from '../../providers/config/config.provider';
import { EventsProvider } from '../../providers/events/events.provider';
import { PlatformProvider } from '../../providers/platform/platform.provider';
import { Overlay } from '../../providers/overlay/overlay';
import { OverlayProvider } from '../../providers/overlay/overlay.provider';
import { PayproProvider } from '../../providers/paypro/paypro.provider';
import { TwcProvider } from '../../providers/twc/twc.provider';
import { WalletProvider } from '../../providers/wallet/wallet.provider';
import { TxpDetailsPage } from './txp-details.page';

/**
 * The least a pending proposal needs here. It has no deleteLockTime, so a fetched copy may be
 * deleted at once, and each test spreads it and overrides what it cares about.
 */
const TXP = {
  id: 't',
  coin: 'btc',
  amount: 1,
  fee: 1,
  actions: [],
  outputs: [],
  status: 'pending',
  exact: { proposal: {} },
};

// Three calls of getTxp are expected: one on opening, one for UpdateTx and one for the removal of
// 't'. The removal of 'another' must cause none.
it('asks when it opens and after news of its payment, and offers no removed one again', async () => {
  const getTxp = vi.fn<() => Promise<Txp>>();
  const renewTxp = (_: Wallet, txp: Txp) => Promise.resolve(txp);
  TestBed.configureTestingModule({
    providers: [
      { provide: Overlay, useValue: {} },
      { provide: WalletProvider, useValue: { getTxp, renewTxp } },
    ],
  });
  await TestBed.inject(TwcProvider).load();
  await TestBed.inject(ConfigProvider).load();
  const fixture = TestBed.createComponent(TxpDetailsPage);
  const wallet = { id: 'w', coin: 'btc', canSign: true, credentials: { n: 2, velkerId: 'me' } };
  fixture.componentRef.setInput('tx', { ...TXP, requiredSignatures: 2, wallet });
  const text = () => (fixture.nativeElement as HTMLElement).textContent;

  // The list doesn't know yet that someone else has signed.
  const signed = { ...TXP, requiredSignatures: 2, actions: [{ type: 'accept', velkerId: 'ann' }] };
  // One accept out of two required signatures makes this velker the last signer. The text
  // therefore changes from 'Click to accept' to 'Click to send' only if the page fetched the
  // payment on opening.
  getTxp.mockResolvedValueOnce(signed as unknown as Txp);
  await fixture.whenStable();
  await expect.poll(text).toContain('Click to send');

  // The answer to UpdateTx is held back while the removal arrives. Were the two requests to run
  // side by side, the old answer would come last and bring the removed payment back with its
  // buttons.
  let answer!: (txp: Txp) => void;
  getTxp.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const { TX_NOT_FOUND } = TestBed.inject(TwcProvider).getErrors();
  getTxp.mockRejectedValueOnce(new TX_NOT_FOUND());
  // The first event names no proposal, which the page takes as possibly its own. The second names
  // a foreign one and has to be skipped.
  const news = [
    ['UpdateTx', {}],
    ['TxProposalRemoved', { txProposalId: 'another' }],
    ['TxProposalRemoved', { txProposalId: 't' }],
  ] as const;
  for (const [type, data] of news) {
    TestBed.inject(EventsProvider).publish('twsEvent', 'w', type, { data } as Notification);
  }
  // A full turn of the event loop gives a request that wrongly did not wait its turn the time to
  // finish before the held answer is released.
  await new Promise((resolve) => setTimeout(resolve));
  answer(TXP as unknown as Txp);
  await expect.poll(() => getTxp).toHaveBeenCalledTimes(3);
  await fixture.whenStable();
  expect(text()).toContain('The payment was removed by creator');
  expect(text()).not.toContain('Reject');
});

// The clock starts at 0 and deleteLockTime is 600 seconds, so the timer is due after 600,000 ms.
// After 599 seconds the button must be missing, and one second later it must be there.
it('offers to delete a payment as soon as that is allowed', async () => {
  // Date is faked along with the timers because the page subtracts Date.now() from the lock time
  // to get its delay.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  TestBed.configureTestingModule({ providers: [{ provide: Overlay, useValue: {} }] });
  await TestBed.inject(TwcProvider).load();
  await TestBed.inject(ConfigProvider).load();
  const fixture = TestBed.createComponent(TxpDetailsPage);
  const wallet = { id: 'w', coin: 'btc', credentials: { n: 2, velkerId: 'me' } };
  fixture.componentRef.setInput('tx', { ...TXP, deleteLockTime: 600, wallet });
  const textAfter = (seconds: number) => {
    vi.advanceTimersByTime(seconds * 1000);
    fixture.detectChanges();
    return (fixture.nativeElement as HTMLElement).textContent;
  };
  // Passing no time at all still renders the page once, which runs ngOnInit and the effect that
  // starts the timer.
  textAfter(0);
  expect(textAfter(599)).not.toContain('Delete Payment Proposal');
  expect(textAfter(1)).toContain('Delete Payment Proposal');
});

it('tells whoever signs that a payment may call a contract', async () => {
  const call = { ...TXP, coin: 'eth', exact: { proposal: { eth: { data: '0x01' } } } };
  // A promise that never settles keeps the payment from the input on screen, so the text can only
  // stem from the proposal's own data field.
  const getTxp = () => new Promise(() => undefined);
  TestBed.configureTestingModule({
    providers: [
      { provide: Overlay, useValue: {} },
      { provide: WalletProvider, useValue: { getTxp } },
    ],
  });
  await TestBed.inject(TwcProvider).load();
  await TestBed.inject(ConfigProvider).load();
  const fixture = TestBed.createComponent(TxpDetailsPage);
  const wallet = { id: 'w', coin: 'eth', credentials: { n: 2, velkerId: 'me' } };
  fixture.componentRef.setInput('tx', { ...call, wallet });
  await fixture.whenStable();
  expect((fixture.nativeElement as HTMLElement).textContent).toContain('This payment carries data');
});

// Between 2^60 and 2^61 neighbouring doubles lie 256 apart. Both strings and the numeric literal
// below therefore become the same double, 1234567890123457024, and the page has to accept either
// as the merchant's amount.
it.each(['1234567890123457000', '1234567890123457024'])(
  'takes a payment of %s wei for the one that a merchant asks for',
  async (digits) => {
    const amount = 1234567890123457000;
    const payProUrl = 'https://shop.example/i/1';
    const payee = { toAddress: '0x9858EfFD232B4033E47d90003D41EC34EcaEda94' };
    // The output carries a number made by toNumber, while the exact proposal keeps all digits as a
    // string. The page compares the latter with the merchant's amount.
    const tx = {
      ...{ ...TXP, coin: 'eth', payProUrl },
      outputs: [{ ...payee, amount: toNumber(digits) }],
      exact: { proposal: { outputs: [{ ...payee, amount: digits }] } },
    };
    const request = { ...payee, amount, network: 'livenet', payProUrl };
    const getPayProDetails = () => Promise.resolve(request);
    const wallets = { getTxp: () => new Promise(() => undefined), getAddressView: () => '' };
    TestBed.configureTestingModule({
      providers: [
        { provide: Overlay, useValue: {} },
        { provide: PayproProvider, useValue: { getPayProDetails } },
        { provide: WalletProvider, useValue: wallets },
      ],
    });
    await TestBed.inject(TwcProvider).load();
    await TestBed.inject(ConfigProvider).load();
    const fixture = TestBed.createComponent(TxpDetailsPage);
    const wallet = {
      ...{ id: 'w', coin: 'eth', network: 'livenet', canSign: true, serviceTime: Date.now },
      credentials: { n: 1, velkerId: 'me' },
    };
    fixture.componentRef.setInput('tx', { ...tx, pendingForUs: true, wallet });
    await fixture.whenStable();
    // The request is stored only after it passed the comparison. A mismatch would also have marked
    // it as lost, and isOpenForUs would then be false.
    expect(fixture.componentInstance['txp']().paypro).toEqual(request);
    expect(fixture.componentInstance['isOpenForUs']()).toBe(true);
  },
);

// The page is destroyed while the signature is still under way. The finish modal then has to name
// the amount, which it otherwise leaves out: 1e6 satoshis are '0.01 BTC'.
it('tells which payment was sent while a link has opened another page in place of this one', async () => {
  let send!: (txp: object) => void;
  const wallets = {
    getTxp: () => new Promise(() => undefined),
    publishAndSign: () => new Promise((resolve) => (send = resolve)),
  };
  // The page waits for closed before it dismisses itself, so the fake has to offer a promise that
  // resolves.
  const openModal = vi.fn(() => ({ closed: Promise.resolve() }));
  TestBed.configureTestingModule({
    providers: [
      { provide: Overlay, useValue: { dismiss: () => Promise.resolve() } },
      { provide: OverlayProvider, useValue: { openModal } },
      { provide: WalletProvider, useValue: wallets },
    ],
  });
  await TestBed.inject(TwcProvider).load();
  await TestBed.inject(ConfigProvider).load();
  const fixture = TestBed.createComponent(TxpDetailsPage);
  const wallet = { id: 'w', coin: 'btc', canSign: true, credentials: { n: 2, velkerId: 'me' } };
  fixture.componentRef.setInput('tx', { ...TXP, amount: 1e6, pendingForUs: true, wallet });
  await fixture.whenStable();
  // The method runs synchronously up to the call of publishAndSign, so send is already assigned
  // when it returns and the page can be destroyed right after.
  fixture.componentInstance['onConfirm']();
  fixture.destroy();
  send({ txid: 'id' });
  const texts = { finishText: 'Payment Sent', finishComment: '0.01 BTC' };
  await expect
    .poll(() => openModal.mock.lastCall)
    .toEqual(['FinishModalPage', texts, expect.anything()]);
});

const WIDTH = 400;

// The fee rises from 10 to 11 between the start and the end of the gesture. That approval must not
// count, whereas one made after the reading time must sign with the fee of 11.
it.each(['phone', 'desktop'])(
  'takes no approval of a fee that was not seen on a %s',
  async (shell) => {
    const isPhoneShell = shell === 'phone';
    const published = { ...TXP, coin: 'eth', fee: 10 };
    let renew!: (txp: object) => void;
    const renewTxp = () => new Promise((resolve) => (renew = resolve));
    const publishAndSign = vi.fn(() => new Promise(() => undefined));
    const getTxp = () => Promise.resolve(published);
    TestBed.configureTestingModule({
      providers: [
        { provide: Overlay, useValue: {} },
        { provide: WalletProvider, useValue: { getTxp, renewTxp, publishAndSign } },
      ],
    });
    // This has to precede createComponent, since the page copies the flag into a field when it is
    // constructed.
    Object.defineProperty(TestBed.inject(PlatformProvider), 'isPhoneShell', {
      value: isPhoneShell,
    });
    vi.spyOn(Element.prototype, 'clientWidth', 'get').mockReturnValue(WIDTH);
    await TestBed.inject(TwcProvider).load();
    await TestBed.inject(ConfigProvider).load();
    const fixture = TestBed.createComponent(TxpDetailsPage);
    const wallet = { id: 'w', coin: 'eth', canSign: true, credentials: { n: 1, velkerId: 'me' } };
    fixture.componentRef.setInput('tx', { ...published, pendingForUs: true, wallet });
    await fixture.whenStable();
    // Once renew is set, the page has fetched the payment and waits for its renewed fee, so the
    // test decides when the rise happens.
    await expect.poll(() => renew).toBeDefined();

    const page = fixture.nativeElement as HTMLElement;
    const touch = (type: string, pageX: number) =>
      page
        .querySelector('.knob')!
        .dispatchEvent(Object.assign(new Event(type), { touches: [{ pageX }] }));
    // On a phone the knob is dragged across the whole mocked width but not released yet. A click
    // has no such first half, so nothing happens on a desktop.
    const begin = () => {
      if (!isPhoneShell) return;
      touch('touchstart', 0);
      touch('touchmove', WIDTH);
    };
    // A footer with a button gets a click unless it is disabled; without a button the drag is
    // released.
    const end = () => {
      const button = page.querySelector<HTMLButtonElement>('ion-footer ion-button');
      if (!button) touch('touchend', WIDTH);
      else if (!button.disabled) button.click();
    };
    begin();
    // The timers are faked before the renewed fee arrives, because the page starts its reading
    // time right after showing it. The second then passes only when the test says so.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    renew({ ...published, fee: 11 });
    await expect.poll(() => fixture.componentInstance['txp']().fee).toBe(11);
    fixture.detectChanges();
    end();
    expect(publishAndSign).not.toHaveBeenCalled();
    // Only the approval waits for the reading time; deleting stays on offer.
    expect(page.textContent).toContain('Delete Payment Proposal');

    // This equals READING_TIME. The seen fee becomes 11, which is no longer below the shown one,
    // and the same gesture now goes through.
    vi.advanceTimersByTime(1000);
    fixture.detectChanges();
    begin();
    end();
    expect(publishAndSign).toHaveBeenCalledWith(wallet, expect.objectContaining({ fee: 11 }));
  },
);
