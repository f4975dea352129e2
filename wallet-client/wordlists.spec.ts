/*
 * Checks that one failed import rejects the whole load, while English stays usable.
 */
import { loadWordLists, wordListOf } from './wordlists';

it('says that there is no connection if a list does not come', async () => {
  // Works after the imports above, as loaders import only when called.
  vi.doMock('@scure/bip39/wordlists/spanish.js', () => {
    throw new TypeError('Failed to fetch dynamically imported module');
  });
  await expect(loadWordLists()).rejects.toMatchObject({ code: 'CONNECTION_ERROR' });
  expect(wordListOf('en')).toHaveLength(2048);
});
