import { Directive, inject } from '@angular/core';
import { PlatformProvider } from '../../../providers/platform/platform.provider';

/** Goes onto each button that a page puts into the bar of its `<wide-header-page>`. */
@Directive({
  selector: '[wide-header-bar-button]',
  host: { '[class]': 'classes' },
})
export class WideHeaderBarButton {
  private readonly platformName = inject(PlatformProvider).isIOS ? 'ios' : 'md';
  protected readonly classes = ['bar-button', 'bar-button-default'].flatMap((name) => [
    name,
    `${name}-${this.platformName}`,
  ]);
}
