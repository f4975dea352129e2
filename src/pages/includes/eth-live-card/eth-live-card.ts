/*
 * Shows a card that advertises Ethereum wallets once its parent has switched it on. Closing it and
 * following it both end in `hideCard`, which hides the card and stores a flag. The flag is written
 * but not read here, so whether to show the card is up to the parent.
 */
import { Component, inject, output, signal } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { ActionCardComponent } from '../../../components/action-card/action-card.component';
import { CloseButton } from '../../../components/close-button/close-button.component';
import { AppProvider } from '../../../providers/app/app.provider';
import { Logger } from '../../../providers/logger/logger';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';

/** Invites to a first Ethereum wallet, until it was heeded or closed. */
@Component({
  selector: 'page-eth-live-card',
  imports: [ActionCardComponent, CloseButton, IonButton],
  template: `
    @if (showEthLiveCard()) {
      <action-card>
        <ng-container action-card-header>
          <close-button (click)="hideCard()" />
          <img class="picture" src="assets/img/currencies/eth.svg" alt="" />
        </ng-container>
        <div action-card-title>Start Using ETH Now</div>
        <div action-card-body>
          Big news! Now you can use Ether (ETH) in the {{ appName }} App. Create your first Ethereum
          wallet today.
        </div>
        <ion-button action-card-button fill="clear" expand="block" (click)="goToAddWalletFlow()">
          Add ETH Wallet
        </ion-button>
      </action-card>
    }
  `,
})
export class EthLiveCardPage {
  readonly addEthClicked = output();

  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);

  protected readonly appName = inject(AppProvider).info.nameCase;
  /**
   * Hidden at first, so the card doesn't flash up before the parent has decided.
   */
  protected readonly showEthLiveCard = signal(false);

  setShowEthLiveCard(value: boolean): void {
    this.showEthLiveCard.set(value);
  }

  hideCard(): void {
    this.showEthLiveCard.set(false);
    this.logger.debug('ETH live card dismissed.');
    // Not awaited: the card is gone at once, whether or not the flag has been stored yet.
    void this.persistence.setEthLiveCardFlag();
  }

  goToAddWalletFlow(): void {
    // The card doesn't navigate itself. The parent has to listen to this output and open the page.
    this.addEthClicked.emit();
    this.hideCard();
  }
}
