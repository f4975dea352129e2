import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import type { PendingTxp } from '../../../models/wallet';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { ProposalsPage } from './proposals.page';

it('offers to sign only what others have not settled meanwhile', async () => {
  for (const level of ['debug', 'info', 'log', 'error'] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
  const txp = (id: string, walletId: string) =>
    ({ id, walletId, statusForUs: 'pending' }) as PendingTxp;
  let txps = [txp('rent', 'family'), txp('food', 'family'), txp('fuel', 'boat')];
  TestBed.configureTestingModule({ providers: [{ provide: PageStack, useValue: {} }] });
  TestBed.inject(ProfileProvider).getTxps = () => Promise.resolve({ txps, n: txps.length });
  const page = TestBed.createComponent(ProposalsPage).componentInstance;
  const selected = () => [page['walletIdSelectedToSign'](), [...page['checked']()]];

  await page['updatePendingProposals']();
  const [{ data }] = page['allTxps']();
  page['signMultipleProposals'](data[0]);
  page['selectAll'](data[0]);
  expect(selected()).toEqual(['family', ['rent', 'food']]);

  txps = txps.slice(1);
  await page['updatePendingProposals']();
  expect(selected()).toEqual(['family', ['food']]);

  // Else no other wallet's could be selected.
  txps = txps.slice(1);
  await page['updatePendingProposals']();
  expect(selected()).toEqual([undefined, []]);
});

it('signs no high fee unasked, as the list shows none', async () => {
  const showConfirm = vi.fn().mockResolvedValue(false);
  const signMultipleTxps = vi.fn().mockResolvedValue([]);
  TestBed.configureTestingModule({
    providers: [
      { provide: PageStack, useValue: {} },
      { provide: PopupProvider, useValue: { showConfirm } },
      { provide: WalletProvider, useValue: { signMultipleTxps } },
    ],
  });
  const page = TestBed.createComponent(ProposalsPage).componentInstance;
  const wallet = { id: 'family' };
  const txps = [
    { amount: 100_000, amountStr: '0.001 BTC', fee: 1000, wallet },
    { amount: 300_000, amountStr: '0.003 BTC', fee: 100_000, wallet },
  ] as PendingTxp[];
  page['txpsToSign'].set(txps);
  await page['onApproved']();
  expect(showConfirm.mock.calls).toEqual([
    ['0.003 BTC', 'The miner fee takes 25% of these funds.', null, null, expect.anything()],
  ]);
  expect(signMultipleTxps).not.toHaveBeenCalled();

  showConfirm.mockResolvedValue(true);
  await page['onApproved']();
  expect(signMultipleTxps).toHaveBeenCalledWith(wallet, txps);
});
