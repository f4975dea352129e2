import { Component, inject, output, signal } from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { closeOutline } from 'ionicons/icons';
import { ActionCardComponent } from '../../../components/action-card/action-card.component';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AppProvider } from '../../../providers/app/app.provider';
import { Logger } from '../../../providers/logger/logger';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';

/** Invites to a first Ethereum wallet, until it was heeded or closed. */
@Component({
  selector: 'page-eth-live-card',
  imports: [ActionCardComponent, IonButton, IonIcon, TranslatePipe],
  template: `
    @if (showEthLiveCard()) {
      <action-card>
        <ng-container action-card-header>
          <ion-button
            class="close"
            fill="clear"
            size="small"
            [attr.aria-label]="'Close' | translate"
            (click)="hideCard()"
          >
            <ion-icon slot="icon-only" [icon]="closeOutline" />
          </ion-button>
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
  protected readonly closeOutline = closeOutline;
  protected readonly showEthLiveCard = signal(false);

  setShowEthLiveCard(value: boolean): void {
    this.showEthLiveCard.set(value);
  }

  hideCard(): void {
    this.showEthLiveCard.set(false);
    this.logger.debug('ETH live card dismissed.');
    void this.persistence.setEthLiveCardFlag();
  }

  goToAddWalletFlow(): void {
    this.addEthClicked.emit();
    this.hideCard();
  }
}
