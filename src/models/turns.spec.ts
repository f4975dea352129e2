/*
 * Runs three steps of different length through one Turns and compares the order they end in with
 * the order they were asked in.
 */
import { Turns } from './turns';

it('takes steps in the order asked, gives their results, and goes on after a failed one', async () => {
  const turns = new Turns();
  const order: string[] = [];
  const step = (name: string, milliseconds: number) => async () => {
    await new Promise((resolve) => setTimeout(resolve, milliseconds));
    order.push(name);
    if (name === 'failed') throw new Error(name);
    return name;
  };

  // The waits shrink from 20 to 0 ms, so steps run side by side would end in another order.
  const results = await Promise.allSettled([
    turns.take(step('slow', 20)),
    turns.take(step('failed', 5)),
    turns.take(step('fast', 0)),
  ]);
  expect(order).toEqual(['slow', 'failed', 'fast']);
  expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
});
