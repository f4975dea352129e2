/*
 * Pins down the exact text that toCsv writes. The first table feeds one transaction at a time and
 * compares whole rows: who was paid, signs of amounts, rows for fees, signers, quoting and
 * formulas. The second looks at the amount column alone, for coins with other units. Both go
 * through rowsOf, which checks the frame of the file.
 */
import type { CoinCode } from 'wallet-client';
import type { TxHistoryItem } from '../../../../../models/wallet';
import { toCsv } from './history-csv';

const HEADER = 'Date,Destination,Description,Amount,Currency,Txid,Creator,Velkers,Comment';
/**
 * In seconds, as transactions have it. Multiplied by 1000 it becomes the DATE below.
 */
const TIME = 1_551_794_820;
const DATE = '2019-03-05T14:07:00.000Z';
/**
 * The base of each case. Its fee of 10000 brings a second row of -0.00010000 unless a case sets
 * fees to 0 or has an action without a fee row.
 */
const tx = { time: TIME, txid: 'id', amount: 50_000_000, fees: 10_000 };
/**
 * Creator and Velkers are filled only for more than one action, so the first case, with ann alone,
 * leaves both empty.
 */
const ann = { velkerName: 'Ann', type: 'accept' };
const bob = { velkerName: 'Bob', type: 'accept' };

function rowsOf(entry: object, coin: CoinCode = 'btc'): string[] {
  const text = toCsv([entry as TxHistoryItem], coin);
  // Splits at CRLF only, so a quoted field with a bare line feed, such as 'one\ntwo', stays in one
  // row.
  const [header, ...rows] = text.split('\r\n');
  expect(header).toBe(HEADER);
  // The last row ends with a line break too, which leaves an empty piece. This both checks and
  // removes it.
  expect(rows.pop()).toBe('');
  return rows;
}

it.each([
  [
    'a payment, with its fee in a row of its own',
    { action: 'sent', message: 'rent', addressTo: '1A', note: { body: 'March' }, actions: [ann] },
    [
      `${DATE},1A,rent,-0.50000000,BTC,id,,,March`,
      `${DATE},Bitcoin Network Fees,,-0.00010000,BTC,,,,`,
    ],
  ],
  [
    'all who were paid at once',
    {
      ...{ action: 'sent', fees: 0, addressTo: '1A', hasMultiplesOutputs: true },
      outputs: [{ address: '1A' }, { address: '1B' }],
    },
    [`${DATE},1A 1B,,-0.50000000,BTC,id,,,`],
  ],
  [
    'what only moved, which costs no more than its fee',
    { action: 'moved' },
    [
      `${DATE},, Moved:0.50000000,0.00000000,BTC,id,,,`,
      `${DATE},Bitcoin Network Fees,,-0.00010000,BTC,,,,`,
    ],
  ],
  [
    'what came in, whose fee others paid',
    { action: 'received', time: undefined },
    [',,,0.50000000,BTC,id,,,'],
  ],
  [
    'a payment that failed, which cost its fee',
    { action: 'failed' },
    [`${DATE},,,0.00000000,BTC,id,,,`, `${DATE},Bitcoin Network Fees,,-0.00010000,BTC,,,,`],
  ],
  [
    'one that another took the place of, which cost nothing',
    { action: 'invalid' },
    [`${DATE},,,0.00000000,BTC,id,,,`],
  ],
  [
    'who signed, if several did',
    { action: 'sent', fees: 0, actions: [ann, bob], creatorName: 'Ann' },
    [`${DATE},,,-0.50000000,BTC,id,Ann,Ann:accept - Bob:accept - ,`],
  ],
  [
    'no name for an unknown creator',
    { action: 'sent', fees: 0, actions: [bob, bob], creatorName: 'undefined' },
    [`${DATE},,,-0.50000000,BTC,id,,Bob:accept - Bob:accept - ,`],
  ],
  [
    'texts that would end a field',
    { action: 'received', message: 'tea, "green"', note: { body: 'one\ntwo' } },
    [`${DATE},,"tea, ""green""",0.50000000,BTC,id,,,"one\ntwo"`],
  ],
  [
    'a formula as a text, lest a spreadsheet runs it',
    { action: 'received', message: '=HYPERLINK("http://a.b")', note: { body: '-1+1' } },
    [`${DATE},,"'=HYPERLINK(""http://a.b"")",0.50000000,BTC,id,,,'-1+1`],
  ],
])('writes %s', (_case, entry, rows) => {
  // The case comes last and so wins over the base, even with undefined: that is how one case loses
  // its time and gets an empty date.
  expect(rowsOf({ ...tx, ...entry })).toEqual(rows);
});

it.each([
  ['nvx', 15, '0.00000150'],
  ['eth', 1_234_567_895_000_000_000, '1.23456790'],
] as const)('writes amounts of %s with eight decimals', (coin, amount, text) => {
  // Amount is the fourth column. A plain split will do, as no field before it holds a comma here.
  const [row] = rowsOf({ ...tx, action: 'received', amount }, coin);
  expect(row.split(',')[3]).toBe(text);
});
