/*
 * Opens the selector through the real ActionSheetProvider, reads its lines from the document and
 * taps in it as a user would. A shared helper presents the sheet and hands back a promise of the
 * answer, which each test settles by its own tap.
 */
import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import type { Wallet } from '../../models/wallet';
import { ActionSheetProvider } from '../../providers/action-sheet/action-sheet.provider';
import { registerIcons } from '../../theme/icons';

beforeAll(registerIcons);
// Each test gets an empty app root, so that the helper's search of the document can't find the
// sheet of the test before.
beforeEach(() => document.body.replaceChildren(document.createElement('ion-app')));

function wallet(coin: string, name: string): Wallet {
  const credentials = { walletId: name, m: 1, n: 1 };
  return { coin, name, credentials, isComplete: () => true } as unknown as Wallet;
}

async function openSelector(wallets: Wallet[]) {
  const sheet = TestBed.inject(ActionSheetProvider).createWalletSelector({ title: 'To', wallets });
  // Returned inside an object, as an async function would wait for a bare promise, and nobody
  // could tap before it settles.
  const answer = new Promise((resolve) => sheet.onDidDismiss(resolve));
  await sheet.present();
  await TestBed.inject(ApplicationRef).whenStable();
  const element = document.querySelector('wallet-selector')!;
  const lines = [...element.querySelectorAll('h2, ion-item-divider, p.bad')];
  return { element, answer, lines: lines.map((line) => line.textContent.trim()) };
}

it('lists wallets by coin, and answers the one that was tapped', async () => {
  const wallets = [
    wallet('eth', 'Rent'),
    wallet('nvx', 'Zoo'),
    wallet('btc', 'Savings'),
    wallet('nvx', 'Ants'),
    wallet('bch', 'Trials'),
  ];
  const { element, answer, lines } = await openSelector(wallets);
  // Coins follow the order of the headings, not of the list. Within a coin the list's order stays:
  // Zoo comes before Ants.
  expect(lines).toEqual([
    'To',
    ...['Bitcoin Wallets', 'Savings'],
    ...['Norvane Wallets', 'Zoo', 'Ants'],
    ...['Bitcoin Cash Wallets', 'Trials'],
    ...['Ethereum Wallets', 'Rent'],
  ]);
  // Headings are no items, so index 2 is Ants, after Savings and Zoo: the fourth wallet given.
  element.querySelectorAll<HTMLElement>('ion-item')[2].click();
  expect(await answer).toBe(wallets[3]);
});

it('says so when there is no wallet to choose', async () => {
  const { element, answer, lines } = await openSelector([]);
  expect(lines).toEqual(['To', 'No wallets available']);
  element.querySelector<HTMLElement>('header ion-button')!.click();
  expect(await answer).toBeUndefined();
});
