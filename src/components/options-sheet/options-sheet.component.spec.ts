/*
 * Opens the options sheet through its provider, for an address and for a gift card, and checks the
 * rows it lists and the answer that a tap on the first one gives.
 */
import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ActionSheetProvider, Sheet } from '../../providers/action-sheet/action-sheet.provider';
import type { Option } from './options-sheet.component';

// Gives each test a body with nothing but an `ion-app`, so no rows of an earlier sheet are
// counted.
beforeEach(() => document.body.replaceChildren(document.createElement('ion-app')));

/**
 * Listens before the sheet is presented, so the dismissal can't be missed, and reads the rows once
 * the app has settled.
 */
async function answers(sheet: Sheet<Option>) {
  const answer = new Promise((resolve) => sheet.onDidDismiss(resolve));
  await sheet.present();
  await TestBed.inject(ApplicationRef).whenStable();
  const rows = [...document.querySelectorAll<HTMLElement>('options-sheet ion-item')];
  rows[0].click();
  return { texts: rows.map((row) => row.textContent.trim()), answer: await answer };
}

it.each([
  [{}, ['Request Specific Amount', 'Cancel']],
  [{ showShare: true }, ['Request Specific Amount', 'Share Address', 'Cancel']],
])('offers for an address with %j: %j', async (params, texts) => {
  const sheet = TestBed.inject(ActionSheetProvider).createOptionsSheet('address-options', params);
  expect(await answers(sheet)).toEqual({ texts, answer: 'request-amount' });
});

// The archived state changes the first row, and with it the expected answer.
it.each([
  [{ card: {}, hidePrint: true }, ['Archive Card', 'View Invoice', 'Cancel'], 'archive'],
  [
    { card: { archived: true }, showShare: true },
    ['Unarchive Card', 'View Invoice', 'Share Claim Code', 'Print Card', 'Cancel'],
    'unarchive',
  ],
])('offers for a gift card with %j: %j', async (params, texts, answer) => {
  const sheet = TestBed.inject(ActionSheetProvider).createOptionsSheet('gift-card-options', params);
  expect(await answers(sheet)).toEqual({ texts, answer });
});
