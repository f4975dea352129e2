/*
 * Serves a directory of shops as JSON, and the icons, pictures and pages to which its addresses
 * lead. The data comes from the lists in the shops module, and a shop is found by the slug made
 * from its name, both when an address is written and when it is looked up. A page sells nothing
 * itself: its forms post to the payment service.
 */
import type { FastifyInstance } from 'fastify';
import { drawPattern } from '../pictures';
import { PORTS } from '../ports';
import { webPage } from '../web-page';
import { CATEGORIES, SHOPS, type Shop, slugOf } from './shops';

/** The directory of shops, and their sites, where each sells something. */
export function addShopRoutes(app: FastifyInstance): void {
  app.get('/fernwick/storedatav2.json', ({ host }, reply) => {
    // Taken from the request, so the addresses work under whatever host name the client has used.
    const shops = `http://${host}/shops`;
    reply.header('access-control-allow-origin', '*').send({
      Categories: CATEGORIES.map(({ Id, Title }) => ({
        Id,
        Title,
        Logo: `${shops}/categories/${Id}.svg`,
      })),
      Stores: SHOPS.map((shop) => ({
        company: shop.name,
        desc: shop.about,
        categoryId: shop.category,
        url: `${shops}/${slugOf(shop)}`,
        logo: `${shops}/${slugOf(shop)}.svg`,
      })),
    });
  });

  app.get<{ Params: { id: string } }>('/shops/categories/:id.svg', ({ params }, reply) => {
    // Compared as text, so `1` finds a category and `01` does not.
    const icon = CATEGORIES.find(({ Id }) => String(Id) === params.id)?.icon;
    if (!icon) return reply.callNotFound();
    return reply
      .type('image/svg+xml')
      .send(
        `<svg xmlns="http://www.w3.org/2000/svg" width="96" height="96" viewBox="0 0 24 24" fill="none" stroke="#000" stroke-width="1.75" stroke-linecap="round" stroke-linejoin="round"><path d="${icon}"/></svg>`,
      );
  });
  // Drawn from the slug alone, without a look at the list, so a slug of no shop gets a picture
  // too.
  app.get<{ Params: { slug: string } }>('/shops/:slug.svg', ({ params }, reply) =>
    reply.type('image/svg+xml').send(drawPattern(params.slug, 2, 2)),
  );
  app.get<{ Params: { slug: string } }>('/shops/:slug', ({ params }, reply) => {
    const shop = SHOPS.find((shop) => slugOf(shop) === params.slug);
    return shop ? reply.type('text/html').send(shopPage(shop)) : reply.callNotFound();
  });
}

/** Where somebody buys something: the payment service makes the invoice. */
function shopPage(shop: Shop): string {
  // One form for each of the goods. The price is posted as the plain number and shown with two
  // decimals: 6.5 is sent as 6.5 and reads 6.50.
  const goods = Object.entries(shop.goods).map(
    ([name, price]) => `<form method="post" action="http://localhost:${PORTS.payments}/">
      <input type="hidden" name="itemDesc" value="${name}">
      <input type="hidden" name="price" value="${price}">
      <input type="hidden" name="currency" value="USD">
      <p>${name}, ${price.toFixed(2)} USD <button>Buy</button></p>
    </form>`,
  );
  const picture = `<img src="/shops/${slugOf(shop)}.svg" alt="" width="96">`;
  return webPage(shop.name, `${picture}<p>${shop.about}.</p>${goods.join('')}`);
}
