/*
 * Holds the gift card brands and derives from them what apps see: the catalogue, the claim links
 * and the SVG pictures. The catalogue names picture addresses built with folderOf, and drawPicture
 * finds the brand again by the same function, so the two must stay in step. Pictures are drawn on
 * request from a brand's colour and symbol; no image files are read.
 */
import { PORTS } from '../../ports';

/** Where apps find the pictures and pages, wherever the service listens. */
const ADDRESS = `http://localhost:${PORTS.payments}/gift-cards`;

interface Discount {
  code: string;
  type: 'percentage';
  amount: number;
}

interface ActivationFee {
  type: 'fixed';
  amountRange: { min: number; max: number };
  fee: number;
}

/** How a card is redeemed: at a till, on the brand's page, or by a link. */
type ClaimCodeType = 'barcode' | 'code' | 'link';

/**
 * One entry of BRANDS, keyed by the name that is shown. The symbol and hasPin are not passed on by
 * the catalogue, so a new field reaches apps only if it is added there or placed in more.
 */
export interface Brand {
  currency: string;
  /** What may be bought: some amounts, or all between two. */
  amounts: number[] | { min: number; max: number };
  /**
   * Background of the icon and the card. The logo is drawn without one, so apps are told this
   * colour along with it.
   */
  color: string;
  /** Drawn in white, 24 units wide and high. */
  symbol: string;
  codeType: ClaimCodeType;
  hasPin?: boolean;
  discounts?: Discount[];
  activationFees?: ActivationFee[];
  /** What else apps are told, as it is. */
  more: {
    description: string;
    terms: string;
    redeemInstructions?: string;
    redeemButtonText?: string;
    website?: string;
    featured?: boolean;
    emailRequired?: boolean;
    printRequired?: boolean;
  };
}

/** All invented. */
export const BRANDS: Record<string, Brand> = {
  Quillmoor: {
    currency: 'USD',
    amounts: { min: 5, max: 500 },
    color: '#2f5d50',
    symbol:
      'M3 5c3-1 6-1 9 1 3-2 6-2 9-1v14c-3-1-6-1-9 1-3-2-6-2-9-1Zm8 2.6C9 6.6 7 6.4 5 6.7v10.6c2-.3 4-.1 6 .7Z',
    codeType: 'code',
    discounts: [{ code: 'read-more', type: 'percentage', amount: 5 }],
    more: {
      featured: true,
      website: 'quillmoor.example',
      redeemButtonText: 'Redeem Now',
      description: 'Books, maps and audiobooks, from the big houses and from the very small ones.',
      terms:
        'The card pays for everything in the shop but other gift cards. It does not expire, and is not paid out.',
    },
  },
  Tavrello: {
    currency: 'USD',
    amounts: [10, 25, 50, 100],
    color: '#8a3f1d',
    symbol:
      'M4 8h13v2h1.5a3.5 3.5 0 0 1 0 7H16.3A6 6 0 0 1 11 20h-1a6 6 0 0 1-6-6Zm13 4v2.5c0 .2 0 .3-.05.5H18.5a1.5 1.5 0 0 0 0-3ZM7 3h1.5v3.5H7Zm4 0h1.5v3.5H11Z',
    codeType: 'barcode',
    hasPin: true,
    more: {
      description: 'Coffee, cakes and a warm seat in more than 200 houses.',
      terms: 'Valid in all houses that bear the name. Cards can be used together.',
      redeemInstructions: 'Show the code at the till before you pay.',
    },
  },
  Zelquist: {
    currency: 'EUR',
    amounts: [20, 50, 100],
    color: '#5b2a86',
    symbol:
      'M7 7h10a5 5 0 0 1 4.9 6l-.6 3a2.5 2.5 0 0 1-4.4 1.1L15 15H9l-1.9 2.1A2.5 2.5 0 0 1 2.7 16l-.6-3A5 5 0 0 1 7 7Zm0 2v1.5H5.5V12H7v1.5h1.5V12H10v-1.5H8.5V9Zm9.5 0a1 1 0 1 0 0 2 1 1 0 0 0 0-2Zm-2 2.5a1 1 0 1 0 0 2 1 1 0 0 0 0-2Z',
    codeType: 'link',
    more: {
      description: 'Games for long evenings, alone or with others.',
      terms: 'The card is credited to one account, and can not be moved to another.',
      redeemButtonText: 'Open the card',
    },
  },
  'Norrfell Outdoor': {
    currency: 'USD',
    amounts: { min: 25, max: 1000 },
    color: '#1f5c8a',
    symbol: 'M9 5l4 7 2-3 7 11H2Zm0 4-1.7 3.2L9 13.5l1.5-1.5Z',
    codeType: 'code',
    hasPin: true,
    activationFees: [{ type: 'fixed', amountRange: { min: 25, max: 99.99 }, fee: 1.5 }],
    more: {
      emailRequired: true,
      printRequired: true,
      website: 'norrfell.example',
      description: 'Tents, boots and ropes that outlast the weather.',
      terms: 'A printed card must be shown at the till. Cards of less than 100 USD cost 1.50 USD.',
    },
  },
  'Umikoro Rail': {
    currency: 'JPY',
    amounts: { min: 500, max: 50_000 },
    color: '#a3243b',
    symbol:
      'M8 3h8a3 3 0 0 1 3 3v8a3 3 0 0 1-3 3l2 3h-2.2l-2-3h-3.6l-2 3H6l2-3a3 3 0 0 1-3-3V6a3 3 0 0 1 3-3Zm-1 3v5h10V6Zm2 6.7a1.2 1.2 0 1 0 0 2.4 1.2 1.2 0 0 0 0-2.4Zm6 0a1.2 1.2 0 1 0 0 2.4 1.2 1.2 0 0 0 0-2.4Z',
    codeType: 'code',
    more: {
      website: 'umikoro.example',
      description: 'Slow trains along the coast, with a window that opens.',
      terms: 'For tickets and seats. What is left on a card serves for the next journey.',
    },
  },
};

/** What apps are told of all brands. */
export function catalogue(): object {
  const entries = Object.entries(BRANDS).map(([name, brand]) => {
    const { currency, amounts, color, codeType, discounts, activationFees, more } = brand;
    const pictures = `${ADDRESS}/assets/${folderOf(name)}`;
    // The details of a brand stand on its first entry. Since more is spread first, the fields
    // after it win if a name occurs in both. Fields that are undefined, such as the redeemUrl of a
    // brand not redeemed by code, vanish when the answer is turned into JSON.
    const first = {
      ...more,
      currency,
      displayName: name,
      logo: `${pictures}/logo.svg`,
      icon: `${pictures}/icon.svg`,
      cardImage: `${pictures}/card.svg`,
      logoBackgroundColor: color,
      defaultClaimCodeType: codeType,
      redeemUrl: codeType === 'code' ? claimLink('') : undefined,
      discounts,
      activationFees,
    };
    // A range makes a single entry: Quillmoor gets minAmount 5 and maxAmount 500, and no amount.
    if (!Array.isArray(amounts)) {
      return [name, [{ ...first, type: 'range', minAmount: amounts.min, maxAmount: amounts.max }]];
    }
    // A list makes one entry for each amount. Tavrello gets four: 10 with all details, then 25, 50
    // and 100 with just type, currency and amount. The list must not be empty, or the first entry
    // would have no amount.
    const [amount, ...others] = amounts;
    const fixed = others.map((amount) => ({ type: 'fixed', currency, amount }));
    return [name, [{ ...first, type: 'fixed', amount }, ...fixed]];
  });
  return Object.fromEntries(entries) as object;
}

/** The page that tells what a card is worth. */
export function claimLink(code: string): string {
  return `${ADDRESS}/claim/${code}`;
}

/** An SVG. Nothing if there is no such picture. */
export function drawPicture(folder: string, file: string): string | undefined {
  // The folder can't be turned back into a name, so the brands are searched for one that yields
  // it: norrfelloutdoor finds Norrfell Outdoor. Without a match the empty array leaves both
  // variables undefined.
  const [name, brand] = Object.entries(BRANDS).find(([name]) => folderOf(name) === folder) ?? [];
  if (!name || !brand) return undefined;
  const { color, symbol } = brand;
  // The name goes into the markup as it stands, so a brand's name must not contain characters that
  // XML reserves, such as an ampersand.
  const text = (x: number, y: number, size: number) =>
    `<text x="${x}" y="${y}" font-family="system-ui, sans-serif" font-weight="700" font-size="${size}">${name}</text>`;
  // The scale changes the outer size but not the viewBox, so contents keep their coordinates. The
  // card is laid out on 480 by 300 and comes out as 432 by 270.
  const draw = (width: number, height: number, content: string, scale = 1) =>
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width * scale}" height="${height * scale}" viewBox="0 0 ${width} ${height}" fill="#fff">${content}</svg>`;
  // With the evenodd rule, inner outlines of a symbol become holes, whichever way they are drawn.
  const path = `<path fill-rule="evenodd" d="${symbol}"/>`;
  switch (file) {
    case 'icon.svg':
      // The 24 units of the symbol grow to 72, and the shift by 12 centres them in the square of
      // 96.
      return draw(
        96,
        96,
        `<rect width="96" height="96" rx="20" fill="${color}"/><g transform="translate(12 12) scale(3)">${path}</g>`,
      );
    case 'logo.svg':
      // The width is estimated at 17 units a letter: Quillmoor has nine, which makes 64 + 153 =
      // 217. The symbol takes the first 48 units and the name starts at 58.
      return draw(
        64 + name.length * 17,
        48,
        `<g transform="scale(2)">${path}</g>${text(58, 34, 27)}`,
      );
    case 'card.svg':
      // As large as there is room for on a printed card.
      return draw(
        480,
        300,
        `<rect width="480" height="300" fill="${color}"/><circle cx="390" cy="90" r="190" opacity=".12"/><circle cx="420" cy="60" r="110" opacity=".12"/><g transform="translate(300 32) scale(6)">${path}</g>${text(32, 262, 40)}`,
        0.9,
      );
    // An unknown file is answered like an unknown folder, with undefined.
    default:
      return undefined;
  }
}

/**
 * Spaces and signs are dropped, so Umikoro Rail becomes umikororail. Two brands must not end in
 * the same folder, because drawPicture takes the first that matches.
 */
function folderOf(name: string): string {
  return name.toLowerCase().replace(/[^a-z0-9]/g, '');
}
