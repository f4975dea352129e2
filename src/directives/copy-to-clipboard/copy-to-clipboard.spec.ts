/*
 * Taps a button that carries the directive while the clipboard takes the text or refuses it, then
 * checks which sheet was asked for and how often `copied` fired. The error sheet's provider is the
 * real one, so both outcomes end at the same spy.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ActionSheetProvider } from '../../providers/action-sheet/action-sheet.provider';
import { ClipboardProvider } from '../../providers/clipboard/clipboard.provider';
import { CopyToClipboard } from './copy-to-clipboard';

@Component({
  imports: [CopyToClipboard],
  template: `<button copy-to-clipboard="1Fern" (copied)="copies = copies + 1">Copy</button>`,
})
class Address {
  copies = 0;
}

it.each([
  ['says so once it is copied', () => Promise.resolve(), 'copy-to-clipboard', 1],
  [
    'never says so if the device refuses',
    () => Promise.reject(new Error('full')),
    'default-error',
    0,
  ],
])('%s', async (_case, write, sheet, copies) => {
  const createInfoSheet = vi.fn(() => ({
    onDidDismiss: vi.fn(),
    present: () => Promise.resolve(),
  }));
  // The page's own command is of no use either.
  Object.assign(document, { execCommand: () => false });
  TestBed.configureTestingModule({
    providers: [
      { provide: ActionSheetProvider, useValue: { createInfoSheet } },
      { provide: ClipboardProvider, useValue: { write } },
    ],
  });
  const fixture = TestBed.createComponent(Address);
  await fixture.whenStable();
  (fixture.nativeElement as HTMLElement).querySelector('button')!.click();
  // Even a write that succeeds at once is answered only after the click has returned, so no sheet
  // may be there yet.
  expect(createInfoSheet).not.toHaveBeenCalled();
  // `copied` fires before the sheet is created, so its count is final from here on.
  await vi.waitFor(() => expect(createInfoSheet).toHaveBeenCalledWith(sheet, expect.anything()));
  expect(fixture.componentInstance.copies).toBe(copies);
});
