/*
 * Runs the news client against local services that the tests share. A test makes one path fail
 * with a status, a body or a delay, and `fail` without arguments, repeated after each test, lifts
 * that again.
 */
import { TestBed } from '@angular/core/testing';
import { LocalServices } from '../../testing/local-services';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { ApiProvider } from './api.provider';

let services: LocalServices;
beforeAll(async () => {
  services = await LocalServices.start();
});
afterAll(() => services.leave());
afterEach(() => services.fail());

it('knows categories by name once the site has told them', async () => {
  const api = TestBed.inject(ApiProvider);
  // A failed request keeps the list as it was, here still empty, and `getCategories` doesn't
  // reject.
  await services.fail({ path: 'categories', status: 500, body: 'out of order' });
  await api.getCategories();
  expect(api.getCatName(5)).toBe('');
  await services.fail();
  await api.getCategories();
  expect([api.getCatName(5), api.getCatName('5'), api.getCatName(4)]).toEqual([
    'Staying safe',
    'Staying safe',
    '',
  ]);
});

it('tells a refusal from a site that gives no sensible answer', async () => {
  const api = TestBed.inject(ApiProvider);
  await expect(api.get('posts?page=99')).rejects.toMatchObject({
    code: 'rest_post_invalid_page_number',
  });
  // Markup gives an error without a code, hence "unreachable". The object below is readable but no
  // list, hence "unreadable".
  await services.fail({ path: 'posts', body: '<html>Log in to this network</html>' });
  await expect(api.get('posts')).rejects.toMatchObject({ code: 'unreachable' });
  await services.fail({ path: 'posts', body: { login: 'required' } });
  await expect(api.get('posts')).rejects.toMatchObject({ code: 'unreadable' });
  // The spy still calls through while its argument is worked out, so this is a real signal that
  // aborts after 50 ms, long before the delayed answer.
  const patience = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.timeout(50));
  await services.fail({ path: 'posts', delay: 2000 });
  await expect(api.get('posts')).rejects.toMatchObject({ code: 'unreachable' });
  patience.mockRestore();
});

it('counts the posts since the newest one that was opened', async () => {
  const api = TestBed.inject(ApiProvider);
  expect(await api.getUnreadNewsCount()).toBe(10);
  const posts = await api.getPosts('posts');
  // Of the posts 0 to 3, the last is the opened one. The comparison is strict, so three remain.
  await TestBed.inject(PersistenceProvider).setNewsLastDate(new Date(posts[3].date));
  expect(await api.getUnreadNewsCount()).toBe(3);
  await services.fail({ path: 'posts', status: 500 });
  expect(await api.getUnreadNewsCount()).toBe(3);
});
