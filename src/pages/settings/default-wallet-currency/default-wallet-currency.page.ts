/*
 * Offers two options in a radio list and keeps the choice as a boolean in `ViewStore`, under
 * `FiatConverter`: true for `CRYPTO`, false for `FIAT`. `ionViewWillEnter` reads it to mark the
 * current option; `select` writes it and leaves the page.
 */
import { Component, inject, signal } from '@angular/core';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { RadioListComponent } from '../../../components/radio-list/radio-list.component';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ViewStore } from '../../../platform/view-store/view-store';
import { Logger } from '../../../providers/logger/logger';
import { SaveFailureProvider } from '../../../providers/save-failure/save-failure.provider';
import { PAGE_FRAME } from '../../page-frame';

/**
 * In the order of the rows. `as const` makes `Item` the union of these two words instead of any
 * string.
 */
const ITEMS = ['FIAT', 'CRYPTO'] as const;

type Item = (typeof ITEMS)[number];

/** Chooses what an amount is typed in at first: the user's currency, or the coin of the wallet. */
@Component({
  selector: 'page-default-wallet-currency',
  imports: [PAGE_FRAME, RadioListComponent, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ 'Default Wallet Currency' | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <radio-list [options]="options" [chosen]="current()" (choose)="select($event)" />
    </ion-content>
  `,
})
export class DefaultWalletCurrencyPage {
  private readonly logger = inject(Logger);
  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly stack = inject(PageStack);
  private readonly viewStore = inject(ViewStore);

  protected readonly options = ITEMS.map((item) => ({ value: item, label: item }));
  /** Undefined until it is read. */
  protected readonly current = signal<Item | undefined>(undefined);

  async ionViewWillEnter(): Promise<void> {
    try {
      const prefersCoin = await this.viewStore.get<boolean>('FiatConverter');
      // Nothing stored yet means `FIAT`.
      this.current.set(prefersCoin === true ? 'CRYPTO' : 'FIAT');
    } catch (error) {
      // No option is marked then on the first entry, but the user can still choose one.
      this.logger.warn('Could not read the default currency:', error);
    }
  }

  protected select(item: Item): void {
    // The page leaves without waiting for the write. `tell` is passed without its object, so it
    // must not rely on the caller to set `this`.
    this.viewStore.set('FiatConverter', item === 'CRYPTO').catch(this.saveFailure.tell);
    void this.stack.pop();
  }
}
