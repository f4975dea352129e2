/*
 * Checks that the page waits for the end of a scan before it offers a history. While the wallet is
 * scanning, neither an empty nor a filled answer may show an error or be taken over. Fake timers
 * run the page's five-second retries at once.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../../../components/page-stack/page-stack.directive';
import type { TxHistoryItem } from '../../../../../models/wallet';
import { ProfileProvider } from '../../../../../providers/profile/profile.provider';
import { WalletRefresh } from '../../../../../providers/wallet-refresh/wallet-refresh.provider';
import { WalletProvider } from '../../../../../providers/wallet/wallet.provider';
import { WalletTransactionHistoryPage } from './wallet-transaction-history.page';

afterEach(() => vi.useRealTimers());

it('offers no file while the service still looks for payments', async () => {
  vi.useFakeTimers();
  const wallet = { id: 'w', scanning: true };
  let history: Partial<TxHistoryItem>[] = [];
  TestBed.configureTestingModule({
    providers: [
      { provide: PageStack, useValue: {} },
      { provide: ProfileProvider, useValue: { getWallet: () => wallet } },
      { provide: WalletProvider, useValue: {} },
      { provide: WalletRefresh, useValue: { getTxHistory: () => Promise.resolve(history) } },
    ],
  });
  const { componentInstance: page, componentRef } = TestBed.createComponent(
    WalletTransactionHistoryPage,
  );
  componentRef.setInput('walletId', 'w');
  // Called by hand, since no Ionic navigation runs here to do it.
  page.ionViewWillEnter();
  // Spans several retries, each of which gets an empty history.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(page['err']()).toBe('');
  history = [{ txid: 'a' }];
  await vi.advanceTimersByTimeAsync(20_000);
  expect(page['history']()).toBeUndefined();

  wallet.scanning = false;
  // One more wait of the loop is enough for it to notice that the scan has ended.
  await vi.advanceTimersByTimeAsync(5000);
  expect(page['history']()).toEqual(history);
});
