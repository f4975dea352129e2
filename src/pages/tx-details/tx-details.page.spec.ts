/*
 * Runs the transaction page with its template against stubbed wallet, profile, rate, popup and
 * link providers. Each test builds the page through create(), then drives it by leaving the memo
 * field, clicking, publishing service events or settling a promise it holds back. The mocks are
 * shared by the whole file, so beforeEach brings them back to a known state. An answer meant for
 * the first load has to be queued before create(), because the page asks for it while it starts.
 */
import { TestBed } from '@angular/core/testing';
import type { Notification } from 'wallet-client';
import { PageStack } from '../../components/page-stack/page-stack.directive';
import type { TxHistoryItem, Wallet } from '../../models/wallet';
import { ConfigProvider } from '../../providers/config/config.provider';
import { EventsProvider } from '../../providers/events/events.provider';
import { ExternalLinkProvider } from '../../providers/external-link/external-link.provider';
import { OnGoingProcessProvider } from '../../providers/on-going-process/on-going-process.provider';
import { PopupProvider } from '../../providers/popup/popup.provider';
import { ProfileProvider } from '../../providers/profile/profile.provider';
import { RateProvider } from '../../providers/rate/rate.provider';
import { TwcProvider } from '../../providers/twc/twc.provider';
import { getAddressView } from '../../providers/wallet/coins';
import { WalletProvider } from '../../providers/wallet/wallet.provider';
import { TxDetailsPage } from './tx-details.page';

const TX = { txid: 't', action: 'moved', amount: 2_000_000_000, fees: 0, outputs: [], time: 1 };

/**
 * Echoes the note it is given, so a save succeeds unless a test queues something else.
 */
const editTxNote = vi.fn((_: Wallet, note: object) => Promise.resolve(note));
const getTx = vi.fn<() => Promise<object>>();
const getTxNote = vi.fn<() => Promise<object | undefined>>();
const open = vi.fn<(url: string) => Promise<void>>();
const pop = vi.fn();
const showAlert = vi.fn();

/**
 * Builds the page for wallet 'w' and transaction 't'. The history holds the very object that getTx
 * gives back, so the page knows the payment from the start and doesn't show it a second time when
 * the answer comes.
 */
async function create(facts: object = {}, { coin = 'nvx', network = 'livenet' } = {}) {
  const entry = { ...TX, ...facts } as unknown as TxHistoryItem;
  const wallet = { coin, network, credentials: { n: 1 }, completeHistory: [entry] };
  // Queued behind anything the test has queued already: a rejection set up before create() is
  // served first, and this entry is left for a second call.
  getTx.mockResolvedValueOnce(entry);
  const getHistoricFiatRate = () => Promise.resolve({ rate: 1234.567 });
  const getLowAmount = () => Promise.resolve(0);
  TestBed.configureTestingModule({
    providers: [
      { provide: ExternalLinkProvider, useValue: { open } },
      { provide: PageStack, useValue: { pop } },
      { provide: PopupProvider, useValue: { showAlert } },
      { provide: ProfileProvider, useValue: { getWallet: () => wallet } },
      { provide: RateProvider, useValue: { getHistoricFiatRate, toFiat: () => null } },
      {
        provide: WalletProvider,
        useValue: { editTxNote, getAddressView, getLowAmount, getTx, getTxNote },
      },
    ],
  });
  await TestBed.inject(TwcProvider).load();
  // The page reads the config while its fields are initialised, so it must be loaded before the
  // component is created.
  await TestBed.inject(ConfigProvider).load();
  const fixture = TestBed.createComponent(TxDetailsPage);
  // Both inputs are required and are read in ngOnInit, so they are set before the first change
  // detection.
  fixture.componentRef.setInput('walletId', 'w');
  fixture.componentRef.setInput('txid', 't');
  await fixture.whenStable();
  const element = fixture.nativeElement as HTMLElement;
  // Types the text, if there is one, then leaves the field, which is what makes the page save. An
  // argument of '' counts as typing and empties the memo; no argument only leaves it. Returns what
  // the field shows afterwards.
  const leaveMemo = async (typed?: string) => {
    const field = element.querySelector('ion-textarea')!;
    if (typed !== undefined) {
      field.dispatchEvent(new CustomEvent('ionInput', { detail: { value: typed } }));
    }
    field.dispatchEvent(new CustomEvent('ionBlur', { bubbles: true }));
    await fixture.whenStable();
    return field.value;
  };
  return { element, leaveMemo, wallet };
}

beforeEach(() => {
  // Forgets the calls but keeps implementations and queued answers. That is why getTx is reset as
  // well: an entry that one test left unused would be served in the next.
  vi.clearAllMocks();
  getTx.mockReset();
  // Also replaces a promise that an earlier test gave to every call.
  getTxNote.mockResolvedValue(undefined);
});

// The columns are the title, the facts of the transaction, what is typed, and the body that should
// be stored. An undefined third column means that the field is only left, and an undefined fourth
// one that editTxNote has no last call.
it.each([
  ['nothing', {}, undefined, undefined],
  ['nothing', { message: 'rent' }, undefined, undefined],
  ['nothing', { note: { body: 'rent' } }, undefined, undefined],
  ['what was typed', { message: 'rent' }, 'deposit', 'deposit'],
  ['that it was emptied', { message: 'rent' }, '', ''],
])('leaving the memo stores %s: %j', async (_, facts, typed, stored) => {
  const { leaveMemo } = await create(facts);
  await leaveMemo(typed);
  expect(editTxNote.mock.lastCall?.[1]).toEqual(
    stored === undefined ? undefined : { txid: 't', body: stored },
  );
});

// The empty body matters: a note that was emptied must win over the message 'rent' and not fall
// back to it.
it.each(['deposit', ''])(
  'shows the note of another velker that arrives late: "%s"',
  async (body) => {
    let answer!: (note: object) => void;
    getTxNote.mockReturnValue(new Promise((resolve) => (answer = resolve)));
    const { leaveMemo, wallet } = await create({ message: 'rent' });
    // Not awaited yet, so that the note arrives while the field is being left. As nothing was
    // typed, the page must take the note over and store nothing.
    const left = leaveMemo();
    answer({ txid: 't', body });
    await left;
    expect(await leaveMemo()).toBe(body);
    expect(editTxNote).not.toHaveBeenCalled();
    expect(wallet.completeHistory[0].note?.body).toBe(body);
  },
);

// The older note is asked for during the save and answers after it. The save gives editedOn 2 and
// the late answer 1, so the page has to drop the answer.
it('keeps a memo that was stored while an older one was on its way', async () => {
  const { leaveMemo, wallet } = await create({ note: { body: 'rent', editedOn: 1 } });
  let answer!: (note: object) => void;
  getTxNote.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  // Serves the refresh that the event below sets off.
  getTx.mockResolvedValueOnce(wallet.completeHistory[0]);
  editTxNote.mockImplementationOnce(async (_, note) => {
    const data = { coin: 'nvx', network: 'livenet' };
    TestBed.inject(EventsProvider).publish('twsEvent', 'w', 'NewBlock', { data } as Notification);
    // Holds the save back until the refresh has asked for the note a second time; the first
    // request was made in create(). The timeout leaves room for the page's debounce of 1000 ms.
    await expect.poll(() => getTxNote, { timeout: 2000 }).toHaveBeenCalledTimes(2);
    return { ...note, editedOn: 2 };
  });
  await leaveMemo('deposit');
  await expect.poll(() => wallet.completeHistory[0].note?.body, { timeout: 3000 }).toBe('deposit');
  answer({ txid: 't', body: 'rent', editedOn: 1 });
  expect(await leaveMemo()).toBe('deposit');
});

// The first save hangs until store() is called, by which time the longer text is typed and its
// save waits for its turn. When 'rent' is stored at last, it must neither replace the field nor
// count as the newest text.
it('keeps the memo that was typed last, however late an earlier one is stored', async () => {
  const { leaveMemo } = await create();
  let store!: () => void;
  editTxNote.mockImplementationOnce(
    (_, note) => new Promise((resolve) => (store = () => resolve(note))),
  );
  await leaveMemo('rent');
  await leaveMemo('rent and deposit');
  store();
  const stored = { txid: 't', body: 'rent and deposit' };
  await expect.poll(() => editTxNote.mock.lastCall?.[1]).toEqual(stored);
  expect(await leaveMemo()).toBe('rent and deposit');
});

it.each([
  ['invalid', 'Not paid. Another payment took its place.'],
  ['failed', 'Failed. Nothing was paid; the fee is gone.'],
])('shows what a payment that is %s was to pay, and that it did not', async (action, text) => {
  const outputs = [{ toAddress: '1Bob', amount: 10_000_000 }];
  const { element } = await create({ action, outputs, confirmations: 0 });
  expect(element.querySelector('.notice')!.textContent).toBe(text);
  // This is the output's 10_000_000. The amount in TX, 2_000_000_000, would be 200 NVX.
  expect(element.querySelector('.total')!.textContent).toContain('1.00 NVX');
  expect(element.querySelector('page-multiple-outputs')!.textContent).toContain('1Bob');
  expect(element.textContent).not.toContain('unconfirmed?');
});

// 20_000_000_000 is 2,000 NVX, and 2,000 × 1234.567 is 2,469,134. Multiplying by the rounded rate
// 1,234.57 would give 2,469,140, so the test also proves that rounding comes last.
it('tells what an amount of thousands was worth at its time', async () => {
  const { element } = await create({ amount: 20_000_000_000 });
  expect(element.querySelector('ion-content .band')!.textContent).toContain(
    '2,469,134 USD @ 1,234.57 USD per NVX',
  );
});

// For btc and bch the path names the network, with livenet turned into mainnet. For nvx the
// transaction id goes into the query.
it.each([
  ['btc', 'livenet', 'https://127.0.0.1:3232/#/BTC/mainnet/tx/t'],
  ['bch', 'testnet', 'https://127.0.0.1:3232/#/BCH/testnet/tx/t'],
  ['nvx', 'testnet', 'http://127.0.0.1:3232/#/TX?loading=true&TX=t'],
])('finds %s of %s at an explorer', async (coin, network, url) => {
  const { element } = await create({}, { coin, network });
  element.querySelector<HTMLElement>('.actions ion-button')!.click();
  expect(open.mock.lastCall?.[0]).toBe(url);
});

it('closes when the payment is gone, but not while the history is being fetched', async () => {
  getTx.mockRejectedValueOnce(new Error('HISTORY_IN_PROGRESS'));
  const { element } = await create();
  expect(element.textContent).toContain('Moved Funds');
  expect(pop).not.toHaveBeenCalled();

  // Destroys the first page, which ends its pending retry, and lets create() configure the
  // providers again.
  TestBed.resetTestingModule();
  // The entry that the first create() queued may still be there, and would be served before the
  // rejection.
  getTx.mockReset().mockRejectedValueOnce(new Error('Could not get transaction'));
  await create();
  expect(pop).toHaveBeenCalledOnce();
  expect(showAlert).toHaveBeenCalledOnce();
});

it('shows a known payment at once, and keeps it without a connection', async () => {
  // The real provider is in use here, so the spy sits on its prototype. The busy sign is only for
  // a payment that the history doesn't know.
  const busy = vi.spyOn(OnGoingProcessProvider.prototype, 'set');
  let fail!: (error: Error) => void;
  getTx.mockReturnValueOnce(new Promise((_, reject) => (fail = reject)));
  const { element, leaveMemo } = await create();
  expect(element.textContent).toContain('Moved Funds');
  fail(new Error('Network error'));
  expect(await leaveMemo('rent')).toBe('rent');
  expect(busy).not.toHaveBeenCalled();
  expect(pop).not.toHaveBeenCalled();
});

it('tells at once that another payment took its place', async () => {
  const { element, wallet } = await create({ action: 'received', confirmations: 0 });
  // A copy with another action stands for the changed payment; the entry in the history stays as
  // it was.
  getTx.mockResolvedValueOnce({ ...wallet.completeHistory[0], action: 'invalid' });
  // Coin and network have to match the wallet's, or the page ignores the event.
  const data = { coin: 'nvx', network: 'livenet' };
  TestBed.inject(EventsProvider).publish('twsEvent', 'w', 'UpdateTx', { data } as Notification);
  await expect.poll(() => element.textContent).toContain('Another payment took its place');
});

it('closes no page that lies over it', async () => {
  const { element } = await create();
  // Stands for a page opened later, which the page recognises by its being the next sibling
  // element.
  element.after(document.createElement('page-amount'));
  getTx.mockReset().mockRejectedValueOnce(new Error('Could not get transaction'));
  const data = { coin: 'nvx', network: 'livenet' };
  TestBed.inject(EventsProvider).publish('twsEvent', 'w', 'NewBlock', { data } as Notification);
  await expect.poll(() => getTx, { timeout: 2000 }).toHaveBeenCalled();
  // Lets the rejection run through the page's handlers first. Without this turn of the event loop
  // the check could pass before the page had a chance to close.
  await new Promise((resolve) => setTimeout(resolve));
  expect(pop).not.toHaveBeenCalled();
});
