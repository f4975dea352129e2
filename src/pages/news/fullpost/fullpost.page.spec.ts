/*
 * Checks the age shown for a post whose site clock runs ahead of the device: it is taken from the
 * UTC time if that can be read, and otherwise held at now.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { ApiProvider } from '../../../providers/api/api.provider';
import { postOf } from '../../../testing/posts';
import { FullpostPage } from './fullpost.page';

const HOUR = 3_600_000;

/**
 * The first 19 characters leave out the milliseconds and the Z, so the text names no zone.
 */
const textOf = (time: number) => new Date(time).toISOString().slice(0, 19);
/**
 * Three hours back plus 18 is 15 hours ahead of now. Even read in a zone at UTC+14, that is still
 * one hour to come.
 */
const before = Date.now() - 3 * HOUR;
/** By a clock that is ahead of every device's. */
const date = textOf(before + 18 * HOUR);

it.each([
  ['with its time in UTC', { date, date_gmt: textOf(before) }, '3 hours ago'],
  ['without it', { date }, 'now'],
  ['with an odd one', { date, date_gmt: '0000-00-00T00:00:00' }, 'now'],
])('dates no post of a site to the east in the future: %s', async (_, dates, age) => {
  TestBed.configureTestingModule({
    providers: [
      { provide: ApiProvider, useValue: { Categories: [{}], getCatName: () => '' } },
      { provide: PageStack, useValue: {} },
    ],
  });
  const fixture = TestBed.createComponent(FullpostPage);
  fixture.componentRef.setInput('post', { ...postOf(1), ...dates, categories: [] });
  await fixture.whenStable();
  const badge = (fixture.nativeElement as Element).querySelector('ion-badge')!;
  expect(badge.textContent.trim()).toBe(age);
});
