/*
 * Pictures payment proposals, one at a time in a modal and together in a list. One base proposal
 * is spread into variants that override what differs, so a change to it reaches nearly every
 * screen here. The single ones open through openDetails and are then adjusted inside the running
 * page; the list replaces the app's own source of proposals before its page is pushed. No service
 * takes part in making this data.
 */
import type { Page } from '@playwright/test';
import { openModal } from '../../e2e/app';
import { appOf, pushPage } from '../../e2e/wallets';
import type { PendingTxp } from '../../src/models/wallet';
import type { TxpDetailsPage } from '../../src/pages/txp-details/txp-details.page';
import type { Screen } from './screens';

/**
 * Whole seconds, fixed once when the module loads, so that all ages below are counted from the
 * same moment.
 */
const NOW = Math.floor(Date.now() / 1000);
const HOUR = 3600;

const WALLET = {
  id: 'w',
  name: 'Boat club',
  coin: 'btc',
  network: 'livenet',
  credentials: { n: 3, velkerId: 'me' },
  canSign: true,
};
/**
 * Overrides the id as well as the name, because the list shows this wallet beside the other one
 * and refers to it by walletId 'l'.
 */
const LONG_NAMED = {
  ...WALLET,
  id: 'l',
  name: 'Savings of the whole family for the house by the lake',
  coin: 'nvx',
  network: 'testnet',
};

/**
 * 'Me' turns into the id 'me', which is the velkerId in the wallet's credentials, so that vote
 * counts as the user's own; other names serve as their own id. vote('accept', 'Ann', 5) is dated 5
 * * 3600 = 18,000 seconds before NOW.
 */
const vote = (type: string, velkerName: string, hours: number) => ({
  type,
  velkerId: velkerName === 'Me' ? 'me' : velkerName,
  velkerName,
  createdOn: NOW - hours * HOUR,
});

const TXP = {
  id: '1',
  walletId: 'w',
  wallet: WALLET,
  coin: 'btc',
  network: 'livenet',
  status: 'pending',
  statusForUs: 'pending',
  pendingForUs: true,
  outputs: [{ toAddress: '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8', amount: 1_234_567 }],
  amount: 1_234_567,
  fee: 4_520,
  feeLevel: 'normal',
  message: 'New sails',
  creatorName: 'Ann',
  createdOn: NOW - 5 * HOUR,
  requiredSignatures: 2,
  actions: [vote('accept', 'Ann', 5)],
};
/**
 * Has to be spread after TXP: the explicit undefined then overwrites the true that stands there.
 */
const VOTED = { pendingForUs: undefined, statusForUs: 'accepted' };

/**
 * The amounts are 250,000, 500,000, 750,000 and 1,000,000. They add up to the 2,500,000 that
 * proposal-recipients gives as its total, so change both together. The second and the fourth carry
 * a message.
 */
const RECIPIENTS = Array.from({ length: 4 }, (_, i) => ({
  toAddress: '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8',
  amount: (i + 1) * 250_000,
  message: i % 2 ? 'For the harbour' : undefined,
}));

export const PROPOSALS: Screen[] = [
  details('alone', {
    ...TXP,
    wallet: { ...WALLET, credentials: { n: 1, velkerId: 'me' } },
    requiredSignatures: 1,
    actions: [],
    canBeRemoved: true,
  }),
  details('signed', {
    ...TXP,
    ...VOTED,
    canBeRemoved: true,
    actions: [vote('accept', 'Me', 4)],
  }),
  details('sent', { ...TXP, ...VOTED, status: 'broadcasted', hasUnconfirmedInputs: true }),
  {
    name: 'proposal-recipients',
    open: async (page) => {
      await openDetails(page, { ...TXP, outputs: RECIPIENTS, amount: 2_500_000 });
      await page.getByText('Multiple recipients:').click();
    },
    height: 1400,
  },
  details('long', {
    ...TXP,
    coin: 'nvx',
    wallet: LONG_NAMED,
    amount: 12_345_678_901_234,
    outputs: [{ ...TXP.outputs[0], amount: 12_345_678_901_234 }],
    message:
      'The second half of the price for the house by the lake, as agreed with the former owners on the first of May',
    creatorName: 'Anneliese Katharina von Hohenberg-Waldau',
    actions: [vote('accept', 'Anneliese Katharina von Hohenberg-Waldau', 5)],
  }),
  {
    name: 'proposal-expired',
    open: async (page) => {
      await openDetails(page, TXP);
      await page.locator('page-txp-details').evaluate((element) => {
        const page = ng.getComponent<TxpDetailsPage>(element);
        // Has to precede the countdown below: from here on the wallet's service time is the
        // browser's own clock, the same one that the expiry is reckoned from. Inside this
        // callback, page is the Angular component and not the Playwright page.
        page['wallet'].serviceTime = () => Date.now();
        const paypro = {
          expires: new Date(Date.now() - 847_000).toISOString(),
          payProUrl: 'https://sails.example/1234',
          memo: 'Order 1234 of the sailmaker',
        };
        page['txp'].update((txp) => ({ ...txp, paypro }) as typeof txp);
        page['countDown'].paymentTimeControl(paypro.expires);
      });
    },
    height: 1200,
  },
  { name: 'proposals', open: (page) => openList(page) },
];

function details(name: string, txp: object): Screen {
  return {
    name: `proposal-${name}`,
    open: async (page) => {
      await openDetails(page, txp);
      await page.locator('page-txp-details').evaluate((element) => {
        const values = { alternativeAmountStr: '1,123.45 USD', feeFiatStr: '4.11 USD' };
        // The update returns a new object, since a signal tells its readers nothing when it is
        // given the same one again. The amounts in dollars are fixed texts and do not follow from
        // the amount of the proposal.
        ng.getComponent<TxpDetailsPage>(element)['txp'].update((txp) => ({ ...txp, ...values }));
      });
    },
    height: 1200,
  };
}

async function openDetails(page: Page, tx: object): Promise<void> {
  // The cast switches off the compiler's check of the fields, so a field that the page newly needs
  // has to be added to TXP by hand.
  await openModal(page, 'TxpDetailsPage', { tx: tx as PendingTxp });
  await page.locator('page-txp-details ion-title').waitFor();
}

const LIST = [
  TXP,
  {
    ...TXP,
    id: '2',
    message: '',
    toAddress: '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8',
    amount: 50_000,
    createdOn: NOW - 40 * HOUR,
    creatorName: 'Cid',
  },
  {
    ...TXP,
    id: '3',
    walletId: 'l',
    wallet: LONG_NAMED,
    coin: 'nvx',
    amount: 12_345_678_901_234,
    message: 'The second half of the price for the house by the lake',
    creatorName: 'Anneliese Katharina von Hohenberg-Waldau',
  },
  { ...TXP, ...VOTED, id: '4', message: 'Anchor' },
  { ...TXP, id: '5', statusForUs: 'rejected', message: 'Champagne' },
];

async function openList(page: Page): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  const app = await appOf(page);
  await app.evaluate(({ profile }, txps) => {
    // The page has to be pushed after this, or it could ask the real method first. The list comes
    // in as an argument because a function run in the browser cannot see variables of this module.
    // The 5 is the length of LIST and has to change with it.
    profile.getTxps = () => Promise.resolve({ txps: txps as object[] as PendingTxp[], n: 5 });
  }, LIST);
  await pushPage(page, 'ProposalsPage');
}
