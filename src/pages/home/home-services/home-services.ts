import { DecimalPipe } from '@angular/common';
import { Component, OnDestroy, computed, inject, input, signal } from '@angular/core';
import { IonItem, IonLabel, IonList, IonListHeader } from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import type { ScrollArea } from '../../../directives/scroll-area/scroll-area';
import { OrderByPipe } from '../../../pipes/order-by.pipe';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AppProvider } from '../../../providers/app/app.provider';
import {
  HomeIntegrationsProvider,
  type ServiceInfo,
} from '../../../providers/home-integrations/home-integrations.provider';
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
export class HomeServices implements OnDestroy {
  readonly hasWallet = input.required<boolean>();
  readonly scrollArea = input<ScrollArea>();

  private readonly app = inject(AppProvider);
  private readonly cards = inject(QuenroCardProvider);
  private readonly integrations = inject(HomeIntegrationsProvider);
  private readonly stack = inject(PageStack);
  private timer?: ReturnType<typeof setTimeout>;

  readonly showQuenroCard = signal(false);
  readonly quenroCardItems = signal<readonly PaymentCard[]>([]);
  readonly showQuenroCardGetStarted = computed(() =>
    this.integrations.shouldShowInHome('debitcard'),
  );
  readonly showGiftCards = signal(false);
  readonly homeIntegrations = signal<ServiceInfo[]>([]);

  hasCards(): boolean {
    return this.showQuenroCard() && this.quenroCardItems().length > 0;
  }

  /** Each time the page is shown, as cards and accounts are connected elsewhere. */
  refresh(): void {
    const services = this.integrations
      .get()
      .filter(({ name, show }) => show && name !== 'giftcards' && name !== 'debitcard');
    this.showGiftCards.set(this.integrations.shouldShowInHome('giftcards'));
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.homeIntegrations.set(services), 200);
    this.cards.get({}, (_error, cards) => {
      this.showQuenroCard.set(this.app.info._enabledExtensions.debitcard);
      this.quenroCardItems.set(cards ?? []);
    });
  }

  ngOnDestroy(): void {
    clearTimeout(this.timer);
  }

  goToCard(id: string): void {
    void this.stack.push('QuenroCardPage', { id });
  }

  goTo(name?: string): void {
    const page = PAGES.find((page) => page === name);
    if (page) void this.stack.push(page);
  }
}
