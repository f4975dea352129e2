/*
 * Pictures the page of a single payment in several states. openTx builds a wallet whose history
 * holds one made-up entry, puts it in the profile under the id 'w', opens it and then pushes the
 * details page, which is given only the ids of both. The screens differ in the facts laid over
 * that entry and, for a shared wallet, in m and n.
 */
import type { Page } from '@playwright/test';
import { appOf, openWallet, pushPage } from '../../e2e/wallets';
import type { Screen } from './screens';

const ADDRESS = '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8';
/**
 * In seconds, like the other times here.
 */
const NOW = Math.floor(Date.now() / 1000);

const SENT = {
  action: 'sent',
  amount: 1_234_567,
  fees: 4_520,
  size: 226,
  confirmations: 7,
  safeConfirmed: '6+',
  message: 'Rent of the house by the lake, June to August',
  outputs: [{ toAddress: ADDRESS, address: ADDRESS, amount: 1_234_567 }],
};

const SHARED = {
  ...SENT,
  creatorName: 'Ann',
  createdOn: NOW - 90_000,
  actions: [
    { type: 'accept', createdOn: NOW - 88_000, velkerName: 'Ann' },
    { type: 'reject', createdOn: NOW - 87_500, velkerName: 'Maximilian from the sailing club' },
    { type: 'accept', createdOn: NOW - 87_000, velkerName: 'Bob' },
  ],
};

const OUTPUTS = [1, 2, 3].map((i) => ({
  toAddress: ADDRESS,
  address: ADDRESS,
  amount: i * 1_000_000,
  message: i === 2 ? 'For the boat, the sails and everything else that it needs' : undefined,
}));

/**
 * An undefined message overrides the one from SENT, so the payment has none.
 */
const RECEIVED = { ...SENT, action: 'received', message: undefined, lowFees: true };

export const TX_DETAILS: Screen[] = [
  { name: 'tx-sent', open: (page) => openTx(page, SENT) },
  { name: 'tx-shared', open: (page) => openTx(page, SHARED, { m: 2, n: 3 }), height: 1300 },
  {
    name: 'tx-many',
    open: async (page) => {
      await openTx(page, { ...SENT, outputs: OUTPUTS });
      await page.getByText('Multiple recipients').click();
    },
    height: 1100,
  },
  {
    name: 'tx-received',
    open: async (page) => {
      const app = await appOf(page);
      // Set before the payment is opened, so the page finds the setting when it is built.
      await app.evaluate(({ config }) =>
        config.set({ confirmedTxsNotifications: { enabled: false } }),
      );
      await openTx(page, { ...RECEIVED, lowAmount: true, confirmations: 0, safeConfirmed: false });
      await page.getByText('Amount Too Low').waitFor();
    },
    height: 1100,
  },
  { name: 'tx-invalid', open: (page) => openTx(page, { ...SENT, action: 'invalid' }) },
];

async function openTx(page: Page, facts: object, { m = 1, n = 1 } = {}): Promise<void> {
  const tx = {
    txid: 'd5ada064c6417ca25c4308bd158c34b77e1c0eca2a73cda16c737e7424afba2f',
    time: NOW,
  };
  // The facts are spread last, so they win over the id and time of the entry. m and n stand both
  // on the wallet and in its credentials.
  const wallet = {
    ...{ id: 'w', name: 'Savings', coin: 'btc', network: 'livenet', m, n },
    credentials: { walletId: 'w', m, n },
    cachedStatus: { wallet: {} },
    completeHistory: [{ ...tx, ...facts }],
    completeHistoryIsValid: true,
  };
  const app = await appOf(page);
  // The methods are added in the browser, as functions can't be sent there. getTxNote calls back
  // at once with no error and no note, so nothing is left waiting.
  await app.evaluate(({ profile }, wallet) => {
    const getTxNote = (_: object, done: (...answer: unknown[]) => void) => done(null);
    const shown = { ...wallet, isComplete: () => true, getTxNote };
    (profile.wallet as Map<string, unknown>).set('w', shown);
  }, wallet);
  await openWallet(page, 'w', 2);
  await page.locator('page-send').waitFor();
  await pushPage(page, 'TxDetailsPage', { walletId: 'w', txid: tx.txid });
  await page.getByText('Transaction ID').waitFor();
}
