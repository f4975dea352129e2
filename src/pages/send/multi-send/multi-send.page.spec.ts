/*
 * Feeds scanned texts to the multi-recipient page and checks what it shows for them. `scan` sets
 * up the providers, loads config and wallet client, creates the page, enters it and publishes the
 * scan event, in that order. It returns the rendered element and the types of the sheets that were
 * presented. One table checks how a text is judged, the other that a link's amount reaches the
 * list.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { EventsProvider } from '../../../providers/events/events.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { RateSources } from '../../../providers/rate/testing';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import { WalletTabsPage } from '../../wallet-tabs/wallet-tabs.page';
import { MultiSendPage } from './multi-send.page';

const ADDRESS = '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8';

afterEach(() => {
  vi.unstubAllGlobals();
});

/** The page of a wallet, which has scanned a text. */
async function scan(coin: string, value: string) {
  vi.stubGlobal('fetch', new RateSources().fetch);
  const sheets: string[] = [];
  const createInfoSheet = (type: string) => ({
    // Noted when presented, not when created. `onDidDismiss` drops its callback, so a
    // legacy-address sheet stays open and `processInput` keeps waiting for it.
    present: () => sheets.push(type),
    onDidDismiss: () => undefined,
  });
  const wallet = { coin, network: 'livenet' };
  TestBed.configureTestingModule({
    providers: [
      { provide: ActionSheetProvider, useValue: { createInfoSheet } },
      { provide: PageStack, useValue: {} },
      { provide: ProfileProvider, useValue: { getWallets: () => [], getWallet: () => wallet } },
      { provide: WalletTabsPage, useValue: { walletId: () => 'w' } },
    ],
  });
  await TestBed.inject(ConfigProvider).load();
  await TestBed.inject(TwcProvider).load();
  const fixture = TestBed.createComponent(MultiSendPage);
  await fixture.whenStable();
  // Called by hand, as no navigation runs here. The page subscribes in this hook, so without it
  // the scan event would reach nobody.
  fixture.componentInstance.ionViewWillEnter();
  TestBed.inject(EventsProvider).publish('Local/AddressScan', { value });
  await fixture.whenStable();
  return { fixture, sheets, element: fixture.nativeElement as Element };
}

// `invalid` is for texts that aren't of a recipient type, such as a link with just `?r=`, or an
// Ethereum address even in an eth wallet. `default-error` is for a recipient this wallet can't
// pay. Bare, the same address fits btc and nvx, but a link's prefix has to match the wallet's
// coin.
it.each([
  ['btc', ADDRESS, 'payable'],
  ['btc', `bitcoin:${ADDRESS}?amount=1`, 'payable'],
  ['btc', `\u200e${ADDRESS}\n`, 'payable'],
  ['btc', `norvane:${ADDRESS}`, 'default-error'],
  ['btc', 'bitcoin:?r=https%3A%2F%2Fexample.org', 'invalid'],
  ['btc', 'mipcBbFg9gMiCh81Kj8tqqdgoZub1ZJRfn', 'default-error'],
  ['nvx', ADDRESS, 'payable'],
  ['nvx', `norvane:${ADDRESS}`, 'payable'],
  ['nvx', `bitcoin:${ADDRESS}`, 'default-error'],
  ['bch', 'qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a', 'payable'],
  ['bch', `bitcoincash:${ADDRESS}`, 'legacy-address-info'],
  ['eth', '0x32ed5be73f5c395621287f5cbe1da96caf3c5dec', 'invalid'],
])('tells a %s wallet of a scanned %s: %s', async (coin, value, answer) => {
  const { element, sheets } = await scan(coin, value);
  const has = (selector: string) => !!element.querySelector(selector);
  const found = has('.choice') ? 'payable' : has('.invalid') && 'invalid';
  // The sheet goes first, as a refusal also sets `invalidAddress` before it is explained. If
  // nothing turned up, `found` is false, which equals none of the answers.
  expect(sheets[0] ?? found).toBe(answer);
});

it.each([
  ['btc', `\u200ebitcoin:${ADDRESS}?amount=1.5\n`],
  ['nvx', `norvane:${ADDRESS}?amount=1.5`],
])('takes the amount of a %s link', async (coin, link) => {
  const { fixture, element } = await scan(coin, link);
  element.querySelector<HTMLElement>('.choice ion-button')!.click();
  await fixture.whenStable();
  expect(element.textContent).toContain(`1.50 ${coin.toUpperCase()}`);
});
