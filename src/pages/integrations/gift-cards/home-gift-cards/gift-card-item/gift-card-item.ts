/*
 * Shows a brand's logo and, where it makes sense, the sum of its unarchived cards. The cards come
 * in as an input, and all figures are computed from them, so they follow each new list. The
 * brand's configuration is fetched once at the start, and logo, background and total wait for it.
 * Taps and swipes are only reported to the parent, which decides what to open or archive.
 */
import { Component, OnInit, computed, inject, input, output, signal } from '@angular/core';
import { IonIcon, IonItem, IonItemOption, IonItemOptions, IonItemSliding } from '@ionic/angular';
import { closeOutline } from 'ionicons/icons';
import { FormatCurrencyPipe } from '../../../../../pipes/format-currency.pipe';
import type { CardConfig, GiftCard } from '../../../../../providers/gift-card/gift-card';
import { GiftCardProvider } from '../../../../../providers/gift-card/gift-card.provider';

export interface GiftCardAction {
  cardName: string;
  action: 'archive' | 'view';
}

/** The cards of one brand that can still be used, as a line on the home screen. */
@Component({
  selector: 'gift-card-item',
  imports: [FormatCurrencyPipe, IonIcon, IonItem, IonItemOption, IonItemOptions, IonItemSliding],
  template: `
    <ion-item-sliding #line>
      <ion-item
        button
        detail="false"
        [class.on-white]="background() === '#ffffff'"
        [class.on-brand]="background()"
        [style.--background]="background()"
        (click)="performAction('view', line)"
      >
        @if (cardConfig(); as brand) {
          <img [src]="brand.logo" [alt]="brand.displayName" />
          @if (shouldShowTotalBalance()) {
            <div slot="end" class="amount">{{ totalBalance() | formatCurrency: currency()! }}</div>
          }
        }
      </ion-item>
      <ion-item-options role="listitem" side="end">
        <ion-item-option color="danger" (click)="performAction('archive', line)">
          <ion-icon slot="top" [icon]="icons.closeOutline" aria-hidden="true" />
          Archive?
        </ion-item-option>
      </ion-item-options>
    </ion-item-sliding>
  `,
})
export class GiftCardItem implements OnInit {
  readonly cardName = input.required<string>();
  readonly giftCards = input<readonly GiftCard[]>([]);
  readonly action = output<GiftCardAction>();

  protected readonly icons = { closeOutline };
  private readonly provider = inject(GiftCardProvider);

  readonly cardConfig = signal<CardConfig | undefined>(undefined);
  /** A colour, or a gradient. */
  protected readonly background = computed(() => this.cardConfig()?.logoBackgroundColor);
  readonly currentCards = computed(() => this.giftCards().filter((card) => !card.archived));
  /**
   * Undefined without a usable card. The template may still assert it, because the total is shown
   * only if there is exactly one currency, and so at least one card.
   */
  readonly currency = computed(() => this.currentCards().at(0)?.currency);
  /**
   * Adds the amounts whatever their currency, so the sum means something only together with the
   * check of numCurrencies.
   */
  readonly totalBalance = computed(() =>
    this.currentCards().reduce((sum, { amount }) => sum + amount, 0),
  );
  private readonly numCurrencies = computed(
    () => new Set(this.currentCards().map(({ currency }) => currency)).size,
  );
  /**
   * Cards of 10 USD and 5 EUR give two currencies and no total; cards of 10 and 5 USD give 15. A
   * sum of 0 is hidden too.
   */
  readonly shouldShowTotalBalance = computed(
    () => !!this.cardConfig() && this.numCurrencies() === 1 && !!this.totalBalance(),
  );

  /**
   * The required cardName can't be read in the constructor yet. A later change of it does not
   * fetch the configuration again.
   */
  ngOnInit(): void {
    void this.readCardConfig();
  }

  private async readCardConfig(): Promise<void> {
    this.cardConfig.set(await this.provider.getCardConfig(this.cardName()));
  }

  protected performAction(action: GiftCardAction['action'], line: IonItemSliding): void {
    // The parent hears of the action at once, without waiting for the line to slide shut.
    this.action.emit({ cardName: this.cardName(), action });
    void line.close();
  }
}
