import { TestBed } from '@angular/core/testing';
import type { Notification, Txp } from 'wallet-client';
import { ConfigProvider } from '../../providers/config/config.provider';
import { EventsProvider } from '../../providers/events/events.provider';
import { Overlay } from '../../providers/overlay/overlay';
import { TwcProvider } from '../../providers/twc/twc.provider';
import { WalletProvider } from '../../providers/wallet/wallet.provider';
import { TxpDetailsPage } from './txp-details.page';

const TXP = {
  id: 't',
  coin: 'btc',
  amount: 1,
  fee: 1,
  actions: [],
  outputs: [],
  status: 'pending',
};

it('asks anew only after news of its payment, and offers no removed one again', async () => {
  const getTxp = vi.fn<() => Promise<Txp>>();
  TestBed.configureTestingModule({
    providers: [
      { provide: Overlay, useValue: {} },
      { provide: WalletProvider, useValue: { getTxp } },
    ],
  });
  await TestBed.inject(TwcProvider).load();
  await TestBed.inject(ConfigProvider).load();
  const fixture = TestBed.createComponent(TxpDetailsPage);
  const wallet = { id: 'w', coin: 'btc', canSign: true, credentials: { n: 2, velkerId: 'me' } };
  fixture.componentRef.setInput('tx', { ...TXP, wallet });

  let answer!: (txp: Txp) => void;
  getTxp.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  getTxp.mockRejectedValueOnce(new Error('Transaction proposal not found'));
  await fixture.whenStable();
  const news = [
    ['UpdateTx', {}],
    ['TxProposalRemoved', { txProposalId: 'another' }],
    ['TxProposalRemoved', { txProposalId: 't' }],
  ] as const;
  for (const [type, data] of news) {
    TestBed.inject(EventsProvider).publish('twsEvent', 'w', type, { data } as Notification);
  }
  await new Promise((resolve) => setTimeout(resolve));
  answer(TXP as unknown as Txp);
  await expect.poll(() => getTxp).toHaveBeenCalledTimes(2);
  await fixture.whenStable();
  const text = (fixture.nativeElement as HTMLElement).textContent;
  expect(text).toContain('The payment was removed by creator');
  expect(text).not.toContain('Reject');
});
