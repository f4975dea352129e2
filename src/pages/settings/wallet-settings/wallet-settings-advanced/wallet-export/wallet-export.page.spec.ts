/*
 * Renders WalletExportPage for three kinds of wallet and checks which of two texts appears. The
 * page warns with 'No Private Key' if the wallet can't sign or its key is missing, and only
 * otherwise offers the advanced options. The stubs hold just what this rendering needs.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../../../components/page-stack/page-stack.directive';
import { ProfileProvider } from '../../../../../providers/profile/profile.provider';
import { WalletProvider } from '../../../../../providers/wallet/wallet.provider';
import { WalletExportPage } from './wallet-export.page';

it.each([
  ['has its key', { canSign: true, isKeyMissing: false }, false],
  ['only watches', { canSign: false, isKeyMissing: false }, true],
  ['has lost its key', { canSign: true, isKeyMissing: true }, true],
])('warns of a backup without a key if the wallet %s', async (_case, wallet, isWarned) => {
  TestBed.configureTestingModule({
    providers: [
      { provide: PageStack, useValue: {} },
      { provide: ProfileProvider, useValue: { getWallet: () => wallet } },
      { provide: WalletProvider, useValue: {} },
    ],
  });
  const fixture = TestBed.createComponent(WalletExportPage);
  // Has to be set before the first rendering, since the page looks its wallet up by this required
  // input.
  fixture.componentRef.setInput('walletId', 'w');
  await fixture.whenStable();
  const { textContent } = fixture.nativeElement as HTMLElement;
  expect(textContent.includes('No Private Key')).toBe(isWarned);
  expect(textContent.includes('Show advanced options')).toBe(!isWarned);
});
