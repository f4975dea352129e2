/*
 * Checks what holds for chains opened together: their events outlive a restart when a folder is
 * given, listeners hear of them, and timers make blocks unless `byHand` is set.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openChains } from './chains';

const ADDRESS = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';

it('tells what happened, also after a restart', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'chains-'));
  let chains = openChains({ folder, byHand: true });
  let chain = chains.of('btc', 'livenet');
  // Opening a new chain leaves events already, so the ids below count from the last of them.
  const start = chain.events(0).at(-1)!.id;
  // The first call comes at once and fails. The listener must stay subscribed all the same.
  const listener = vi.fn().mockImplementationOnce(() => {
    throw new Error('The disk is full');
  });
  const report = vi.spyOn(console, 'error').mockReturnValue();
  const stop = chain.onEvents(listener);
  report.mockRestore();
  expect(listener).toHaveBeenCalledTimes(1);
  const first = chain.fund(ADDRESS, 1000n);
  const second = chain.fund(ADDRESS, 2000n);
  await Promise.resolve();
  // Two payments in one go are told in a single call.
  expect(listener).toHaveBeenCalledTimes(2);
  stop();
  chain.mine();
  await Promise.resolve();
  expect(listener).toHaveBeenCalledTimes(2);
  chains.close();

  chains = openChains({ folder, byHand: true });
  chain = chains.of('btc', 'livenet');
  expect(chain.events(start)).toEqual([
    { id: start + 1, type: 'transaction', txid: first },
    { id: start + 2, type: 'transaction', txid: second },
    { id: start + 3, type: 'block', height: 2, txids: [first, second] },
  ]);
  expect(chain.events(start + 1, 1)).toHaveLength(1);
  expect(chain.account(ADDRESS).confirmedBalance).toBe(3000n);
  chains.close();
  rmSync(folder, { recursive: true });
});

it('confirms a payment of nvx within a minute', () => {
  // The clock must be faked before the chains are opened, as that starts their timers.
  vi.useFakeTimers();
  const chains = openChains();
  const chain = chains.of('nvx', 'livenet');
  const txid = chain.fund(ADDRESS, 1000n);
  vi.advanceTimersByTime(60_000);
  expect(chain.transaction(txid)!.height).toBe(2);
  chains.close();
  vi.useRealTimers();
});
