/*
 * Taps the about page through its class rather than its template, and reads the flag back from the
 * injected PersistenceProvider after each run of taps. PageStack is a stub, so a return to the
 * root is counted but not carried out.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { AppProvider } from '../../../providers/app/app.provider';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';
import { AboutPage } from './about.page';

it('switches hidden features at every fifth tap', async () => {
  const popToRoot = vi.fn();
  const info = { nameCase: 'Fernwick', version: '7.1.63', commitHash: 'd63a60a' };
  TestBed.configureTestingModule({
    providers: [
      { provide: AppProvider, useValue: { info } },
      { provide: PageStack, useValue: { popToRoot } },
    ],
  });
  const persistence = TestBed.inject(PersistenceProvider);
  // Awaits each tap, so a switch has been stored before the flag is read.
  const tap = async (page: AboutPage, times: number) => {
    for (let i = 0; i < times; i++) await page.itemTapped();
    return persistence.getHiddenFeaturesFlag();
  };
  const open = () => TestBed.createComponent(AboutPage).componentInstance;
  expect(await tap(open(), 4)).toBeUndefined();
  const page = open();
  expect(await tap(page, 4)).toBeUndefined();
  expect(await tap(page, 1)).toBe('enabled');
  expect(await tap(page, 5)).toBeUndefined();
  // The 4 taps on the first page are lost with it. On the second page taps 5 and 10 switch, which
  // makes two.
  expect(popToRoot).toHaveBeenCalledTimes(2);
});
