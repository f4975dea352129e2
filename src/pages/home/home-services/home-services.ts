import { DecimalPipe } from '@angular/common';
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonItem, IonLabel, IonList, IonListHeader } from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import type { ScrollArea } from '../../../directives/scroll-area/scroll-area';
import { OrderByPipe } from '../../../pipes/order-by.pipe';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AppProvider } from '../../../providers/app/app.provider';
import { HomeIntegrationsProvider } from '../../../providers/home-integrations/home-integrations.provider';
import {
  type PaymentCard,
  QuenroCardProvider,
} from '../../../providers/quenro-card/quenro-card.provider';
import { HomeGiftCards } from '../../integrations/gift-cards/home-gift-cards/home-gift-cards';
import { QuenroCardHome } from '../../integrations/quenro-card/quenro-card-home/quenro-card-home';

const PAGES = ['QuenroCardIntroPage', 'CoinbasePage', 'ShapeshiftPage'] as const;

/** The payment cards, gift cards and outside services below the wallets, as far as they are in use. */
@Component({
  selector: 'home-services',
  imports: [
    DecimalPipe,
    HomeGiftCards,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    OrderByPipe,
    QuenroCardHome,
    TranslatePipe,
  ],
  templateUrl: './home-services.html',
})
export class HomeServices {
  readonly hasWallet = input.required<boolean>();
  readonly scrollArea = input<ScrollArea>();

  private readonly app = inject(AppProvider);
  private readonly cards = inject(QuenroCardProvider);
  private readonly integrations = inject(HomeIntegrationsProvider);
  private readonly stack = inject(PageStack);

  readonly showQuenroCard = signal(false);
  readonly quenroCardItems = signal<readonly PaymentCard[]>([]);
  readonly showQuenroCardGetStarted = computed(() =>
    this.integrations.shouldShowInHome('debitcard'),
  );
  // The services register while the page may be shown already.
  readonly showGiftCards = computed(() => this.integrations.shouldShowInHome('giftcards'));
  readonly homeIntegrations = computed(() =>
    this.integrations
      .get()
      .filter(({ name, show }) => show && name !== 'giftcards' && name !== 'debitcard'),
  );

  hasCards(): boolean {
    return this.showQuenroCard() && this.quenroCardItems().length > 0;
  }

  /** Each time the page is shown, as cards are connected elsewhere. */
  refresh(): void {
    this.cards.get({}, (_error, cards) => {
      this.showQuenroCard.set(this.app.info._enabledExtensions.debitcard);
      this.quenroCardItems.set(cards ?? []);
    });
  }

  goToCard(id: string): void {
    void this.stack.push('QuenroCardPage', { id });
  }

  goTo(name?: string): void {
    const page = PAGES.find((page) => page === name);
    if (page) void this.stack.push(page);
  }
}
