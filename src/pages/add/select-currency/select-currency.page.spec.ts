/*
 * Covers a tap on a coin that comes before the onboarding answer: the page must wait for it and
 * pass it on to `CreateWalletPage`.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { wait } from '../../../models/wait';
import { KeyOnboarding } from '../key-onboarding';
import { SelectCurrencyPage } from './select-currency.page';

it('explains what a key is also to who taps before the device tells whether that is due', async () => {
  for (const level of ['debug', 'info', 'log', 'error'] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
  const push = vi.fn();
  // Answers after 50 ms, so the tap below comes while the promise is still pending.
  const shouldShowKeyOnboarding = () => wait(50).then(() => true);
  TestBed.configureTestingModule({
    providers: [
      { provide: PageStack, useValue: { push } },
      { provide: KeyOnboarding, useValue: { shouldShowKeyOnboarding } },
    ],
  });
  const page = TestBed.createComponent(SelectCurrencyPage).componentInstance;
  // Bracket access reaches the protected method, which the template would otherwise call.
  await page['goToCreateWallet']('btc');
  const params = expect.objectContaining({ coin: 'btc', showKeyOnboarding: true }) as object;
  expect(push).toHaveBeenCalledExactlyOnceWith('CreateWalletPage', params);
});
