import { Directive, ElementRef, inject } from '@angular/core';
import { PageStack } from '../../components/page-stack/page-stack.directive';
import { ConfigProvider } from '../../providers/config/config.provider';
import { Logger } from '../../providers/logger/logger';
import { PopupProvider } from '../../providers/popup/popup.provider';

/**
 * Refuses what a button leads to while the user pays economy fees: such a payment would arrive too
 * late for the service. The button's own action runs as well, and the page it opens is closed again.
 */
@Directive({ selector: '[no-low-fee]', host: { '(click)': 'noLowFee()' } })
export class NoLowFee {
  private readonly configWallet = inject(ConfigProvider).get().wallet;
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly logger = inject(Logger);
  private readonly popups = inject(PopupProvider);
  private readonly stack = inject(PageStack);

  protected async noLowFee(): Promise<void> {
    if (!this.configWallet.settings.feeLevel?.includes('conomy')) return;
    this.logger.debug('Economy Fee setting... disabling link:', this.element.textContent.trim());
    await this.popups.showAlert(
      'Low Fee Error',
      'Please change your Bitcoin Network Fee Policy setting to Normal or higher to use this service',
    );
    await this.stack.pop();
  }
}
