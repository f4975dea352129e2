/*
 * Renders the keypad with given inputs, clicks its buttons in order and compares both the reported
 * values and the face of the "." key.
 */
import { TestBed } from '@angular/core/testing';
import { PinPad } from './pin-pad.component';

/** Presses all keys, and gives what they report. */
async function press(inputs: Record<string, unknown>) {
  const fixture = TestBed.createComponent(PinPad);
  // Set before the first rendering, because `type` is a required input.
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  const reported: string[] = [];
  fixture.componentInstance.keystroke.subscribe((value) => reported.push(value));
  await fixture.whenStable();
  const element = fixture.nativeElement as HTMLElement;
  // A disabled button fires no click event, which is why "." is missing from the `integersOnly`
  // case.
  for (const button of element.querySelectorAll('button')) button.click();
  return {
    reported: reported.join(' '),
    shown: element.querySelector('.shown')?.textContent.trim(),
  };
}

// "Send Max" changes only the face: the key still reports ".". A PIN pad has no element with the
// class `shown`, hence undefined.
it.each([
  [{ type: 'pin' }, '1 2 3 4 5 6 7 8 9 . 0 delete', undefined],
  [{ type: 'amount' }, '1 2 3 4 5 6 7 8 9 . 0 delete', '.'],
  [{ type: 'amount', showSendMax: true }, '1 2 3 4 5 6 7 8 9 . 0 delete', 'Send Max'],
  [{ type: 'amount', integersOnly: true }, '1 2 3 4 5 6 7 8 9 0 delete', '.'],
])('the keypad for %o reports %s', async (inputs, reported, shown) => {
  expect(await press(inputs)).toEqual({ reported, shown });
});
