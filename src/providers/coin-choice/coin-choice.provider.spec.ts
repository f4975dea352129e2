/*
 * Sends payment texts through several entry points of the app and checks which coin pays them,
 * what the user is asked, or which error appears. Fakes stand in for the user's wallets, the menu
 * and the action sheet, while the providers that read and route the text are injected as they are.
 * Every result ends as a text in `seen`: headers of sheets, coins of redirections and messages of
 * errors. A test sets `wallets`, hands over a text, lets pending work finish with `settle`, and
 * compares the whole of `seen`.
 */
import { TestBed } from '@angular/core/testing';
import type { CoinCode } from 'wallet-client';
import type { MenuRequest } from '../../components/incoming-data-menu/incoming-data-menu.component';
import type { Wallet } from '../../models/wallet';
import { RecipientCheck } from '../../pages/send/recipient-check';
import { ActionSheetProvider, type MenuResult } from '../action-sheet/action-sheet.provider';
import { EmailNotificationsProvider } from '../email-notifications/email-notifications.provider';
import { EventsProvider } from '../events/events.provider';
import { IncomingDataProvider } from '../incoming-data/incoming-data.provider';
import { OverlayProvider } from '../overlay/overlay.provider';
import { ProfileProvider } from '../profile/profile.provider';
import type { WalletFilter } from '../profile/wallet-filter';
import { TwcProvider } from '../twc/twc.provider';
import { CoinChoiceProvider } from './coin-choice.provider';

/**
 * Fits both Bitcoin and Norvane, so without a prefix it is the one text here that can raise the
 * question.
 */
const ALIKE = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';
const TEST = 'mkpZhYtJu2r87Js3pDiWJDmPte2NRZ8bJV';
const SEGWIT = 'bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4';
const CASH = 'qqyx49mu0kkn9ftfj6hje6g2wfer34yfnq5tahq3q6';
const ETHER = '0x9858EfFD232B4033E47d90003D41EC34EcaEda94';

/** The user's wallets, as "btc livenet". */
let wallets: string[];
/** What the user was asked, or was paid, in which coin. */
let seen: string[];
/**
 * Closes the sheet opened last. It is set only once a sheet has been opened, so a test must let
 * the provider get that far first.
 */
let choose: (data?: unknown) => void;

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  seen = [];
  // A filter without coin or network matches every name, as each text starts and ends with ''. For
  // `btc` and `livenet` only "btc livenet" is left.
  const getWallets = ({ coin, network }: WalletFilter) =>
    wallets.filter((name) => name.startsWith(coin ?? '') && name.endsWith(network ?? ''));
  const createIncomingDataMenu = ({ data: { data: value } }: { data: MenuRequest }) => ({
    present: vi.fn(),
    // Answers as soon as somebody listens, so the flow goes on to the amount without a user.
    onDidDismiss: (end: (choice: MenuResult) => void) => end({ redirTo: 'AmountPage', value }),
  });
  // Stays open until `choose` is called. A test that never calls it sees the header alone in
  // `seen`.
  const openActionSheet = ({ header }: { header: string }) => {
    seen.push(header);
    return { closed: new Promise((resolve) => (choose = (data) => resolve({ data }))) };
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: ActionSheetProvider, useValue: { createIncomingDataMenu } },
      { provide: EmailNotificationsProvider, useValue: {} },
      { provide: OverlayProvider, useValue: { openActionSheet } },
      { provide: ProfileProvider, useValue: { getWallets } },
    ],
  });
  const events = TestBed.inject(EventsProvider);
  events.subscribe('IncomingDataRedir', ({ params }) => {
    seen.push((params as { coin: CoinCode }).coin);
  });
  events.subscribe('incomingDataError', (error) => seen.push((error as Error).message));
  await TestBed.inject(TwcProvider).load();
});

/**
 * A timer fires after the promise callbacks that are already queued, so chains of resolved
 * promises have run by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

const DOORS: Record<string, (text: string) => unknown> = {
  link: (text) => TestBed.inject(IncomingDataProvider).redir(text),
  'scanner on home': (text) =>
    TestBed.inject(IncomingDataProvider).redir(text, { activePage: 'ScanPage' }),
  'clipboard card': (text) =>
    TestBed.inject(IncomingDataProvider).redir(text, { fromHomeCard: true }),
  // Calls the provider directly. No event tells of the outcome, so both the coin and the error are
  // noted by hand.
  contact: (text) =>
    TestBed.inject(CoinChoiceProvider)
      .choose(text)
      .then(
        (coin) => seen.push(coin),
        (error: Error) => seen.push(error.message),
      ),
};

/**
 * The middle is open because several coins may be named, joined by " / ".
 */
const NONE = /^You have no .* wallet to pay this with\.$/;
const ASK = 'Bitcoin or Norvane?';
/** What happens with Bitcoin alone, Norvane alone, both, and none of these. */
type Row = [string, ...(string | RegExp)[]];

describe.each(Object.entries(DOORS))('through the door "%s"', (_, open) => {
  it.each<Row>([
    [ALIKE, 'btc', 'nvx', ASK, NONE],
    [`bitcoin:${ALIKE}`, 'btc', NONE, 'btc', NONE],
    [`BITCOIN:${ALIKE}?amount=1`, 'btc', NONE, 'btc', NONE],
    [`norvane:${ALIKE}`, NONE, 'nvx', 'nvx', NONE],
    [`NORVANE:${ALIKE}?amount=1`, NONE, 'nvx', 'nvx', NONE],
    [SEGWIT, 'btc', NONE, 'btc', NONE],
    [SEGWIT.toUpperCase(), 'btc', NONE, 'btc', NONE],
    [TEST, NONE, NONE, NONE, NONE],
    [CASH, NONE, NONE, NONE, 'bch'],
    [`bitcoincash:${CASH}?amount=1`, NONE, NONE, NONE, 'bch'],
    [ETHER, NONE, NONE, NONE, 'eth'],
    [`ethereum:${ETHER}?value=1`, NONE, NONE, NONE, 'eth'],
  ])('%s is paid by a wallet of its coin', async (text, ...answers) => {
    // In the order of the four answers in each row: the third set, for example, belongs to the
    // third answer.
    const owned = [['btc'], ['nvx'], ['btc', 'nvx'], ['bch', 'eth']];
    for (const [i, coins] of owned.entries()) {
      wallets = coins.map((coin) => `${coin} livenet`);
      seen = [];
      // Where the question comes up, its sheet is left open: that promise never resolves, and so
      // adds nothing to the next round.
      open(text);
      await settle();
      expect(seen).toEqual([
        typeof answers[i] === 'string' ? answers[i] : expect.stringMatching(answers[i]),
      ]);
    }
  });
});

it.each([
  [ETHER, 'eth'],
  [`ethereum:${ETHER}?value=1`, 'eth'],
  [`ethereum:${ETHER}@1`, expect.stringMatching(NONE)],
  [`ethereum:${ETHER}@1?value=1`, expect.stringMatching(NONE)],
])('who has test coins alone pays %s: %s', async (text, answer) => {
  wallets = ['eth testnet'];
  DOORS['link'](text);
  await settle();
  expect(seen).toEqual([answer]);
});

it('takes the coin that the user chooses, or none', async () => {
  wallets = ['btc livenet', 'nvx livenet'];
  // `undefined` is what a sheet gives when it is closed without a choice.
  for (const coin of ['nvx', undefined]) {
    DOORS['link'](ALIKE);
    await settle();
    choose(coin);
    await settle();
  }
  // The second question is followed by nothing: giving up is not reported as an error.
  expect(seen).toEqual([ASK, 'nvx', ASK]);
});

it.each([
  ['btc', ALIKE, 'btc'],
  ['nvx', ALIKE, 'nvx'],
  ['btc', `norvane:${ALIKE}`, 'nvx'],
  ['btc', `NORVANE:${ALIKE}?amount=1`, 'nvx'],
  ['nvx', `bitcoin:${ALIKE}`, 'btc'],
  ['nvx', SEGWIT, undefined],
  ['bch', ALIKE, undefined],
  ['bch', `bitcoin:${ALIKE}`, undefined],
  ['bch', CASH, 'bch'],
  ['eth', ETHER, 'eth'],
  ['btc', TEST, undefined],
])('on the Send tab of a %s wallet, %s is paid in %s', async (coin, text, paid) => {
  // A wallet of every coin is there, so an empty result comes from the check of the recipient and
  // not from a missing wallet.
  wallets = ['btc livenet', 'nvx livenet', 'bch livenet', 'eth livenet'];
  const wallet = { coin, network: 'livenet' } as Wallet;
  if (TestBed.inject(RecipientCheck).checkCoinAndNetwork(wallet, text)) {
    // The coin of the open wallet settles the ambiguous address without a question, but a prefix
    // in the text outweighs it: `norvane:` from a btc wallet is paid in nvx.
    TestBed.inject(IncomingDataProvider).redir(text, { showBalance: true, coin: wallet.coin });
  }
  await settle();
  expect(seen).toEqual(paid ? [paid] : []);
});
