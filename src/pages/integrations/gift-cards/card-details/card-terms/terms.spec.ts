/*
 * Pins down which parts of a text become links, and what toMarkdown removes or escapes.
 */
import { linkifyTerms, toMarkdown } from './terms';

// A dot that ends a sentence stays outside the link, "e.g" is too short to be an address, and
// prices have no letter after a dot.
it.each([
  ['See shop.example/terms, or', 'See [shop.example/terms](https://shop.example/terms), or'],
  ['At shop.example. Or', 'At [shop.example](https://shop.example). Or'],
  ['a.example?id=1', '[a.example](https://a.example)?id=1'],
  ['https://shop.example/a www.shop.example', 'https://shop.example/a www.shop.example'],
  [
    'https://a.example a.example a.example',
    'https://a.example [a.example](https://a.example) [a.example](https://a.example)',
  ],
  ['e.g a.bc', 'e.g [a.bc](https://a.bc)'],
  ['costs 1.50 USD, or 1.000.00', 'costs 1.50 USD, or 1.000.00'],
])('makes links in "%s"', (terms, linked) => {
  expect(linkifyTerms(terms)).toBe(linked);
});

it('takes out what disturbs markdown', () => {
  // Only the first heading goes. Of the seven spaces, five vanish as one block and two remain.
  const terms = 'Terms and Conditions\n• One*\n• Two       Terms and Conditions';
  expect(toMarkdown(terms)).toBe(' One&ast; Two  Terms and Conditions');
});
