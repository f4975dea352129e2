/*
 * Tries the event bus inside the running page, on the provider that HarnessApp holds. One list
 * records calls and the return of publish, so its order shows that handlers run before publish
 * returns.
 */
import { expect } from '@playwright/test';
import { test } from './harness';

/**
 * Plain strings as topics let the test use one of its own.
 */
interface Events {
  subscribe(topic: string, handler: (payload: string) => void): void;
  unsubscribe(topic: string, handler?: (payload: string) => void): void;
  publish(topic: string, payload: string): void;
}

test('the event bus calls handlers at once, in order, and whatever one of them throws', async ({
  page,
  errors,
}) => {
  const calls = await page.evaluate(() => {
    const { events } = ng.getComponent<{ events: Events }>(document.querySelector('app-root'));
    const calls: string[] = [];
    const first = (payload: string) => calls.push(`first: ${payload}`);
    events.subscribe('Topic', first);
    events.subscribe('Topic', () => {
      throw new Error('second failed');
    });
    events.subscribe('Topic', (payload) => calls.push(`third: ${payload}`));

    events.publish('Topic', 'all');
    calls.push('published');
    events.unsubscribe('Topic', first);
    events.publish('Topic', 'without the first');
    // Without a handler, this removes all that are left on the topic.
    events.unsubscribe('Topic');
    events.publish('Topic', 'nobody');
    return calls;
  });
  expect(calls).toEqual(['first: all', 'third: all', 'published', 'third: without the first']);
  // The second handler threw at two of the three publishes; splice also empties the list of
  // errors.
  expect(errors.splice(0).join()).toMatch(/second failed.*second failed/s);
});
