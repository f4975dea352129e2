/*
 * Asks the news routes through `inject` and checks paging, search, refusals and the links in a
 * post. The date stands still, so all requests see one and the same list, and results of different
 * queries can be compared as whole records. At this date the newest id is 29411, the number of
 * full 17-hour periods since 1970, and the ids below it follow without a gap.
 */
import fastify from 'fastify';
import { addNewsRoutes } from './routes';
import { TEXTS } from './texts';

/**
 * Holds only the fields that the tests read. `ask` casts to it without a check, so a field that
 * the routes stop sending shows up as undefined at run time, not as a type error.
 */
interface Post {
  id: number;
  date: string;
  date_gmt: string;
  categories: number[];
  guid: { rendered: string };
  content: { rendered: string };
  better_featured_image: { media_details: { sizes: { medium: { source_url: string } } } };
}

// Posts have the local time, too, and no hour of that may come twice.
vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2027, 0, 15) });

const app = fastify();
addNewsRoutes(app);

/**
 * Reads the body whatever the status is, so refusals come through here as well and are told apart
 * by their `code`.
 */
async function ask<T = Post[]>(query: string): Promise<T> {
  return (await app.inject(`/news/wp-json/wp/v2/${query}`)).json<T>();
}

it('gives the posts page by page, newest first, until there are no more', async () => {
  // 100 is the most that the schema allows for a page. The comparison needs all texts on this one
  // page, so it holds for up to 100 of them.
  const all = await ask('posts?_embed&per_page=100');
  expect(all).toHaveLength(TEXTS.length);
  expect(all).toEqual(all.toSorted((a, b) => b.id - a.id));
  // Without a zone, a date with a time is read as local, and with the added `Z` as UTC. Both must
  // mean the same moment in whatever zone the test runs.
  expect(new Date(`${all[0].date_gmt}Z`)).toEqual(new Date(all[0].date));
  // No `per_page` is given, so the default of 10 applies, and page 2 starts at index (2 - 1) * 10
  // = 10.
  expect(await ask('posts?_embed&page=2')).toEqual(all.slice(10, 20));
  expect(await ask('posts?_embed&page=99')).toMatchObject({
    code: 'rest_post_invalid_page_number',
  });
});

it('finds posts by their words, their category and their time', async () => {
  const [newest, second] = await ask('posts');
  const found = await ask('posts?search=RECOVERY%20phrase&per_page=100');
  expect(found.length).toBeGreaterThan(2);
  expect(found.every(({ content }) => /recovery phrase/i.test(content.rendered))).toBe(true);
  const safe = await ask('posts?categories=5');
  expect(safe.every(({ categories }) => categories.includes(5))).toBe(true);
  // `after` leaves out a post of exactly that time, so the second one is not found itself and only
  // the newest remains.
  expect(await ask(`posts?after=${new Date(second.date).toISOString()}`)).toEqual([newest]);
  // A search without a match gives an empty list on any page. The refusal for a page too far needs
  // at least one post found.
  expect(await ask('posts?search=xyzzy&page=2')).toEqual([]);
});

// 0 and 101 lie just outside the range from 1 to 100. The other values fail as a number, by the
// pattern and by the format, all before the handler runs.
it.each(['per_page=0', 'per_page=101', 'page=first', 'categories=all', 'after=yesterday'])(
  'refuses %s',
  async (query) => {
    expect(await ask(`posts?${query}`)).toMatchObject({ code: 'rest_invalid_param' });
  },
);

it('has a page and a picture for each post', async () => {
  const [{ guid, better_featured_image }] = await ask('posts');
  const { source_url } = better_featured_image.media_details.sizes.medium;
  for (const url of [guid.rendered, source_url]) {
    // The links are absolute, with the host of the request in them. `inject` needs only the path,
    // which also shows that the links lead to routes of this app.
    expect((await app.inject(new URL(url).pathname)).statusCode).toBe(200);
  }
  // Id 1 belongs to a post of January 1970, which newer ones have long replaced.
  expect((await app.inject('/news/1')).statusCode).toBe(404);
});
