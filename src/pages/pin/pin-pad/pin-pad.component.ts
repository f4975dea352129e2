/*
 * Turns a fixed table of twelve keys into buttons and emits the value of the one pressed. `type`
 * picks the faces, the delete picture and the host's class, while `integersOnly` turns off the "."
 * key. No entry is kept here, so the parent has to build it up from the keystrokes.
 */
import { Component, input, output } from '@angular/core';
import { TranslatePipe } from '../../../pipes/translate.pipe';

interface PinButton {
  /** What the key reports. */
  readonly value: string;
  /** Shown under the digit when a PIN is typed. */
  readonly letters: string;
}

/** The keypad of the PIN screen and of amounts. What a key means is up to who shows it. */
@Component({
  selector: 'pin-pad',
  imports: [TranslatePipe],
  template: `
    @for (button of buttonRows.flat(); track button.value) {
      @let value = button.value;
      <button
        type="button"
        [class.off]="isValueDisabled(value)"
        [disabled]="isValueDisabled(value)"
        [attr.aria-label]="value === 'delete' ? ('Delete' | translate) : null"
        (click)="onKeystroke(value)"
      >
        @if (value === 'delete') {
          <img [src]="deletePictures[type()]" alt="" />
        } @else if (value !== '.') {
          {{ value }}
        } @else if (type() === 'amount') {
          <span class="face" [class.shown]="!showSendMax()">.</span>
          <span class="face send-max" [class.shown]="showSendMax()">
            {{ 'Send Max' | translate }}
          </span>
        } @else {
          <span class="blank">.</span>
        }
        @if (type() === 'pin') {
          <small aria-hidden="true">{{ button.letters }}</small>
        }
      </button>
    }
  `,
  host: { '[class]': 'type()' },
})
export class PinPad {
  /**
   * With "pin", the "." key has a blank face but still reports ".", so a PIN can contain one.
   */
  readonly type = input.required<'pin' | 'amount'>();
  readonly integersOnly = input(false);
  /** Lets the "." key offer to send all there is. */
  readonly showSendMax = input(false);
  /** "0" to "9", "." or "delete". */
  readonly keystroke = output<string>();

  /**
   * Flattened by the template, so the order here is the order of the buttons. Values must stay
   * unique, as the loop tracks by them.
   */
  protected readonly buttonRows: readonly (readonly PinButton[])[] = [
    [
      { value: '1', letters: '' },
      { value: '2', letters: 'ABC' },
      { value: '3', letters: 'DEF' },
    ],
    [
      { value: '4', letters: 'GHI' },
      { value: '5', letters: 'JKL' },
      { value: '6', letters: 'MNO' },
    ],
    [
      { value: '7', letters: 'PQRS' },
      { value: '8', letters: 'TUV' },
      { value: '9', letters: 'WXYZ' },
    ],
    [
      { value: '.', letters: '' },
      { value: '0', letters: '' },
      { value: 'delete', letters: '' },
    ],
  ];
  protected readonly deletePictures = {
    pin: 'assets/img/tail-left.svg',
    amount: 'assets/img/icon-delete.svg',
  };

  /**
   * Repeats the test behind the button's `disabled` attribute, so a direct call can't emit a
   * disabled value either.
   */
  protected onKeystroke(value: string): void {
    if (!this.isValueDisabled(value)) this.keystroke.emit(value);
  }

  /**
   * Only "." can be off. This holds for its "Send Max" face too: with `integersOnly` set, that
   * offer can't be pressed.
   */
  protected isValueDisabled(value: string): boolean {
    return value === '.' && this.integersOnly();
  }
}
