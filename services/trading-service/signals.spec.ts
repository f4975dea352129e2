/*
 * Runs every traded pair through the signals at one fixed moment, to see that the levels are
 * complete, in order and free of values that JSON can't carry.
 */
import { priceOfPair, tradingPairs } from './market';
import { PairSignals } from './signals';

const NOON = Date.UTC(2026, 4, 10, 12);

it.each(tradingPairs())('has signals of $Symbol', ({ Exchange, Symbol }) => {
  const signals = new PairSignals(priceOfPair(Exchange, Symbol)!);
  const { Values: values, Hits: hits } = signals.levels(NOON);
  const captions = new Set(Object.keys(values).map((key) => key.split('@')[0]));
  // 20 plain intervals and 3 composites.
  expect(captions.size).toBe(23);
  for (const caption of captions) {
    const levels = [9, 8, 7, 6, 5, 4, 3, 2, 1].map((level) => values[`${caption}@${level}`]);
    // Resistances must fall, or stay equal, from level 9 to level 1.
    expect(levels).toEqual([...levels].sort((a, b) => b - a));
  }
  // What is no number becomes null on the way.
  expect(JSON.stringify([values, hits, signals.tick(NOON)])).not.toContain('null');
});
