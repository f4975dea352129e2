import { Component, computed, input } from '@angular/core';
import encodeQR, { ErrorCorrection } from 'qr';

/** A text to be scanned by another device. Who shows it tells screen readers what it is. */
@Component({
  selector: 'qr-code',
  template: `
    <svg [attr.viewBox]="'0 0 ' + rows().length + ' ' + rows().length" aria-hidden="true">
      <path [attr.d]="path()" />
    </svg>
  `,
})
export class QrCodeComponent {
  readonly value = input.required<string>();
  /** How much of it may be covered or dirty. */
  readonly level = input<ErrorCorrection>('medium');

  protected readonly rows = computed(() =>
    encodeQR(this.value(), 'raw', { ecc: this.level(), border: 4 }),
  );
  protected readonly path = computed(() =>
    this.rows()
      .flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : '')))
      .join(''),
  );
}
