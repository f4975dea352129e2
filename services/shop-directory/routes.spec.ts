/*
 * Reads the directory as a client would and then follows each address in it, on an app that never
 * listens on a port.
 */
import fastify from 'fastify';
import { addShopRoutes } from './routes';

interface Directory {
  Categories: { Id: number; Logo: string }[];
  Stores: { categoryId: number; url: string; logo: string }[];
}

it('lists shops of each category, all of them with a site and pictures', async () => {
  const app = fastify();
  addShopRoutes(app);
  const { Categories, Stores } = (
    await app.inject('/fernwick/storedatav2.json?ts=1')
  ).json<Directory>();
  expect(new Set(Stores.map(({ categoryId }) => categoryId))).toEqual(
    new Set(Categories.map(({ Id }) => Id)),
  );
  const urls = [...Categories.map(({ Logo }) => Logo), ...Stores.flatMap((s) => [s.url, s.logo])];
  // A double means that two shops share a slug, and one of them could not be reached.
  expect(new Set(urls).size).toBe(urls.length);
  for (const url of urls) {
    // The addresses are absolute, and inject needs just the path.
    expect((await app.inject(new URL(url).pathname)).statusCode, url).toBe(200);
  }
  expect((await app.inject('/shops/none')).statusCode).toBe(404);
});
