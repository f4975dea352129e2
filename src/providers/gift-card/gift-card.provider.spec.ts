/*
 * Drives the provider through orders, redemption, archiving and restarts, against a local payment
 * service whose answers a test can replace or hold back. The service is shared by all the tests,
 * while each one starts its own device, whose storage outlasts a restart. `open` takes the
 * provider from the device and collects its news, so it has to run again after a restart. Cards
 * come from `order`, and `stored` turns what is kept of them into short texts.
 */
import { type Observable, firstValueFrom, toArray } from 'rxjs';
import { env } from '../../environments/environment';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { Keys } from '../persistence/keys';
import { PersistenceProvider } from '../persistence/persistence.provider';
import type { MemoryPersistence } from '../persistence/testing';
import type { GiftCard } from './gift-card';
import { GiftCardProvider } from './gift-card.provider';

/** Cards of the real payment service. */

let services: LocalServices;
let device: TestDevice;
let giftCards: GiftCardProvider;
/** What was told of changed cards. */
let news: string[];

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start();
  open();
});
afterEach(async () => {
  // Without arguments this takes back the answers that a test has set, so the next one meets the
  // normal service.
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

function open(): void {
  giftCards = device.get(GiftCardProvider);
  news = [];
  giftCards.cardUpdates$.subscribe(({ amount, status }) => news.push(`${amount} ${status}`));
}

/** A card that is ordered but not paid. */
async function order(amount: number, fields?: Partial<GiftCard>): Promise<GiftCard> {
  const { accessKey, invoiceId } = await giftCards.createQuenroInvoice({
    cardName: 'Tavrello',
    amount,
    currency: 'USD',
    uuid: 'wallet',
    discounts: [],
    buyerSelectedTransactionCurrency: 'BTC',
  });
  // The dates fall as the amounts rise, 990 for 10 and 975 for 25, so newest first lists the
  // smaller amount first. They are in ms and long past, so such a card isn't recent unless a test
  // sets another date.
  const card: GiftCard = {
    invoiceId,
    accessKey,
    name: 'Tavrello',
    displayName: 'Tavrello',
    amount,
    currency: 'USD',
    date: 1000 - amount,
    uuid: 'wallet',
    invoiceUrl: '',
    invoiceTime: Date.now(),
    status: 'UNREDEEMED',
    ...fields,
  };
  await giftCards.saveGiftCard(card);
  return card;
}

/**
 * Resolves once every update has come, and rejects if the stream fails.
 */
function all(updates: Observable<GiftCard>): Promise<GiftCard[]> {
  return firstValueFrom(updates.pipe(toArray()));
}

async function stored(): Promise<string[]> {
  const cards = await giftCards.getPurchasedCards('Tavrello');
  // A card without a code leaves a space at the end of its text.
  return cards.map(({ amount, status, claimCode }) => `${amount} ${status} ${claimCode ?? ''}`);
}

/** The catalogue as it is stored, which happens in the background. */
function storedCatalogue(): Promise<Record<string, object>> {
  const persistence = device.get(PersistenceProvider);
  // The provider doesn't wait for this write. A test that changes the cache must wait for it
  // first, or the late write could undo the change.
  return vi.waitFor(async () => {
    const cache = await persistence.getGiftCardConfigCache<Record<string, object>>('livenet');
    expect(cache).toBeDefined();
    return cache!;
  });
}

function answer(path: string, body: object, status = 200) {
  return { path, status, body };
}

it('keeps each card that the service issues at the same time, and its key apart', async () => {
  const cards = [await order(10), await order(25), await order(50)];
  // Ordering tells nothing, since `saveGiftCard` is silent about cards that are UNREDEEMED.
  expect(news).toEqual([]);
  await services.fail(answer('/gift-cards/redeem', { claimCode: '123' }));
  // The three cards are redeemed side by side and saved to the same map. If the store didn't take
  // the changes in turns, one save could write back a map that lacks another's code.
  expect(await all(giftCards.updatePendingGiftCards(cards))).toHaveLength(3);
  expect(await stored()).toEqual(['10 SUCCESS 123', '25 SUCCESS 123', '50 SUCCESS 123']);
  expect(await giftCards.getActiveCards()).toHaveLength(3);
  expect(news.sort()).toEqual(['10 SUCCESS', '25 SUCCESS', '50 SUCCESS']);

  const persistence = device.get(PersistenceProvider);
  const records = await Promise.all([
    persistence.getGiftCards('Tavrello', 'livenet'),
    persistence.getActiveGiftCards('livenet'),
  ]);
  // JSON leaves out keys that are undefined, so not even the name of the key may appear.
  expect(JSON.stringify(records)).not.toContain('accessKey');
  await device.restart();
  open();
  const [{ accessKey }] = await giftCards.getPurchasedCards('Tavrello');
  expect(accessKey).toBe(cards[0].accessKey);
});

it('waits for a card that is not paid yet, until its invoice expires', async () => {
  const card = await order(10);
  expect(await all(giftCards.updatePendingGiftCards([card]))).toMatchObject([
    { status: 'PENDING' },
  ]);
  // An expired invoice is not enough to drop a card: the payments must also show that none was
  // made. The status `expired` then makes the update remove the card from the map and the index.
  await services.fail(answer('/invoices/', { data: { status: 'expired' } }));
  const [pending] = await giftCards.getActiveCards();
  expect(await all(giftCards.updatePendingGiftCards([pending]))).toMatchObject([
    { status: 'expired' },
  ]);
  expect([await stored(), await giftCards.getActiveCards()]).toEqual([[], []]);
});

it('gives a paid card up a day after its invoice has become invalid, but takes a late code', async () => {
  const cards = [
    await order(10, { isPaid: true }),
    await order(25, { isPaid: true, date: Date.now() }),
  ];
  await services.fail(answer('/invoices/', { data: { status: 'invalid' } }));
  await all(giftCards.updatePendingGiftCards(cards));
  // The recent paid card stays PENDING without a look at its invoice. The one dated 990 is older
  // than a day, so the invalid invoice makes it a FAILURE.
  expect(await stored()).toEqual(['25 PENDING ', '10 FAILURE ']);
  await services.fail(answer('/gift-cards/redeem', { claimCode: '123' }));
  // A FAILURE without a code still counts as needing an update, however old the card is, so both
  // are asked for again.
  await all(giftCards.updatePendingGiftCards(await giftCards.getActiveCards()));
  expect(await stored()).toEqual(['25 SUCCESS 123', '10 SUCCESS 123']);
});

it('keeps the code of a card when the service fails', async () => {
  const card = await order(10);
  const issued: GiftCard = { ...card, status: 'SUCCESS', claimCode: '123' };
  await giftCards.saveGiftCard(issued);
  // A card with SUCCESS and a code needs no update, so nothing is asked and the stream is empty.
  expect(await all(giftCards.updatePendingGiftCards([issued]))).toEqual([]);
  await services.fail({ path: '/gift-cards/redeem', status: 500 });
  // Forced, the card is asked for although it has its code. A 500 is no refusal, so
  // `createGiftCard` goes on with the card itself, whose code gives SUCCESS again.
  await all(giftCards.updatePendingGiftCards([issued], true));
  expect(await stored()).toEqual(['10 SUCCESS 123']);
  // An answer from before it was issued comes late.
  await giftCards.saveGiftCard({ ...card, status: 'PENDING' });
  // The late save sets the status back, but it carries no `claimCode`, so the one from the earlier
  // record survives the merge.
  expect(await stored()).toEqual(['10 PENDING 123']);
});

it('gives the code of a card although the device can not store it', async () => {
  const card = await order(10);
  await services.fail(answer('/gift-cards/redeem', { claimCode: '123' }));
  const store = vi.spyOn(device.get(PersistenceProvider), 'setGiftCards');
  // Only the next write fails, which is the one after redemption, as `order` has already stored
  // its card.
  store.mockRejectedValueOnce(new Error('The disk is full'));
  expect(await all(giftCards.updatePendingGiftCards([card]))).toMatchObject([{ claimCode: '123' }]);
  expect(await stored()).toEqual(['10 UNREDEEMED ']);
});

it('leaves it to the user whether a card is archived', async () => {
  const card = await order(10, { archived: true });
  const letAnswerCome = services.hold('/gift-cards/redeem');
  const update = all(giftCards.updatePendingGiftCards([card]));
  // This happens while the answer is held back. The update still works with the card as it was,
  // archived, so it must leave that field out when it saves.
  await giftCards.unarchiveCard(card);
  letAnswerCome();
  expect(await update).toMatchObject([{ archived: false }]);
  expect(await giftCards.getActiveCards()).toHaveLength(1);
});

it('archives the cards of a brand', async () => {
  for (const amount of [10, 25]) await order(amount, { status: 'SUCCESS', claimCode: '1' });
  const [first] = await giftCards.getActiveCards();
  await giftCards.archiveCard(first);
  expect(await giftCards.getActiveCards()).toMatchObject([{ amount: 25 }]);
  await giftCards.unarchiveCard({ ...first, archived: true });
  // Archiving and taking back the first card has told news too, which would spoil the check below.
  news = [];
  await giftCards.archiveAllCards('Tavrello');
  expect(await giftCards.getActiveCards()).toEqual([]);
  expect(news).toEqual(['10 SUCCESS', '25 SUCCESS']);
  expect(await giftCards.getPurchasedBrands()).toMatchObject([
    [{ archived: true }, { archived: true }],
  ]);
});

it('reads old records, and moves their keys', async () => {
  const persistence = device.get(PersistenceProvider);
  // A record with its key inside, without a currency and without an index beside it.
  const old = { invoiceId: 'old', name: 'Tavrello', amount: 5, date: 1, accessKey: '12' };
  await persistence.setGiftCards('Tavrello', 'livenet', { old });
  // As there is no index, the cards are looked up brand by brand. Reading the map moves the key to
  // its own place, and the missing currency becomes USD.
  expect(await giftCards.getActiveCards()).toMatchObject([{ currency: 'USD', accessKey: '12' }]);
  const { storage } = persistence as MemoryPersistence;
  expect(await storage.get(Keys.GIFT_CARDS('Tavrello', 'livenet'))).toEqual({
    old: { ...old, accessKey: undefined },
  });
  expect(await giftCards.getPurchasedCards('Tavrello')).toMatchObject([{ accessKey: '12' }]);
});

it('knows the brands of bought cards without the service', async () => {
  await order(10);
  expect((await giftCards.getAvailableCards()).map(({ name }) => name)).toEqual([
    'Norrfell Outdoor',
    'Quillmoor',
    'Tavrello',
    'Umikoro Rail',
    'Zelquist',
  ]);
  const gone = { name: 'Gone & Co', logo: 'a', icon: 'a', cardImage: 'a', activationFees: [] };
  // The brand is added to the stored catalogue only, so it is known to the app but no longer sold.
  await device
    .get(PersistenceProvider)
    .setGiftCardConfigCache('livenet', { ...(await storedCatalogue()), [gone.name]: gone });
  await services.fail({ path: '/gift-cards/cards', status: 500 });
  await device.restart();
  open();
  await expect(giftCards.getAvailableCards()).rejects.toThrow();
  expect(await stored()).toEqual(['10 UNREDEEMED ']);
  // The name serves as the display name, and the pictures change to those in the service's folder.
  expect(await giftCards.getCardConfig('Gone & Co')).toMatchObject({
    displayName: 'Gone & Co',
    icon: `${env.paymentService}/gift-cards/assets/goneco/icon.svg`,
  });
});

it('sells cards once there is a network, though the app began without', async () => {
  await services.fail({ path: '/gift-cards/cards', status: 503 });
  expect(await giftCards.getCardConfig('Tavrello')).toBeUndefined();
  // The failed fetch has cleared the promises that the provider keeps, so the next question
  // fetches the catalogue again.
  await services.fail();
  expect(await giftCards.getCardConfig('Tavrello')).toBeDefined();
});

it('shows the cards that were bought while the catalogue takes its time', async () => {
  await order(10);
  await giftCards.getAvailableCards();
  const { Tavrello } = await storedCatalogue();
  // With only Tavrello stored, Zelquist can come from nowhere but the catalogue that is held back.
  await device.get(PersistenceProvider).setGiftCardConfigCache('livenet', { Tavrello });
  const letCatalogueCome = services.hold('/gift-cards/cards');
  await device.restart();
  open();
  // As a brand is known, the provider waits 2000 ms for the catalogue and then goes on with what
  // is stored.
  expect(await stored()).toEqual(['10 UNREDEEMED ']);
  expect(await giftCards.getCardConfig('Zelquist')).toBeUndefined();
  letCatalogueCome();
  // The late catalogue makes the provider drop its map of brands, so a later question builds it
  // anew with Zelquist.
  await vi.waitFor(async () => expect(await giftCards.getCardConfig('Zelquist')).toBeDefined(), {
    timeout: 7000,
  });
});

it('loses no card when it starts without any brand', async () => {
  await order(10);
  const persistence = device.get(PersistenceProvider) as MemoryPersistence;
  await giftCards.getAvailableCards();
  await storedCatalogue();
  await persistence.removeGiftCardConfigCache('livenet');
  await persistence.storage.remove(Keys.ACTIVE_GIFT_CARDS('livenet'));
  await services.fail({ path: '/gift-cards/cards', status: 500 });
  await device.restart();
  open();
  // No brand is known, so the card can't be found yet. An empty index must not be written now: the
  // next start would take it for whole and never look for the card.
  expect(await giftCards.getActiveCards()).toEqual([]);
  await services.fail();
  await device.restart();
  open();
  expect(await giftCards.getActiveCards()).toHaveLength(1);
});

it('loses no card that is stored while it looks for the others', async () => {
  const card = await order(10);
  const persistence = device.get(PersistenceProvider) as MemoryPersistence;
  await persistence.storage.remove(Keys.ACTIVE_GIFT_CARDS('livenet'));
  const brands = await giftCards.getPurchasedBrands();
  // Saves a card after the others were read but before the index is made, so the list that goes
  // into the index lacks it.
  vi.spyOn(giftCards, 'getPurchasedBrands').mockImplementationOnce(async () => {
    await giftCards.saveGiftCard({ ...card, invoiceId: 'new' });
    return brands;
  });
  await giftCards.getActiveCards();
  // The first call gave only the cards it had read. `setIndex` kept the new one, which was already
  // in the index, so now there are two.
  expect(await giftCards.getActiveCards()).toHaveLength(2);
});
