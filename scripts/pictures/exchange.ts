/*
 * Shows the details of a failed sale in a modal, from a transaction written out here, so that no
 * exchange has to be asked.
 */
import { openModal } from '../../e2e/app';
import type { Screen } from './screens';

/**
 * The amounts and the description are long to try the layout. The 1% of price_sensitivity is the
 * percentage that the error message speaks of.
 */
const FAILED = {
  ...{ id: '5', type: 'send', from: {}, status: 'error', created_at: '2026-12-30T12:00:00Z' },
  amount: { amount: '1234.56789012', currency: 'BTC' },
  native_amount: { amount: '123456789.01', currency: 'USD' },
  error: { errors: [{ message: 'Price falls over the selected percentage' }] },
  details: {
    title: 'Received Bitcoin',
    subtitle: 'Using First National Bank - Total Checking ****4321',
  },
  price_sensitivity: { value: 1, name: '1%' },
  sell_price_amount: '100000.00',
  sell_price_currency: 'USD',
  description: 'Fernwick Wallet: Savings of the whole family for the house by the lake',
};

export const EXCHANGE: Screen[] = [
  {
    name: 'exchange-operation-failed',
    open: (page) => openModal(page, 'CoinbaseTxDetailsPage', { tx: FAILED, list: { data: {} } }),
  },
];
