/*
 * One test plays through a day with the app while every request that leaves it is recorded, then
 * checks which host was told which fact. The steps fill a map from the name of a fact to the texts
 * that betray it, and a listener on the page collects the requests. At the checkpoints the
 * requests so far are drained, sorted by host and searched for those texts. What the evening sends
 * is drained without a check, so that the last comparison covers the next day alone. At the end
 * the hosts are looked up in PRIVACY.md.
 */
import { type Page, expect } from '@playwright/test';
import { readFile } from 'node:fs/promises';
import type { Invoice } from '../services/payment-service/invoices';
import { slideToAccept } from './finger';
import { PROFILE, test } from './phone';
import {
  appOf,
  createWallet,
  fund,
  openWallet,
  openWalletTab,
  pushPage,
  skipBackup,
} from './wallets';

/** The rows of PRIVACY.md, and where the app finds who stands there. */
const HOSTS: [string, RegExp][] = [
  ['Another wallet service', /\/\/other\.localhost:3232\/tws\/api\//],
  ['Rates', /\/api\/rates|\/fiatrates/],
  ['Wallet service', /:2053\/tws\/api\//],
  ['Market', /:3232\/(Trader|fernwick\/logos)/],
  ['News', /:3232\/news\//],
  ['Shops', /:3232\/(shops\/|fernwick\/storedata)/],
  ['Payment service', /\/\/localhost:3234\/invoices\//],
  // This one lets the payment service ask for what it sells.
  ['Merchants', /\/\/localhost:\d+\/i\//],
];

/**
 * These texts are searched for as plain substrings of requests, so each has to be one that
 * wouldn't turn up there by chance.
 */
const PAYEE = '1BoatSLRHtKNngkdXEeobR76b53LETtpyT';
const EMAIL = 'ann@example.org';
const PUSH_TOKEN = 'push token of Ann';
const MEMO = 'The blue bicycle';
const CONTACT = 'Bartholomew';

interface Request {
  url: string;
  /** All that it tells: address, headers and body. */
  text: string;
}

/**
 * Gives back the very array that the listener goes on filling, so it must be called before the app
 * is opened, and the caller sees later requests without asking again.
 */
function recordRequests(page: Page): Request[] {
  const requests: Request[] = [];
  page.on('request', (request) => {
    const url = request.url();
    // What belongs to the app is loaded from its own files.
    if (!url.startsWith('http') || url.startsWith(process.env['APP_URL']!)) return;
    const headers = Object.values(request.headers());
    // Decoded, as an address would carry ann%40example.org, in which the plain e-mail address
    // isn't found. A request without a body adds just an empty line.
    const text = [decodeURIComponent(url), ...headers, request.postData()].join('\n');
    requests.push({ url, text });
  });
  return requests;
}

/** Of the facts, which are texts by name, those that the requests told each host. Forgets them then. */
function readOut(requests: Request[], facts: Map<string, string[]>): Record<string, string[]> {
  const learned: Record<string, string[]> = {};
  // Empties the array in place, as the listener holds on to the same one. The next call then sees
  // only what came after this one.
  for (const { url, text } of requests.splice(0)) {
    // The first pattern that matches wins, so the order of HOSTS counts: an address on port 2053
    // with /fiatrates in it goes to Rates, not to the wallet service. An address that matches none
    // stands for itself and so shows up in the failed comparison.
    const host = HOSTS.find(([, address]) => address.test(url))?.[0] ?? url;
    const isTold = (parts: string[]) => parts.some((part) => text.includes(part));
    const told = [...facts].filter(([, parts]) => isTold(parts)).map(([name]) => name);
    // A host that was asked but told nothing still gets an entry, an empty list. The sorting puts
    // capitals first, so wallet names come before the other facts, as in the expected lists.
    learned[host] = [...new Set([...(learned[host] ?? []), ...told])].sort();
  }
  return learned;
}

test('a day of use tells each host what it needs, and nothing of what is over', async ({
  page,
  phone,
  services,
}) => {
  // Triples the time limit, from the 60 seconds of the configuration to 180.
  test.slow();
  const requests = recordRequests(page);
  // No expected list names the secrets, so a single one of their texts in any request fails the
  // test. The morning adds to them and gives each wallet a fact of its own.
  const facts = new Map([
    ['e-mail address', [EMAIL]],
    ['push token', [PUSH_TOKEN]],
    ['payee', [PAYEE]],
    ['secrets', [MEMO, CONTACT]],
  ]);
  const ids = new Map<string, string>();

  const start = async () => {
    await openWalletTab(page);
  };
  const lookAround = async () => {
    await start();
    const { TRADE, NEWS, SHOP } = {
      TRADE: page.locator('page-topcoins').getByText('BTC', { exact: true }),
      NEWS: page.locator('page-news ion-item').first(),
      SHOP: page.getByText('Books', { exact: true }).first(),
    };
    for (const [tab, content] of [
      ['Trade', TRADE],
      ['News', NEWS],
      ['Shop', SHOP],
    ] as const) {
      await page.getByRole('tab', { name: tab }).click();
      // Content on the screen shows that the tab has asked its host. Without the wait, the
      // requests could come after the recording is read.
      await expect(content).toBeVisible();
    }
    await page.getByRole('tab', { name: 'Wallet' }).click();
  };
  const open = async (name: string, total: string | RegExp) => {
    await openWallet(page, ids.get(name)!, 1);
    // The app asks for news every few seconds.
    await expect(page.locator('page-wallet-details .total')).toHaveText(total, { timeout: 30_000 });
  };
  const pay = async () => {
    await slideToAccept(page);
    // Takes whichever of the two appears, so this works whether or not the app asks once more
    // before it sends.
    await page.getByRole('button', { name: 'Confirm' }).or(page.getByText('Payment Sent')).click();
    await expect(page.getByText('Payment Sent')).toBeVisible();
    await page.getByRole('button', { name: 'OK', exact: true }).click();
  };
  /** Whom the wallet services still write to, and push to, as the app remembers it. */
  const notified = async () => {
    const app = await appOf(page);
    return app.evaluate(async ({ persistence }) => {
      const heard = Object.entries((await persistence.getHeard()) ?? {});
      // Each entry holds the text last kept for a matter. It counts as silenced when the e-mail
      // address in its JSON is empty.
      const preferences = heard.filter(([matter]) => matter.startsWith('preferences'));
      return {
        silenced: preferences.filter(([, text]) => text.includes('"email":""')).length,
        pushes: Object.keys((await persistence.getStandingOrders<object>()) ?? {}).length,
      };
    });
  };

  await test.step('morning: all is set up', async () => {
    // Both are in place before the app is opened, so that it finds them from its first moment.
    phone.pushToken = PUSH_TOKEN;
    phone.files.set('profile', PROFILE);
    await start();
    // One wallet for each fate: the first stays in use, and the evening hides, deletes or moves
    // the others. The names also serve as names of facts.
    for (const name of ['Everyday', 'Hidden', 'Deleted', 'Moved']) {
      const { keyId, walletId } = await createWallet(page, { name });
      await skipBackup(page, keyId);
      // In satoshis, 0.25 BTC. The first wallet gets the same again at noon, which makes the 0.50
      // BTC awaited there.
      await fund(page, services, walletId, '25000000');
      ids.set(name, walletId);
      const app = await appOf(page);
      // Runs inside the page, where the wallet and key objects live. Only plain texts can come
      // back from there.
      const { own, secret } = await app.evaluate(async ({ keys, profile }, id) => {
        const wallet = profile.getWallet(id)!;
        const { velkerId, xPubKey } = wallet.credentials;
        const addresses = await new Promise<string[]>((resolve) =>
          wallet.getMainAddresses({}, (_, list) => resolve(list.map(({ address }) => address))),
        );
        const { mnemonic, xPrivKey } = keys.get(wallet.keyId);
        return { own: [id, velkerId, xPubKey, ...addresses], secret: [mnemonic!, xPrivKey] };
      }, walletId);
      // Any one of these, be it the id, the extended public key or an address, is enough to count
      // as knowing the wallet.
      facts.set(name, own);
      // The name of a wallet is a secret as well, like its phrase and private key: the service is
      // to know the wallet only by its technical texts.
      facts.get('secrets')!.push(name, ...secret);
    }
    const app = await appOf(page);
    // Gives the payee a name in the address book, so that there is a contact that could leak.
    await app.evaluate(
      ({ contacts }, [address, name]) =>
        contacts.restore('livenet', { [address]: { address, name } }),
      [PAYEE, CONTACT] as const,
    );
    await pushPage(page, 'NotificationsPage');
    await page.getByText('Enable email notifications').click();
    await page.getByLabel('Email', { exact: true }).fill(EMAIL);
    await page.getByRole('button', { name: 'Save' }).click();
  });

  await test.step('noon: coins are spent', async () => {
    // So that one payment doesn't have to wait for the change of another.
    await fund(page, services, ids.get('Everyday')!, '25000000');
    await open('Everyday', '0.50 BTC');
    const payment = { coin: 'btc', toAddress: PAYEE, amount: 1_000_000 } as const;
    await pushPage(page, 'ConfirmPage', { ...payment, name: CONTACT, description: MEMO });
    await pay();
    // The 1,000,000 satoshis paid are 0.01 BTC, by which the row is found. Its details need an
    // exchange rate, and the check waits until one is shown.
    await page.locator('history-row').filter({ hasText: '0.01 BTC' }).click();
    await expect(page.locator('page-tx-details')).toContainText(/@ [\d,.]+ USD per BTC/);
    await page.keyboard.press('Escape');

    // This request comes from the test's own process and not from the page, so it isn't recorded
    // as one of the app's.
    const response = await fetch(`${services['payments']}/invoices`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ price: 50, currency: 'USD' }),
    });
    const { data } = (await response.json()) as { data: Invoice };
    // The path begins with /i/, which counts as Merchants. Only addresses under /invoices/ on this
    // port count as the payment service.
    await phone.openUrl(`http://localhost:3234/i/${data.id}`);
    await pay();
    await lookAround();
  });

  // Hosts that must have been asked and told none of the facts. The comparison is exact, so one
  // that wasn't asked at all would fail it too.
  const others = { Rates: [], Market: [], News: [], Shops: [] };
  expect(readOut(requests, facts)).toEqual({
    ...others,
    'Wallet service': [
      ...['Deleted', 'Everyday', 'Hidden', 'Moved'],
      ...['e-mail address', 'payee', 'push token'],
    ],
    'Payment service': [],
    Merchants: [],
  });

  await test.step('evening: much of it ends', async () => {
    await pushPage(page, 'WalletServiceUrlPage', { walletId: ids.get('Moved')! });
    await page.getByLabel('Wallet Service URL').fill('http://other.localhost:3232/tws/api');
    // Awaited from before the click, as saving loads the app anew and the event could otherwise be
    // over before anyone listens.
    const restart = page.waitForEvent('domcontentloaded');
    await page.getByRole('button', { name: 'Save' }).click();
    await restart;
    await page.getByRole('tab', { name: 'Wallet' }).click();
    // Fetched again, since a handle from before the restart belongs to a page that is gone.
    const app = await appOf(page);
    await app.evaluate(
      async ({ events, profile }, [hidden, deleted]) => {
        await profile.toggleHideWalletFlag(hidden!);
        events.publish('Local/WalletListChange');
        const wallet = profile.getWallet(deleted!)!;
        await profile.deleteWalletGroup(wallet.keyId, [wallet]);
      },
      [ids.get('Hidden'), ids.get('Deleted')] as const,
    );
    await pushPage(page, 'NotificationsPage');
    await page.getByText('Enable push notifications').click();
    await page.getByText('Enable email notifications').click();
    // Polled, as the services hear of the changes some time after the clicks. Only then may the
    // recording be emptied.
    await expect.poll(notified).toEqual({ silenced: 3, pushes: 0 });
    // The result is dropped on purpose: to end things, the app may still have to name them this
    // evening, but not tomorrow.
    readOut(requests, facts);
  });

  await test.step('the next day', async () => {
    await lookAround();
    await open('Everyday', /BTC/);
    const rows = page.locator('page-wallet-details history-row');
    // Two payments received and two made. The one that follows must appear as the fifth, which
    // shows that the wallet still gets its news with notifications off.
    await expect(rows).toHaveCount(4);
    await fund(page, services, ids.get('Everyday')!, '25000000');
    await expect(rows).toHaveCount(5, { timeout: 30_000 });
  });
  // The hidden and the deleted wallet are missing here, as are the e-mail address, the push token
  // and the payee. The moved wallet is known to its new service alone.
  expect(readOut(requests, facts)).toEqual({
    ...others,
    'Wallet service': ['Everyday'],
    'Another wallet service': ['Moved'],
  });

  const table = await readFile('PRIVACY.md', 'utf8');
  // The name must open a row of the table, so a new entry in HOSTS needs a row in PRIVACY.md with
  // the same words.
  for (const [host] of HOSTS) expect(table).toContain(`\n| ${host} `);
});
