/*
 * Drives the card page with a stubbed history service and a fixed clock. Each call of
 * `updateHistory` lands in `requests` together with its callback, so a test decides when, and in
 * which order, the answers arrive. `open` creates the page and runs `ngOnInit`, which makes the
 * first request; the later indexes follow from what the test does next. Checks read the page's
 * public signals and the `stack` mock.
 */
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import type { ActivityEntry, CardHistory } from '../../../../providers/quenro-card/activity';
import {
  type HistoryPeriod,
  QuenroCardProvider,
} from '../../../../providers/quenro-card/quenro-card.provider';
import { createPage } from '../../../../testing/create-page';
import { TestDevice } from '../../../../testing/device';
import { QuenroCardPage } from './quenro-card.page';

type Answer = (error?: unknown, history?: CardHistory & { txs: ActivityEntry[] }) => void;

let device: TestDevice;
/** What the page has asked for. */
let requests: { period: HistoryPeriod; answer: Answer }[];
const stack = { pop: vi.fn() };

beforeEach(async () => {
  // Only `Date` is faked: real timers must go on for `vi.waitFor` to poll.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 15, 12) });
  device = await TestDevice.start();
  requests = [];
  stack.pop.mockReset();
  const cards = device.get(QuenroCardProvider);
  // Nothing answers by itself, so a load stays open until the test calls `answer`.
  vi.spyOn(cards, 'updateHistory').mockImplementation((_id, period, answer) => {
    requests.push({ period, answer });
  });
});
afterEach(() => {
  vi.useRealTimers();
  device.stop();
});

function open(): QuenroCardPage {
  const page = createPage(device, QuenroCardPage, stack, { id: 'c' }).instance;
  page.ngOnInit();
  return page;
}

const entry = (date: string | Date, type = 'unload', fields?: object) =>
  ({ ...{ date, type, merchant: {}, price: -1 }, ...fields }) as ActivityEntry;
const history = (currentCardBalance: string, ...txs: ActivityEntry[]) => ({
  ...{ currentCardBalance, txs, transactionList: txs as never },
});

it('asks for the chosen time, by the local clock', () => {
  const page = open();
  for (const range of ['lastMonth', 'all'] as const) page.selectRange(range);
  // Months count from 0: `local(1, 13, 12)` is noon on February 13, which is 30 days before March
  // 15.
  const local = (...[month, day, hour]: number[]) => new Date(2026, month, day, hour).toISOString();
  expect(requests.map(({ period }) => period)).toEqual([
    { startDate: local(1, 13, 12), endDate: local(2, 15, 12) },
    { startDate: local(1, 1, 0), endDate: local(2, 1, 0) },
    { startDate: null, endDate: null },
  ]);

  // The answers come in another order.
  requests[2].answer(null, history('3', entry('2026-01-05T23:30:00.000Z')));
  // This answers request 1 while the counter stands at 3, so it is dropped and the balance stays
  // 3.
  requests[0].answer(null, history('1'));
  expect(page.balance()).toBe(3);
  expect(page.groups()).toMatchObject([{ entries: [{ date: 'Jan 5, 2026' }] }]);
});

it('tells what is still open from what is completed', () => {
  const page = open();
  const now = Date.now();
  const pending = entry(new Date(now - 600_000), '00611', { pending: true });
  const past = entry('2026-03-13T12:00:00.000Z');
  // A date that can't be read must end as an empty text, not as "Invalid Date".
  const undated = entry(new Date(NaN));
  const held = entry(new Date(now + 7_200_000), '93');
  requests[0].answer(null, history('0', pending, past, held, undated));
  expect(page.balance()).toBe(0);
  expect(page.groups()).toMatchObject([
    { name: 'Confirming', entries: [{ date: '10 minutes ago' }] },
    { name: 'Pre-Auth Holds', entries: [{ date: 'in 2 hours' }] },
    { name: 'Completed', entries: [{ date: 'Mar 13, 2026' }, { date: '' }] },
  ]);
});

it('invites to add funds only if nothing has ever happened', () => {
  const page = open();
  requests[0].answer(null, history('5'));
  // An empty period makes the page look at all time by itself. That is `requests[1]`, and the old
  // entry in it keeps `getStarted` false.
  requests[1].answer(null, history('5', entry('2025-01-05T12:00:00.000Z')));
  expect(requests[1].period.startDate).toBeNull();
  expect([page.balance(), page.getStarted()]).toEqual([5, false]);

  page.update();
  requests[2].answer(null, history('0'));
  requests[3].answer(null, history('0'));
  expect(page.getStarted()).toBe(true);
});

it('closes if the card can not be read, but not while another page stands over it', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const showAlert = vi.spyOn(device.get(PopupProvider), 'showAlert').mockResolvedValue();
  const page = open();
  // Once the page is left, a failure is only noted: no alert, no pop.
  page.ionViewWillLeave();
  requests[0].answer('Card not found');
  expect(showAlert).not.toHaveBeenCalled();

  // The noted failure makes the page ask again on return, which gives `requests[1]`.
  page.ionViewWillEnter();
  requests[1].answer('Card not found');
  expect(showAlert).toHaveBeenCalledWith('Card not found', 'Could not get transactions');
  // The pop comes after the alert's promise, so it has not happened yet when `answer` returns.
  await vi.waitFor(() => expect(stack.pop).toHaveBeenCalledOnce());
  expect(page.balance()).toBeNull();
});
