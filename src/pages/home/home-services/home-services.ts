/*
 * Gathers what the home page shows of cards and services. `refresh` marks the page as shown and
 * fetches the payment cards into signals. Gift cards and the other integrations are computed from
 * the integrations provider, so they follow it without a refresh. Gift cards also wait for the
 * first `refresh`, and their component is loaded on demand. Taps lead to other pages through the
 * page stack.
 */
import { DecimalPipe, NgComponentOutlet } from '@angular/common';
import { Component, computed, inject, input, resource, signal } from '@angular/core';
import { IonItem, IonLabel, IonList, IonListHeader } from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import type { ScrollArea } from '../../../directives/scroll-area/scroll-area';
import { loadPatiently } from '../../../models/load-patiently';
import { OrderByPipe } from '../../../pipes/order-by.pipe';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AppProvider } from '../../../providers/app/app.provider';
import { HomeIntegrationsProvider } from '../../../providers/home-integrations/home-integrations.provider';
import {
  type PaymentCard,
  QuenroCardProvider,
} from '../../../providers/quenro-card/quenro-card.provider';
import { QuenroCardHome } from '../../integrations/quenro-card/quenro-card-home/quenro-card-home';

/**
 * The pages that `goTo` may open. Another name, or none, leads nowhere.
 */
const PAGES = ['QuenroCardIntroPage', 'CoinbasePage', 'ShapeshiftPage'] as const;

/** The payment cards, gift cards and outside services below the wallets, as far as they are in use. */
@Component({
  selector: 'home-services',
  imports: [
    DecimalPipe,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    NgComponentOutlet,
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
  /**
   * Unlike the gift cards, this does not wait for the page to be shown.
   */
  readonly showQuenroCardGetStarted = computed(() =>
    this.integrations.shouldShowInHome('debitcard'),
  );
  // The services register while the page may be shown already.
  readonly showGiftCards = computed(
    () => this.wasShown() && this.integrations.shouldShowInHome('giftcards'),
  );
  /** Whether the page was ever shown. Before that, no service needs to hear of this device. */
  private readonly wasShown = signal(false);
  /**
   * A resource stays idle while its params are undefined. `|| undefined` turns false into that, so
   * the import does not start before gift cards are to be shown.
   */
  protected readonly giftCards = resource({
    params: () => this.showGiftCards() || undefined,
    loader: () =>
      loadPatiently(() => import('../../integrations/gift-cards/home-gift-cards/home-gift-cards')),
  });
  /**
   * Gift cards and the debit card are left out because they have signals of their own above, and
   * would otherwise appear twice.
   */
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
    // Set before the cards are requested, so gift cards need not wait for that answer.
    this.wasShown.set(true);
    this.cards.get({}, (_error, cards) => {
      // Read when the answer arrives, so the flag and the list change together. An answer without
      // cards empties the list, whatever the error was.
      this.showQuenroCard.set(this.app.info._enabledExtensions.debitcard);
      this.quenroCardItems.set(cards ?? []);
    });
  }

  goToCard(id: string): void {
    void this.stack.push('QuenroCardPage', { id });
  }

  goTo(name?: string): void {
    // Searching the list, rather than casting the name, gives `push` one of the known page names
    // as its type.
    const page = PAGES.find((page) => page === name);
    if (page) void this.stack.push(page);
  }
}
