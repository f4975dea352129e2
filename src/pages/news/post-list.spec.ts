/*
 * Checks how PostList pages through posts, against a fake ApiProvider that answers each query from
 * a table of prepared promises. The cases are a page that fails and is tried again, a repeated
 * post, an entry that is no post, and an answer overtaken by a later search.
 */
import { ApiError, type ApiProvider, type Post } from '../../providers/api/api.provider';
import type { Logger } from '../../providers/logger/logger';
import { postOf } from '../../testing/posts';
import { PostList } from './post-list';

const posts = (...ids: number[]) => ids.map(postOf);

let answers: Record<string, Promise<Post[]>>;
/**
 * The table is read at each call, so a test can swap it halfway. A query must match its key to the
 * letter.
 */
const get = vi.fn((query: string) => answers[query]);
let list: PostList;
beforeEach(() => {
  list = new PostList({ get } as unknown as ApiProvider, { log: vi.fn() } as unknown as Logger, 2);
});
const ids = () => list.items().map(({ id }) => id);

it('goes on after the last page that came, and lists no post twice', async () => {
  answers = {
    'posts?_embed&per_page=2&page=1': Promise.resolve(posts(9, 8)),
    'posts?_embed&per_page=2&page=2': Promise.reject(new ApiError('unreachable')),
  };
  await list.start('');
  await list.loadMore();
  expect([ids(), list.showLoadMore()]).toEqual([[9, 8], true]);

  // Page 2 is asked for again after its failure, and its post 8 is left out as already listed. The
  // error code for page 3 means that there are no more pages, so showLoadMore ends as false.
  answers = {
    'posts?_embed&per_page=2&page=2': Promise.resolve(posts(8, 7)),
    'posts?_embed&per_page=2&page=3': Promise.reject(new ApiError('rest_post_invalid_page_number')),
  };
  await list.loadMore();
  await list.loadMore();
  expect([ids(), list.showLoadMore()]).toEqual([[9, 8, 7], false]);
});

it('leaves out what is no post, and goes on after it', async () => {
  // Only one of the two entries is a post, yet the page must not be taken for a short, last one.
  answers = { 'posts?_embed&per_page=2&page=1': Promise.resolve([null as never, postOf(8)]) };
  await list.start('');
  expect([ids(), list.showLoadMore()]).toEqual([[8], true]);
});

it('drops what comes too late', async () => {
  let answerLate!: (posts: Post[]) => void;
  answers = {
    'posts?_embed&per_page=2&page=1&search=b': new Promise((resolve) => (answerLate = resolve)),
    'posts?_embed&per_page=2&page=1&search=bitcoin': Promise.resolve(posts(5)),
  };
  // Not awaited, so this search is still open when the next one starts. Its posts 4 and 3 then
  // arrive last and must not replace post 5.
  const first = list.start('&search=b');
  await list.start('&search=bitcoin');
  answerLate(posts(4, 3));
  await first;
  expect(ids()).toEqual([5]);
});
