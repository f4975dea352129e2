import { Component, computed, input } from '@angular/core';

const ICONS = {
  info: 'assets/img/icon-info-blue.svg',
  warn: 'assets/img/icon-warning-circled.svg',
  danger: 'assets/img/icon-danger.svg',
};

/** A hint that points up at what stands above it. With `no-arrowhead`, it points at nothing. */
@Component({
  selector: 'label-tip',
  host: { '[class]': 'type()', '[attr.role]': "type() === 'danger' ? 'alert' : null" },
  template: `
    @if (header() !== 'no-header') {
      <header>
        <img [src]="icon()" width="20" height="20" alt="" />
        <ng-content select="[label-tip-title]" />
      </header>
    }
    <ng-content select="[label-tip-body]" />
  `,
})
export class LabelTip {
  readonly type = input.required<keyof typeof ICONS>();
  readonly header = input<'no-header'>();

  protected readonly icon = computed(() => ICONS[this.type()]);
}
