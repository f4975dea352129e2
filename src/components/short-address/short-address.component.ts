import { Component, computed, input } from '@angular/core';

/** As much as people compare at the end of an address. */
const END = 8;

/**
 * An address on one line, whose middle gives way: addresses made to look alike share their beginning.
 * Copied and read aloud is the whole address.
 */
@Component({
  selector: 'short-address',
  template: `
    <span class="whole">{{ address() }}</span>
    <span class="start" aria-hidden="true" [attr.data-text]="start()"></span>
    <span aria-hidden="true" [attr.data-text]="end()"></span>
  `,
})
export class ShortAddress {
  readonly address = input.required<string>();

  protected readonly start = computed(() => this.address().slice(0, -END));
  protected readonly end = computed(() => this.address().slice(-END));
}
