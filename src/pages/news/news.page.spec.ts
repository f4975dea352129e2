/*
 * Checks that the news page reports loading until its newest posts and its own list have both been
 * answered, whether there are posts or none.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../components/page-stack/page-stack.directive';
import { wait } from '../../models/wait';
import { ApiProvider, type Post } from '../../providers/api/api.provider';
import { postOf } from '../../testing/posts';
import { TabNews } from './news.page';

it.each([
  ['posts', [postOf(9)]],
  ['empty', []],
])('keeps loading until it knows what there is: %s', async (state, posts) => {
  // Each request leaves its resolver here, so the test decides when and in which order they are
  // answered.
  const answers: ((posts: Post[]) => void)[] = [];
  const ask = () => new Promise<Post[]>((resolve) => answers.push(resolve));
  TestBed.configureTestingModule({
    providers: [
      { provide: ApiProvider, useValue: { get: ask, getPosts: ask } },
      { provide: PageStack, useValue: {} },
    ],
  });
  // Post 9 counts as read, so it is not new and can only show up through the list, which is the
  // third request.
  localStorage.setItem('view:lastNewsId', '9');
  const page = TestBed.runInInjectionContext(() => new TabNews());
  void page.ionViewWillEnter();
  // The newest posts are asked for twice: as the page is shown, and by its timer.
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  // The third request is made only after the page's own request for the newest posts is answered,
  // so index 2 has to come last.
  for (const asked of [1, 0, 2]) {
    expect(page['state']()).toBe('loading');
    answers[asked](posts);
    await wait(0);
  }
  await vi.waitFor(() => expect(page['state']()).toBe(state));
  // Stops the timer, which would otherwise go on asking every 15 seconds.
  page.ngOnDestroy();
});
