import type { Invoice, Invoices } from '../invoices';
import { type CardRequest, GiftCards } from './gift-cards';

/** The status of every invoice. */
let status: Invoice['status'];
let transactionCurrency: string;
let price: number;
let invoices = 0;
/**
 * Invoice ids count upwards, so each order has its own.
 */
const giftCards = new GiftCards({
  invoices: {
    create(options: { price: number }) {
      ({ price } = options);
      return { id: String(++invoices) };
    },
    find: () => ({ status, transactionCurrency }),
  } as unknown as Invoices,
});
afterAll(() => giftCards.close());

function order(request: Partial<CardRequest> = {}) {
  const card = { brand: 'Quillmoor', currency: 'USD', amount: 100, ...request };
  const order = giftCards.order(card, 1) as { accessKey: string; invoiceId: string };
  return { brand: card.brand, ...order };
}

it('charges fees, and grants discounts', () => {
  // Five percent of 100 is 5, which leaves 95 to pay. The second card costs 50, within the fee's
  // range of 25 to 99.99, so 1.50 is added.
  expect(order({ discounts: ['read-more'] })).toMatchObject({ totalDiscount: 5 });
  expect(price).toBe(95);
  order({ brand: 'Norrfell Outdoor', amount: 50, email: 'ann@example.com' });
  expect(price).toBe(51.5);
});

// The name constructor is inherited by plain objects, so a bare lookup in BRANDS would find
// something.
it.each<[string, Partial<CardRequest>]>([
  ['This brand is not sold', { brand: 'constructor' }],
  ['There is no card of this amount', { amount: 501 }],
  ['There is no card of this amount', { currency: 'EUR' }],
  ['There is no card of this amount', { brand: 'Tavrello', amount: 30 }],
  ['An email address is required', { brand: 'Norrfell Outdoor' }],
])('says "%s" to %j', (text, request) => {
  expect(() => order(request)).toThrow(text);
});

it('issues a card once it is paid, and always with the same code', () => {
  const [card, dearer] = [order(), order({ amount: 101 })];
  const wait = 'Invoice is unpaid or payment has not confirmed';
  status = 'new';
  expect(() => giftCards.redeem(card)).toThrow(wait);
  status = 'paid';
  transactionCurrency = 'ETH';
  expect(() => giftCards.redeem(card)).toThrow(wait);
  transactionCurrency = 'BTC';
  const issued = giftCards.redeem(card);
  expect(giftCards.redeem(card)).toEqual(issued);
  // At the same status, paid in BTC, the card of 100 is issued but that of 101 has to wait for
  // confirmation.
  expect(() => giftCards.redeem(dearer)).toThrow(wait);
  status = 'confirmed';
  expect(giftCards.redeem(dearer)).not.toEqual(issued);
  expect(() => giftCards.redeem({ ...card, accessKey: dearer.accessKey })).toThrow('no such card');
});
