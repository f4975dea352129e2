/*
 * Writes the bound text through the clipboard provider on a tap and, if that fails, tries the
 * browser's older copy command. If either works, `copied` fires and an info sheet shows the text.
 * If both fail, an error sheet comes instead and `copied` stays silent.
 */
import { DOCUMENT, Directive, ElementRef, inject, input, output } from '@angular/core';
import { ActionSheetProvider } from '../../providers/action-sheet/action-sheet.provider';
import { ClipboardProvider } from '../../providers/clipboard/clipboard.provider';
import { ErrorSheetProvider } from '../../providers/error-sheet/error-sheet.provider';
import { focusedElement } from '../../providers/layers/focused-element';
import { Logger } from '../../providers/logger/logger';
import { TranslateProvider } from '../../providers/translate/translate.provider';

/** Copies a text when its element is tapped, and says so. */
@Directive({ selector: '[copy-to-clipboard]', host: { '(click)': 'copy()' } })
export class CopyToClipboard {
  readonly value = input<string>(undefined, { alias: 'copy-to-clipboard' });
  /** For pages that confirm it themselves: by `copied`, as not every copy succeeds. */
  readonly hideToast = input('', { alias: 'hide-toast' });
  readonly copied = output();

  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly clipboard = inject(ClipboardProvider);
  private readonly document = inject(DOCUMENT);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly logger = inject(Logger);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly translate = inject(TranslateProvider);

  protected async copy(): Promise<void> {
    const value = this.value();
    // A missing or empty text makes the tap do nothing: no event and no sheet.
    if (!value) return;
    try {
      await this.clipboard.write(value);
    } catch (error) {
      this.logger.warn(error);
      if (!this.copyThroughPage(value)) {
        void this.errorSheet.tell(this.translate.instant('Could not copy to the clipboard'));
        return;
      }
    }
    this.copied.emit();
    // Any text that isn't empty turns the sheet off, 'false' too.
    if (this.hideToast()) return;
    void this.sheets.createInfoSheet('copy-to-clipboard', { msg: value }).present();
  }

  /**
   * The command copies what is selected, so the text has to stand in a field for a moment. A
   * refusal and an exception both come back as false, which leads the caller to the error sheet.
   */
  private copyThroughPage(value: string): boolean {
    const field = this.document.createElement('textarea');
    field.value = value;
    const focusedBefore = focusedElement();
    // The field stands beside the element: an open modal takes the focus back from a field outside.
    this.element.after(field);
    field.select();
    try {
      return this.document.execCommand('copy');
    } catch (error) {
      this.logger.warn(error);
      return false;
    } finally {
      // Runs after either return, so the field doesn't stay on the page and the focus goes back to
      // where it was.
      field.remove();
      focusedBefore?.focus();
    }
  }
}
