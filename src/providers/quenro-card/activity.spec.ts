/*
 * Checks how card transactions and top-up invoices become one list of activity entries. `bought`
 * gives a complete purchase in which each test changes only what it is about. The expected
 * balances follow from counting back through the list, and the pending top-ups come before the
 * transactions, in reverse order of the invoices.
 */
import { variantsOf } from '../../testing/variants';
import { type CardTransaction, type TopUpInvoice, _processTransactions } from './activity';
import { iconMap } from './merchant-icons';

const HOUR = 3_600_000;

const bought = (facts: Partial<CardTransaction> = {}): CardTransaction => ({
  amount: '-10.00',
  fee: '1.50',
  timestamp: '2026-12-31T20:00:00Z',
  merchant: { name: 'ACME STORE', city: 'PARIS' },
  mcc: 5411,
  description: ['Groceries'],
  type: '100 = Purchase',
  ...facts,
});

it('describes what was bought', () => {
  // The price includes the fee, -10 + 1.5 = -8.5, but the balance before the purchase doesn't: 50
  // + 10 = 60. The type begins with none of the service's own codes, so the merchant's data is
  // shown, in lower case.
  expect(_processTransactions([], { endingBalance: '50', transactionList: [bought()] })).toEqual([
    {
      date: '2026-12-31T20:00:00Z',
      category: 5411,
      merchant: { name: 'acme store', city: 'paris', location: 'paris' },
      price: -8.5,
      type: '100 = Purchase',
      runningBalance: 60,
      icon: 'food',
      desc: 'Groceries',
    },
  ]);
});

// The first two types replace the merchant as a whole, so nothing of Paris is left. The `unload`
// types replace only the description and keep the shop with its category, hence the food icon.
it.each([
  ['602 = ATM', 'ATM Withdrawal Fee', '', '', 'default'],
  ['load', 'Quenro', 'Atlanta, GA', 'Top-Up', 'bitcoin-topup'],
  ['unload | pos', 'acme store', 'paris', 'Purchase', 'food'],
  ['unload | epos', 'acme store', 'paris', 'Online Purchase', 'food'],
])("shows the service's own type %s", (type, name, location, desc, icon) => {
  const [entry] = _processTransactions([], { transactionList: [bought({ type })] });
  expect(entry).toMatchObject({ merchant: { name, location }, desc, icon });
});

it('reads older and incomplete transactions', () => {
  const { amount, type } = bought();
  const old = { amount, type, date: '12/31/2026', time: '235958' };
  const [entry] = _processTransactions([], { transactionList: [old] });
  // The date is read as local time, and months count from 0, so 12 becomes 11.
  expect(entry.date).toEqual(new Date(2026, 11, 31, 23, 59, 58));
  expect(entry).toMatchObject({ merchant: { location: '' }, desc: '', price: -10 });
  const bare = { amount, fee: null, merchant: null, description: null, type: null };
  expect(_processTransactions([], { transactionList: [bare] })).toMatchObject([
    { price: -10, type: '' },
  ]);
});

it('counts the balance back from the end of the period', () => {
  const transactionList = [bought({ amount: -20 }), bought({ amount: '50' })];
  const balances = (history: object) =>
    _processTransactions([], { ...history, transactionList }).map(
      ({ runningBalance }) => runningBalance,
    );
  // The first entry is the latest: 100 + 20 = 120 before it, then 120 - 50 = 70. The card's
  // current balance counts only if the ending balance is missing or 0.
  expect(balances({ endingBalance: 100, currentCardBalance: 7 })).toEqual([120, 70]);
  expect(balances({ currentCardBalance: '100.00' })).toEqual([120, 70]);
});

it('begins with the top-ups that are on their way', () => {
  const topUp = (id: string, facts: Partial<TopUpInvoice> = {}): TopUpInvoice => ({
    id,
    price: 25,
    status: 'paid',
    invoiceTime: Date.now() - 22 * HOUR,
    transactions: [{ txid: `tx-${id}` }],
    ...facts,
  });
  // A top-up is shown until the same time on the next calendar day. Where clocks change, that day
  // has 23 or 25 hours, so 22 and 26 hours are clear of the limit on either side.
  const invoices = [
    topUp('first'),
    topUp('booked'),
    topUp('old', { invoiceTime: Date.now() - 26 * HOUR }),
    topUp('unpaid', { status: 'new' }),
    topUp('underpaid', { status: 'new', exceptionStatus: 'paidPartial' }),
    topUp('late', { status: 'expired' }),
    topUp('last', { status: 'invalid', transactions: [] }),
  ];
  const transactionList = [bought({ description: ['Top-up by invoice booked'] })];
  const activity = _processTransactions(invoices, { transactionList });
  expect(activity.map(({ transactionId }) => transactionId)).toEqual([
    '',
    'tx-underpaid',
    'tx-first',
    undefined,
  ]);
  expect(activity[2]).toMatchObject({ pending: true, price: 25, icon: 'bitcoin-topup' });
  // Without a single transaction the result is empty, even if top-ups are pending.
  expect(_processTransactions(invoices, {})).toEqual([]);
});

it('leaves out what is odd', () => {
  const topUp = { id: 'a', price: 25, status: 'paid', invoiceTime: Date.now() };
  const odd = variantsOf(bought()) as CardTransaction[];
  const activity = _processTransactions([...(variantsOf(topUp) as TopUpInvoice[]), topUp], {
    transactionList: [...odd, bought({ description: 'In order' })],
  });
  // The last transaction is valid and has its description as a plain text, so it must survive
  // whatever comes before it.
  expect(activity.at(-1)).toMatchObject({ desc: 'In order' });
  expect(activity.filter(({ price }) => !Number.isFinite(price))).toEqual([]);
});

it('knows the icons of all trades', () => {
  expect(iconMap.size).toBe(983);
  // The keys are texts, as the lookup turns each category into one. 3299 and 3300 mark the end of
  // a range; a code without an icon is shown with the default one.
  const icons = ['3000', '3299', '3300', '7251', '5661', '0742'].map((code) => iconMap.get(code));
  expect(icons).toEqual(['airplane', 'airplane', undefined, 'shoe', 'shoes', undefined]);
});
