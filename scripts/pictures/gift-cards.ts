/*
 * Shows gift cards on the home page, in the catalogue, while buying and once bought. start
 * prepares a phone, switches the feature on and answers the requests for catalogue and pictures
 * from data made here; the screens then push the page they need. The pictures are drawn on request
 * from the name and colour that brand puts into their addresses, so brand and drawPicture must
 * agree on paths and parameters. The builders details and buy cover screens that differ only in
 * the card or brand.
 */
import type { Page, Route } from '@playwright/test';
import appConfig from '../../src/assets/appConfig.json' with { type: 'json' };
import { Phone } from '../../e2e/phone';
import { pushPage } from '../../e2e/wallets';
import type { ApiCardConfig, GiftCard } from '../../src/providers/gift-card/gift-card';
import { showWallets } from './home';
import type { Screen } from './screens';

const HOUR = 3_600_000;
const WALLET = { name: 'Savings', amount: '0.25', value: '24,210.38' };
const TERMS =
  'Terms and Conditions\n• Can be spent in all shops and at books.example.com/cards. • Is not exchanged for cash.';

/** Draws the pictures of a brand. */
const brand = (displayName: string, color: string, fields?: ApiCardConfig): ApiCardConfig[] => [
  {
    displayName,
    currency: 'USD',
    logoBackgroundColor: color,
    ...Object.fromEntries(
      ['icon', 'logo', 'cardImage'].map((picture) => [
        picture,
        `http://localhost:3234/${picture}?${new URLSearchParams({ displayName, color })}`,
      ]),
    ),
    terms: TERMS,
    description:
      'For everyone who reads:\n\n• **Novels**, new and old\n• Picture books\n\n[Find a shop](https://books.example.com)',
    ...fields,
  },
];
/**
 * Spread into brands that sell any amount from 5 to 500, in place of a fixed `amount`.
 */
const range = { currency: 'USD', minAmount: 5, maxAmount: 500 };
const discounts = [{ code: 'five', type: 'percentage', amount: 5 }];

/**
 * Keyed by the name that cards and page params use, such as `tools`. With fixed amounts, the first
 * entry carries the looks of the brand and the others just an amount: `books` comes to entries of
 * 10, 25, 50 and 100.
 */
const CATALOGUE = {
  books: [
    ...brand('Corner Books', '#22378c', { currency: 'USD', amount: 10, featured: true, discounts }),
    ...[25, 50, 100].map((amount) => ({ currency: 'USD', amount })),
  ],
  coffee: brand('Morning Coffee', '#7a4a21', { ...range, featured: true }),
  film: brand('Film Nights', '#c5344b', { ...range, defaultClaimCodeType: 'barcode' }),
  games: brand('9 Games', '#ffffff', { ...range, defaultClaimCodeType: 'link' }),
  tools: [
    ...brand(
      'The House of Garden Tools, Timber and Everything Else',
      'linear-gradient(90deg, #1e6b4f, #2a9d8f)',
      { currency: 'USD', amount: 12.5, printRequired: true },
    ),
    ...[25, 50, 75, 100, 150, 200, 250, 500, 1000].map((amount) => ({ currency: 'USD', amount })),
  ],
};

/**
 * The given fields come last and win, even when undefined: `claimCode: undefined` takes the
 * default code away. The invoice id is made of name and date, `film-1` without a date, so two
 * cards of one brand need different dates to be told apart.
 */
const card = (name: string, fields?: Partial<GiftCard>): GiftCard => ({
  ...{ invoiceId: `${name}-${fields?.date ?? 1}`, name, displayName: '', amount: 50 },
  ...{ currency: 'USD', date: Date.now() - 30 * HOUR, uuid: 'w', status: 'SUCCESS' },
  ...{ invoiceUrl: 'http://localhost:3234/i', invoiceTime: 1, claimCode: 'BKS7-QX4M-29TD' },
  ...fields,
});

function drawPicture(route: Route): Promise<void> {
  const { pathname, searchParams } = new URL(route.request().url());
  // Both parameters are there because brand writes them into each address that it makes.
  const name = searchParams.get('displayName')!;
  const color = searchParams.get('color')!;
  // An SVG fill can't take a CSS gradient, so a plain green stands in for it. On white the writing
  // turns dark, or it would vanish.
  const [fill, ink] = [
    color.startsWith('#') ? color : '#1e6b4f',
    color === '#ffffff' ? '#444' : '#fff',
  ];
  const text = (x: number, y: number, size: number, text: string, anchor = 'start') =>
    `<text x="${x}" y="${y}" font-family="sans-serif" font-size="${size}" font-weight="700" fill="${ink}" text-anchor="${anchor}">${text}</text>`;
  // Each drawing starts with attributes of the svg tag, closes that tag and goes on with the
  // content, as the body below opens the tag without closing it. Long names are cut to stay
  // inside: the logo of the garden tools reads `The House of Garde`.
  const drawings: Record<string, string> = {
    '/icon': `width="80" height="80"><path fill="${fill}" d="M0 0h80v80H0z"/>${text(40, 54, 40, name[0], 'middle')}`,
    '/logo': `width="260" height="40">${text(0, 29, 26, name.slice(0, 18))}`,
    '/cardImage': `width="320" height="200"><path fill="${fill}" d="M0 0h320v200H0z"/>${text(24, 48, 24, name.slice(0, 20))}`,
  };
  // The header lets a page of another origin read the picture.
  return route.fulfill({
    contentType: 'image/svg+xml',
    headers: { 'access-control-allow-origin': '*' },
    body: `<svg xmlns="http://www.w3.org/2000/svg" ${drawings[pathname]}</svg>`,
  });
}

/** Begins on the home page of a phone, as only phones get discounts, with gift cards. */
async function start(page: Page, catalogue: object = CATALOGUE): Promise<void> {
  // The phone and the routes must be in place before the app is loaded, or its first requests
  // would go past them.
  await new Phone(page).connect();
  // Copies the other extensions, as the spread below replaces the whole object.
  const _enabledExtensions = { ...appConfig._enabledExtensions, giftcards: true };
  await page.route('**/appConfig.json', (route) =>
    route.fulfill({ json: { ...appConfig, _enabledExtensions } }),
  );
  // Asks for the question mark too, so that files of the same names without a query are left
  // alone.
  await page.route(/\/(icon|logo|cardImage)\?/, drawPicture);
  await page.route('**/gift-cards/cards', (route) => route.fulfill({ json: catalogue }));
  // The parameter turns off Ionic's animations, so that no picture catches a page halfway.
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'Wallet' }).click();
}

const details = (name: string, shown: GiftCard, height = 1000): Screen => ({
  name: `gift-cards-card-${name}`,
  height,
  open: async (page) => {
    await start(page);
    // Answers a redeem request with an empty object, so that the card keeps the state it was
    // given.
    await page.route('**/gift-cards/redeem', (route) => route.fulfill({ json: {} }));
    await pushPage(page, 'CardDetailsPage', { card: shown });
    await page.locator('card-details-page .card-image').waitFor();
    await page.waitForTimeout(300);
  },
});

const buy = (name: string, brand: string): Screen => ({
  name: `gift-cards-buy-${name}`,
  open: async (page) => {
    await start(page);
    await pushPage(page, 'CardCatalogPage');
    // `brand` is part of the name shown and must fit a single item, as Playwright refuses to click
    // when several match.
    await page.locator('card-list-item', { hasText: brand }).click();
    await page.locator('buy-card-page').waitFor();
    await page.waitForTimeout(500);
  },
});

export const GIFT_CARDS: Screen[] = [
  {
    name: 'gift-cards-home-none',
    height: 1300,
    open: async (page) => {
      await start(page);
      await showWallets(page, [WALLET]);
      await page.locator('gift-cards').waitFor();
    },
  },
  {
    name: 'gift-cards-catalogue',
    height: 1000,
    open: async (page) => {
      await start(page);
      await pushPage(page, 'CardCatalogPage');
      await page.locator('card-list-item').first().waitFor();
      await page.waitForTimeout(300);
    },
  },
  {
    name: 'gift-cards-catalogue-failed',
    open: async (page) => {
      await start(page, []);
      // The route added last is asked first, so this one wins over the catalogue of start. The
      // reload makes the app begin anew with the failing request, and the tab has to be chosen
      // again after it.
      await page.route('**/gift-cards/cards', (route) => route.abort());
      await page.reload();
      await page.getByRole('tab', { name: 'Wallet' }).click();
      await pushPage(page, 'CardCatalogPage');
      await page.locator('info-sheet.open').waitFor();
    },
  },
  buy('fixed', 'Corner Books'),
  buy('print', 'Garden Tools'),
  {
    name: 'gift-cards-confirm-choose',
    height: 1000,
    open: async (page) => {
      await start(page);
      await showWallets(page, [WALLET]);
      // The name is a key of CATALOGUE, and 50 is one of the amounts listed there.
      const params = { cardName: 'tools', amount: 50, currency: 'USD' };
      await pushPage(page, 'ConfirmCardPurchasePage', params);
      await page.locator('wallet-selector.open').waitFor();
      // The selector opens by itself and covers the page. The picture is of the page beneath, so
      // it waits until the selector is gone from the document.
      await page.keyboard.press('Escape');
      await page.locator('wallet-selector').waitFor({ state: 'detached' });
    },
  },
  details('barcode', card('film', { claimCode: '6035710429981164027735' })),
  details(
    'link',
    card('games', { claimCode: undefined, claimLink: 'https://games.example.com/c' }),
  ),
  details('pending', card('coffee', { claimCode: undefined, status: 'FAILURE' })),
];
