/*
 * Runs the proposals page against three settings: a stubbed list of payments, stubbed popup and
 * wallet providers, and a local wallet service with a real wallet. The tests call the page's
 * protected methods by bracket access and skip its template. They follow one path: a refresh fills
 * the list, a selection is made from it, and approval asks about fees before it signs. What is
 * checked is the selection after each refresh, the questions asked, and what reaches the signing
 * call.
 */
import { TestBed } from '@angular/core/testing';
import type { Txp } from 'wallet-client';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import type { PendingTxp, Wallet } from '../../../models/wallet';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { createPage } from '../../../testing/create-page';
import { TestDevice, TestUser } from '../../../testing/device';
import { LocalServices } from '../../../testing/local-services';
import { ProposalsPage } from './proposals.page';

it('offers to sign only what others have not settled meanwhile', async () => {
  for (const level of ['debug', 'info', 'log', 'error'] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
  // Only the fields that grouping and selection read are filled in.
  const txp = (id: string, walletId: string) =>
    ({ id, walletId, statusForUs: 'pending' }) as PendingTxp;
  let txps = [txp('rent', 'family'), txp('food', 'family'), txp('fuel', 'boat')];
  // An empty stack is enough, since ionViewWillEnter is not called and the page therefore doesn't
  // try to pop itself.
  TestBed.configureTestingModule({ providers: [{ provide: PageStack, useValue: {} }] });
  // The closure reads `txps` at each call, so assigning a shorter list below changes what the next
  // refresh finds.
  TestBed.inject(ProfileProvider).getTxps = () => Promise.resolve({ txps, n: txps.length });
  const page = TestBed.createComponent(ProposalsPage).componentInstance;
  const selected = () => [page['walletIdSelectedToSign'](), [...page['checked']()]];

  await page['updatePendingProposals']();
  // The pending section comes first, and within it the wallet whose payment came first, so data[0]
  // is the card of "family".
  const [{ data }] = page['allTxps']();
  page['signMultipleProposals'](data[0]);
  page['selectAll'](data[0]);
  expect(selected()).toEqual(['family', ['rent', 'food']]);

  // Drops "rent". "food" stays selected, as it is still pending.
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
  const renewTxp = (_: Wallet, txp: Txp) => Promise.resolve(txp);
  const signMultipleTxps = vi.fn().mockResolvedValue([]);
  TestBed.configureTestingModule({
    providers: [
      { provide: PageStack, useValue: {} },
      { provide: PopupProvider, useValue: { showConfirm } },
      { provide: WalletProvider, useValue: { renewTxp, signMultipleTxps } },
    ],
  });
  const page = TestBed.createComponent(ProposalsPage).componentInstance;
  const wallet = { id: 'family' };
  // The first fee is about 1% of its payment. The second is 100,000 of 400,000, amount and fee
  // together, which gives the 25% in the question; measured against the amount alone it would be
  // 33%.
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

  // The refusal left the selection in place and released the lock, so the same payments can be
  // approved again.
  showConfirm.mockResolvedValue(true);
  await page['onApproved']();
  expect(signMultipleTxps).toHaveBeenCalledWith(wallet, txps);
});

it('signs payments of ether whose fee has risen since they were published', async () => {
  const services = await LocalServices.start();
  onTestFinished(() => services.leave());
  const user = new TestUser();
  const device = await TestDevice.start(user);
  onTestFinished(() => device.stop());
  const wallets = device.get(WalletProvider);
  const wallet = await device.createWallet({ coin: 'eth' });
  const toAddress = await wallets.getAddress(wallet);
  await services.fund('eth', toAddress, '1000000000000000000');
  await services.mine('eth');
  const request = { outputs: [{ toAddress, amount: '100000000000000000' }], feeLevel: 'normal' };
  for (let i = 0; i < 2; i++) {
    await wallets.onlyPublish(wallet, await wallets.createTx(wallet, request));
  }
  // Both proposals are published by now, so renewing them on approval yields a higher fee than
  // they were published with.
  await services.setGasPrice(8);
  await wallets.fetchStatus(wallet, { force: true });

  const openModal = vi.spyOn(device.get(OverlayProvider), 'openModal').mockReturnValue({} as never);
  const showConfirm = vi.spyOn(user, 'showConfirm');
  const page = createPage(device, ProposalsPage).instance;
  await page['updatePendingProposals']();
  const [{ data }] = page['allTxps']();
  page['selectAll'](data[0]);
  await page['onApproved']();
  // 0.00042 of 0.10 ETH is under half a percent, so the share is no reason to ask. The question
  // comes because the fee rose, and once for each payment.
  expect(showConfirm.mock.calls.map((question: unknown[]) => question.slice(0, 2))).toEqual([
    ['0.10 ETH', 'Miner Fee: 0.00042 ETH'],
    ['0.10 ETH', 'Miner Fee: 0.00042 ETH'],
  ]);
  expect(openModal.mock.lastCall![1]).toMatchObject({ finishText: '2 proposals signed' });
});
