import { TEXTS } from './texts';

const HOUR = 3_600_000;
/** From one post to the next, so that a new one appears at another time each day. */
const PERIOD = 17 * HOUR;

export interface Post {
  id: number;
  /** When it was published, in the site's local time and without a zone. */
  date: string;
  /** The same in UTC, without a zone either. */
  date_gmt: string;
  title: string;
  /** As markup. */
  content: string;
  categories: number[];
}

export interface PostQuery {
  per_page: number;
  page: number;
  /** All words that a post must contain. */
  search?: string;
  categories?: string;
  after?: string;
}

/** What the site refuses, by the code that its clients know. */
export class Refusal extends Error {
  constructor(
    readonly code: 'rest_post_invalid_page_number' | 'rest_invalid_param',
    message: string,
  ) {
    super(message);
  }
}

/** All posts there are at a time, newest first. Each new one takes the place of the oldest. */
export function postsAt(time: number): Post[] {
  const newest = Math.floor(time / PERIOD);
  return TEXTS.map((_, age) => postOf(newest - age));
}

function postOf(id: number): Post {
  const { title, categories, paragraphs } = TEXTS[id % TEXTS.length];
  const published = new Date(id * PERIOD);
  const localTime = published.getTime() - published.getTimezoneOffset() * 60_000;
  const textOf = (time: number) => new Date(time).toISOString().slice(0, 19);
  return {
    id,
    date: textOf(localTime),
    date_gmt: textOf(published.getTime()),
    title,
    categories,
    content: paragraphs.map((paragraph) => `<p>${paragraph}</p>`).join('\n'),
  };
}

/** One page of the posts that a query means. */
export function findPosts(posts: readonly Post[], query: PostQuery): Post[] {
  const words = (query.search ?? '').toLowerCase().split(/\s+/);
  const categories = query.categories?.split(',').map(Number);
  const found = posts.filter((post) => {
    const text = `${post.title} ${post.content}`.toLowerCase();
    return (
      words.every((word) => text.includes(word)) &&
      (!categories || categories.some((id) => post.categories.includes(id))) &&
      (!query.after || new Date(post.date) > new Date(query.after))
    );
  });
  const start = (query.page - 1) * query.per_page;
  if (found.length && start >= found.length) {
    throw new Refusal('rest_post_invalid_page_number', 'There are fewer pages');
  }
  return found.slice(start, start + query.per_page);
}
