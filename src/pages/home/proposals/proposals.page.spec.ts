import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import type { PendingTxp } from '../../../models/wallet';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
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
