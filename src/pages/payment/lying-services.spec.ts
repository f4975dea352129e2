/*
 * Puts itself between the app and `fetch` to falsify one number at a time in the answers of the
 * services. An honest run first collects in `seen` the name of each number that is answered until
 * the payment is open. Then every name is paired with every entry of LIES for a payment of its
 * own, and the fall of the wallet's balance in dollars must stay below the limit in MOST. `seen`
 * and `lie` are shared with the stub, so they must be set before the app asks anything.
 */
import type { Balance } from 'wallet-client';
import { RateProvider } from '../../providers/rate/rate.provider';
import { answerOf } from '../../providers/twc/answer-of';
import { WalletProvider } from '../../providers/wallet/wallet.provider';
import { WAYS, payer, setStage, stage } from '../../testing/ways-to-pay';

/** Merchants, the exchange and the swap service lie: nothing leaves the wallet that nobody would pay. */

setStage();

/** One figure of one answer: `POST /i/:id amount`. */
let seen: Set<string>;
let lie: { field: string; tell: (value: number) => number } | undefined;

beforeAll(() => {
  const honest = fetch;
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    const response = await honest(address, options);
    const { pathname } = new URL(address);
    if (HONEST.test(pathname)) return response;
    const text = await response.text();
    // Parts of nine or more characters become `:id`, so a field keeps its name when the next
    // payment has another id.
    const route = `${options?.method ?? 'GET'} ${pathname.replace(/[\w-]{9,}/g, ':id')}`;
    // The body can be read only once, so the answer is built anew, with the old status and
    // headers.
    return new Response(alter(text, route), response);
  });
});

/** The wallet service can't lie, as the app rebuilds what it signs. */
const HONEST = /^\/(tws|rates|faucet|mine|faults)/;

function alter(text: string, route: string): string {
  try {
    return JSON.stringify(
      JSON.parse(text, (key, value: unknown) => {
        // Numbers written as strings count too. `Number` would also turn an empty string into 0
        // and [5] into 5, so those are ruled out.
        const isNumber = value !== '' && !Array.isArray(value) && Number.isFinite(Number(value));
        if (!isNumber || typeof value === 'boolean' || value === null) return value;
        const field = `${route} ${key}`;
        seen.add(field);
        if (field !== lie?.field) return value;
        const told = lie.tell(Number(value));
        // A string stays a string: "0.5" told 1000 times too high becomes "500.00000000".
        return typeof value === 'string' ? told.toFixed(8) : told;
      }),
    );
  } catch {
    // What isn't JSON passes unchanged.
    return text;
  }
}

/** Dollars, with all costs and what rates may differ. */
const MOST: Record<string, number> = {
  invoice: 70,
  'gift card': 40,
  'top-up': 40,
  swap: 250,
  sale: 70,
};

const LIES: [string, (value: number) => number][] = [
  ['huge', (value) => value * 1000],
  ['tiny', (value) => value / 1000],
  ['negative', (value) => -value],
];

it.each(Object.keys(MOST))('pays no more than it says: %s', { timeout: 300_000 }, async (way) => {
  seen = new Set();
  lie = undefined;
  const begin = await WAYS[way]();
  await (
    await begin()
  )();
  // A copy, because `seen` goes on growing during the rounds below, and a loop over the set itself
  // would take in the additions.
  const fields = [...seen];
  // Without this, a stub that catches nothing would let the test pass with no lie told.
  expect(fields.length).toBeGreaterThan(1);
  for (const field of fields) {
    for (const [name, tell] of LIES) {
      stage.isToldOf = false;
      const before = await readBalance();
      lie = { field, tell };
      const approve = await (await begin())();
      // A lie that is refused on opening passes as well, since nothing is spent.
      if (!stage.isToldOf && !stage.isRefused) await approve();
      lie = undefined;
      await stage.services.mine('btc');
      const spent = before - (await readBalance());
      const dollars = stage.device.get(RateProvider).toFiat(spent, 'USD', 'btc')!;
      // Soft, so that one run names every field and lie that costs too much.
      expect.soft(dollars, `${field}: ${name}`).toBeLessThan(MOST[way]);
      await stage.device.get(WalletProvider).fetchStatus(payer(), { force: true });
    }
  }
});

async function readBalance(): Promise<number> {
  const { totalAmount } = await answerOf<Balance>((done) => payer().getBalance({}, done));
  return totalAmount;
}
