/*
 * Renders the component afresh for each case from a base payment plus that case's overrides, then
 * compares the visible text and what a tap copies. `show` also resets the shared `copy` mock, so a
 * test must call it before tapping and check the calls afterwards.
 */
import { TestBed } from '@angular/core/testing';
import { ActionSheetProvider, Sheet } from '../../../providers/action-sheet/action-sheet.provider';
import { ClipboardProvider } from '../../../providers/clipboard/clipboard.provider';
import type { PaymentRecord } from './payment-record';
import { PaymentRecipient } from './payment-recipient.component';

const LEGACY = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu';
const CASH = 'qpm2qsznhks23z7629mms6s2cwef74vcwvy22gdx6a';
/**
 * The two address fields differ, so that a case can tell which one was shown or copied.
 */
const PAYMENT = { coin: 'bch', origToAddress: LEGACY, toAddress: CASH, recipientType: '' } as const;
const REQUEST = { verified: true, toAddress: CASH };

/** With a blank between elements, as people see one. */
function textOf({ innerHTML }: Element): string {
  // Without the blank, `<b>To</b><i>Ann</i>` would read "ToAnn". Comment nodes that Angular leaves
  // are matched too.
  const text = innerHTML.replace(/<[^>]*>/g, ' ');
  return text.replace(/\s+/g, ' ').trim();
}

describe('the recipient of a payment', () => {
  const copy = vi.fn();

  function show(tx: object, showAddress = false, showMultiplesOutputs = false) {
    vi.spyOn(console, 'error').mockReturnValue();
    copy.mockReset();
    TestBed.inject(ClipboardProvider).write = copy;
    TestBed.inject(ActionSheetProvider).createInfoSheet = () => new Sheet(new Promise(() => {}));
    const fixture = TestBed.createComponent(PaymentRecipient);
    // Overrides come last and win over `PAYMENT`. The cast is needed because most fields of a
    // record are left out.
    const inputs = { tx: { ...PAYMENT, ...tx } as unknown as PaymentRecord, balance: '2 BCH' };
    for (const [name, value] of Object.entries({ ...inputs, showAddress, showMultiplesOutputs })) {
      fixture.componentRef.setInput(name, value);
    }
    // Required inputs must be set by now, as reading one without a value throws.
    fixture.detectChanges();
    return fixture.nativeElement as HTMLElement;
  }

  it.each([
    ['an address', {}, `To ${LEGACY}`, LEGACY],
    ['a wallet', { recipientType: 'wallet', name: 'Rent' }, `To Rent (2 BCH) ${LEGACY}`, LEGACY],
    ['a contact', { recipientType: 'contact', name: 'Ann' }, 'To Ann', undefined],
    ['a shop', { paypro: { ...REQUEST, host: 'shop.example' } }, 'To shop.example', undefined],
    ['a shop that is asked', { paypro: REQUEST }, `To ${CASH}`, undefined],
  ])('shows %s, and copies where it is paid', (_, tx, text, copied) => {
    const element = show(tx);
    expect(textOf(element)).toBe(text);
    element.querySelector('button')?.click();
    // One call gives `[[LEGACY]]`, flattened to `[LEGACY]`, so a second copy would fail the case
    // as well.
    expect(copy.mock.calls.flat()).toEqual(copied ? [copied] : []);
  });

  it('shows the address of a contact instead of the name', () => {
    const element = show({ recipientType: 'contact', name: 'Ann' }, true);
    expect(element.textContent).not.toContain('Ann');
    element.querySelector('button')!.click();
    expect(copy).toHaveBeenCalledWith(CASH);
  });

  it('lists several, each with the amount', () => {
    const recipients = [
      { toAddress: CASH, addressToShow: `bitcoincash:${CASH}`, amountToShow: '1.50' },
      { toAddress: CASH, amountToShow: '1,000.00', altAmountStr: '9.99 USD' },
    ];
    const lines = [...show({ recipients, recipientType: 'multi' }, false, true).children];
    // The first recipient has no `altAmountStr`, hence no brackets; the second has no
    // `addressToShow`, so `toAddress` stands in.
    expect(lines.map(textOf)).toEqual([
      'To Multiple recipients: 2',
      `To: bitcoincash:${CASH} Amount: 1.50 BCH`,
      `To: ${CASH} Amount: 1,000.00 BCH (9.99 USD)`,
    ]);
    // Index 0 is the heading. The copied address lacks the prefix that the line shows.
    (lines[1] as HTMLElement).click();
    expect(copy).toHaveBeenCalledWith(CASH);
  });
});
