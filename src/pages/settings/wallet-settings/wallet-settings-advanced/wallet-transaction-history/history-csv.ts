import type { CoinCode } from 'wallet-client';
import { plainCoins } from '../../../../../models/amounts';
import type { TxHistoryItem } from '../../../../../models/wallet';

const COLUMNS = [
  'Date',
  'Destination',
  'Description',
  'Amount',
  'Currency',
  'Txid',
  'Creator',
  'Velkers',
  'Comment',
] as const;

type Row = Partial<Record<(typeof COLUMNS)[number], string>>;

/** Writes a history for spreadsheets, as RFC 4180 has it. Fees stand in rows of their own. */
export function toCsv(history: readonly TxHistoryItem[], coin: CoinCode): string {
  const rows = history.flatMap((tx) => toRows(tx, coin));
  const lines = rows.map(({ Amount = '', ...texts }) =>
    COLUMNS.map((column) => quote(column === 'Amount' ? Amount : asText(texts[column] ?? ''))),
  );
  return [COLUMNS, ...lines].map((line) => `${line.join(',')}\r\n`).join('');
}

function toRows(tx: TxHistoryItem, coin: CoinCode): Row[] {
  const currency = coin.toUpperCase();
  const inUnits = (units: number) => plainCoins(units, coin);
  const { action, amount, fees, message = '', actions = [], creatorName } = tx;
  const date = formatDate(tx.time * 1000);
  const isMoved = action === 'moved';
  const isUnpaid = action === 'invalid' || action === 'failed';
  const row: Row = {
    Date: date,
    Destination: tx.hasMultiplesOutputs
      ? tx.outputs.map(({ address }) => address).join(' ')
      : tx.addressTo,
    Description: isMoved ? `${message} Moved:${inUnits(amount)}` : message,
    Amount: isMoved || isUnpaid ? inUnits(0) : (action === 'sent' ? '-' : '') + inUnits(amount),
    Currency: currency,
    Txid: tx.txid,
    Comment: tx.note?.body,
  };
  if (actions.length > 1) {
    // Old services wrote the word for a name that they didn't know.
    row.Creator = creatorName === 'undefined' ? '' : creatorName;
    row.Velkers = actions.map(({ velkerName, type }) => `${velkerName}:${type} - `).join('');
  }
  if (!fees || action === 'received' || action === 'invalid') return [row];
  const fee: Row = {
    Date: date,
    Destination: 'Bitcoin Network Fees',
    Amount: `-${inUnits(fees)}`,
    Currency: currency,
  };
  return [row, fee];
}

/** Empty for what is no time. */
function formatDate(milliseconds: number): string {
  return new Date(milliseconds).toJSON() ?? '';
}

/** Other people may have written it, and a spreadsheet would run what begins like a formula. */
function asText(field: string): string {
  return /^[=+\-@\t\r]/.test(field) ? `'${field}` : field;
}

function quote(field: string): string {
  return /[",\r\n]/.test(field) ? `"${field.replaceAll('"', '""')}"` : field;
}
