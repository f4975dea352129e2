/*
 * Answers queries for posts as JSON and shows single posts as web pages, all worked out at the
 * request and never stored. The list and the page take their posts from the same clock, which
 * stops with the market, so a link from the list finds its page as long as the post is among the
 * current ones. A query is checked against the schema, filtered and cut by `findPosts`, and each
 * post left is turned into a record with links to the host that was asked. Refusals from the
 * schema and from `findPosts` meet in one error handler.
 */
import type { FastifyInstance } from 'fastify';
import { endOfMarket } from '../market-time';
import { drawPattern } from '../pictures';
import { webPage } from '../web-page';
import { type Post, type PostQuery, Refusal, findPosts, postsAt } from './news-site';
import { CATEGORIES } from './texts';

/**
 * Serves as the prefix of the routes and as part of each link to them, so both change together.
 */
const BASE = '/news';

/**
 * Fastify turns the texts of a query into these types and fills in the defaults before the handler
 * runs. `findPosts` relies on it: it multiplies `page` and `per_page` without a check, and the
 * pattern leaves only digits and commas for it to split into numbers. Names not listed, such as
 * `_embed`, are let through and change nothing.
 */
const postQuery = {
  querystring: {
    type: 'object',
    properties: {
      per_page: { type: 'integer', minimum: 1, maximum: 100, default: 10 },
      page: { type: 'integer', minimum: 1, default: 1 },
      search: { type: 'string' },
      categories: { type: 'string', pattern: '^\\d+(,\\d+)*$' },
      after: { type: 'string', format: 'date-time' },
    },
  },
};

/** A news site that answers in the way of WordPress, with a page and a picture for each post. */
export function addNewsRoutes(app: FastifyInstance): void {
  // Registering opens a scope of its own, so the header and the error handler below hold for the
  // news routes and not for others on the same app. `done` has to be called at the end, or the app
  // never becomes ready.
  app.register(
    (scope, _options, done) => {
      // Runs before the query is checked, so refusals carry the header too, and a page from
      // another origin can read their `code`.
      scope.addHook('onRequest', (_request, reply, next) => {
        reply.header('access-control-allow-origin', '*');
        next();
      });
      // Fastify puts `validation` on an error that comes from a schema. Such errors and each
      // `Refusal` become a 400 with a `code`; anything else is passed on, so that a failure in the
      // code does not look like a bad query.
      scope.setErrorHandler((error, _request, reply) => {
        const isRefusal = error instanceof Refusal;
        if (!isRefusal && !(error as { validation?: unknown }).validation) return reply.send(error);
        const code = isRefusal ? error.code : 'rest_invalid_param';
        return reply.status(400).send({ code, message: (error as Error).message });
      });

      scope.get('/wp-json/wp/v2/categories', () => CATEGORIES);
      scope.get<{ Querystring: PostQuery }>(
        '/wp-json/wp/v2/posts',
        { schema: postQuery },
        ({ host, query }) => {
          // While the market moves, `endOfMarket` is Infinity and the present time wins. Once it
          // is held, the earlier time wins, and no new post appears.
          const posts = postsAt(Math.min(Date.now(), endOfMarket()));
          // `toRecord` gets the full list beside the post, since the post it hints at may lie on
          // another page or not match the query.
          return findPosts(posts, query).map((post) => toRecord(post, posts, `http://${host}`));
        },
      );
      // Looks up no post: the id in the address is all that goes into the drawing, so a picture
      // can still be had after its post has left the list.
      scope.get<{ Params: { id: string } }>('/pictures/:id.svg', ({ params }, reply) =>
        reply.type('image/svg+xml').send(drawPattern(`post ${params.id}`, 6, 4)),
      );
      // Compares ids as text, so only the plain form matches: `29411` finds a post where `029411`
      // does not. A post that has been replaced has no page any more.
      scope.get<{ Params: { id: string } }>('/:id', ({ params }, reply) => {
        const post = postsAt(Math.min(Date.now(), endOfMarket())).find(
          ({ id }) => String(id) === params.id,
        );
        if (!post) return reply.callNotFound();
        // A path without a host is enough here, since the page comes from the same server. The
        // records need full addresses, because their clients may run elsewhere.
        const picture = `<img src="${BASE}/pictures/${post.id}.svg" alt="" width="100%">`;
        return reply.type('text/html').send(webPage(post.title, picture + post.content));
      });
      done();
    },
    { prefix: BASE },
  );
}

/** A post as clients get it. Like many sites, this one ends each with a hint at another. */
function toRecord(post: Post, posts: readonly Post[], origin: string): object {
  const { id, date, date_gmt, title, content, categories } = post;
  // The inner `id` hides that of the post, so the same function serves this post and the next one.
  const linkTo = (id: number) => `${origin}${BASE}/${id}`;
  // `indexOf` compares objects, so `post` has to come out of this very list. A copy would give -1,
  // and the hint would lead to the newest post. The remainder takes the last post back to the
  // first: with 36 posts, (35 + 1) % 36 is 0.
  const next = posts[(posts.indexOf(post) + 1) % posts.length];
  // Added after the search, so a post is not found by words that stand only in the title of its
  // neighbour. The title goes into the markup as it is.
  const hint = `<p>Also read: <a href="${linkTo(next.id)}">${next.title}</a></p>`;
  // One drawing serves as both sizes, since an SVG scales.
  const picture = { source_url: `${origin}${BASE}/pictures/${id}.svg` };
  // Goes out twice in a record, for clients that read `better_featured_image` and for those that
  // read `_embedded`. The second is there whether or not the query asks for it.
  const media = { media_details: { sizes: { medium: picture, full: picture } } };
  return {
    id,
    date,
    date_gmt,
    guid: { rendered: linkTo(id) },
    title: { rendered: title },
    content: { rendered: `${content}\n${hint}` },
    categories,
    better_featured_image: media,
    _embedded: { 'wp:featuredmedia': [media] },
  };
}
