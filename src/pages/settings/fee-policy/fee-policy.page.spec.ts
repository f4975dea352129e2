/*
 * Tests how the fee page shows and stores a fee level, with local services that are started once
 * for all tests and left at the end. Each test opens the page through the same helper, which
 * checks the state before any fee is known, then enters the page and hands back ways to read both
 * estimates and to choose a level.
 */
import { TestBed } from '@angular/core/testing';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import { LocalServices } from '../../../testing/local-services';
import { FeePolicyPage } from './fee-policy.page';

let services: LocalServices;

beforeAll(async () => {
  services = await LocalServices.start();
});

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  await TestBed.inject(TwcProvider).load();
  await TestBed.inject(ConfigProvider).load();
});

afterEach(() => services.fail());

afterAll(() => services.leave());

async function open() {
  const fixture = TestBed.createComponent(FeePolicyPage);
  const element = fixture.nativeElement as HTMLElement;
  const estimates = async () => {
    await fixture.whenStable();
    return [...element.querySelectorAll('[slot=end]')].map(({ textContent }) => textContent.trim());
  };
  // Creating the component fetches no fees, so both slots hold dots until ionViewDidEnter has run.
  expect(await estimates()).toEqual(['...', '...']);
  await fixture.componentInstance.ionViewDidEnter();
  return { estimates, choose: (level: string) => fixture.componentInstance['save'](level) };
}

it('tells what a level means, and keeps the choice', async () => {
  const page = await open();
  const normal = await page.estimates();
  expect(normal).toEqual([
    expect.stringMatching(/^\d+ (minutes|hours?)$/),
    expect.stringMatching(/^\d+ satoshis\/byte$/),
  ]);
  page.choose('superEconomy');
  // The level found for the new choice replaces both figures without another visit to the page.
  expect(await page.estimates()).not.toEqual(normal);
  expect(TestBed.inject(ConfigProvider).get().wallet.settings.feeLevel).toBe('superEconomy');
});

it('keeps a choice whose cost is not known', async () => {
  await services.fail({ status: 503 });
  const page = await open();
  // No levels were loaded, so the estimates can't be updated, but the choice is stored all the
  // same.
  page.choose('economy');
  expect(await page.estimates()).toEqual(['Error', 'Error']);
  expect(TestBed.inject(ConfigProvider).get().wallet.settings.feeLevel).toBe('economy');
});
