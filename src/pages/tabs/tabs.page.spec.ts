/*
 * Tests how TabsPage counts unread news, with the result read from `newsCount` of ApiProvider.
 * Each test loads several times in a row: the first answer sets the starting point, and later ones
 * are counted against it.
 */
import { TestBed } from '@angular/core/testing';
import { ApiError, ApiProvider, type Post } from '../../providers/api/api.provider';
import { WalletRefresh } from '../../providers/wallet-refresh/wallet-refresh.provider';
import { postOf } from '../../testing/posts';
import { TabsPage } from './tabs.page';

/** Posts from the newest id down to 1. */
function postsUpTo(newest: number): Post[] {
  return Array.from({ length: newest }, (_, index) => postOf(newest - index));
}

describe('the count of unread news', () => {
  let api: ApiProvider;
  let page: TabsPage;

  beforeEach(() => {
    // Makes each test a first run, with nothing left from the one before.
    localStorage.clear();
    vi.spyOn(console, 'log').mockImplementation(() => undefined);
    TestBed.overrideProvider(WalletRefresh, { useValue: { start: vi.fn() } });
    api = TestBed.inject(ApiProvider);
    page = TestBed.runInInjectionContext(() => new TabsPage());
    page.ngOnDestroy();
  });

  const read = (posts: Post[]) => {
    // Each call replaces the answer of the one before.
    vi.spyOn(api, 'get').mockResolvedValue(posts);
    return page.loadTempNews();
  };

  it('begins at the newest post of the first run, and stays while the site gives no answer', async () => {
    await read(postsUpTo(40));
    expect(api.newsCount).toBe('');
    await read(postsUpTo(43));
    expect(api.newsCount).toBe(3);

    vi.spyOn(api, 'get').mockRejectedValue(new ApiError('unreachable'));
    await page.loadTempNews();
    await read([]);
    expect(api.newsCount).toBe(3);
  });

  it('says that there are more than it knows of', async () => {
    await read([postOf(1)]);
    // Leaves posts 41 to 2. Post 1, the last one known, is not among them, so all 40 are new and
    // there may be more.
    await read(postsUpTo(41).slice(0, 40));
    expect(api.newsCount).toBe('40+');
  });

  it('counts on from a post that was withdrawn', async () => {
    await read(postsUpTo(40));
    await read(postsUpTo(39));
    expect(api.newsCount).toBe('');
    // The list goes 42, 41, 39: the two above the missing 40 count.
    await read(postsUpTo(42).filter(({ id }) => id !== 40));
    expect(api.newsCount).toBe(2);
  });
});
